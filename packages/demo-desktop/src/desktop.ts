// One run of the desktop: its memory, its areas and the server they answer through.
import { randomUUID } from 'node:crypto'
import { Agents } from './agent/agents.ts'
import { appIconsArea } from './areas/appIcons.ts'
import { attachedBytes, attachmentsArea, openAttachments } from './areas/attachments.ts'
import { automationsArea, type KeptAutomations, openAutomations } from './areas/automations.ts'
import { computerArea } from './areas/computer.ts'
import { computerHistoryArea } from './areas/computerHistory.ts'
import { connectorsArea } from './areas/connectors.ts'
import { conversationsArea } from './areas/conversations.ts'
import { devServersArea } from './areas/devServers.ts'
import { filesArea } from './areas/files.ts'
import { gitArea } from './areas/git.ts'
import { guestShareArea } from './areas/guestShare.ts'
import { handshakeArea } from './areas/handshake.ts'
import { APPS_SERVER, hostedAppsArea } from './areas/hostedApps.ts'
import { libraryArea } from './areas/library.ts'
import { linkArea } from './areas/link.ts'
import { mediaArea } from './areas/media.ts'
import { Pairing, pairingArea } from './areas/pairing.ts'
import { pluginMarketsArea } from './areas/pluginMarkets.ts'
import { previewsArea } from './areas/previews.ts'
import { projectAgentsArea } from './areas/projectAgents.ts'
import { providersArea } from './areas/providers.ts'
import { reportsArea } from './areas/reports.ts'
import { serverBrowserArea } from './areas/serverBrowser.ts'
import { servicePluginsArea } from './areas/servicePlugins.ts'
import { openSettings, settingsArea } from './areas/settings.ts'
import { shellArea } from './areas/shell.ts'
import { SignInPages } from './areas/signInPages.ts'
import { skillsArea } from './areas/skills.ts'
import { spaceArea } from './areas/space.ts'
import { tarnbotRoomsArea } from './areas/tarnbotRooms.ts'
import { threadCommands } from './areas/threadCommands.ts'
import { threadsArea } from './areas/threads.ts'
import { todosArea } from './areas/todos.ts'
import { type Clock, faster } from './clock.ts'
import { ProjectAgents } from './companions/projectAgents.ts'
import { Rooms } from './companions/rooms.ts'
import { Memory } from './keep.ts'
import { Disk } from './machine/disk.ts'
import { Git } from './machine/git.ts'
import { plainly } from './plain.ts'
import { makeHubFiles, sampleHubs } from './samples/hubs.ts'
import { makeProjectFiles, sampleRepositories } from './samples/projectFiles.ts'
import { makeTarnbotFiles, sampleRooms, sampleTarnbots } from './samples/tarnbots.ts'
import { sampleWorkspace } from './samples/workspace.ts'
import { takePort } from './service/door.ts'
import type { Receipts } from './service/receipts.ts'
import { joinAreas, type Service } from './service/service.ts'
import type { Trouble } from './service/trouble.ts'
import { webApp } from './service/webApp.ts'
import { OpenFiles } from './workspace/openFiles.ts'
import { Workspace } from './workspace/workspace.ts'

interface DesktopPlace {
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
  /** Has only the habits that `plain.ts` names. */
  plain?: boolean
}

export interface Desktop {
  port: number
  pairing: Pairing
  workspace: Workspace
  agents: Agents
  automations: KeptAutomations
  companions: ProjectAgents
  rooms: Rooms
  service: Service
  dropEveryLink(): void
  close(): Promise<void>
}

