// Keeps one socket to the computer open: builds it, notices when it dies, builds it again, and after a sleep or a
// silence prepares a second one beside it, so that nobody sees the link drop.
import type { Stop } from '../clock'
import { Approach, type ApproachEvents } from './approach'
import type { LinkCredentials, LinkState, WakeKind } from './desktopLink'
import { TarnRpcError, TarnUnauthorizedError, UPDATE } from './failures'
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
/** So long a silent socket is kept beside its successor. */
const LONGEST_MESSAGE_MS = 300_000

const isAnswer = (failure: unknown): failure is TarnRpcError =>
  failure instanceof TarnRpcError && failure.delivery === 'refused'

interface LifelineEvents {
  changed(state: LinkState): void
  received(text: string): void
  /** What was asked over the old socket will not be answered. */
  lost(): void
  /** The socket fell silent. What was asked over it is answered if it speaks again. */
  leftBehind(): void
  /** It did, and serves on in place of its successor. */
  takenBack(): void
  /** It never will. */
  forgotten(): void
  /** Whether an answer is due that may be long. */
  expectsMuch(): boolean
  /** Whether something that was left behind is still to be asked for anew: until then only the silent socket brings it. */
  asksLater(): boolean
  /** A new socket serves; it `replaced` one without the state leaving "open", or follows a gap. */
  ready(how: 'replaced' | 'after a gap'): void
}

// Listeners may wake or dispose the link from inside any event. So each step first finishes its own change and
// tells others last.
export class Lifeline {
  state: LinkState = 'connecting'
  negotiated: NegotiateReply | null = null
  /** What the computer said last. */
  isOutdated = false
  private socket: LinkSocket | null = null
  /**
   * Fell silent while a long answer was due: on a slow network that is no sign of death. Its successor asks for the
   * same, and whichever brings it first serves on.
   */
  private silentSocket: LinkSocket | null = null
  private stopSilentSocket: Stop | null = null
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
    this.heartbeat = new Heartbeat(network.clock, {
      ping: () => this.send(PING),
      expectsMuch: () => events.expectsMuch(),
      doubted: () => {
        if (!this.stopWarmResume) this.resumeWarm('long', 'silent')
      },
      silent: () => this.reset('silent'),
    })
    this.connect()
  }

  /** The socket may be dead, and another one is on its way. Whichever speaks first ends that. */
  get isDoubted(): boolean {
    return this.stopWarmResume !== null
  }

  get quietMs(): number {
    return this.heartbeat.quietMs
  }

  /** False when the frame went nowhere. */
  send(frame: string): boolean {
    if (!this.socket?.isOpen) return false
    this.socket.send(frame)
    return true
  }

  wake(kind: WakeKind): void {
    if (this.disposed || this.state === 'unauthorized') return
    // Over another network, or after a long sleep, it can't speak again.
    if (kind === 'long') this.forgetSilentSocket()
    if (this.socket) {
      this.lookAgain()
      if (this.heartbeat.quietMs >= FRESH_MS) this.resumeWarm(kind)
    } else if (kind === 'long' || !this.approach?.isShakingHands) {
      this.reset()
    }
  }

  dispose(): void {
    this.disposed = true
    this.letGo()
    this.closeSilentSocket()
  }

  private connect(): void {
    this.approach = this.newApproach({
      opened: socket => {
        this.approach = null
        this.isOutdated = false
        this.serveOver(socket)
        this.setState('open')
        this.events.ready('after a gap')
      },
      failed: failure => {
        this.approach = null
        // Silence says nothing about its version.
        if (isAnswer(failure)) this.isOutdated = failure.code === UPDATE
        if (!(failure instanceof TarnUnauthorizedError)) {
          this.retryLater()
          return
        }
        this.setState('unauthorized')
        this.forgetSilentSocket()
      },
    })
    if (this.state === 'open') this.setState('offline')
    this.setState('connecting')
  }

  private newApproach({ opened, failed }: Pick<ApproachEvents, 'opened' | 'failed'>): Approach {
    let own: LinkSocket | null = null
    const isSilentOne = () => own !== null && own === this.silentSocket
    return new Approach(this.network, this.credentials, this.negotiated !== null, {
      failed,
      opened: socket => {
        own = socket
        opened(socket)
      },
      negotiated: reply => {
        this.negotiated = reply
      },
      received: text => {
        if (isSilentOne()) this.takeBack()
        this.heartbeat.heard()
        this.stopWarmResume?.()
        this.events.received(text)
        // Its successor has brought all that was due.
        if (this.silentSocket && !this.events.expectsMuch() && !this.events.asksLater())
          this.forgetSilentSocket()
      },
      closed: () => {
        if (isSilentOne()) {
          this.forgetSilentSocket()
          return
        }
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
  private reset(why: 'silent' | 'woken' = 'woken'): void {
    const tell = this.leaveSocket(why)
    this.letGo()
    this.failures = 0
    this.connect()
    tell()
  }

  /** Returns what is to be told of it once the next step is done. */
  private leaveSocket(why: 'silent' | 'woken'): () => void {
    const { socket, events } = this
    this.socket = null
    if (why === 'woken' || !socket || this.silentSocket || !events.expectsMuch()) {
      socket?.close()
      return () => events.lost()
    }
    this.silentSocket = socket
    this.stopSilentSocket = this.network.clock.after(LONGEST_MESSAGE_MS, () => this.forgetSilentSocket())
    return () => events.leftBehind()
  }

  private takeBack(): void {
    const socket = this.silentSocket
    if (!socket) return
    this.stopSilentSocket?.()
    this.silentSocket = null
    this.letGo()
    this.serveOver(socket)
    this.events.takenBack()
    this.setState('open')
  }

  private closeSilentSocket(): void {
    this.stopSilentSocket?.()
    this.silentSocket?.close()
    this.silentSocket = null
  }

  private forgetSilentSocket(): void {
    this.closeSilentSocket()
    this.events.forgotten()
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
  private resumeWarm(kind: WakeKind, why: 'silent' | 'woken' = 'woken'): void {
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
          const tell = this.leaveSocket(why)
          this.serveOver(socket)
          tell()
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
    this.forgetSilentSocket()
  }

  private setState(state: LinkState): void {
    if (this.state === state || this.disposed) return
    this.state = state
    this.events.changed(state)
  }
}
