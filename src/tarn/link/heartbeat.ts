// Asks the computer for a sign of life, and notices when none comes: a socket whose other end is gone looks
// open for minutes.
import type { Clock, Stop } from '../clock'

const PING_EVERY_MS = 5000
const SILENCE_MS = 25_000
/** A phone that just woke sees a long silence at once; the computer gets this long to answer for it. */
export const SILENCE_PROBE_GRACE_MS = 5000

export class Heartbeat {
  private lastSignAt = 0
  private probeSentAt: number | null = null
  private stopTicking: Stop | null = null
  private readonly clock: Clock
  private readonly ping: () => void
  private readonly onSilence: () => void

  constructor(clock: Clock, ping: () => void, onSilence: () => void) {
    this.clock = clock
    this.ping = ping
    this.onSilence = onSilence
  }

  get quietMs(): number {
    return this.since(this.lastSignAt)
  }

  start(): void {
    this.stop()
    this.heard()
    this.stopTicking = this.clock.every(PING_EVERY_MS, () => this.tick())
  }

  heard(): void {
    this.lastSignAt = this.clock.now()
    this.probeSentAt = null
  }

  stop(): void {
    this.stopTicking?.()
    this.stopTicking = null
  }

  private tick(): void {
    if (this.quietMs > SILENCE_MS) {
      this.probeSentAt ??= this.clock.now()
      if (this.since(this.probeSentAt) >= SILENCE_PROBE_GRACE_MS) {
        this.onSilence()
        return
      }
    }
    this.ping()
  }

  /** After the phone's time was set back nobody knows how long it was. Taken for short, it would hide a dead link. */
  private since(time: number): number {
    return Math.abs(this.clock.now() - time)
  }
}
