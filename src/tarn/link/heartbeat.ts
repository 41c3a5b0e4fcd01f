// Asks the computer for a sign of life, and notices when none comes: a socket whose other end is gone looks
// open for minutes.
import type { Clock, Stop } from '../clock'

const PING_EVERY_MS = 5000
const SILENCE_MS = 25_000
/** A phone that just woke sees a long silence at once; the computer gets this long to answer for it. */
export const SILENCE_PROBE_GRACE_MS = 5000
/**
 * A large chat comes as one message, and on a slow network nothing else is heard for as long as it takes. Links that
 * fall silent one soon after the other get more time: else the chat would begin anew forever.
 */
const SOON_MS = 300_000
const MOST_PATIENCE = 4

export class Heartbeat {
  private startedAt = 0
  private patience = 1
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
    this.startedAt = this.lastSignAt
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
    if (this.quietMs > SILENCE_MS * this.patience) {
      this.probeSentAt ??= this.clock.now()
      if (this.since(this.probeSentAt) >= SILENCE_PROBE_GRACE_MS) {
        const isSoon = this.since(this.startedAt) < SOON_MS
        this.patience = isSoon ? Math.min(this.patience * 2, MOST_PATIENCE) : 1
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
