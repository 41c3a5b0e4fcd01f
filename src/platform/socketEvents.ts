// One socket as its owner sees it, whichever client opened it.
export interface WebSocketEventHandlers {
  opened(): void
  received(text: string): void
  /** For whoever expects more than text. */
  receivedBytes?(bytes: Uint8Array): void
  /** 0 when the other side gave no code. */
  closed(code: number): void
}

export interface SocketConnection {
  readonly isOpen: boolean
  send(text: string): void
  close(): void
}

export type OpenSocketFunction = (
  url: string,
  headers: Record<string, string> | undefined,
  events: WebSocketEventHandlers,
) => SocketConnection

export function connectSocketHandlers(socket: WebSocket, handlers: WebSocketEventHandlers): SocketConnection {
  socket.binaryType = 'arraybuffer'
  socket.onopen = () => handlers.opened()
  socket.onmessage = ({ data }) => {
    if (typeof data === 'string') handlers.received(data)
    else handlers.receivedBytes?.(new Uint8Array(data))
  }
  socket.onclose = ({ code }) => handlers.closed(code ?? 0)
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
