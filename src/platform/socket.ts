// The phone's own WebSocket client, which can put headers on the request that opens a socket.
import { follow, type OpenSocket } from './socketEvents'

export const canSendSocketHeaders = true

type SocketWithHeaders = new (
  url: string,
  protocols: undefined,
  options: { headers: Record<string, string> },
) => WebSocket

export const openSocket: OpenSocket = (url, headers, events) => {
  const Socket = WebSocket as unknown as SocketWithHeaders
  return follow(headers ? new Socket(url, undefined, { headers }) : new WebSocket(url), events)
}
