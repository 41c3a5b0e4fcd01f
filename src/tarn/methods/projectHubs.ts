// What screens can ask of hubs, and what they can change of them.

import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { onlyVisible } from '@/i18n/visibleText'
import { expectAsSeen, JUST_BEFORE } from '../adapter/asSeen'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import type { HubChat, SeenChat } from '../adapter/records'
import { isBusy } from '../adapter/rows'
import { pinSession } from '../adapter/sessionChanges'
import { wishOf } from '../adapter/standing'
import { nextStep } from '../adapter/untilKnown'
import { lastSaidAt } from '../conversation/busy'
import { contextUsage, type ProjectContextUsage, summarizeProjectContextUsage } from '../hubs/contextUsage'
import { type Hub, type HubThread, type HubWorker, hubRows, hubThreads, hubWorker } from '../hubs/hubs'
import { type HubWorkLine, hubWorkLines, legacyWorkItem } from '../hubs/workLines'
import type { AskOptions, Done } from '../link/ask'
import { deliveryAfter, HalfDone, ProjectGone, TarnRpcError } from '../link/failures'
import type { ModelSelection, Thread } from '../live/records'
import { ifAbsent, list, number, optional, or, record, type Shaped, text, unreadOf } from '../shapes/shapes'
import { type StoredAgentConfig, storedAgentConfig } from '../tarnbots/configuration'
import { type LibraryItem, libraryItems, libraryListing } from '../tarnbots/libraryItems'
import { stateOf } from '../tarnbots/moduleState'
import { agentSummaries, isPaused, type ProjectAgentSummary } from '../tarnbots/summaries'
import { recordOf, timeOf } from '../tools/payload'
import { isUnread, type OrUnread, orUnread } from '../unread'
import { create, type NewAgentRequest } from './tarnbotCreation'
import { isThere } from './tarnbotFiles'
import { changeLife, deleteAgent, setUp, tarnbotIdOf } from './tarnbots'

interface OfHub {
  hubId: string
}

/** `saidAt` is that of its own chat. */
export interface HubOverview extends SeenChat {
  name: string
  coordinatorThreadId: string
  coordinatorIcon: string | null
  coordinatorColor: string | null
  coordinatorStatus: string
  pausedAt: string | null
  archivedAt: string | null
  needsYou: boolean
  config: StoredAgentConfig | null
  /** Why its configuration, workers and usage could not be read, in plain words: what they say then is no fact. */
  fault: string | null
  linkedProjects: LinkableProject[]
  /** Every project that it could work in. */
  availableProjects: (LinkableProject & { linked: boolean })[]
  threads: (HubThread & { pinned: boolean })[]
  workers: HubWorker[]
  library: OrUnread<LibraryItem[]>
  /** Null when the library could not be read. */
  libraryRoot: string | null
  documents: OrUnread<HubDocumentRow[]>
  contextUsage: ProjectContextUsage
}

interface LinkableProject {
  id: string
  title: string
  workspaceRoot: string
}

export interface HubChanges {
  name?: string
  /** Null takes them away. */
  coordinatorIcon?: string | null
  coordinatorColor?: string | null
  goal?: NewGoal
  runtimeMode?: 'full-access' | 'approval-required'
  continueOnUsageLimitReset?: boolean
  modelSelection?: ModelSelection
}

interface NewGoal {
  text: string
  /** The goal whose place it takes, as it was shown. Undefined for the first one. */
  seen: string | undefined
}

export interface HubDocument {
  content: string
  /** 0 for one that was never written. */
  revision: number
}

const overviewReply = record({
  config: ifAbsent(storedAgentConfig),
  workers: or(list(hubWorker), []),
  linkedProjectIds: optional(list(text)),
  contextUsage,
  hubWorkItems: or(list(legacyWorkItem), []),
})
type OverviewReply = Shaped<typeof overviewReply>

