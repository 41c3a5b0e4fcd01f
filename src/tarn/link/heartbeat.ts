// Asks the computer for a sign of life, and notices when none comes: a socket whose other end is gone looks
// open for minutes, and neither end is told.
import type { Clock, Stop } from '../clock'

const PING_EVERY_MS = 5000
/** Two questions without an answer. */
const DOUBT_MS = 8000
const SILENCE_MS = 25_000
/** An app that stood still for a while has not read yet what came meanwhile. */
const LATE_MS = 7500
/** A phone that just woke sees a long silence at once; the computer gets this long to answer for it. */
export const SILENCE_PROBE_GRACE_MS = 5000

interface HeartbeatEvents {
  ping(): void
  /** A large chat comes as one message, and on a slow network nothing else is heard for as long as it takes. */
  expectsMuch(): boolean
  /** It may be dead. Told with every question from then on. */
  doubted(): void
  /** Nobody can wait for it any longer. */
  silent(): void
}

export class Heartbeat {
  private lastSignAt = 0
  private lastTickAt = 0
  private probeSentAt: number | null = null
  /** Told while the silence was young. What is asked into a long one doesn't explain it. */
  private isMuchExpected = false
  private stopTicking: Stop | null = null
  private readonly clock: Clock
  private readonly events: HeartbeatEvents

  constructor(clock: Clock, events: HeartbeatEvents) {
    this.clock = clock
    this.events = events
  }

  get quietMs(): number {
    return this.since(this.lastSignAt)
  }

  start(): void {
    this.stop()
    this.heard()
    this.lastTickAt = this.lastSignAt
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
    const { quietMs, events } = this
    const isLate = this.since(this.lastTickAt) > LATE_MS
    this.lastTickAt = this.clock.now()
    if (isLate) {
      events.ping()
      return
    }
    if (quietMs > SILENCE_MS) {
      this.probeSentAt ??= this.clock.now()
      if (this.since(this.probeSentAt) >= SILENCE_PROBE_GRACE_MS) {
        events.silent()
        return
      }
    }
    events.ping()
    if (quietMs <= DOUBT_MS) this.isMuchExpected = events.expectsMuch()
    else if (quietMs > SILENCE_MS || !this.isMuchExpected) events.doubted()
  }

  /** After the phone's time was set back nobody knows how long it was. Taken for short, it would hide a dead link. */
  private since(time: number): number {
    return Math.abs(this.clock.now() - time)
  }
}
