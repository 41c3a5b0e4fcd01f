// The phone's own WebSocket client, which can put headers on the request that opens a socket.
import { connectSocketHandlers, type OpenSocketFunction } from './socketEvents'

export const canSendSocketHeaders = true

type SocketWithHeaders = new (
  url: string,
  protocols: undefined,
  options: { headers: Record<string, string> },
) => WebSocket

export const openSocket: OpenSocketFunction = (url, headers, handlers) => {
  const Socket = WebSocket as unknown as SocketWithHeaders
  return connectSocketHandlers(
    headers ? new Socket(url, undefined, { headers }) : new WebSocket(url),
    handlers,
  )
}