const documentRow = record({ logicalPath: text, revision: or(number, 0), updatedAt: or(text, '') })
type HubDocumentRow = Shaped<typeof documentRow>
const documentRows = record({ documents: or(list(documentRow), []) })
/** A text that can't be read must not pass for an empty one: that could be saved over it. */
const documentReply = record({
  head: optional(record({ revision: optional(number) })),
  document: record({ content: ifAbsent(text, ''), revision: optional(number) }),
})
const writeReply = or(record({ head: optional(record({ revision: optional(number) })) }), {})

export const projectHubsModule = {
  methods: {
    async 'projectHubs.list'(
      computer: Computer,
      { includeArchived = false }: { includeArchived?: boolean },
    ): Promise<{ hubs: Hub[] }> {
      const titleOf = (projectId: string) => computer.live.projects.get(projectId)?.title
      return { hubs: hubRows(await summariesOf(computer), knownThreads(computer), titleOf, includeArchived) }
    },

    async 'projectHubs.overview'(computer: Computer, { hubId }: OfHub): Promise<HubOverview> {
      let fault: string | null = null
      const [summaries, overview, library, documents] = await Promise.all([
        summariesOf(computer),
        overviewOf(computer, hubId).catch(failure => {
          fault = plainFailure(failure)
          return null
        }),
        orUnread(computer.ask('projectAgent.library.list', { projectId: hubId }, libraryListing)),
        orUnread(computer.ask('projectAgent.listDocuments', { projectId: hubId }, documentRows)),
      ])
      const config = overview?.config ?? null
      const summary = summaries.find(({ projectId }) => projectId === hubId)
      if (!summary && !config) throw new ProjectGone()
      const { live } = computer
      const workers = overview?.workers ?? []
      const chats = {
        coordinatorThreadId: summary?.coordinatorThreadId ?? config?.coordinatorThreadId ?? '',
        memberThreadIds: summary?.memberThreadIds ?? [],
        needsYouThreadIds: summary?.needsYouThreadIds ?? [],
      }
      const { coordinatorThreadId } = chats
      const members = new Set([...chats.memberThreadIds, ...workers.map(({ threadId }) => threadId)])
      members.delete(coordinatorThreadId)
      const previews = lastLinesOf(computer, members)
      const linked = overview?.linkedProjectIds ?? summary?.linkedProjectIds ?? []
      const described = (id: string): LinkableProject => {
        const { title = id, workspaceRoot = '' } = live.projects.get(id) ?? {}
        return { id, title, workspaceRoot }
      }
      const ownChat = live.threads.get(coordinatorThreadId)
      const threads = hubThreads({ summary: chats, workers, previews, ...knownThreads(computer) })
      return {
        name: live.projects.get(hubId)?.title || summary?.coordinatorName || config?.coordinatorName || '',
        coordinatorThreadId,
        ...(ownChat && { saidAt: lastSaidAt(ownChat) }),
        coordinatorIcon: config?.coordinatorIcon ?? summary?.coordinatorIcon ?? null,
        coordinatorColor: config?.coordinatorColor ?? summary?.coordinatorColor ?? null,
        coordinatorStatus: summary?.coordinatorStatus || 'idle',
        pausedAt: config?.pausedAt ?? summary?.pausedAt ?? null,
        archivedAt: config?.archivedAt ?? summary?.archivedAt ?? null,
        needsYou: chats.needsYouThreadIds.length > 0,
        config,
        fault,
        linkedProjects: linked.map(described),
        availableProjects: [...live.projects.values()]
          .filter(({ id, kind }) => id !== hubId && kind !== 'group' && kind !== 'chat')
          .map(({ id }) => ({ ...described(id), linked: linked.includes(id) })),
        threads: threads.map(thread => ({ ...thread, pinned: live.pinnedThreadIds.has(thread.id) })),
        workers,
        library: isUnread(library) ? library : libraryItems(hubId, library.entries),
        libraryRoot: isUnread(library) ? null : library.root,
        documents: isUnread(documents) ? documents : documents.documents,
        contextUsage: summarizeProjectContextUsage(
          coordinatorThreadId,
          [...members],
          live.threads,
          overview?.contextUsage.threads ?? [],
        ),
      }
    },

    /** By the id of the user's message in the hub's chat. */
    async 'projectHubs.workLines'(
      computer: Computer,
      { hubId, chatId }: OfHub & { chatId: string },
    ): Promise<{ byMessage: Record<string, HubWorkLine[]> }> {
      const { live } = computer
      const [overview, summaries, thread] = await Promise.all([
        overviewOf(computer, hubId),
        summariesOf(computer),
        live.cached(chatId) ?? live.thread(chatId),
      ])
      const lines = hubWorkLines({
        chatId,
        messages: thread?.messages ?? [],
        activities: thread?.activities ?? [],
        workers: overview.workers,
        needsYouThreadIds: summaries.find(({ projectId }) => projectId === hubId)?.needsYouThreadIds ?? [],
        legacyItems: overview.hubWorkItems,
        ...knownThreads(computer),
      })
      return { byMessage: Object.fromEntries(lines) }
    },

    /** The same command id makes the same hub. */
    async 'projectHubs.create'(
      computer: Computer,
      { icon, color, goal, runtimeMode, ...hub }: Omit<NewAgentRequest, 'kind'> & NewHubLook,
      commandId: string,
    ): Promise<{ hubId: string; isAsWished: boolean }> {
      const { tarnbotId: hubId } = await create(computer, { ...hub, kind: 'hub' }, commandId)
      const look = {
        ...(icon?.trim() && { coordinatorIcon: icon.trim() }),
        ...(color?.trim() && { coordinatorColor: color.trim() }),
        ...(goal?.trim() && { goal: { text: goal.trim(), seen: undefined } }),
        ...(runtimeMode && { runtimeMode }),
      }
      if (Object.keys(look).length === 0) return { hubId, isAsWished: true }
      // The hub is there in any case. Whoever made it is told what it lacks.
      const isAsWished = await nextStep(options =>
        setUpHub(computer, hubId, look, computer.phone.newId(), options),
      ).then(
        () => true,
        () => false,
      )
      return { hubId, isAsWished }
    },

    'projectHubs.configure': (
      computer: Computer,
      { hubId, ...changes }: OfHub & HubChanges,
      commandId: string,
    ) => configure(computer, hubId, changes, commandId),
    'projectHubs.pause': (computer: Computer, { hubId }: OfHub, requestId: string) =>
      changeLife(computer, 'projectAgent.pause', hubId, requestId),
    'projectHubs.resume': (computer: Computer, { hubId }: OfHub, requestId: string) =>
      changeLife(computer, 'projectAgent.resume', hubId, requestId),
    'projectHubs.archive': (computer: Computer, { hubId }: OfHub, requestId: string) =>
      changeLife(computer, 'projectAgent.archive', hubId, requestId),
    'projectHubs.unarchive': (computer: Computer, { hubId }: OfHub, requestId: string) =>
      changeLife(computer, 'projectAgent.unarchive', hubId, requestId),
    'projectHubs.restart': (computer: Computer, { hubId }: OfHub, requestId: string) =>
      changeLife(computer, 'projectAgent.restartCoordinator', hubId, requestId),

    async 'projectHubs.delete'(
      computer: Computer,
      { hubId, confirmName, seen }: OfHub & { confirmName: string; seen: SeenChat },
      requestId: string,
    ): Promise<Done> {
      const name = confirmName.trim()
      if (!name) throw new TarnRpcError(t('Enter the project name to confirm deletion.'))
      return deleteAgent(computer, hubId, name, seen, requestId)
    },

    'projectHubs.linkProject': (
      computer: Computer,
      { hubId, linkedProjectId }: OfHub & { linkedProjectId: string },
      requestId: string,
    ) => changeLife(computer, 'projectAgent.linkProject', hubId, requestId, { linkedProjectId }),
    'projectHubs.unlinkProject': (
      computer: Computer,
      { hubId, linkedProjectId }: OfHub & { linkedProjectId: string },
      requestId: string,
    ) => changeLife(computer, 'projectAgent.unlinkProject', hubId, requestId, { linkedProjectId }),

    /** One that was never written is empty. Whatever else kept it from being read is told. */
    async 'projectHubs.readDocument'(
      computer: Computer,
      { hubId: projectId, logicalPath }: OfHub & { logicalPath: string },
    ): Promise<HubDocument> {
      try {
        const question = { projectId, logicalPath }
        const { head, document } = await computer.ask('projectAgent.readDocument', question, documentReply)
        return { content: document.content, revision: document.revision ?? head?.revision ?? 0 }
      } catch (failure) {
        if (await isThere(computer, projectId, logicalPath)) throw failure
        return { content: '', revision: 0 }
      }
    },
    /** The computer refuses a change to an older version. */
    async 'projectHubs.writeDocument'(
      computer: Computer,
      { hubId: projectId, logicalPath, content, revision }: OfHub & HubDocument & { logicalPath: string },
      requestId: string,
    ): Promise<{ revision: number }> {
      const change = { requestId, projectId, logicalPath, expectedRevision: revision, content }
      const { head } = await computer.make('projectAgent.writeDocument', change, writeReply)
      return { revision: head?.revision ?? revision + 1 }
    },

    /** Null for a chat that works for none. */
    'projectHubs.hubOf': async (computer: Computer, { threadId }: { threadId: string }) => {
      const hub = stateOf(computer)
        .agents.knownHubs()
        .find(({ memberThreadIds }) => memberThreadIds.includes(threadId))
      return { hubId: hub?.projectId ?? null }
    },
    /**
     * How the agent of that chat rests, if it was told to after the message came, `since` then: that would set it to work
     * again. Who writes to one that rests wants just that. Not every computer says since when it does (`isDated`).
     */
    'projectHubs.restIn': async (
      computer: Computer,
      { conversationId, since }: { conversationId: string; since: number },
    ): Promise<{ rest: 'archived' | 'paused' | null; isDated?: boolean }> => {
      const tarnbotId = tarnbotIdOf(conversationId)
      const agent = await stateOf(computer).agents.agentIn(tarnbotId ?? conversationId)
      if (!agent) return { rest: null }
      const { archivedAt, pausedAt } = agent
      // A Tarnbot in the archive can't be told anything.
      if (archivedAt && (tarnbotId !== null || timeOf(archivedAt) >= since)) return { rest: 'archived' }
      const isLate = isPaused(agent) && (!pausedAt || timeOf(pausedAt) >= since)
      return isLate ? { rest: 'paused', isDated: !!pausedAt } : { rest: null }
    },
    'projectHubs.pinThread': (
      computer: Computer,
      { threadId, pinned }: { threadId: string; pinned: boolean },
      commandId: string,
    ) => pinSession(computer, threadId, pinned, commandId),
  },
  hubChats: (computer: Computer) =>
    stateOf(computer)
      .agents.knownHubs()
      .flatMap(hub => chatsOf(hub, computer)),
} satisfies FeatureModule

