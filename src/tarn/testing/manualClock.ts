// A clock that moves only when a test advances it, and that counts pending timers.
import type { Clock, Stop } from '../clock'

interface Timer {
  dueAt: number
  order: number
  intervalMs: number | null
  run: () => void
}

export class ManualClock implements Clock {
  private time: number
  private correction = 0
  private order = 0
  private readonly timers = new Set<Timer>()
  private readonly untilIdle: () => Promise<void>

  /** `untilIdle` waits for everything that happens between two timers: promises, and optionally a real network. */
  constructor(start = 1_700_000_000_000, untilIdle = settle) {
    this.time = start
    this.untilIdle = untilIdle
  }

  now(): number {
    return this.time + this.correction
  }

  /**
   * Changes the time of day, but not the timers. Phones correct their clock now and then, by hours after a flight
   * without a network.
   */
  adjust(ms: number): void {
    this.correction += ms
  }

  /** Number of timers that have not fired yet. A session that has ended must leave none. */
  get pendingTimers(): number {
    return this.timers.size
  }

  after(ms: number, run: () => void): Stop {
    return this.add(ms, null, run)
  }

  every(ms: number, run: () => void): Stop {
    return this.add(ms, Math.max(ms, 1), run)
  }

  /** Moves time forward. Waits until everything has settled before and after each timer that is due. */
  async advance(ms: number): Promise<void> {
    const end = this.time + ms
    await this.untilIdle()
    for (let next = this.nextTimer(end); next; next = this.nextTimer(end)) {
      this.time = Math.max(this.time, next.dueAt)
      if (next.intervalMs === null) this.timers.delete(next)
      else next.dueAt += next.intervalMs
      next.run()
      await this.untilIdle()
    }
    this.time = end
  }

  private add(ms: number, intervalMs: number | null, run: () => void): Stop {
    const timer: Timer = { dueAt: this.time + Math.max(ms, 0), order: this.order++, intervalMs, run }
    this.timers.add(timer)
    return () => {
      this.timers.delete(timer)
    }
  }

  private nextTimer(end: number): Timer | null {
    let first: Timer | null = null
    for (const timer of this.timers) {
      if (timer.dueAt > end) continue
      if (!first || timer.dueAt < first.dueAt || (timer.dueAt === first.dueAt && timer.order < first.order))
        first = timer
    }
    return first
  }
}

/** Runs all callbacks of promises that are already resolved, without waiting for real time. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 100; turn++) await Promise.resolve()
}
