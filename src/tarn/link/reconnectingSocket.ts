// Keeps a socket to the computer open and reconnects when it dies. After a sleep or a silence, it prepares a second
// socket next to the first, so that the link doesn't appear to be offline.
import type { Stop } from '../clock'
import { ConnectionAttempt, type ConnectionAttemptCallbacks } from './connectionAttempt'
import type { LinkCredentials, LinkState, WakeKind } from './desktopRpcLink'
import type { NegotiateReply } from './handshake'
import { Heartbeat } from './heartbeat'
import type { HttpAndSocketClient, PlatformSocket } from './platformNetwork'
import { TarnRpcError, TarnUnauthorizedError, UPDATE_REQUIRED_CODE } from './requestErrors'
import { PING_FRAME } from './rpcFrames'

const RETRY_BASE_MS = 500
const RETRY_MAX_MS = 15_000
/** If a message arrived this recently when the app wakes up, the link counts as alive for now. */
const RECENT_MESSAGE_MS = 1000
/**
 * Delay until a link that seems alive is checked again. After a sleep, the phone first reads old messages, which look
 * like a sign of life.
 */
const RECHECK_DELAY_MS = 1500
/** How long the old socket may take to answer after a short absence before a new one is prepared. */
const OLD_SOCKET_GRACE_MS = 120
/** How long a silent socket stays open next to its successor. */
const MAX_SILENT_SOCKET_MS = 300_000

const isComputerResponse = (failure: unknown): failure is TarnRpcError =>
  failure instanceof TarnRpcError && failure.delivery === 'refused'

interface ReconnectingSocketEvents {
  stateChanged(state: LinkState): void
  received(text: string): void
  /** Requests that were sent over the old socket will not be answered. */
  disconnected(): void
  /** The socket fell silent. Its requests will be answered only if it delivers again. */
  suspended(): void
  /** The silent socket delivered again, and is back in use instead of its successor. */
  resumed(): void
  /** The silent socket was closed. Its requests will not be answered. */
  silentSocketClosed(): void
  /** Whether the phone is waiting for a response that may be large. */
  isLargeResponsePending(): boolean
  /**
   * Whether a stream of the silent socket still has to be requested over the new socket. Until then, only the silent
   * socket can deliver it.
   */
  hasStreamsToRestart(): boolean
  /** A new socket is in use. "replaced" means that the link stayed open, "after a gap" that it was down in between. */
  connected(how: 'replaced' | 'after a gap'): void
}

// Each method completes its own change before it notifies the listeners, because they may call `reconnectIfNeeded` or
// `dispose`.
export class ReconnectingSocket {
  state: LinkState = 'connecting'
  negotiateReply: NegotiateReply | null = null
  /** Whether the computer's last response said that its version of Tarn is too old for this app. */
  isDesktopAppOutdated = false
  /**
   * True if the phone has tried to replace the current socket because it may be dead. False again when a message arrives
   * or another socket is in use.
   */
  isPossiblyDead = false
  private socket: PlatformSocket | null = null
  /**
   * A socket that fell silent while a large response was due. It may only be slow, so it stays open while a new socket
   * requests the same data. Whichever delivers first stays in use.
   */
  private silentSocket: PlatformSocket | null = null
  private stopSilentSocketTimer: Stop | null = null
  private attempt: ConnectionAttempt | null = null
  private stopRetry: Stop | null = null
  private cancelReplacement: Stop | null = null
  private stopRecheck: Stop | null = null
  private failureCount = 0
  private disposed = false
  private readonly heartbeat: Heartbeat
  private readonly network: HttpAndSocketClient
  private readonly credentials: LinkCredentials
  private readonly events: ReconnectingSocketEvents

  constructor(network: HttpAndSocketClient, credentials: LinkCredentials, events: ReconnectingSocketEvents) {
    this.network = network
    this.credentials = credentials
    this.events = events
    this.heartbeat = new Heartbeat(network.clock, {
      sendPing: () => this.send(PING_FRAME),
      isLargeResponsePending: () => events.isLargeResponsePending(),
      suspectedDead: () => {
        if (!this.cancelReplacement) this.openReplacementSocket('long', 'silent')
      },
      timedOut: () => this.reset('silent'),
    })
    this.connect()
  }

  get msSinceLastMessage(): number {
    return this.heartbeat.msSinceLastMessage
  }

  /** Returns false if the frame was dropped because the socket isn't open. */
  send(frame: string): boolean {
    if (!this.socket?.isOpen) return false
    this.socket.send(frame)
    return true
  }

