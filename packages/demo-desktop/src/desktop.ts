// Opens a desktop: loads its stored state, creates the handlers for all requests, and starts the server.
import { randomUUID } from 'node:crypto'
import { AgentRunner } from './agent/agentRunner.ts'
import { activityHistoryEndpoints } from './areas/activityHistory.ts'
import { agentBrowserEndpoints } from './areas/agentBrowserStream.ts'
import { appIconEndpoints } from './areas/appIcons.ts'
import { attachmentEndpoints, openAttachmentStore, readAttachment } from './areas/attachments.ts'
import { type AutomationStore, automationEndpoints, openAutomationStore } from './areas/automations.ts'
import { computerEndpoints } from './areas/computer.ts'
import { createConnectorEndpoints } from './areas/connectors.ts'
import { conversationEndpoints } from './areas/conversations.ts'
import { devServerEndpoints } from './areas/devServers.ts'
import { fileLibraryEndpoints } from './areas/fileLibrary.ts'
import { fileEndpoints } from './areas/files.ts'
import { gitEndpoints } from './areas/git.ts'
import { guestShareEndpoints } from './areas/guestShare.ts'
import { handshakeEndpoints } from './areas/handshake.ts'
import { APPS_MCP_SERVER_NAME, createHostedAppEndpoints } from './areas/hostedApps.ts'
import { mediaGenerationEndpoints } from './areas/media.ts'
import { PairedDeviceRegistry, pairingEndpoints } from './areas/pairing.ts'
import { phoneSocketEndpoints } from './areas/phoneSocket.ts'
import { pluginEndpoints } from './areas/plugins.ts'
import { filePreviewEndpoints } from './areas/previews.ts'
import { projectAgentEndpoints } from './areas/projectAgents.ts'
import { projectAndThreadListEndpoints } from './areas/projectAndThreadLists.ts'
import { providerEndpoints } from './areas/providers.ts'
import { problemReportEndpoints } from './areas/reports.ts'
import { servicePluginEndpoints } from './areas/servicePlugins.ts'
import { desktopSettingsEndpoints, openDesktopSettingsStore } from './areas/settings.ts'
import { SignInPageServer } from './areas/signInPageServer.ts'
import { skillEndpoints } from './areas/skills.ts'
import { spaceEndpoints } from './areas/space.ts'
import { tarnbotRoomEndpoints } from './areas/tarnbotRooms.ts'
import { threadCommandEndpoints } from './areas/threadCommands.ts'
import { threadEndpoints } from './areas/threads.ts'
import { todoEndpoints } from './areas/todos.ts'
import { type Clock, createAcceleratedClock } from './clock.ts'
import { AgentChatRooms } from './companions/agentChatRooms.ts'
import { ProjectAgentRegistry } from './companions/projectAgentRegistry.ts'
import { DesktopStateStorage } from './desktopStateStorage.ts'
import { DemoDisk } from './machine/demoDisk.ts'
import { GitRunner } from './machine/gitRunner.ts'
import { createPlainService } from './plain.ts'
import { createSampleHubs, writeSampleHubFiles } from './samples/hubs.ts'
import { createLazyGitRepositoryInitializer, writeSampleProjectFiles } from './samples/projectFiles.ts'
import { createSampleRooms, createSampleTarnbots, writeSampleTarnbotFiles } from './samples/tarnbots.ts'
import { createSampleWorkspace } from './samples/workspace.ts'
import { startDesktopServer } from './service/desktopServer.ts'
import { createEndpointRegistry, type EndpointRegistry } from './service/endpointRegistry.ts'
import type { FaultInjector } from './service/faultInjector.ts'
import type { RequestLog } from './service/requestLog.ts'
import { createWebAppHandler } from './service/webApp.ts'
import { DesktopWorkspace } from './workspace/desktopWorkspace.ts'
import { FileAccessControl } from './workspace/fileAccessControl.ts'

/**
 * What a desktop needs from its caller. The clock, the faults and the request log are passed in
 * rather than created here, so the caller can keep using them to control and observe the desktop
 * while it runs.
 */
