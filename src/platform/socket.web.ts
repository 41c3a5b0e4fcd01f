// Browsers can't send headers when they open a WebSocket.
import { connectSocketHandlers, type OpenSocketFunction } from './socketEvents'

export const canSendSocketHeaders = false

export const openSocket: OpenSocketFunction = (url, _, handlers) =>
  connectSocketHandlers(new WebSocket(url), handlers)