export async function openDesktop(place: DesktopPlace): Promise<Desktop> {
  const { clock, trouble, receipts, plain = false } = place
  // The port first: whoever can't have it must not touch the folder of the desktop that has it.
  const door = await takePort(place.host, place.port)

  const memory = new Memory(place.folder, clock)
  const pairing = new Pairing(memory, clock)
  const disk = new Disk(place.folder)
  makeProjectFiles(disk)
  makeTarnbotFiles(disk)
  makeHubFiles(disk)
  const workspace = new Workspace(memory, disk, clock, () => sampleWorkspace(clock.now()))
  const openFiles = new OpenFiles(workspace)
  pairing.onRevoked(deviceId => openFiles.forget(deviceId))
  const agents = new Agents(workspace, place.speed === 1 ? clock : faster(clock, place.speed), id =>
    attachedBytes(place.folder, id),
  )
  const attachments = openAttachments(memory)
  const companions = new ProjectAgents(memory, workspace, agents, () => [
    ...sampleTarnbots(clock.now()),
    ...sampleHubs(clock.now()),
  ])
  const rooms = new Rooms(memory, companions, agents, () => sampleRooms(clock.now()))
  const automations = openAutomations(memory, clock)
  const settings = openSettings(memory)
  const providers = providersArea(settings, clock)
  const signIns = new SignInPages(clock, pairing)
  const connectors = connectorsArea(memory, settings, signIns)
  const hostedApps = hostedAppsArea(memory, settings, signIns, clock)
  const instanceId = randomUUID()
  const git = new Git(disk, trouble)
  const repositoryIn = sampleRepositories(disk, folder =>
    workspace.projects.now.some(({ workspaceRoot }) => workspaceRoot === folder),
  )

  const ownService = joinAreas(
    [
      handshakeArea(instanceId),
      linkArea(instanceId, pairing, () => ({ service, trouble, receipts, clock })),
      pairingArea(pairing),
      shellArea(workspace),
      threadsArea(workspace),
      threadCommands(workspace, agents, attachments, plain, ({ name, server }) =>
        server === APPS_SERVER ? hostedApps.isConnected(name) : connectors.serves(server),
      ),
      conversationsArea(workspace, agents),
      attachmentsArea(place.folder, attachments, workspace, rooms),
      providers,
      settingsArea(settings, providers.statuses),
      reportsArea(),
      filesArea(workspace, openFiles),
      previewsArea(workspace, openFiles),
      libraryArea(memory, workspace, clock),
      mediaArea({ folder: place.folder, memory, workspace, clock, speed: place.speed }),
      devServersArea(workspace.websites, clock, pairing),
      computerArea(workspace.screen, settings, workspace),
      computerHistoryArea(settings, clock),
      serverBrowserArea({ browsers: workspace.browsers, settings, pairing, clock, trouble, receipts }),
      gitArea(git, workspace, repositoryIn, plain),
      spaceArea(workspace),
      guestShareArea(memory, workspace, agents, clock),
      automationsArea({
        state: automations,
        companions,
        workspace,
        agents,
        clock,
        copyOf: (folder, branch) => git.addWorktree(repositoryIn(folder), branch),
      }),
      todosArea(memory, workspace, clock),
      signIns.area(),
      appIconsArea(),
      connectors,
      hostedApps,
      servicePluginsArea(memory, disk, signIns, clock),
      pluginMarketsArea(memory, disk, hostedApps),
      skillsArea(disk),
      projectAgentsArea(companions, memory, automations),
      tarnbotRoomsArea(rooms, companions, attachments, memory),
    ],
    { memory, clock, receipts },
  )
  const service: Service = plain ? plainly(ownService, workspace, clock) : ownService
  door.open({
    service,
    keeper: {
      callerOf: request => pairing.callerOf(request),
      callerOfSocket: (request, url) => pairing.callerOfSocket(request, url),
      isOurApp: origin => place.appOrigins.has(origin),
    },
    trouble,
    webApp: place.web ? webApp(place.web) : null,
    note: (tag, outcome) => receipts.note({ tag, payload: {}, at: clock.now(), outcome }),
  })

  return {
    port: door.port,
    pairing,
    workspace,
    agents,
    automations,
    companions,
    rooms,
    // Who sits at it sees everything as it is.
    service: ownService,
    dropEveryLink: door.dropEverySocket,
    async close() {
      agents.close()
      service.close()
      await door.close()
      memory.close()
    },
  }
}
