// A phone's network for tests in Node.js: real requests and sockets, with a clock that the test provides.
import { createRequire } from 'node:module'
import type { Clock } from '../clock'
import type { HttpAndSocketClient } from '../link/platformNetwork'
import { createPlatformHttpClient } from '../platformHttpClient'

// Load `ws` through Node.js itself. Bundlers that prefer browser code would replace it with a stub.
const { WebSocket } = createRequire(import.meta.url)('ws') as typeof import('ws')

export function nodeNetwork(clock: Clock): HttpAndSocketClient {
  return {
    clock,
    http: createPlatformHttpClient({
      clock,
      standard: (input, init) => fetch(input, init),
      loadNative: async () => null,
    }),
    canSendSocketHeaders: true,
    clientBuild: '1.0.17',
    openSocket(url, headers, events) {
      const socket = new WebSocket(url, { ...(headers && { headers }), handshakeTimeout: 0 })
      socket.on('open', () => events.opened())
      socket.on('message', (data, isBinary) => {
        if (isBinary) events.receivedBytes?.(new Uint8Array(data as Buffer))
        else events.received(String(data))
      })
      socket.on('close', code => events.closed(code))
      socket.on('error', () => {})
      return {
        get isOpen() {
          return socket.readyState === WebSocket.OPEN
        },
        send: text => socket.send(text),
        close() {
          socket.removeAllListeners()
          socket.on('error', () => {})
          socket.terminate()
        },
      }
    },
  }
}