  reconnectIfNeeded(interruption: WakeKind): void {
    if (this.disposed || this.state === 'unauthorized') return
    // After a network change or a long sleep, the silent socket can't deliver any more.
    if (interruption === 'long') this.closeSilentSocketAndNotify()
    if (this.socket) {
      this.scheduleConnectionCheck()
      if (this.heartbeat.msSinceLastMessage >= RECENT_MESSAGE_MS) this.openReplacementSocket(interruption)
    } else if (interruption === 'long' || !this.attempt?.isHandshaking) {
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
        this.isDesktopAppOutdated = false
        this.setCurrentSocket(socket)
        this.setState('open')
        this.events.connected('after a gap')
      },
      failed: failure => {
        this.attempt = null
        // Without a response, the computer's version is unknown, so `isDesktopAppOutdated` doesn't change.
        if (isComputerResponse(failure)) this.isDesktopAppOutdated = failure.code === UPDATE_REQUIRED_CODE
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
    let ownSocket: PlatformSocket | null = null
    const isSilentSocket = () => ownSocket !== null && ownSocket === this.silentSocket
    return new ConnectionAttempt(this.network, this.credentials, this.negotiateReply !== null, {
      failed,
      opened: socket => {
        ownSocket = socket
        opened(socket)
      },
      negotiated: reply => {
        this.negotiateReply = reply
      },
      received: text => {
        if (isSilentSocket()) this.switchBackToPreviousSocket()
        this.heartbeat.recordActivity()
        this.isPossiblyDead = false
        this.cancelReplacement?.()
        this.events.received(text)
        // Close the silent socket once the new one has delivered everything that was due.
        if (this.silentSocket && !this.events.isLargeResponsePending() && !this.events.hasStreamsToRestart())
          this.closeSilentSocketAndNotify()
      },
      closed: () => {
        if (isSilentSocket()) {
          this.closeSilentSocketAndNotify()
          return
        }
        // A new socket was already being prepared, so reconnect without a delay.
        const isBeingReplaced = this.cancelReplacement !== null
        this.disconnect()
        if (isBeingReplaced) this.connect()
        else this.scheduleReconnect()
        this.events.disconnected()
      },
    })
  }

  private setCurrentSocket(socket: PlatformSocket): void {
    this.socket = socket
    this.isPossiblyDead = false
    this.failureCount = 0
    this.heartbeat.start()
  }

  private scheduleReconnect(): void {
    const delay = Math.min(RETRY_MAX_MS, RETRY_BASE_MS * 2 ** this.failureCount)
    this.failureCount++
    this.stopRetry = this.network.clock.after(delay, () => this.connect())
    this.setState('offline')
  }

  /** Cancels everything in progress and reconnects at once. */
  private reset(reason: 'silent' | 'woken' = 'woken'): void {
    const notify = this.detachSocketAndDeferNotification(reason)
    this.disconnect()
    this.failureCount = 0
    this.connect()
    notify()
  }

  /** Takes the socket out of use. Call the returned function to notify the listeners when the next step is complete. */
  private detachSocketAndDeferNotification(reason: 'silent' | 'woken'): () => void {
    const { socket, events } = this
    this.socket = null
    if (reason === 'woken' || !socket || this.silentSocket || !events.isLargeResponsePending()) {
      socket?.close()
      return () => events.disconnected()
    }
    this.silentSocket = socket
    this.stopSilentSocketTimer = this.network.clock.after(MAX_SILENT_SOCKET_MS, () =>
      this.closeSilentSocketAndNotify(),
    )
    return () => events.suspended()
  }

  private switchBackToPreviousSocket(): void {
    const socket = this.silentSocket
    if (!socket) return
    this.stopSilentSocketTimer?.()
    this.silentSocket = null
    this.disconnect()
    this.setCurrentSocket(socket)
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
        this.openReplacementSocket('short')
    })
  }

  /** Prepares a new socket, because the old one may be dead without notice. Whichever responds first stays in use. */
  private openReplacementSocket(interruption: WakeKind, reason: 'silent' | 'woken' = 'woken'): void {
    this.cancelReplacement?.()
    if (!this.send(PING_FRAME)) {
      this.reset()
      return
    }
    this.isPossiblyDead = true
    let candidate: ConnectionAttempt | null = null
    const prepareCandidate = () => {
      candidate = this.createAttempt({
        opened: socket => {
          this.cancelReplacement = null
          this.stopRecheck?.()
          const notify = this.detachSocketAndDeferNotification(reason)
          this.setCurrentSocket(socket)
          notify()
          this.events.connected('replaced')
        },
        failed: failure => {
          this.cancelReplacement = null
          if (failure instanceof TarnUnauthorizedError) this.disconnectAsUnauthorized()
          // The phone may have woken up before its network. The user may be waiting, so try again soon.
          else if (reason === 'woken') this.scheduleConnectionCheck()
        },
      })
    }
    const stopTimer =
      interruption === 'short'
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