interface DesktopConfig {
  /** Contains all data of the desktop. */
  folder: string
  host: string
  /**
   * The port to ask for. Callers should read the port in use from `DesktopSimulation.port`, which
   * comes from the opened server.
   */
  port: number
  /** Folder with the built browser app. */
  web: string | null
  /** Other origins that serve our own browser app, such as a development server. */
  appOrigins: Set<string>
  clock: Clock
  /** How many times faster than normal the agents work. */
  speed: number
  faults: FaultInjector
  requestLog: RequestLog
  /** Simulates a desktop that does only what phones may rely on. `plain.ts` lists the differences. */
  plain?: boolean
}

/**
 * The running desktop as its caller controls it. These are the same live objects that the request
 * handlers work with, not copies, so a change made through them affects what phones get. They are
 * meant to be used until `close` is called, which also closes the storage behind them.
 */
export interface DesktopSimulation {
  port: number
  pairing: PairedDeviceRegistry
  workspace: DesktopWorkspace
  agents: AgentRunner
  automations: AutomationStore
  projectAgents: ProjectAgentRegistry
  rooms: AgentChatRooms
  service: EndpointRegistry
  dropConnections(): void
  close(): Promise<void>
}

/**
 * Builds the desktop from the bottom up: port, storage, workspace, agents, the stores that depend
 * on these, the request handlers, and finally the server's connection to the handlers. Most steps
 * take objects from earlier ones as arguments, so they can't be reordered freely. If the port
 * can't be opened, the returned promise rejects before anything is written to the folder.
 */
