// One try to reach the computer: the handshake, then a socket that opens. It ends once, unless it is cancelled.
import type { Stop } from '../clock'
import type { LinkCredentials } from './desktopLink'
import { unreachable } from './failures'
import { type NegotiateReply, type SocketTarget, socketTarget } from './handshake'
import type { LinkNetwork, LinkSocket } from './network'

/** A computer that accepts connections and then says nothing must not hold the link for good. */
const LIMIT_MS = 20_000

export interface ApproachEvents {
  negotiated(reply: NegotiateReply): void
  opened(socket: LinkSocket): void
  failed(failure: unknown): void
  /** After `opened`. */
  received(text: string): void
  closed(): void
}

export class Approach {
  private socket: LinkSocket | null = null
  /**
   * True once the socket has opened, the try has failed or it was cancelled. From then on `failed`
   * can't be reported.
   */
  private settled = false
  private readonly abort = new AbortController()
  private readonly stopTimer: Stop
  private readonly network: LinkNetwork
  private readonly events: ApproachEvents

  constructor(network: LinkNetwork, credentials: LinkCredentials, warm: boolean, events: ApproachEvents) {
    this.network = network
    this.events = events
    // One limit covers both steps: after a handshake of 15 seconds, the socket has 5 left to open.
    this.stopTimer = network.clock.after(LIMIT_MS, () => this.fail(unreachable()))
    socketTarget(network, credentials, { signal: this.abort.signal, warm })
      .then(({ reply, target }) => {
        // The handshake may still resolve after a cancel or the timeout. A socket opened then
        // would outlive the try.
        if (this.settled) return
        events.negotiated(reply)
        this.openSocket(target)
      })
      .catch(failure => this.fail(failure))
  }

  get isShakingHands(): boolean {
    return this.socket === null
  }

  cancel(): void {
    // After `opened` this does nothing, so whoever received the socket there has to close it.
    if (this.settled) return
    this.settle()
    this.socket?.close()
  }

  private openSocket({ url, headers }: SocketTarget): void {
    const socket = this.network.openSocket(url, headers, {
      opened: () => {
        this.settle()
        this.events.opened(socket)
      },
      received: this.events.received,
      closed: () => {
        // A socket that closes before the try is settled never opened, so that counts as a
        // failure.
        if (this.settled) this.events.closed()
        else this.fail(unreachable())
      },
    })
    this.socket = socket
  }

  private fail(failure: unknown): void {
    if (this.settled) return
    // Settling comes before the report, so neither the aborted handshake nor the closing socket
    // can report a second failure.
    this.cancel()
    this.events.failed(failure)
  }

  private settle(): void {
    this.settled = true
    this.stopTimer()
    this.abort.abort()
  }
}