function chatsOf(
  { projectId: hubId, coordinatorName, coordinatorThreadId, memberThreadIds }: ProjectAgentSummary,
  { live: { projects, threads }, phone }: Computer,
): HubChat[] {
  const name = projects.get(hubId)?.title || coordinatorName || ''
  return [...new Set([coordinatorThreadId ?? '', ...memberThreadIds])].flatMap((id): HubChat[] => {
    const thread = threads.get(id)
    if (!thread || thread.archivedAt) return []
    const own = id === coordinatorThreadId
    const waiting = wishOf(thread)
    const chat = { id, hubId, name, own, busy: isBusy(thread, phone.clock.now()) }
    return waiting ? [{ ...chat, waiting }] : own ? [chat] : []
  })
}

interface NewHubLook extends Pick<HubChanges, 'runtimeMode'> {
  icon?: string
  goal?: string
}

async function summariesOf(computer: Computer): Promise<ProjectAgentSummary[]> {
  await computer.live.whenShellReady()
  return (await computer.ask('projectAgent.listSummaries', {}, agentSummaries)).summaries
}

function overviewOf(computer: Computer, projectId: string, options?: AskOptions): Promise<OverviewReply> {
  return computer.ask('projectAgent.getOverview', { projectId }, overviewReply, options)
}

