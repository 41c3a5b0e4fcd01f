// The one port through which everything comes in: HTTP, and sockets that begin as HTTP.
import { createServer, type IncomingMessage } from 'node:http'
import { createRequire } from 'node:module'
import type { AddressInfo, Socket } from 'node:net'
import type { Caller } from './area.ts'
import { addressOf, answerHttp, headersForOrigin } from './http.ts'
import type { Service } from './service.ts'
import type { Trouble } from './trouble.ts'
import type { webApp } from './webApp.ts'

// Taken through Node itself: bundlers that prefer browser code would hand out a stub.
const { WebSocketServer } = createRequire(import.meta.url)('ws') as typeof import('ws')

/** Larger than anything that phones say. A frame is read in one go, and everybody waits for that. */
const LARGEST_FRAME = 8 * 1_048_576

interface Doorkeeper {
  callerOf(request: IncomingMessage): Caller | null
  callerOfSocket(request: IncomingMessage, url: URL): Caller | null
  /** Whether a browser page of this origin is our own app, served from somewhere else. */
  isOurApp(origin: string): boolean
}

export interface Inside {
  service: Service
  keeper: Doorkeeper
  trouble: Trouble
  webApp: ReturnType<typeof webApp> | null
  note(tag: string, outcome: 'answered' | 'refused' | 'lost'): void
}

export interface Door {
  port: number
  /** Until then callers wait. */
  open(inside: Inside): void
  dropEverySocket(): void
  close(): Promise<void>
}

export async function takePort(host: string, port: number): Promise<Door> {
  const server = createServer()
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LARGEST_FRAME })
  const connections = new Set<Socket>()
  server.on('connection', connection => {
    connections.add(connection)
    connection.on('close', () => connections.delete(connection))
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      const taken = error.code === 'EADDRINUSE'
      reject(
        taken
          ? new Error(`Port ${port} is already taken. Choose another one: npm start -- --port ${port + 1}`)
          : error,
      )
    })
    server.listen(port, host, resolve)
  })

  return {
    port: (server.address() as AddressInfo).port,
    open(inside) {
      const { service, keeper, trouble } = inside
      answerHttp(server, inside)
      server.on('upgrade', (request, stream, head) => {
        // A phone that gives up before the upgrade must not take the desktop down.
        stream.on('error', () => stream.destroy())
        const refuse = (status: number) =>
          stream.end(`HTTP/1.1 ${status} Refused\r\nConnection: close\r\n\r\n`)
        trouble.whenAwake(() => {
          // Pages of other sites may open sockets to this machine, and no browser asks first.
          if (!headersForOrigin(request, keeper.isOurApp)) return refuse(403)
          const url = addressOf(request)
          const route = url && service.socket(url.pathname)
          if (!route) return refuse(404)
          const caller = keeper.callerOfSocket(request, url)
          if (!caller) return refuse(401)
          const status = route.admit?.(url)
          if (status) return refuse(status)
          sockets.handleUpgrade(request, stream, head, socket => route.connect(socket, caller, url))
        })
      })
    },
    dropEverySocket() {
      for (const socket of sockets.clients) socket.terminate()
    },
    close() {
      const closed = new Promise<void>(resolve => server.close(() => resolve()))
      for (const connection of connections) connection.destroy()
      return closed
    },
  }
}
