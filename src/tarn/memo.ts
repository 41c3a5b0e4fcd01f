// Remembers the results of pure work on texts, the most recently used ones only.
/** Work that answers undefined is done again the next time. */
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
