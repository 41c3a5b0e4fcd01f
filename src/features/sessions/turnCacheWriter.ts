// Stores the latest turns of each conversation on the phone. Waits a while after the turns have arrived, and never
// writes while the user scrolls.
import type { Clock, Stop } from '@/tarn/clock'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import type { PerDesktopTurnCache } from '@/tarn/turns/turnCache'

export const CACHE_WRITE_DEFER_MS = 1500

export interface ListScrollMonitor {
  isListScrolling(): boolean
  onScrollIdle(run: () => void): Stop
}

export class TurnCacheWriter {
  private readonly unwritten = new Map<string, readonly Turn[]>()
  /** Lists that were already passed to the cache and don't need to be compared again. */
  private readonly knownLists = new WeakSet<readonly Turn[]>()
  private stopTimer: Stop | null = null
  private stopIdle: Stop | null = null
  private readonly cache: PerDesktopTurnCache
  private readonly clock: Clock
  private readonly scroll: ListScrollMonitor

  constructor(cache: PerDesktopTurnCache, clock: Clock, scroll: ListScrollMonitor) {
    this.cache = cache
    this.clock = clock
    this.scroll = scroll
  }

  /** Returns the stored turns of a conversation, or null if there are none. */
  readCachedTurns(conversationId: string): Turn[] | null {
    return this.cache.readCachedTurns(conversationId)
  }

  cacheTurns(conversationId: string, turns: readonly Turn[] | null): void {
    if (!turns || turns.length === 0 || this.knownLists.has(turns)) return
    this.knownLists.add(turns)
    if (!this.cache.tryCacheTurnsInMemory(conversationId, turns)) return
    this.unwritten.set(conversationId, turns)
    this.scheduleCacheWrite()
  }

  /** Stores all waiting turns immediately, because the app may be closed at any moment. */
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
