// The desktop's only port. It accepts HTTP requests and WebSockets.
import { createServer, type IncomingMessage } from 'node:http'
import { createRequire } from 'node:module'
import type { AddressInfo, Socket } from 'node:net'
import type { EndpointRegistry } from './endpointRegistry.ts'
import type { RequestingDevice } from './endpoints.ts'
import type { FaultInjector } from './faultInjector.ts'
import { corsHeaders, parseRequestUrl, serveHttpRequests } from './http.ts'
import type { createWebAppHandler } from './webApp.ts'

// Bundlers that prefer browser code would replace this package with a stub. So load it with Node's own `require`.
const { WebSocketServer } = createRequire(import.meta.url)('ws') as typeof import('ws')

/**
 * Maximum size of a WebSocket message. Phones never send longer ones, and parsing one would block all other requests.
 */
const MAX_FRAME_BYTES = 8 * 1_048_576

interface Authenticator {
  authenticate(request: IncomingMessage): RequestingDevice | null
  authenticateSocket(request: IncomingMessage, url: URL): RequestingDevice | null
  /**
   * Whether our own browser app is served from this origin, for example by a development server. The desktop's own
   * origin isn't included.
   */
  isOurApp(origin: string): boolean
}

export interface DesktopServerDependencies {
  service: EndpointRegistry
  authenticator: Authenticator
  faults: FaultInjector
  webApp: ReturnType<typeof createWebAppHandler> | null
  logRequest(tag: string, outcome: 'answered' | 'refused' | 'lost'): void
}

export interface DesktopServer {
  port: number
  /** Starts to process requests. Before this call, they get no response. */
  serve(dependencies: DesktopServerDependencies): void
  dropConnections(): void
  close(): Promise<void>
}

export async function startDesktopServer(host: string, port: number): Promise<DesktopServer> {
  const server = createServer()
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES })
  const connections = new Set<Socket>()
  server.on('connection', connection => {
    connections.add(connection)
    connection.on('close', () => connections.delete(connection))
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      const isPortTaken = error.code === 'EADDRINUSE'
      reject(
        isPortTaken
          ? new Error(`Port ${port} is already taken. Choose another one: npm start -- --port ${port + 1}`)
          : error,
      )
    })
    server.listen(port, host, resolve)
  })

  return {
    port: (server.address() as AddressInfo).port,
    serve(dependencies) {
      const { service, authenticator, faults } = dependencies
      serveHttpRequests(server, dependencies)
      server.on('upgrade', (request, stream, head) => {
        // A phone that disconnects before the upgrade must not crash the desktop.
        stream.on('error', () => stream.destroy())
        const refuse = (status: number) =>
          stream.end(`HTTP/1.1 ${status} Refused\r\nConnection: close\r\n\r\n`)
        faults.whenNotStalled(() => {
          // Browsers don't apply CORS to WebSockets, so any website could open one to this machine. Check the origin
          // here instead.
          if (!corsHeaders(request, authenticator.isOurApp)) return refuse(403)
          const url = parseRequestUrl(request)
          const route = url && service.findSocketRoute(url.pathname)
          if (!route) return refuse(404)
          const caller = authenticator.authenticateSocket(request, url)
          if (!caller) return refuse(401)
          const status = route.rejectionStatus?.(url)
          if (status) return refuse(status)
          sockets.handleUpgrade(request, stream, head, socket => route.connect(socket, caller, url))
        })
      })
    },
    dropConnections() {
      for (const socket of sockets.clients) socket.terminate()
      for (const connection of connections) connection.destroy()
    },
    close() {
      const closed = new Promise<void>(resolve => server.close(() => resolve()))
      for (const connection of connections) connection.destroy()
      return closed
    },
  }
}