/** What is known of them at once. The rest is read, and told as news of the lists. */
function lastLinesOf(computer: Computer, threadIds: Iterable<string>): Map<string, string> {
  const { lines } = stateOf(computer)
  const { threads, isBusy } = knownThreads(computer)
  const told = [...threadIds].flatMap((id): [string, string][] => {
    const thread = threads.get(id)
    if (!thread) return []
    // One at work would be read anew with each of its steps.
    const line = (isBusy(thread) ? null : lines.of(thread)) ?? lines.last(thread)
    return line === undefined ? [] : [[id, line]]
  })
  return new Map(told)
}

function knownThreads({ live, phone }: Computer) {
  return { threads: live.threads, isBusy: (thread: Thread) => isBusy(thread, phone.clock.now()) }
}

/** The form may know it as it was typed, and the computer keep it without the blanks around it. */
const wordsOf = (goal: string) => onlyVisible(goal).trim()

async function configOf(
  computer: Computer,
  projectId: string,
  goal: NewGoal | undefined,
  options?: AskOptions,
): Promise<StoredAgentConfig> {
  const { config } = await overviewOf(computer, projectId, options)
  if (!config) throw new TarnRpcError(t('This project is no longer configured on your computer.'))
  const now = wordsOf(config.goal)
  // After a lost answer it may be there already.
  if (goal?.seen !== undefined && now !== wordsOf(goal.text)) expectAsSeen(wordsOf(goal.seen), now)
  return config
}

