// Delays the next attempt after a failure. The delay doubles each time, up to a minute.
import type { Clock, Stop } from '../clock'

const MIN_DELAY_MS = 1000
const MAX_DELAY_MS = 60_000

export class RetryScheduler {
  private readonly delays = new Map<string, number>()
  private readonly timers = new Map<string, Stop>()
  private readonly clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
  }

  isRetryScheduled(id: string): boolean {
    return this.timers.has(id)
  }

  scheduleRetry(id: string, retry: () => void): void {
    const ms = Math.min(MAX_DELAY_MS, 2 * (this.delays.get(id) ?? MIN_DELAY_MS / 2))
    this.delays.set(id, ms)
    this.timers.get(id)?.()
    const end = () => {
      this.timers.delete(id)
      retry()
    }
    this.timers.set(id, this.clock.after(ms, end))
  }

  /** Called when the computer is back, so that waiting attempts can start immediately. */
  cancelAllRetries(): void {
    for (const stop of this.timers.values()) stop()
    this.timers.clear()
  }

  reset(id: string): void {
    this.timers.get(id)?.()
    this.timers.delete(id)
    this.delays.delete(id)
  }
}
