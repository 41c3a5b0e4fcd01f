// Keeps one socket to the computer open: builds it, notices when it dies, builds it again, and after a sleep
// prepares a second one beside it, so that nobody sees the link drop.
import type { Stop } from '../clock'
import { Approach, type ApproachEvents } from './approach'
import type { LinkCredentials, LinkState, WakeKind } from './desktopLink'
import { TarnUnauthorizedError } from './failures'
import { PING } from './frames'
import type { NegotiateReply } from './handshake'
import { Heartbeat } from './heartbeat'
import type { LinkNetwork, LinkSocket } from './network'

const RETRY_BASE_MS = 500
const RETRY_MAX_MS = 15_000
/** An open link that was heard this recently needs no waking. */
const FRESH_MS = 1000
/**
 * What a socket had received before the phone slept or changed its network is read only afterwards, and passes for a
 * sign of life. So a link that seems alive is looked at once more.
 */
const SECOND_LOOK_MS = 1500
/** How long the old socket may take to answer after a short absence before a new one is prepared. */
const OLD_SOCKET_CHANCE_MS = 120

export interface LifelineEvents {
  changed(state: LinkState): void
  received(text: string): void
  /** What was asked over the old socket will not be answered. */
  lost(): void
  /** A new socket serves; it `replaced` one without the state leaving "open", or follows a gap. */
  ready(how: 'replaced' | 'after a gap'): void
}

// Listeners may wake or dispose the link from inside any event. So each step first finishes its own change and
// tells others last.
export class Lifeline {
  state: LinkState = 'connecting'
  negotiated: NegotiateReply | null = null
  private socket: LinkSocket | null = null
  private approach: Approach | null = null
  private stopRetry: Stop | null = null
  private stopWarmResume: Stop | null = null
  private stopSecondLook: Stop | null = null
  private failures = 0
  private disposed = false
  private readonly heartbeat: Heartbeat
  private readonly network: LinkNetwork
  private readonly credentials: LinkCredentials
  private readonly events: LifelineEvents

  constructor(network: LinkNetwork, credentials: LinkCredentials, events: LifelineEvents) {
    this.network = network
    this.credentials = credentials
    this.events = events
    this.heartbeat = new Heartbeat(
      network.clock,
      () => this.send(PING),
      () => this.reset(),
    )
    this.connect()
  }

  /** False when the frame went nowhere. */
  send(frame: string): boolean {
    if (!this.socket?.isOpen) return false
    this.socket.send(frame)
    return true
  }

  wake(kind: WakeKind): void {
    if (this.disposed || this.state === 'unauthorized') return
    if (this.state === 'open') {
      this.lookAgain()
      if (this.heartbeat.quietMs >= FRESH_MS) this.resumeWarm(kind)
    } else if (kind === 'long' || !this.approach?.isShakingHands) {
      this.reset()
    }
  }

  dispose(): void {
    this.disposed = true
    this.letGo()
  }

  private connect(): void {
    this.approach = this.newApproach({
      opened: socket => {
        this.approach = null
        this.serveOver(socket)
        this.setState('open')
        this.events.ready('after a gap')
      },
      failed: failure => {
        this.approach = null
        if (failure instanceof TarnUnauthorizedError) this.setState('unauthorized')
        else this.retryLater()
      },
    })
    if (this.state === 'open') this.setState('offline')
    this.setState('connecting')
  }

  private newApproach(outcome: Pick<ApproachEvents, 'opened' | 'failed'>): Approach {
    return new Approach(this.network, this.credentials, this.negotiated !== null, {
      ...outcome,
      negotiated: reply => {
        this.negotiated = reply
      },
      received: text => {
        this.heartbeat.heard()
        this.stopWarmResume?.()
        this.events.received(text)
      },
      closed: () => {
        // The phone just woke, or has another network: there is nothing to wait for.
        const isWaking = this.stopWarmResume !== null
        this.letGo()
        if (isWaking) this.connect()
        else this.retryLater()
        this.events.lost()
      },
    })
  }

  private serveOver(socket: LinkSocket): void {
    this.socket = socket
    this.failures = 0
    this.heartbeat.start()
  }

  private retryLater(): void {
    const delay = Math.min(RETRY_MAX_MS, RETRY_BASE_MS * 2 ** this.failures)
    this.failures++
    this.stopRetry = this.network.clock.after(delay, () => this.connect())
    this.setState('offline')
  }

  /** Gives up everything under way and starts over at once. */
  private reset(): void {
    this.letGo()
    this.failures = 0
    this.connect()
    this.events.lost()
  }

  private letGo(): void {
    this.stopSecondLook?.()
    this.stopWarmResume?.()
    this.approach?.cancel()
    this.approach = null
    this.stopRetry?.()
    this.heartbeat.stop()
    this.socket?.close()
    this.socket = null
  }

  private lookAgain(): void {
    this.stopSecondLook?.()
    this.stopSecondLook = this.network.clock.after(SECOND_LOOK_MS, () => {
      if (!this.stopWarmResume && this.heartbeat.quietMs >= FRESH_MS) this.resumeWarm('short')
    })
  }

  /** The old socket may be dead without anyone knowing. Whichever socket speaks first serves on. */
  private resumeWarm(kind: WakeKind): void {
    this.stopWarmResume?.()
    if (!this.send(PING)) {
      this.reset()
      return
    }
    let spare: Approach | null = null
    const prepare = () => {
      spare = this.newApproach({
        opened: socket => {
          this.stopWarmResume = null
          this.stopSecondLook?.()
          this.socket?.close()
          this.serveOver(socket)
          this.events.lost()
          this.events.ready('replaced')
        },
        failed: failure => {
          this.stopWarmResume = null
          if (failure instanceof TarnUnauthorizedError) this.giveUp()
        },
      })
    }
    const stopTimer = kind === 'short' ? this.network.clock.after(OLD_SOCKET_CHANCE_MS, prepare) : prepare()
    this.stopWarmResume = () => {
      this.stopWarmResume = null
      stopTimer?.()
      spare?.cancel()
    }
  }

  private giveUp(): void {
    this.setState('offline')
    this.letGo()
    this.setState('unauthorized')
    this.events.lost()
  }

  private setState(state: LinkState): void {
    if (this.state === state || this.disposed) return
    this.state = state
    this.events.changed(state)
  }
}
