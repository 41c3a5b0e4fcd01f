// Keeps one socket to the computer open: builds it, notices when it dies, builds it again, and after a sleep or a
// silence prepares a second one beside it, so that nobody sees the link drop.
import type { Stop } from '../clock'
import { ConnectionAttempt, type ConnectionAttemptCallbacks } from './connectionAttempt'
import type { LinkCredentials, LinkState, WakeKind } from './desktopLink'
import { TarnRpcError, TarnUnauthorizedError, UPDATE_REQUIRED_CODE } from './failures'
import { PING_FRAME } from './frames'
import type { NegotiateReply } from './handshake'
import { Heartbeat } from './heartbeat'
import type { LinkSocket, NetworkServices } from './network'

const RETRY_BASE_MS = 500
const RETRY_MAX_MS = 15_000
/** An open link that was heard this recently needs no waking. */
const RECENT_MESSAGE_MS = 1000
/**
 * What a socket had received before the phone slept or changed its network is read only afterwards, and passes for a
 * sign of life. So a link that seems alive is looked at once more.
 */
const RECHECK_DELAY_MS = 1500
/** How long the old socket may take to answer after a short absence before a new one is prepared. */
const OLD_SOCKET_GRACE_MS = 120
/** So long a silent socket is kept beside its successor. */
const MAX_SILENT_SOCKET_MS = 300_000

const isComputerResponse = (failure: unknown): failure is TarnRpcError =>
  failure instanceof TarnRpcError && failure.delivery === 'refused'

interface ReconnectingSocketEvents {
  stateChanged(state: LinkState): void
  received(text: string): void
  /** What was asked over the old socket will not be answered. */
  disconnected(): void
  /** The socket fell silent. What was asked over it is answered if it speaks again. */
  suspended(): void
  /** It did, and serves on in place of its successor. */
  resumed(): void
  /** It never will. */
  silentSocketClosed(): void
  /** Whether an answer is due that may be long. */
  isLongResponsePending(): boolean
  /** Whether something that was left behind is still to be asked for anew: until then only the silent socket brings it. */
  hasStreamsToRestart(): boolean
  /** A new socket serves; it `replaced` one without the state leaving "open", or follows a gap. */
  connected(how: 'replaced' | 'after a gap'): void
}

// Listeners may wake or dispose the link from inside any event. So each step first finishes its own change and
// tells others last.
export class ReconnectingSocket {
  state: LinkState = 'connecting'
  negotiated: NegotiateReply | null = null
  /** What the computer said last. */
  isComputerOutdated = false
  private socket: LinkSocket | null = null
  /**
   * Fell silent while a long answer was due: on a slow network that is no sign of death. Its successor asks for the
   * same, and whichever brings it first serves on.
   */
  private silentSocket: LinkSocket | null = null
  private stopSilentSocketTimer: Stop | null = null
  private attempt: ConnectionAttempt | null = null
  private stopRetry: Stop | null = null
  private cancelReplacement: Stop | null = null
  private stopRecheck: Stop | null = null
  private failureCount = 0
  private disposed = false
  private readonly heartbeat: Heartbeat
  private readonly network: NetworkServices
  private readonly credentials: LinkCredentials
  private readonly events: ReconnectingSocketEvents

  constructor(network: NetworkServices, credentials: LinkCredentials, events: ReconnectingSocketEvents) {
    this.network = network
    this.credentials = credentials
    this.events = events
    this.heartbeat = new Heartbeat(network.clock, {
      sendPing: () => this.send(PING_FRAME),
      isLongResponsePending: () => events.isLongResponsePending(),
      suspectedDead: () => {
        if (!this.cancelReplacement) this.prepareReplacementSocket('long', 'silent')
      },
      timedOut: () => this.reset('silent'),
    })
    this.connect()
  }

  /** The socket may be dead, and another one is on its way. Whichever speaks first ends that. */
  get isPossiblyDead(): boolean {
    return this.cancelReplacement !== null
  }

  get msSinceLastMessage(): number {
    return this.heartbeat.msSinceLastMessage
  }

  /** False when the frame went nowhere. */
  send(frame: string): boolean {
    if (!this.socket?.isOpen) return false
    this.socket.send(frame)
    return true
  }

  wake(absence: WakeKind): void {
    if (this.disposed || this.state === 'unauthorized') return
    // Over another network, or after a long sleep, it can't speak again.
    if (absence === 'long') this.closeSilentSocketAndNotify()
    if (this.socket) {
      this.scheduleConnectionCheck()
      if (this.heartbeat.msSinceLastMessage >= RECENT_MESSAGE_MS) this.prepareReplacementSocket(absence)
    } else if (absence === 'long' || !this.attempt?.isHandshaking) {
      this.reset()
    }
  }

  dispose(): void {
    this.disposed = true
    this.disconnect()
    this.closeSilentSocket()
  }

  private connect(): void {
    this.attempt = this.createAttempt({
      opened: socket => {
        this.attempt = null
        this.isComputerOutdated = false
        this.activateSocket(socket)
        this.setState('open')
        this.events.connected('after a gap')
      },
      failed: failure => {
        this.attempt = null
        // Silence says nothing about its version.
        if (isComputerResponse(failure)) this.isComputerOutdated = failure.code === UPDATE_REQUIRED_CODE
        if (!(failure instanceof TarnUnauthorizedError)) {
          this.scheduleReconnect()
          return
        }
        this.setState('unauthorized')
        this.closeSilentSocketAndNotify()
      },
    })
    if (this.state === 'open') this.setState('offline')
    this.setState('connecting')
  }

