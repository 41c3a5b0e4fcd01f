// Pings the computer to notice dead connections. A socket can look open for minutes after the other end is gone.
import type { Clock, Stop } from '../clock'

const PING_INTERVAL_MS = 5000
/** After this time without a message, the connection may be dead, because a ping has had no response. */
const SUSPICIOUS_SILENCE_MS = 8000
const MAX_SILENCE_MS = 25_000
/** If two ticks are further apart than this, the app was suspended. It may not have read all messages yet. */
const MAX_TICK_GAP_MS = 7500
/**
 * After `MAX_SILENCE_MS`, the computer gets another ping and this much time to respond. The phone may have been asleep
 * during the silence.
 */
export const SILENCE_PROBE_GRACE_MS = 5000

interface HeartbeatEvents {
  sendPing(): void
  /** Whether a large response is due. A long chat arrives as one message, which blocks all others on a slow network. */
  isLargeResponsePending(): boolean
  /** The connection may be dead. Called again with every ping until a message arrives. */
  suspectedDead(): void
  /** The silence has lasted too long, whatever its reason. */
  timedOut(): void
}

export class Heartbeat {
  private lastActivityAt = 0
  private lastTickAt = 0
  private probeSentAt: number | null = null
  /**
   * Whether a large response was due when the silence began. A request that was sent later doesn't explain the silence.
   */
  private wasLargeResponsePending = false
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
      this.wasLargeResponsePending = events.isLargeResponsePending()
    else if (msSinceLastMessage > MAX_SILENCE_MS || !this.wasLargeResponsePending) events.suspectedDead()
  }

  /**
   * Returns the milliseconds since `time`. If the phone's clock was set back, the difference is negative. Its absolute
   * value is used, so that a dead connection is still noticed.
   */
  private millisecondsSince(time: number): number {
    return Math.abs(this.clock.now() - time)
  }
}