export async function startDesktopSimulation(config: DesktopConfig): Promise<DesktopSimulation> {
  const { clock, faults, requestLog, plain = false } = config
  // Open the port before touching the folder. If the port is in use, another desktop probably uses the same folder.
  const server = await startDesktopServer(config.host, config.port)

  // All stores below share this one storage object, which is why it is closed last.
  const storage = new DesktopStateStorage(config.folder, clock)
  const pairing = new PairedDeviceRegistry(storage, clock)
  const disk = new DemoDisk(config.folder)
  // The sample files are written at every start, including a restart with an existing folder, and
  // before the workspace is created on the same disk.
  writeSampleProjectFiles(disk)
  writeSampleTarnbotFiles(disk)
  writeSampleHubFiles(disk)
  // The sample workspace is passed as a function, so it is built only if it is asked for, with the
  // clock's time at that moment. The sample companions and rooms below work the same way.
  const workspace = new DesktopWorkspace(storage, disk, clock, () => createSampleWorkspace(clock.now()))
  const fileAccess = new FileAccessControl(workspace)
  // File grants are kept apart from pairings, so revoking a device has to be passed on here for
  // its grants to end too.
  pairing.onDeviceRevoked(deviceId => fileAccess.revokeFileGrants(deviceId))
  // Only the agents get the accelerated clock. With a speed of 10 their work takes a tenth of the
  // time, while pairing, automations and timestamps in the request log still follow the normal
  // clock. A speed of 1 uses that clock directly.
  const agents = new AgentRunner(
    workspace,
    config.speed === 1 ? clock : createAcceleratedClock(clock, config.speed),
    id => readAttachment(config.folder, id),
    plain,
  )
  const attachments = openAttachmentStore(storage)
  const projectAgents = new ProjectAgentRegistry(storage, workspace, agents, () => [
    ...createSampleTarnbots(clock.now()),
    ...createSampleHubs(clock.now()),
  ])
  const rooms = new AgentChatRooms(storage, projectAgents, agents, () => createSampleRooms(clock.now()))
  const automations = openAutomationStore(storage, clock)
  const settings = openDesktopSettingsStore(storage)
  const providers = providerEndpoints(settings, clock)
  // One instance serves the connectors, the hosted apps and the service plugins, and its own
  // endpoints are registered below with the others.
  const signIns = new SignInPageServer(clock, pairing)
  const connectors = createConnectorEndpoints(storage, settings, signIns)
  const hostedApps = createHostedAppEndpoints(storage, settings, signIns, clock)
  // New at every start, so it differs after a restart even though the folder and its data are the
  // same. The handshake and the phone socket must report the same value, so both get this one.
  const instanceId = randomUUID()
  const git = new GitRunner(disk, faults)
  // The callback tells whether a folder is the root of a project. It reads the current projects on
  // each call, so projects added later count as well. The paths are compared as exact strings, so
  // a subfolder of a project doesn't match.
  const ensureRepository = createLazyGitRepositoryInitializer(disk, folder =>
    workspace.projects.current.some(({ workspaceRoot }) => workspaceRoot === folder),
  )

  // Combines the handlers of all areas into one registry. `connectors` and `hostedApps` are
  // created earlier because other areas also need them: thread commands ask them whether a server
  // or an app is connected, and plugins use the hosted apps.
  const fullService = createEndpointRegistry(
    [
      handshakeEndpoints(instanceId),
      phoneSocketEndpoints(instanceId, pairing, () => ({ service, faults, requestLog, clock })),
      pairingEndpoints(pairing),
      projectAndThreadListEndpoints(workspace),
      threadEndpoints(workspace),
      threadCommandEndpoints(workspace, agents, attachments, plain, ({ name, server }) =>
        server === APPS_MCP_SERVER_NAME ? hostedApps.isConnected(name) : connectors.isServerConnected(server),
      ),
      conversationEndpoints(workspace, agents),
      attachmentEndpoints(config.folder, attachments, workspace, rooms, plain),
      providers,
      desktopSettingsEndpoints(settings, providers.statuses),
      problemReportEndpoints(),
      fileEndpoints(workspace, fileAccess),
      filePreviewEndpoints(workspace, fileAccess),
      fileLibraryEndpoints(storage, workspace, clock),
      mediaGenerationEndpoints({ folder: config.folder, storage, workspace, clock, speed: config.speed }),
      devServerEndpoints(workspace.devServers, clock, pairing),
      computerEndpoints(workspace.screen, settings, workspace),
      activityHistoryEndpoints(settings, clock),
      agentBrowserEndpoints({ browsers: workspace.browsers, settings, pairing, clock, faults, requestLog }),
      gitEndpoints(git, workspace, ensureRepository, plain),
      spaceEndpoints(workspace),
      guestShareEndpoints(storage, workspace, agents, clock),
      automationEndpoints({
        store: automations,
        projectAgents,
        workspace,
        agents,
        clock,
        // Repositories of sample projects are created lazily, so `ensureRepository` has to run
        // before git can add a worktree to one.
        createWorktree: (folder, branch) => git.addWorktree(ensureRepository(folder), branch),
      }),
      todoEndpoints(storage, workspace, clock),
      signIns.endpoints(),
      appIconEndpoints(),
      connectors,
      hostedApps,
      servicePluginEndpoints(storage, disk, signIns, clock),
      pluginEndpoints(storage, disk, hostedApps),
      skillEndpoints(disk),
      projectAgentEndpoints(projectAgents, storage, automations),
      tarnbotRoomEndpoints(rooms, projectAgents, attachments, storage),
    ],
    { storage, clock, requestLog },
  )
  // The phone socket's handlers were given a function that returns `service`, because this
  // constant doesn't exist yet while the registry is being built. Calling that function before
  // this line would throw. Afterwards it returns the service chosen here, so phones on the socket
  // get the reduced one when `plain` is set.
  const service: EndpointRegistry = plain
    ? createPlainService(fullService, workspace, automations, clock)
    : fullService
  server.serve({
    service,
    authenticator: {
      authenticate: request => pairing.authenticate(request),
      authenticateSocket: (request, url) => pairing.authenticateSocket(request, url),
      isOurApp: origin => config.appOrigins.has(origin),
    },
    faults,
    webApp: config.web ? createWebAppHandler(config.web) : null,
    // Requests that the server reports itself are logged with an empty payload, so only their tag,
    // time and outcome can be looked up.
    logRequest: (tag, outcome) => requestLog.addRequest({ tag, payload: {}, at: clock.now(), outcome }),
  })

  return {
    port: server.port,
    pairing,
    workspace,
    agents,
    automations,
    projectAgents,
    rooms,
    // The user at the computer always gets the full service. Phones may get a reduced one, which `plain.ts` describes.
    service: fullService,
    dropConnections: server.dropConnections,
    // The order matters. Agents stop first so that they make no more changes, then the service and
    // the server close, and the storage goes last because the others may use it until then.
    // Waiting for the server keeps the storage open until the server has finished closing.
    async close() {
      agents.stopAllAgents()
      service.close()
      await server.close()
      storage.close()
    },
  }
}