async function configure(
  computer: Computer,
  projectId: string,
  changes: HubChanges,
  requestId: string,
): Promise<Done> {
  const name = changes.name?.trim()
  // The title that people see is the project's own: a name that failed half way is seen by it.
  const title = computer.live.projects.get(projectId)?.title
  if (!name || title === undefined || title === name) return setUpHub(computer, projectId, changes, requestId)
  await configOf(computer, projectId, changes.goal, JUST_BEFORE)
  await computer.dispatch({ type: 'project.meta.update', projectId, title: name }, `${requestId}:title`)
  try {
    await nextStep(options => setUpHub(computer, projectId, changes, requestId, options))
    return {}
  } catch (failure) {
    if (deliveryAfter(failure) === 'refused') throw failure
    throw new HalfDone('The project was renamed, but your other changes may not have been saved. Save again.')
  }
}

const withFields = (held: unknown, changes: object) =>
  Object.keys(changes).length > 0 ? { ...recordOf(held), ...changes } : (held ?? {})

/** What isn't changed goes back as the computer has it. */
async function setUpHub(
  computer: Computer,
  projectId: string,
  changes: HubChanges,
  requestId: string,
  options?: AskOptions,
): Promise<Done> {
  const config = await configOf(computer, projectId, changes.goal, options ?? JUST_BEFORE)
  const { modelSelection, runtimeMode, continueOnUsageLimitReset } = changes
  const name = changes.name?.trim() || config.coordinatorName
  const { coordinatorIcon = config.coordinatorIcon, coordinatorColor = config.coordinatorColor } = changes
  const wanted = {
    agentKind: 'hub',
    requestId,
    projectId,
    coordinatorName: name,
    coordinatorModelSelection: modelSelection ?? config.coordinatorModelSelection,
    ...(config.coordinatorProviderOptions !== undefined && {
      coordinatorProviderOptions: config.coordinatorProviderOptions,
    }),
    workerRouting: withFields(config.workerRouting, {
      ...(modelSelection && { modelSelection }),
      ...(runtimeMode && { runtimeMode }),
    }),
    limits: withFields(config.limits, {
      ...(continueOnUsageLimitReset !== undefined && { continueOnUsageLimitReset }),
    }),
    goal: changes.goal ? onlyVisible(changes.goal.text) : config.goal,
    coordinatorIcon: coordinatorIcon ?? null,
    coordinatorColor: coordinatorColor ?? null,
    ...unreadOf(config, 'coordinatorName', 'goal', 'coordinatorIcon', 'coordinatorColor'),
  }
  const expectSame = async (now: AskOptions) =>
    expectAsSeen(config.revision, (await configOf(computer, projectId, undefined, now)).revision)
  return setUp(computer, wanted, expectSame, options)
}
