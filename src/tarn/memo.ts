// Remembers the results of pure work on texts, the most recently used ones only.
/** Work that answers undefined is done again the next time. */
export type Memo<Value> = (key: string, work: () => Value) => Value

export function memoOf<Value>(limit: number): Memo<Value> {
  const known = new Map<string, Value>()
  return (key, work) => {
    let value = known.get(key)
    if (value === undefined) value = work()
    else known.delete(key)
    if (value === undefined) return value
    known.set(key, value)
    if (known.size > limit) known.delete(known.keys().next().value ?? key)
    return value
  }
}
