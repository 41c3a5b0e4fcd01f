// Caches the results of functions that depend only on a text. Only the most recently used results are kept.
/** Undefined results are not cached. */
export type MemoizeByKey<Value> = (key: string, work: () => Value) => Value

export function createMemo<Value>(maxCachedResults: number): MemoizeByKey<Value> {
  const cache = new Map<string, Value>()
  return (key, work) => {
    let value = cache.get(key)
    if (value === undefined) value = work()
    else cache.delete(key)
    if (value === undefined) return value
    cache.set(key, value)
    if (cache.size > maxCachedResults) cache.delete(cache.keys().next().value ?? key)
    return value
  }
}
