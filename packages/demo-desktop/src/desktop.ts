// One run of the desktop: its memory, its areas and the server they answer through.
import { randomUUID } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import { createRequire } from 'node:module'
import type { AddressInfo } from 'node:net'
import type { WebSocket } from 'ws'
import { Agents } from './agent/agents.ts'
import { attachmentsArea } from './areas/attachments.ts'
import { conversationsArea } from './areas/conversations.ts'
import { filesArea } from './areas/files.ts'
import { gitArea } from './areas/git.ts'
import { guestShareArea } from './areas/guestShare.ts'
import { handshakeArea, refuseUpgrade } from './areas/handshake.ts'
import { Pairing, pairingArea } from './areas/pairing.ts'
import { providersArea } from './areas/providers.ts'
import { openSettings, settingsArea } from './areas/settings.ts'
import { shellArea } from './areas/shell.ts'
import { threadCommands } from './areas/threadCommands.ts'
import { threadsArea } from './areas/threads.ts'
import { type Clock, faster } from './clock.ts'
import { Memory } from './keep.ts'
import { Disk } from './machine/disk.ts'
import { Git } from './machine/git.ts'
import { makeProjectFiles } from './samples/projectFiles.ts'
import { sampleWorkspace } from './samples/workspace.ts'
import type { Area, Caller } from './service/area.ts'
import { answerHttp, headersForOrigin } from './service/http.ts'
import type { Receipts } from './service/receipts.ts'
import { joinAreas, type Service } from './service/service.ts'
import { answerSocket } from './service/socket.ts'
import type { Trouble } from './service/trouble.ts'
import { webApp } from './service/webApp.ts'
import { Workspace } from './workspace/workspace.ts'

// Taken through Node itself: bundlers that prefer browser code would hand out a stub.
const { WebSocketServer } = createRequire(import.meta.url)('ws') as typeof import('ws')

export interface DesktopPlace {
  /** Everything the desktop keeps lies in here. */
  folder: string
  host: string
  port: number
  /** The built browser app. */
  web: string | null
  /** Origins of our own app when it is served from elsewhere, as by a development server. */
  appOrigins: Set<string>
  clock: Clock
  /** How much faster than in life the agents work. */
  speed: number
  trouble: Trouble
  receipts: Receipts
}

export interface Desktop {
  port: number
  pairing: Pairing
  workspace: Workspace
  agents: Agents
  service: Service
  dropEveryLink(): void
  close(): Promise<void>
}

export async function openDesktop(place: DesktopPlace): Promise<Desktop> {
  const { clock, trouble, receipts } = place
  // The port first: whoever can't have it must not touch the folder of the desktop that has it.
  const server = createServer()
  await listen(server, place)

  const memory = new Memory(place.folder, clock)
  const pairing = new Pairing(memory, clock)
  const disk = new Disk(place.folder)
  makeProjectFiles(disk)
  const workspace = new Workspace(memory, disk, clock, () => sampleWorkspace(clock.now()))
  const agents = new Agents(workspace, place.speed === 1 ? clock : faster(clock, place.speed))
  const instanceId = randomUUID()

  const links = new Map<WebSocket, Caller>()
  const link: Area = {
    sockets: [
      {
        path: '/ws',
        admit: url => refuseUpgrade(url, instanceId),
        connect(socket, caller) {
          links.set(socket, caller)
          const leave = pairing.enter(caller.deviceId)
          socket.on('close', () => {
            links.delete(socket)
            leave()
          })
          answerSocket(socket, caller, { service, trouble, receipts, clock })
        },
      },
    ],
  }
  pairing.onRevoked(deviceId => {
    for (const [socket, caller] of links) if (caller.deviceId === deviceId) socket.close()
  })

  const settings = openSettings(memory)
  const providers = providersArea(settings, clock)
  const service = joinAreas(
    [
      link,
      handshakeArea(instanceId),
      pairingArea(pairing),
      shellArea(workspace),
      threadsArea(workspace),
      threadCommands(workspace, agents),
      conversationsArea(workspace, agents),
      attachmentsArea(place.folder, memory, workspace),
      providers,
      settingsArea(settings, providers.statuses),
      filesArea(workspace),
      gitArea(new Git(disk), workspace),
      guestShareArea(memory, workspace, agents, clock),
    ],
    { memory, clock, receipts },
  )

  const isOurApp = (origin: string) => place.appOrigins.has(origin)
  answerHttp(server, {
    trouble,
    route: service.route,
    callerOf: request => pairing.callerOf(request),
    isOurApp,
    webApp: place.web ? webApp(place.web) : null,
    note: (tag, outcome) => receipts.note({ tag, payload: {}, at: clock.now(), outcome }),
  })
  const sockets = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request, stream, head) => {
    // A phone that gives up before the upgrade must not take the desktop down.
    stream.on('error', () => stream.destroy())
    const refuse = (status: number) => stream.end(`HTTP/1.1 ${status} Refused\r\nConnection: close\r\n\r\n`)
    trouble.whenAwake(() => {
      const url = new URL(request.url ?? '/', 'http://desktop')
      const route = service.socket(url.pathname)
      if (!route) return refuse(404)
      if (!headersForOrigin(request, isOurApp)) return refuse(403)
      const caller = pairing.callerOfSocket(request, url)
      if (!caller) return refuse(401)
      const status = route.admit?.(url)
      if (status) return refuse(status)
      sockets.handleUpgrade(request, stream, head, socket => route.connect(socket, caller, url))
    })
  })

  return {
    port: (server.address() as AddressInfo).port,
    pairing,
    workspace,
    agents,
    service,
    dropEveryLink() {
      for (const socket of sockets.clients) socket.terminate()
    },
    async close() {
      agents.close()
      service.close()
      for (const socket of sockets.clients) socket.terminate()
      const closed = new Promise(resolve => server.close(resolve))
      server.closeAllConnections()
      await closed
      memory.close()
    },
  }
}

function listen(server: Server, { host, port }: DesktopPlace): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      reject(
        error.code === 'EADDRINUSE' ? new Error(`Port ${port} is already taken; choose another one.`) : error,
      ),
    )
    server.listen(port, host, resolve)
  })
}
