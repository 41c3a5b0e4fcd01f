// What the link needs from the phone that it runs on.
import type { Clock } from '../clock'
import type { PlatformHttpClient } from '../platformHttpClient'

export interface SocketEventHandlers {
  opened(): void
  received(text: string): void
  /** Only needed by callers that expect binary messages. */
  receivedBytes?(bytes: Uint8Array): void
  /** Called at most once, even if the socket never opened. `code` is 0 if the other end sent none. */
  closed(code: number): void
}

export interface PlatformSocket {
  readonly isOpen: boolean
  send(text: string): void
  /** Closes the socket without calling `closed`. */
  close(): void
}

export interface HttpAndSocketClient {
  clock: Clock
  http: PlatformHttpClient
  openSocket(
    url: string,
    headers: Record<string, string> | undefined,
    events: SocketEventHandlers,
  ): PlatformSocket
  /** Browsers can't set headers on a socket. They put a short-lived token into the URL instead. */
  canSendSocketHeaders: boolean
  /** Version of the app, sent to the computer in each handshake. */
  clientBuild: string
  /** Called with the computer's current time whenever a connection begins. */
  onServerTime?(at: number): void
}
