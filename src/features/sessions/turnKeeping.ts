// Hands the last turns of each conversation to the phone's store, when nobody is waiting for the phone: a while
// after they came, and never under a scrolling thumb.
import type { Clock, Stop } from '@/tarn/clock'
import type { Turn } from '@/tarn/conversation/types'
import type { DesktopTurns } from '@/tarn/turns/turnCache'

export const CACHE_WRITE_DEFER_MS = 1500

export interface ScrollActivity {
  isListScrolling(): boolean
  onScrollIdle(run: () => void): Stop
}

export class TurnKeeping {
  private readonly waiting = new Map<string, readonly Turn[]>()
  /** The very same list needs no second look. */
  private readonly remembered = new WeakSet<readonly Turn[]>()
  private stopTimer: Stop | null = null
  private stopIdle: Stop | null = null
  private readonly cache: DesktopTurns
  private readonly clock: Clock
  private readonly scroll: ScrollActivity

  constructor(cache: DesktopTurns, clock: Clock, scroll: ScrollActivity) {
    this.cache = cache
    this.clock = clock
    this.scroll = scroll
  }

  /** Null when nothing is kept. */
  read(conversationId: string): Turn[] | null {
    return this.cache.readCachedTurns(conversationId)
  }

  remember(conversationId: string, turns: readonly Turn[] | null): void {
    if (!turns || turns.length === 0 || this.remembered.has(turns)) return
    this.remembered.add(turns)
    if (!this.cache.holdTurns(conversationId, turns)) return
    this.waiting.set(conversationId, turns)
    this.writeSoon()
  }

  /** The app may be gone in a moment. */
  writeNow(): void {
    this.stopTimer?.()
    this.stopTimer = null
    this.stopIdle?.()
    this.stopIdle = null
    const waiting = [...this.waiting]
    this.waiting.clear()
    for (const [conversationId, turns] of waiting) this.cache.writeCachedTurns(conversationId, turns)
  }

  private writeSoon(): void {
    this.stopTimer?.()
    this.stopTimer = this.clock.after(CACHE_WRITE_DEFER_MS, () => {
      if (this.scroll.isListScrolling()) this.stopIdle ??= this.scroll.onScrollIdle(() => this.writeNow())
      else this.writeNow()
    })
  }
}
