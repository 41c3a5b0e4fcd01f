// The same interface for the WebSocket clients of phones and browsers.
export interface WebSocketEventHandlers {
  opened(): void
  received(text: string): void
  /** Receives binary messages. Most connections only use text. */
  receivedBytes?(bytes: Uint8Array): void
  /** 0 if the other side sent no code. */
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
  handlers: WebSocketEventHandlers,
) => SocketConnection

export function connectSocketHandlers(socket: WebSocket, handlers: WebSocketEventHandlers): SocketConnection {
  socket.binaryType = 'arraybuffer'
  socket.onopen = () => handlers.opened()
  socket.onmessage = ({ data }) => {
    if (typeof data === 'string') handlers.received(data)
    else handlers.receivedBytes?.(new Uint8Array(data))
  }
  socket.onclose = ({ code }) => handlers.closed(code ?? 0)
  // Errors are handled by `onclose`, which always follows. Without this listener, some clients would report them as
  // uncaught.
  socket.onerror = () => {}
  return {
    get isOpen() {
      return socket.readyState === 1
    },
    send: text => socket.send(text),
    close() {
      // Remove the handlers, so that the socket reports nothing after this call.
      socket.onmessage = socket.onclose = null
      // Android ignores `close` while the socket is connecting, so close it again when it opens.
      socket.onopen = () => socket.close()
      try {
        socket.close()
      } catch {
        // Closing fails if the socket was never connected. Ignore that.
      }
    },
  }
}