  private createAttempt({
    opened,
    failed,
  }: Pick<ConnectionAttemptCallbacks, 'opened' | 'failed'>): ConnectionAttempt {
    let ownSocket: LinkSocket | null = null
    const isSilentSocket = () => ownSocket !== null && ownSocket === this.silentSocket
    return new ConnectionAttempt(this.network, this.credentials, this.negotiated !== null, {
      failed,
      opened: socket => {
        ownSocket = socket
        opened(socket)
      },
      negotiated: reply => {
        this.negotiated = reply
      },
      received: text => {
        if (isSilentSocket()) this.resumeSilentSocket()
        this.heartbeat.recordActivity()
        this.cancelReplacement?.()
        this.events.received(text)
        // Its successor has brought all that was due.
        if (this.silentSocket && !this.events.isLongResponsePending() && !this.events.hasStreamsToRestart())
          this.closeSilentSocketAndNotify()
      },
      closed: () => {
        if (isSilentSocket()) {
          this.closeSilentSocketAndNotify()
          return
        }
        // The phone just woke, or has another network: there is nothing to wait for.
        const isWaking = this.cancelReplacement !== null
        this.disconnect()
        if (isWaking) this.connect()
        else this.scheduleReconnect()
        this.events.disconnected()
      },
    })
  }

  private activateSocket(socket: LinkSocket): void {
    this.socket = socket
    this.failureCount = 0
    this.heartbeat.start()
  }

  private scheduleReconnect(): void {
    const delay = Math.min(RETRY_MAX_MS, RETRY_BASE_MS * 2 ** this.failureCount)
    this.failureCount++
    this.stopRetry = this.network.clock.after(delay, () => this.connect())
    this.setState('offline')
  }

  /** Gives up everything under way and starts over at once. */
  private reset(reason: 'silent' | 'woken' = 'woken'): void {
    const notify = this.detachSocketWithoutNotifying(reason)
    this.disconnect()
    this.failureCount = 0
    this.connect()
    notify()
  }

  /** Returns what is to be told of it once the next step is done. */
  private detachSocketWithoutNotifying(reason: 'silent' | 'woken'): () => void {
    const { socket, events } = this
    this.socket = null
    if (reason === 'woken' || !socket || this.silentSocket || !events.isLongResponsePending()) {
      socket?.close()
      return () => events.disconnected()
    }
    this.silentSocket = socket
    this.stopSilentSocketTimer = this.network.clock.after(MAX_SILENT_SOCKET_MS, () =>
      this.closeSilentSocketAndNotify(),
    )
    return () => events.suspended()
  }

  private resumeSilentSocket(): void {
    const socket = this.silentSocket
    if (!socket) return
    this.stopSilentSocketTimer?.()
    this.silentSocket = null
    this.disconnect()
    this.activateSocket(socket)
    this.events.resumed()
    this.setState('open')
  }

  private closeSilentSocket(): void {
    this.stopSilentSocketTimer?.()
    this.silentSocket?.close()
    this.silentSocket = null
  }

  private closeSilentSocketAndNotify(): void {
    this.closeSilentSocket()
    this.events.silentSocketClosed()
  }

  private disconnect(): void {
    this.stopRecheck?.()
    this.cancelReplacement?.()
    this.attempt?.cancel()
    this.attempt = null
    this.stopRetry?.()
    this.heartbeat.stop()
    this.socket?.close()
    this.socket = null
  }

  private scheduleConnectionCheck(): void {
    this.stopRecheck?.()
    this.stopRecheck = this.network.clock.after(RECHECK_DELAY_MS, () => {
      if (!this.cancelReplacement && this.heartbeat.msSinceLastMessage >= RECENT_MESSAGE_MS)
        this.prepareReplacementSocket('short')
    })
  }

  /** The old socket may be dead without anyone knowing. Whichever socket speaks first serves on. */
  private prepareReplacementSocket(absence: WakeKind, reason: 'silent' | 'woken' = 'woken'): void {
    this.cancelReplacement?.()
    if (!this.send(PING_FRAME)) {
      this.reset()
      return
    }
    let candidate: ConnectionAttempt | null = null
    const prepareCandidate = () => {
      candidate = this.createAttempt({
        opened: socket => {
          this.cancelReplacement = null
          this.stopRecheck?.()
          const notify = this.detachSocketWithoutNotifying(reason)
          this.activateSocket(socket)
          notify()
          this.events.connected('replaced')
        },
        failed: failure => {
          this.cancelReplacement = null
          if (failure instanceof TarnUnauthorizedError) this.disconnectAsUnauthorized()
        },
      })
    }
    const stopTimer =
      absence === 'short'
        ? this.network.clock.after(OLD_SOCKET_GRACE_MS, prepareCandidate)
        : prepareCandidate()
    this.cancelReplacement = () => {
      this.cancelReplacement = null
      stopTimer?.()
      candidate?.cancel()
    }
  }

  private disconnectAsUnauthorized(): void {
    this.setState('offline')
    this.disconnect()
    this.setState('unauthorized')
    this.events.disconnected()
    this.closeSilentSocketAndNotify()
  }

  private setState(state: LinkState): void {
    if (this.state === state || this.disposed) return
    this.state = state
    this.events.stateChanged(state)
  }
}
