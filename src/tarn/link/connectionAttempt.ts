// One attempt to connect to the computer: the handshake, then opening the socket. Calls `opened` or `failed` once, or
// neither if it is cancelled.
import type { Stop } from '../clock'
import type { LinkCredentials } from './desktopRpcLink'
import { type NegotiateReply, type SocketTarget, socketTarget } from './handshake'
import type { HttpAndSocketClient, PlatformSocket } from './platformNetwork'
import { unreachableError } from './requestErrors'

/**
 * Time limit for the handshake and the opening of the socket. A computer that accepts connections but never responds
 * must not block the link forever.
 */
const TIMEOUT_MS = 20_000

export interface ConnectionAttemptCallbacks {
  negotiated(reply: NegotiateReply): void
  opened(socket: PlatformSocket): void
  failed(failure: unknown): void
  /** Called only after `opened`. */
  received(text: string): void
  closed(): void
}

export class ConnectionAttempt {
  private socket: PlatformSocket | null = null
  private isFinished = false
  private readonly abort = new AbortController()
  private readonly stopTimer: Stop
  private readonly network: HttpAndSocketClient
  private readonly events: ConnectionAttemptCallbacks

  constructor(
    network: HttpAndSocketClient,
    credentials: LinkCredentials,
    hasRespondedBefore: boolean,
    events: ConnectionAttemptCallbacks,
  ) {
    this.network = network
    this.events = events
    this.stopTimer = network.clock.after(TIMEOUT_MS, () => this.cancelAndReportFailure(unreachableError()))
    socketTarget(network, credentials, { signal: this.abort.signal, hasRespondedBefore })
      .then(({ reply, target }) => {
        if (this.isFinished) return
        events.negotiated(reply)
        this.openSocket(target)
      })
      .catch(failure => this.cancelAndReportFailure(failure))
  }

  get isHandshaking(): boolean {
    return this.socket === null
  }

  cancel(): void {
    if (this.isFinished) return
    this.markFinished()
    this.socket?.close()
  }

  private openSocket({ url, headers }: SocketTarget): void {
    const socket = this.network.openSocket(url, headers, {
      opened: () => {
        this.markFinished()
        this.events.opened(socket)
      },
      received: this.events.received,
      closed: () => {
        if (this.isFinished) this.events.closed()
        else this.cancelAndReportFailure(unreachableError())
      },
    })
    this.socket = socket
  }

  private cancelAndReportFailure(failure: unknown): void {
    if (this.isFinished) return
    this.cancel()
    this.events.failed(failure)
  }

  private markFinished(): void {
    this.isFinished = true
    this.stopTimer()
    this.abort.abort()
  }
}
