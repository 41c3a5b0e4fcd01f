// One try to reach the computer: the handshake, then a socket that opens. It ends once, unless it is cancelled.
import type { Stop } from '../clock'
import type { LinkCredentials } from './desktopLink'
import { unreachableError } from './failures'
import { type NegotiateReply, type SocketTarget, socketTarget } from './handshake'
import type { LinkSocket, NetworkServices } from './network'

/** A computer that accepts connections and then says nothing must not hold the link for good. */
const TIMEOUT_MS = 20_000

export interface ConnectionAttemptCallbacks {
  negotiated(reply: NegotiateReply): void
  opened(socket: LinkSocket): void
  failed(failure: unknown): void
  /** After `opened`. */
  received(text: string): void
  closed(): void
}

export class ConnectionAttempt {
  private socket: LinkSocket | null = null
  private isFinished = false
  private readonly abort = new AbortController()
  private readonly stopTimer: Stop
  private readonly network: NetworkServices
  private readonly events: ConnectionAttemptCallbacks

  constructor(
    network: NetworkServices,
    credentials: LinkCredentials,
    warm: boolean,
    events: ConnectionAttemptCallbacks,
  ) {
    this.network = network
    this.events = events
    this.stopTimer = network.clock.after(TIMEOUT_MS, () => this.cancelAndReportFailure(unreachableError()))
    socketTarget(network, credentials, { signal: this.abort.signal, warm })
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
