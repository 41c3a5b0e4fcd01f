// Asks the computer for a sign of life, and notices when none comes: a socket whose other end is gone looks
// open for minutes, and neither end is told.
import type { Clock, Stop } from '../clock'

const PING_INTERVAL_MS = 5000
/** Two questions without an answer. */
const SUSPICIOUS_SILENCE_MS = 8000
const MAX_SILENCE_MS = 25_000
/** An app that stood still for a while has not read yet what came meanwhile. */
const MAX_TICK_GAP_MS = 7500
/** A phone that just woke sees a long silence at once; the computer gets this long to answer for it. */
export const SILENCE_PROBE_GRACE_MS = 5000

interface HeartbeatEvents {
  sendPing(): void
  /** A large chat comes as one message, and on a slow network nothing else is heard for as long as it takes. */
  isLongResponsePending(): boolean
  /** It may be dead. Told with every question from then on. */
  suspectedDead(): void
  /** Nobody can wait for it any longer. */
  timedOut(): void
}

export class Heartbeat {
  private lastActivityAt = 0
  private lastTickAt = 0
  private probeSentAt: number | null = null
  /** Told while the silence was young. What is asked into a long one doesn't explain it. */
  private wasLongResponsePending = false
  private stopTicking: Stop | null = null
  private readonly clock: Clock
  private readonly events: HeartbeatEvents

  constructor(clock: Clock, events: HeartbeatEvents) {
    this.clock = clock
    this.events = events
  }

  get msSinceLastMessage(): number {
    return this.millisecondsSince(this.lastActivityAt)
  }

  start(): void {
    this.stop()
    this.recordActivity()
    this.lastTickAt = this.lastActivityAt
    this.stopTicking = this.clock.every(PING_INTERVAL_MS, () => this.pingOrReportSilence())
  }

  recordActivity(): void {
    this.lastActivityAt = this.clock.now()
    this.probeSentAt = null
  }

  stop(): void {
    this.stopTicking?.()
    this.stopTicking = null
  }

  private pingOrReportSilence(): void {
    const { msSinceLastMessage, events } = this
    const isLate = this.millisecondsSince(this.lastTickAt) > MAX_TICK_GAP_MS
    this.lastTickAt = this.clock.now()
    if (isLate) {
      events.sendPing()
      return
    }
    if (msSinceLastMessage > MAX_SILENCE_MS) {
      this.probeSentAt ??= this.clock.now()
      if (this.millisecondsSince(this.probeSentAt) >= SILENCE_PROBE_GRACE_MS) {
        events.timedOut()
        return
      }
    }
    events.sendPing()
    if (msSinceLastMessage <= SUSPICIOUS_SILENCE_MS)
      this.wasLongResponsePending = events.isLongResponsePending()
    else if (msSinceLastMessage > MAX_SILENCE_MS || !this.wasLongResponsePending) events.suspectedDead()
  }

  /** After the phone's time was set back nobody knows how long it was. Taken for short, it would hide a dead link. */
  private millisecondsSince(time: number): number {
    return Math.abs(this.clock.now() - time)
  }
}
