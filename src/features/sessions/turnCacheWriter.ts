// Hands the last turns of each conversation to the phone's store, when nobody is waiting for the phone: a while
// after they came, and never under a scrolling thumb.
import type { Clock, Stop } from '@/tarn/clock'
import type { Turn } from '@/tarn/conversation/types'
import type { DesktopTurnCache } from '@/tarn/turns/turnCache'

export const CACHE_WRITE_DEFER_MS = 1500

export interface ListScrollMonitor {
  isListScrolling(): boolean
  onScrollIdle(run: () => void): Stop
}

export class TurnCacheWriter {
  private readonly unwritten = new Map<string, readonly Turn[]>()
  /** The very same list needs no second look. */
  private readonly knownLists = new WeakSet<readonly Turn[]>()
  private stopTimer: Stop | null = null
  private stopIdle: Stop | null = null
  private readonly cache: DesktopTurnCache
  private readonly clock: Clock
  private readonly scroll: ListScrollMonitor

  constructor(cache: DesktopTurnCache, clock: Clock, scroll: ListScrollMonitor) {
    this.cache = cache
    this.clock = clock
    this.scroll = scroll
  }

  /** Null when nothing is kept. */
  readCachedTurns(conversationId: string): Turn[] | null {
    return this.cache.readCachedTurns(conversationId)
  }

  cacheTurns(conversationId: string, turns: readonly Turn[] | null): void {
    if (!turns || turns.length === 0 || this.knownLists.has(turns)) return
    this.knownLists.add(turns)
    if (!this.cache.cacheTurnsInMemory(conversationId, turns)) return
    this.unwritten.set(conversationId, turns)
    this.scheduleCacheWrite()
  }

  /** The app may be gone in a moment. */
  flush(): void {
    this.stopTimer?.()
    this.stopTimer = null
    this.stopIdle?.()
    this.stopIdle = null
    const waiting = [...this.unwritten]
    this.unwritten.clear()
    for (const [conversationId, turns] of waiting) this.cache.writeCachedTurns(conversationId, turns)
  }

  private scheduleCacheWrite(): void {
    this.stopTimer?.()
    this.stopTimer = this.clock.after(CACHE_WRITE_DEFER_MS, () => {
      if (this.scroll.isListScrolling()) this.stopIdle ??= this.scroll.onScrollIdle(() => this.flush())
      else this.flush()
    })
  }
}
