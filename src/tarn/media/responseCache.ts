// Caches values that several views need. Each value is requested once, and stays until newer ones need the room. If a
// value owns something, such as a file, `release` frees it.
import type { Stop } from '../clock'
import { ListenerSet } from '../listeners'

/** The result of a request. After a failure, the next request loads the value again. */
export type CachedResult<Value> = { value: Value } | { failure: unknown }

interface CacheEntry<Value> {
  readonly promise: Promise<Value>
  result: CachedResult<Value> | null
  /**
   * The reload keys for which this value was already requested. See `loadAndRetain`. An entry that replaces another one
   * after a reload has the same set.
   */
  readonly reloadKeys: Set<string>
  /** Number of the reload that loaded the value. 0 for the first value. */
  readonly reloadNumber: number
}

export class ResponseCache<Value> {
  private readonly entries = new Map<string, CacheEntry<Value>>()
  private readonly retainCounts = new Map<string, number>()
  private readonly listeners = new ListenerSet()
  private reloadCount = 0
  private readonly limit: number
  private readonly release: (value: Value) => void

  /** Values that a view uses are never evicted, so the cache can contain more than `limit` values for a while. */
  constructor(limit: number, release: (value: Value) => void = () => {}) {
    this.limit = limit
    this.release = release
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Returns null until a response has arrived. */
  getCachedResult(key: string): CachedResult<Value> | null {
    return this.entries.get(key)?.result ?? null
  }

  getOrLoad(key: string, load: () => Promise<Value>): Promise<Value> {
    const cached = this.entries.get(key)
    if (cached && !(cached.result && 'failure' in cached.result)) return cached.promise
    const entry: CacheEntry<Value> = {
      promise: load(),
      result: null,
      reloadKeys: new Set(),
      reloadNumber: 0,
    }
    this.addEntry(key, entry)
    entry.promise.then(
      value => this.storeResult(key, entry, { value }),
      failure => this.storeResult(key, entry, { failure }),
    )
    return entry.promise
  }

  /**
   * Loads the value, and keeps it until the returned function is called. `reloadKey` is, for example, the id of the
   * turn that shows the value. If the key is new, the value may have changed, so it is requested again. Not during the
   * first request: when a chat opens, its turns appear one after another, and would download the same picture twice.
   */
  loadAndRetain(key: string, load: () => Promise<Value>, reloadKey = ''): Stop {
    this.retainCounts.set(key, (this.retainCounts.get(key) ?? 0) + 1)
    const cached = this.entries.get(key)
    if (cached?.result && 'value' in cached.result && reloadKey && !cached.reloadKeys.has(reloadKey))
      this.reload(key, cached, load, reloadKey)
    this.getOrLoad(key, load).catch(() => {})
    this.entries.get(key)?.reloadKeys.add(reloadKey)
    return () => {
      const remaining = (this.retainCounts.get(key) ?? 1) - 1
      if (remaining > 0) this.retainCounts.set(key, remaining)
      else this.retainCounts.delete(key)
      this.evictOldest()
    }
  }

  private reload(
    key: string,
    cached: CacheEntry<Value>,
    load: () => Promise<Value>,
    reloadKey: string,
  ): void {
    const { reloadKeys } = cached
    const reloadNumber = ++this.reloadCount
    const promise = load()
    promise.then(
      value => {
        const current = this.entries.get(key)
        // Don't release a value that `load` has returned again because it is unchanged.
        if (current?.result && 'value' in current.result && current.result.value === value) return
        // Ignore the response if the entry was deleted, or if a later reload has already replaced the value.
        if (current?.reloadKeys !== reloadKeys || current.reloadNumber > reloadNumber)
          return this.release(value)
        if (current.result && 'value' in current.result) this.release(current.result.value)
        this.addEntry(key, { promise, result: { value }, reloadKeys, reloadNumber })
      },
      // The request failed, so try again for the next view with this key.
      () => reloadKeys.delete(reloadKey),
    )
  }

  /** Stores a value that is already known, without a request. */
  set(key: string, value: Value): void {
    this.delete(key)
    this.addEntry(key, {
      promise: Promise.resolve(value),
      result: { value },
      reloadKeys: new Set(),
      reloadNumber: 0,
    })
  }

  /** The next request loads the value again. */
  delete(key: string): void {
    const entry = this.entries.get(key)
    this.entries.delete(key)
    if (entry?.result && 'value' in entry.result) this.release(entry.result.value)
  }

  clear(): void {
    for (const key of [...this.entries.keys()]) this.delete(key)
  }

  private addEntry(key: string, entry: CacheEntry<Value>): void {
    // A map keeps the position of an existing key, so delete the key first to move it to the end.
    this.entries.delete(key)
    this.entries.set(key, entry)
    this.evictOldest()
    this.listeners.notify()
  }

  private storeResult(key: string, entry: CacheEntry<Value>, result: CachedResult<Value>): void {
    entry.result = result
    if (this.entries.get(key) === entry) this.listeners.notify()
    else if ('value' in result) this.release(result.value)
  }

  private evictOldest(): void {
    let excess = this.entries.size - this.limit
    if (excess <= 0) return
    for (const key of [...this.entries.keys()].slice(0, -1)) {
      if (excess <= 0) return
      if (this.retainCounts.has(key)) continue
      this.delete(key)
      excess--
    }
  }
}
