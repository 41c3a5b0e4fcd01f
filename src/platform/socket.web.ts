// Browsers open sockets by their address alone.
import { follow, type OpenSocket } from './socketEvents'

export const canSendSocketHeaders = false

export const openSocket: OpenSocket = (url, _, events) => follow(new WebSocket(url), events)
