// Methods that read and change hubs. A hub is a project whose coordinator directs other agents, its workers.

import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { userRequestOf } from '../adapter/activityStatus'
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { expectUnchanged, SEND_PROMPTLY } from '../adapter/expectUnchanged'
import { hasFinished, isBusy } from '../adapter/listedProjectsAndChats'
import { sendNextStep } from '../adapter/lostResponses'
import { pinSession } from '../adapter/sessionChanges'
import type { HubChat, WithLastMessageTime } from '../adapter/workspaceCatalog'
import { lastUserMessageAt } from '../conversation/threadBusyState'
import {
  contextUsageShape,
  type ProjectContextUsage,
  summarizeProjectContextUsage,
} from '../hubs/contextUsage'
import {
  countWaitingChats,
  type Hub,
  type HubThread,
  type HubWorker,
  hubRows,
  hubThreads,
  hubWorkerShape,
} from '../hubs/hubProjects'
import { groupWorkersByMessageId, type HubWorkLine, legacyHubWorkItemShape } from '../hubs/hubWorkerRows'
import { deliveryStatus, PartialFailureError, ProjectGoneError, TarnRpcError } from '../link/requestErrors'
import type { EmptyResponse, RequestOptionsWithTimeout } from '../link/validatedRequests'
import type { ModelSelection, Thread } from '../live/projectAndThreadRecords'
import { isOrdinaryProject } from '../projects/chatHomeProject'
import {
  ifAbsent,
  list,
  number,
  optional,
  or,
  pickUnparsedData,
  record,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import { type StoredAgentConfig, storedAgentConfigShape } from '../tarnbots/agentConfigRequestInputs'
import { type LibraryItem, libraryItems, libraryListingShape } from '../tarnbots/agentLibrary'
import { agentSummariesShape, isAgentPaused, type ProjectAgentSummary } from '../tarnbots/agentSummaries'
import { stateOf } from '../tarnbots/tarnbotStateByComputer'
import { parseIsoTime, recordOrEmpty } from '../tools/payloadValues'
import { catchAsUnavailable, isUnavailable, type OrUnavailable } from '../unavailableResponseParts'
import { create, type NewAgentRequest } from './createTarnbotOrHub'
import { doesProjectDocumentExist } from './tarnbotFileMethods'
import { configureAgent, deleteAgent, sendAgentAction, tarnbotIdOf } from './tarnbotMethods'

interface HubParams {
  hubId: string
}

/** `saidAt` is when a person last wrote in the coordinator's chat. */
export interface HubOverview extends WithLastMessageTime {
  name: string
  coordinatorThreadId: string
  coordinatorIcon: string | null
  coordinatorColor: string | null
  coordinatorStatus: string
  pausedAt: string | null
  archivedAt: string | null
  needsYou: boolean
  config: StoredAgentConfig | null
  /**
   * Why the configuration, workers and usage couldn't be read, as a message for the user. Their fields are then empty,
   * even if the computer has data.
   */
  fault: string | null
  linkedProjects: LinkableProject[]
  /** All projects that the hub can work in. */
  availableProjects: (LinkableProject & { linked: boolean })[]
  threads: (HubThread & { pinned: boolean })[]
  workers: HubWorker[]
  library: OrUnavailable<LibraryItem[]>
  /** Null when the library could not be read. */
  libraryRoot: string | null
  documents: OrUnavailable<HubDocumentRow[]>
  contextUsage: ProjectContextUsage
}

interface LinkableProject {
  id: string
  title: string
  workspaceRoot: string
}

export interface HubSettingsChanges {
  name?: string
  /** Null removes the icon or color. */
  coordinatorIcon?: string | null
  coordinatorColor?: string | null
  goal?: NewGoal
  runtimeMode?: 'full-access' | 'approval-required'
  continueOnUsageLimitReset?: boolean
  modelSelection?: ModelSelection
}

interface NewGoal {
  text: string
  /** The current goal as the user saw it, which the new one replaces. Undefined for the first goal. */
  seen: string | undefined
}

export interface HubDocument {
  content: string
  /** 0 for a document that was never written. */
  revision: number
}

const overviewResponse = record({
  config: ifAbsent(storedAgentConfigShape),
  workers: or(list(hubWorkerShape), []),
  linkedProjectIds: optional(list(text)),
  contextUsage: contextUsageShape,
  hubWorkItems: or(list(legacyHubWorkItemShape), []),
})
type OverviewResponse = ShapeValue<typeof overviewResponse>

const documentRow = record({ logicalPath: text, revision: or(number, 0), updatedAt: or(text, '') })
type HubDocumentRow = ShapeValue<typeof documentRow>
const documentsResponse = record({ documents: or(list(documentRow), []) })
/** An unreadable document must cause an error. If it were shown as empty, the user could overwrite it. */
const documentResponse = record({
  head: optional(record({ revision: optional(number) })),
  document: record({ content: ifAbsent(text, ''), revision: optional(number) }),
})
const writeResponse = or(record({ head: optional(record({ revision: optional(number) })) }), {})

export const projectHubsModule = {
  methods: {
    async 'projectHubs.list'(
      computer: ComputerClient,
      { includeArchived = false }: { includeArchived?: boolean },
    ): Promise<{ hubs: Hub[] }> {
      const titleOf = (projectId: string) => computer.live.projects.get(projectId)?.title
      return {
        hubs: hubRows(await fetchSummaries(computer), getLoadedThreads(computer), titleOf, includeArchived),
      }
    },

    async 'projectHubs.overview'(computer: ComputerClient, { hubId }: HubParams): Promise<HubOverview> {
      let fault: string | null = null
      const [summaries, overview, library, documents] = await Promise.all([
        fetchSummaries(computer),
        fetchOverview(computer, hubId).catch(failure => {
          fault = plainFailure(failure)
          return null
        }),
        catchAsUnavailable(
          computer.query('projectAgent.library.list', { projectId: hubId }, libraryListingShape),
        ),
        catchAsUnavailable(
          computer.query('projectAgent.listDocuments', { projectId: hubId }, documentsResponse),
        ),
      ])
      const config = overview?.config ?? null
      const summary = summaries.find(({ projectId }) => projectId === hubId)
      if (!summary && !config) throw new ProjectGoneError()
      const { live } = computer
      const workers = overview?.workers ?? []
      const threadIds = {
        coordinatorThreadId: summary?.coordinatorThreadId ?? config?.coordinatorThreadId ?? '',
        memberThreadIds: summary?.memberThreadIds ?? [],
        needsYouThreadIds: summary?.needsYouThreadIds ?? [],
      }
      const { coordinatorThreadId } = threadIds
      const members = new Set([...threadIds.memberThreadIds, ...workers.map(({ threadId }) => threadId)])
      members.delete(coordinatorThreadId)
      const previews = knownLastMessages(computer, members)
      const linkedIds = overview?.linkedProjectIds ?? summary?.linkedProjectIds ?? []
      const toLinkableProject = (id: string): LinkableProject => {
        const { title = id, workspaceRoot = '' } = live.projects.get(id) ?? {}
        return { id, title, workspaceRoot }
      }
      const coordinatorThread = live.threads.get(coordinatorThreadId)
      const threads = hubThreads({ summary: threadIds, workers, previews, ...getLoadedThreads(computer) })
      return {
        name: live.projects.get(hubId)?.title || summary?.coordinatorName || config?.coordinatorName || '',
        coordinatorThreadId,
        ...(coordinatorThread && { saidAt: lastUserMessageAt(coordinatorThread) }),
        coordinatorIcon: config?.coordinatorIcon ?? summary?.coordinatorIcon ?? null,
        coordinatorColor: config?.coordinatorColor ?? summary?.coordinatorColor ?? null,
        coordinatorStatus: summary?.coordinatorStatus || 'idle',
        pausedAt: config?.pausedAt ?? summary?.pausedAt ?? null,
        archivedAt: config?.archivedAt ?? summary?.archivedAt ?? null,
        needsYou: countWaitingChats(threadIds, live.threads) > 0,
        config,
        fault,
        linkedProjects: linkedIds.map(toLinkableProject),
        availableProjects: [...live.projects.values()]
          .map(project => ({ project, linked: linkedIds.includes(project.id) }))
          // Any linked project stays in the list, so that the user can unlink it.
          .filter(
            ({ project, linked }) =>
              project.id !== hubId && (linked || isOrdinaryProject(project, computer.folders.paths)),
          )
          .map(({ project, linked }) => ({ ...toLinkableProject(project.id), linked })),
        threads: threads.map(thread => ({ ...thread, pinned: live.pinnedThreadIds.has(thread.id) })),
        workers,
        library: isUnavailable(library) ? library : libraryItems(hubId, library.entries),
        libraryRoot: isUnavailable(library) ? null : library.root,
        documents: isUnavailable(documents) ? documents : documents.documents,
        contextUsage: summarizeProjectContextUsage(
          coordinatorThreadId,
          [...members],
          live.threads,
          overview?.contextUsage.threads ?? [],
        ),
      }
    },

    /**
     * Returns the workers that were started because of the messages in a hub's chat. `byMessage` maps the id of each
     * message to its workers.
     */
    async 'projectHubs.workLines'(
      computer: ComputerClient,
      { hubId, chatId }: HubParams & { chatId: string },
    ): Promise<{ byMessage: Record<string, HubWorkLine[]> }> {
      const { live } = computer
      const [overview, summaries, thread] = await Promise.all([
        fetchOverview(computer, hubId),
        fetchSummaries(computer),
        live.cached(chatId) ?? live.thread(chatId),
      ])
      const workersByMessage = groupWorkersByMessageId({
        chatId,
        messages: thread?.messages ?? [],
        activities: thread?.activities ?? [],
        workers: overview.workers,
        needsYouThreadIds: summaries.find(({ projectId }) => projectId === hubId)?.needsYouThreadIds ?? [],
        legacyItems: overview.hubWorkItems,
        ...getLoadedThreads(computer),
      })
      return { byMessage: Object.fromEntries(workersByMessage) }
    },

    /** The same command id always creates the same hub, so a retry can't create a second one. */
    async 'projectHubs.create'(
      computer: ComputerClient,
      { icon, color, goal, runtimeMode, ...hub }: Omit<NewAgentRequest, 'kind'> & NewHubOptions,
      commandId: string,
    ): Promise<{ hubId: string; isAsWished: boolean }> {
      const { tarnbotId: hubId } = await create(computer, { ...hub, kind: 'hub' }, commandId)
      const initialChanges = {
        ...(icon?.trim() && { coordinatorIcon: icon.trim() }),
        ...(color?.trim() && { coordinatorColor: color.trim() }),
        ...(goal?.trim() && { goal: { text: goal.trim(), seen: undefined } }),
        ...(runtimeMode && { runtimeMode }),
      }
      if (Object.keys(initialChanges).length === 0) return { hubId, isAsWished: true }
      // The hub exists even if this step fails. In that case, `isAsWished` is false, because the icon, goal and other
      // settings weren't saved.
      const isAsWished = await sendNextStep(options =>
        sendHubConfig(computer, hubId, initialChanges, computer.phone.newId(), options),
      ).then(
        () => true,
        () => false,
      )
      return { hubId, isAsWished }
    },

    'projectHubs.configure': (
      computer: ComputerClient,
      { hubId, ...changes }: HubParams & HubSettingsChanges,
      commandId: string,
    ) => configureHub(computer, hubId, changes, commandId),
    'projectHubs.pause': (computer: ComputerClient, { hubId }: HubParams, requestId: string) =>
      sendAgentAction(computer, 'projectAgent.pause', hubId, requestId),
    'projectHubs.resume': (computer: ComputerClient, { hubId }: HubParams, requestId: string) =>
      sendAgentAction(computer, 'projectAgent.resume', hubId, requestId),
    'projectHubs.archive': (computer: ComputerClient, { hubId }: HubParams, requestId: string) =>
      sendAgentAction(computer, 'projectAgent.archive', hubId, requestId),
    'projectHubs.unarchive': (computer: ComputerClient, { hubId }: HubParams, requestId: string) =>
      sendAgentAction(computer, 'projectAgent.unarchive', hubId, requestId),
    'projectHubs.restart': (computer: ComputerClient, { hubId }: HubParams, requestId: string) =>
      sendAgentAction(computer, 'projectAgent.restartCoordinator', hubId, requestId),

    async 'projectHubs.delete'(
      computer: ComputerClient,
      { hubId, confirmName, seen }: HubParams & { confirmName: string; seen: WithLastMessageTime },
      requestId: string,
    ): Promise<EmptyResponse> {
      const name = confirmName.trim()
      if (!name) throw new TarnRpcError(t('Enter the project name to confirm deletion.'))
      return deleteAgent(computer, hubId, name, seen, requestId)
    },

    'projectHubs.linkProject': (
      computer: ComputerClient,
      { hubId, linkedProjectId }: HubParams & { linkedProjectId: string },
      requestId: string,
    ) => sendAgentAction(computer, 'projectAgent.linkProject', hubId, requestId, { linkedProjectId }),
    'projectHubs.unlinkProject': (
      computer: ComputerClient,
      { hubId, linkedProjectId }: HubParams & { linkedProjectId: string },
      requestId: string,
    ) => sendAgentAction(computer, 'projectAgent.unlinkProject', hubId, requestId, { linkedProjectId }),

    /** Returns an empty document if it was never written. Fails if the document exists but can't be read. */
    async 'projectHubs.readDocument'(
      computer: ComputerClient,
      { hubId: projectId, logicalPath }: HubParams & { logicalPath: string },
    ): Promise<HubDocument> {
      try {
        const payload = { projectId, logicalPath }
        const { head, document } = await computer.query(
          'projectAgent.readDocument',
          payload,
          documentResponse,
        )
        return { content: document.content, revision: document.revision ?? head?.revision ?? 0 }
      } catch (failure) {
        if (await doesProjectDocumentExist(computer, projectId, logicalPath)) throw failure
        return { content: '', revision: 0 }
      }
    },
    /** The computer refuses a change that is based on an older revision. */
    async 'projectHubs.writeDocument'(
      computer: ComputerClient,
      { hubId: projectId, logicalPath, content, revision }: HubParams & HubDocument & { logicalPath: string },
      requestId: string,
    ): Promise<{ revision: number }> {
      const change = { requestId, projectId, logicalPath, expectedRevision: revision, content }
      const { head } = await computer.sendWithRetry('projectAgent.writeDocument', change, writeResponse)
      return { revision: head?.revision ?? revision + 1 }
    },

    /**
     * Finds the hub of a worker's chat, from the last list of agents. Returns null for all other chats, for chats of
     * archived hubs, and before the first list has arrived.
     */
    'projectHubs.hubOf': async (computer: ComputerClient, { threadId }: { threadId: string }) => ({
      hubId: hubIdOf(computer, threadId) ?? null,
    }),
    /**
     * Checks whether the user has paused or archived the chat's agent since writing a message at `since`. Sending the
     * message now would start the agent again. `isDated` is false if the computer doesn't report when the agent was
     * paused.
     */
    'projectHubs.restIn': async (
      computer: ComputerClient,
      { conversationId, since }: { conversationId: string; since: number },
    ): Promise<{ rest: 'archived' | 'paused' | null; isDated?: boolean }> => {
      const tarnbotId = tarnbotIdOf(conversationId)
      const agent = await stateOf(computer).agents.findAgent(tarnbotId ?? conversationId)
      if (!agent) return { rest: null }
      const { archivedAt, pausedAt } = agent
      // An archived Tarnbot never accepts messages.
      if (archivedAt && (tarnbotId !== null || parseIsoTime(archivedAt) >= since)) return { rest: 'archived' }
      const wasPausedSince = isAgentPaused(agent) && (!pausedAt || parseIsoTime(pausedAt) >= since)
      return wasPausedSince ? { rest: 'paused', isDated: !!pausedAt } : { rest: null }
    },
    'projectHubs.pinThread': (
      computer: ComputerClient,
      { threadId, pinned }: { threadId: string; pinned: boolean },
      commandId: string,
    ) => pinSession(computer, threadId, pinned, commandId),
  },
  hubChats: (computer: ComputerClient) =>
    stateOf(computer)
      .agents.cachedHubSummaries()
      .flatMap(hub => activeChatsOf(hub, computer)),
  hubIdOf,
} satisfies FeatureModule

function hubIdOf(computer: ComputerClient, threadId: string): string | undefined {
  return stateOf(computer)
    .agents.cachedHubSummaries()
    .find(({ memberThreadIds }) => memberThreadIds.includes(threadId))?.projectId
}

function activeChatsOf(
  { projectId: hubId, coordinatorName, coordinatorThreadId, memberThreadIds }: ProjectAgentSummary,
  { live: { projects, threads }, phone }: ComputerClient,
): HubChat[] {
  const name = projects.get(hubId)?.title || coordinatorName || ''
  return [...new Set([coordinatorThreadId ?? '', ...memberThreadIds])].flatMap((id): HubChat[] => {
    const thread = threads.get(id)
    if (!thread || thread.archivedAt) return []
    const own = id === coordinatorThreadId
    const waiting = userRequestOf(thread)
    const finished = hasFinished(thread) && { finished: true }
    const chat = { id, hubId, name, own, busy: isBusy(thread, phone), ...finished }
    return waiting ? [{ ...chat, waiting }] : own || chat.busy ? [chat] : []
  })
}

interface NewHubOptions extends Pick<HubSettingsChanges, 'runtimeMode'> {
  icon?: string
  goal?: string
}

async function fetchSummaries(computer: ComputerClient): Promise<ProjectAgentSummary[]> {
  await computer.live.whenShellReady()
  return (await computer.query('projectAgent.listSummaries', {}, agentSummariesShape)).summaries
}

function fetchOverview(
  computer: ComputerClient,
  projectId: string,
  options?: RequestOptionsWithTimeout,
): Promise<OverviewResponse> {
  return computer.query('projectAgent.getOverview', { projectId }, overviewResponse, options)
}

/**
 * Returns the last message of each thread, as far as it is already known. The missing ones are requested, and the lists
 * are notified when they arrive.
 */
function knownLastMessages(computer: ComputerClient, threadIds: Iterable<string>): Map<string, string> {
  const { previews } = stateOf(computer)
  const { threads, isBusy } = getLoadedThreads(computer)
  const lastMessages = [...threadIds].flatMap((id): [string, string][] => {
    const thread = threads.get(id)
    if (!thread) return []
    // Don't load the last message while the agent works, because it would be loaded again after each step.
    const preview =
      (isBusy(thread) ? null : previews.getOrRequestPreview(thread)) ?? previews.lastKnownPreview(thread)
    return preview === undefined ? [] : [[id, preview.text]]
  })
  return new Map(lastMessages)
}

function getLoadedThreads({ live, phone }: ComputerClient) {
  return { threads: live.threads, isBusy: (thread: Thread) => isBusy(thread, phone) }
}

/** Makes goals comparable, because the computer stores them without surrounding spaces. */
const normalizeGoal = (goal: string) => removeInvisibleCharacters(goal).trim()

/** Returns the hub's configuration. Fails if its goal has changed since the user saw the one that `goal` replaces. */
async function fetchConfig(
  computer: ComputerClient,
  projectId: string,
  goal: NewGoal | undefined,
  options?: RequestOptionsWithTimeout,
): Promise<StoredAgentConfig> {
  const { config } = await fetchOverview(computer, projectId, options)
  if (!config) throw new TarnRpcError(t('This project is no longer configured on your computer.'))
  const currentGoal = normalizeGoal(config.goal)
  // After a lost response, the new goal may already be saved. Don't report that as a conflict.
  if (goal?.seen !== undefined && currentGoal !== normalizeGoal(goal.text))
    expectUnchanged(normalizeGoal(goal.seen), currentGoal)
  return config
}

async function configureHub(
  computer: ComputerClient,
  projectId: string,
  changes: HubSettingsChanges,
  requestId: string,
): Promise<EmptyResponse> {
  const name = changes.name?.trim()
  if (name) await computer.live.whenShellReady()
  // Compare with the project's title, because that is the name that users see. If an earlier attempt failed halfway,
  // the title is already new, and only the other settings are saved now.
  const title = computer.live.projects.get(projectId)?.title
  if (!name || title === undefined || title === name)
    return sendHubConfig(computer, projectId, changes, requestId)
  await fetchConfig(computer, projectId, changes.goal, SEND_PROMPTLY)
  await computer.dispatch({ type: 'project.meta.update', projectId, title: name }, `${requestId}:title`)
  try {
    await sendNextStep(options => sendHubConfig(computer, projectId, changes, requestId, options))
    return {}
  } catch (failure) {
    if (deliveryStatus(failure) === 'refused') throw failure
    // Users see the project's title, which has its new name by now.
    if (Object.keys(changes).every(field => field === 'name')) return {}
    throw new PartialFailureError(
      'The project was renamed, but your other changes may not have been saved. Save again.',
    )
  }
}

const mergeFields = (current: unknown, changes: object) =>
  Object.keys(changes).length > 0 ? { ...recordOrEmpty(current), ...changes } : (current ?? {})

/** Changes a hub's settings. Settings that aren't changed are sent back as the computer has them. */
async function sendHubConfig(
  computer: ComputerClient,
  projectId: string,
  changes: HubSettingsChanges,
  requestId: string,
  options?: RequestOptionsWithTimeout,
): Promise<EmptyResponse> {
  const config = await fetchConfig(computer, projectId, changes.goal, options ?? SEND_PROMPTLY)
  const { modelSelection, runtimeMode, continueOnUsageLimitReset } = changes
  const name = changes.name?.trim() || config.coordinatorName
  const { coordinatorIcon = config.coordinatorIcon, coordinatorColor = config.coordinatorColor } = changes
  const payload = {
    agentKind: 'hub',
    requestId,
    projectId,
    coordinatorName: name,
    coordinatorModelSelection: modelSelection ?? config.coordinatorModelSelection,
    ...(config.coordinatorProviderOptions !== undefined && {
      coordinatorProviderOptions: config.coordinatorProviderOptions,
    }),
    workerRouting: mergeFields(config.workerRouting, {
      ...(modelSelection && { modelSelection }),
      ...(runtimeMode && { runtimeMode }),
    }),
    limits: mergeFields(config.limits, {
      ...(continueOnUsageLimitReset !== undefined && { continueOnUsageLimitReset }),
    }),
    goal: changes.goal ? removeInvisibleCharacters(changes.goal.text) : config.goal,
    coordinatorIcon: coordinatorIcon ?? null,
    coordinatorColor: coordinatorColor ?? null,
    ...pickUnparsedData(config, 'coordinatorName', 'goal', 'coordinatorIcon', 'coordinatorColor'),
  }
  const expectSameRevision = async (requestOptions: RequestOptionsWithTimeout) =>
    expectUnchanged(
      config.revision,
      (await fetchConfig(computer, projectId, undefined, requestOptions)).revision,
    )
  return configureAgent(computer, payload, expectSameRevision, options)
}
