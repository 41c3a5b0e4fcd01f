// Answers that many views want at once and again later: asked for once, and kept until newer ones need the room.
// An answer may hold on to something, such as a file, which is let go of when the answer leaves.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'

/** A failure is told to those who wait for it. The next one who asks starts afresh. */
export type CachedResult<Value> = { value: Value } | { failure: unknown }

interface CacheEntry<Value> {
  readonly promise: Promise<Value>
  result: CachedResult<Value> | null
  /** Who has named it since it was asked for. */
  readonly mentionIds: Set<string>
}

export class ResponseCache<Value> {
  private readonly entries = new Map<string, CacheEntry<Value>>()
  private readonly viewCounts = new Map<string, number>()
  private readonly listeners = new Listeners()
  private readonly limit: number
  private readonly release: (value: Value) => void

  /** What is being viewed is never too old, so that there can be more than `limit` for a while. */
  constructor(limit: number, release: (value: Value) => void = () => {}) {
    this.limit = limit
    this.release = release
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Null while nothing is known. */
  getCachedResult(key: string): CachedResult<Value> | null {
    return this.entries.get(key)?.result ?? null
  }

  getOrLoad(key: string, load: () => Promise<Value>): Promise<Value> {
    const cached = this.entries.get(key)
    if (cached && !(cached.result && 'failure' in cached.result)) return cached.promise
    const entry: CacheEntry<Value> = { promise: load(), result: null, mentionIds: new Set() }
    this.addEntry(key, entry)
    entry.promise.then(
      value => this.storeResult(key, entry, { value }),
      failure => this.storeResult(key, entry, { failure }),
    )
    return entry.promise
  }

  /**
   * Asks, and keeps the answer until the stop is called. What `namedBy` names for the first time may have changed since
   * the last one did: it is asked for again, and the old answer stays until the new one is there.
   */
  loadWhileViewed(key: string, load: () => Promise<Value>, mentionId = ''): Stop {
    this.viewCounts.set(key, (this.viewCounts.get(key) ?? 0) + 1)
    const cached = this.entries.get(key)
    if (cached?.result && 'value' in cached.result && mentionId && !cached.mentionIds.has(mentionId))
      this.reload(key, cached, load, mentionId)
    this.getOrLoad(key, load).catch(() => {})
    this.entries.get(key)?.mentionIds.add(mentionId)
    return () => {
      const remaining = (this.viewCounts.get(key) ?? 1) - 1
      if (remaining > 0) this.viewCounts.set(key, remaining)
      else this.viewCounts.delete(key)
      this.evictOldest()
    }
  }

  private reload(
    key: string,
    cached: CacheEntry<Value>,
    load: () => Promise<Value>,
    mentionId: string,
  ): void {
    const promise = load()
    promise.then(
      value => {
        if (this.entries.get(key) !== cached) return this.release(value)
        if (cached.result && 'value' in cached.result) this.release(cached.result.value)
        this.addEntry(key, { promise, result: { value }, mentionIds: cached.mentionIds })
      },
      // Whoever looks next asks again.
      () => cached.mentionIds.delete(mentionId),
    )
  }

  /** What is known without asking takes the place of whatever was there. */
  set(key: string, value: Value): void {
    this.delete(key)
    this.addEntry(key, { promise: Promise.resolve(value), result: { value }, mentionIds: new Set() })
  }

  /** The next one who asks gets a new answer. */
  delete(key: string): void {
    const entry = this.entries.get(key)
    this.entries.delete(key)
    if (entry?.result && 'value' in entry.result) this.release(entry.result.value)
  }

  clear(): void {
    for (const key of [...this.entries.keys()]) this.delete(key)
  }

  private addEntry(key: string, entry: CacheEntry<Value>): void {
    // A map keeps the place of a key that it has.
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
      if (this.viewCounts.has(key)) continue
      this.delete(key)
      excess--
    }
  }
}
