// How long a failed attempt waits for the next: twice as long each time, up to a minute.
import type { Clock, Stop } from '../clock'

const FIRST_MS = 1000
const LONGEST_MS = 60_000

export class Pauses {
  private readonly lengths = new Map<string, number>()
  private readonly waiting = new Map<string, Stop>()
  private readonly clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
  }

  isWaiting(id: string): boolean {
    return this.waiting.has(id)
  }

  begin(id: string, then: () => void): void {
    const ms = Math.min(LONGEST_MS, 2 * (this.lengths.get(id) ?? FIRST_MS / 2))
    this.lengths.set(id, ms)
    this.waiting.get(id)?.()
    const end = () => {
      this.waiting.delete(id)
      then()
    }
    this.waiting.set(id, this.clock.after(ms, end))
  }

  /** Nobody waits any longer: the computer is back. */
  endAll(): void {
    for (const stop of this.waiting.values()) stop()
    this.waiting.clear()
  }

  forget(id: string): void {
    this.waiting.get(id)?.()
    this.waiting.delete(id)
    this.lengths.delete(id)
  }
}
