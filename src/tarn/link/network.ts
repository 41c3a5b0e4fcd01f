// What the link is handed by the phone it runs on.
import type { Clock } from '../clock'
import type { PlatformHttpClient } from '../platformFetch'

export interface SocketEventHandlers {
  opened(): void
  received(text: string): void
  /** For whoever expects more than text. */
  receivedBytes?(bytes: Uint8Array): void
  /** At most once, and also when the socket never opened. 0 when the other side gave no code. */
  closed(code: number): void
}

export interface LinkSocket {
  readonly isOpen: boolean
  send(text: string): void
  /** No event follows. */
  close(): void
}

export interface NetworkServices {
  clock: Clock
  http: PlatformHttpClient
  openSocket(
    url: string,
    headers: Record<string, string> | undefined,
    events: SocketEventHandlers,
  ): LinkSocket
  /** Browsers can't put headers on a socket: there the address carries a short-lived token instead. */
  canSendSocketHeaders: boolean
  /** The app's version, by which the computer knows what it talks to. */
  clientBuild: string
  /** What time it is on the computer, as each connection begins. */
  onServerTime?(at: number): void
}
