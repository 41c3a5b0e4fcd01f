// A bounded memory of results that forgets the one unused for longest.
export class LruCache<Key, Value> {
  private readonly entries = new Map<Key, Value>()
  private readonly most: number

  constructor(most: number) {
    this.most = most
  }

  /** Also makes the entry the newest. Values are never undefined, so undefined means unknown. */
  get(key: Key): Value | undefined {
    const value = this.entries.get(key)
    if (value !== undefined) {
      this.entries.delete(key)
      this.entries.set(key, value)
    }
    return value
  }

  set(key: Key, value: Value): Value {
    this.entries.delete(key)
    this.entries.set(key, value)
    if (this.entries.size > this.most) {
      for (const oldest of this.entries.keys()) {
        this.entries.delete(oldest)
        break
      }
    }
    return value
  }

  clear(): void {
    this.entries.clear()
  }
}
