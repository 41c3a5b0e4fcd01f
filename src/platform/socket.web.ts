// Browsers open sockets by their address alone.
import { connectSocketHandlers, type OpenSocketFunction } from './socketEvents'

export const canSendSocketHeaders = false

export const openSocket: OpenSocketFunction = (url, _, events) =>
  connectSocketHandlers(new WebSocket(url), events)
