// One socket as its owner sees it, whichever client opened it.
export interface SocketEvents {
  opened(): void
  received(text: string): void
  /** For whoever expects more than text. */
  receivedBytes?(bytes: Uint8Array): void
  /** 0 when the other side gave no code. */
  closed(code: number): void
}

export interface OpenedSocket {
  readonly isOpen: boolean
  send(text: string): void
  close(): void
}

export type OpenSocket = (
  url: string,
  headers: Record<string, string> | undefined,
  events: SocketEvents,
) => OpenedSocket

export function follow(socket: WebSocket, events: SocketEvents): OpenedSocket {
  socket.binaryType = 'arraybuffer'
  socket.onopen = () => events.opened()
  socket.onmessage = ({ data }) => {
    if (typeof data === 'string') events.received(data)
    else events.receivedBytes?.(new Uint8Array(data))
  }
  socket.onclose = ({ code }) => events.closed(code ?? 0)
  // A close follows every error; without a listener some clients report the error as uncaught.
  socket.onerror = () => {}
  return {
    get isOpen() {
      return socket.readyState === 1
    },
    send: text => socket.send(text),
    close() {
      // Clients still report the close of a socket that was given up, and old messages before it.
      socket.onopen = socket.onmessage = socket.onclose = null
      try {
        socket.close()
      } catch {
        // It was never connected.
      }
    },
  }
}
