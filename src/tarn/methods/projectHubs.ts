// What screens can ask of hubs, and what they can change of them.

import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { removeInvisibleCharacters } from '@/i18n/visibleText'
import { userRequestOf } from '../adapter/activityStatus'
import type { Computer } from '../adapter/computer'
import { expectUnchanged, SEND_PROMPTLY } from '../adapter/expectUnchanged'
import type { FeatureModule } from '../adapter/featureModule'
import { sendNextStep } from '../adapter/lostResponses'
import type { HubChat, WithLastMessageTime } from '../adapter/records'
import { isBusy } from '../adapter/rows'
import { pinSession } from '../adapter/sessionChanges'
import { lastUserMessageAt } from '../conversation/busy'
import {
  contextUsageShape,
  type ProjectContextUsage,
  summarizeProjectContextUsage,
} from '../hubs/contextUsage'
import { type Hub, type HubThread, type HubWorker, hubRows, hubThreads, hubWorkerShape } from '../hubs/hubs'
import { groupHubWorkLinesByMessageId, type HubWorkLine, legacyHubWorkItemShape } from '../hubs/hubWorkLines'
import type { EmptyResponse, RequestOptionsWithTimeout } from '../link/checkedLink'
import { deliveryStatus, PartialFailureError, ProjectGoneError, TarnRpcError } from '../link/failures'
import type { ModelSelection, Thread } from '../live/records'
import {
  ifAbsent,
  list,
  number,
  optional,
  or,
  pickUnparsed,
  record,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import { type StoredAgentConfig, storedAgentConfigShape } from '../tarnbots/agentConfiguration'
import { agentSummariesShape, isAgentPaused, type ProjectAgentSummary } from '../tarnbots/agentSummaries'
import { type LibraryItem, libraryItems, libraryListingShape } from '../tarnbots/libraryItems'
import { stateOf } from '../tarnbots/tarnbotModuleState'
import { asRecord, parseIsoTime } from '../tools/payloadValues'
import { catchAsUnavailable, isUnavailable, type OrUnavailable } from '../unavailableParts'
import { create, type NewAgentRequest } from './tarnbotCreation'
import { doesProjectDocumentExist } from './tarnbotFiles'
import { configureAgent, deleteAgent, sendAgentAction, tarnbotIdOf } from './tarnbots'

interface HubParams {
  hubId: string
}

/** `saidAt` is that of its own chat. */
export interface HubOverview extends WithLastMessageTime {
  name: string
  coordinatorThreadId: string
  coordinatorIcon: string | null
  coordinatorColor: string | null
  /**
   * Taken from the summary alone; a missing or empty status is shown as 'idle'.
   */
  coordinatorStatus: string
  pausedAt: string | null
  archivedAt: string | null
  /**
   * True as soon as the summary lists at least one thread that needs the user.
   */
  needsYou: boolean
  /**
   * Null when the overview could not be read as well as when it holds no configuration; `fault`
   * tells the two apart.
   */
  config: StoredAgentConfig | null
  /** Why its configuration, workers and usage could not be read, in plain words: what they say then is no fact. */
  fault: string | null
  /**
   * Keeps the order of the linked ids. An id that the live projects don't know still gets an
   * entry, with the id as its title and an empty workspace root.
   */
  linkedProjects: LinkableProject[]
  /** Every project that it could work in. */
  availableProjects: (LinkableProject & { linked: boolean })[]
  threads: (HubThread & { pinned: boolean })[]
  /**
   * Empty while `fault` is set, which does not mean that the hub has no workers.
   */
  workers: HubWorker[]
  /**
   * Read by a query of its own, so it can be unavailable while the rest of the overview is fine.
   * The same holds for `documents`.
   */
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

/**
 * A field left out keeps what the computer has. The configuration is still sent whole:
 * sendHubConfig fills the gaps from a fresh read.
 */
export interface HubChanges {
  /**
   * Blank counts as left out. A name that differs from the project's title also renames the
   * project, in a request before the configuration (see configureHub).
   */
  name?: string
  /** Null takes them away. */
  coordinatorIcon?: string | null
  coordinatorColor?: string | null
  goal?: NewGoal
  runtimeMode?: 'full-access' | 'approval-required'
  /**
   * False is a change like true; only undefined leaves the stored limit alone.
   */
  continueOnUsageLimitReset?: boolean
  /**
   * Goes to the coordinator and into the worker routing alike.
   */
  modelSelection?: ModelSelection
}

/**
 * Carries the old text along with the new one, so that fetchConfig can notice a goal that was
 * changed elsewhere in the meantime.
 */
interface NewGoal {
  text: string
  /** The goal whose place it takes, as it was shown. Undefined for the first one. */
  seen: string | undefined
}

/**
 * What readDocument returns is what writeDocument takes back: the revision read here becomes the
 * expected revision of the next write.
 */
export interface HubDocument {
  content: string
  /** 0 for one that was never written. */
  revision: number
}

/**
 * Lists of workers and legacy items have an empty list to fall back on, while `linkedProjectIds`
 * stays undefined when missing. That difference lets the overview turn to the summary's links only
 * when none were sent.
 */
const overviewResponse = record({
  config: ifAbsent(storedAgentConfigShape),
  workers: or(list(hubWorkerShape), []),
  linkedProjectIds: optional(list(text)),
  contextUsage: contextUsageShape,
  hubWorkItems: or(list(legacyHubWorkItemShape), []),
})
type OverviewResponse = ShapeValue<typeof overviewResponse>

/**
 * Only the path is required of a row. The revision falls back to 0 and the time to an empty text.
 */
const documentRow = record({ logicalPath: text, revision: or(number, 0), updatedAt: or(text, '') })
type HubDocumentRow = ShapeValue<typeof documentRow>
const documentsResponse = record({ documents: or(list(documentRow), []) })
/** A text that can't be read must not pass for an empty one: that could be saved over it. */
const documentResponse = record({
  head: optional(record({ revision: optional(number) })),
  document: record({ content: ifAbsent(text, ''), revision: optional(number) }),
})
/**
 * With the fallback there is no `head`, and writeDocument then works out the new revision itself.
 */
const writeResponse = or(record({ head: optional(record({ revision: optional(number) })) }), {})

/**
 * `satisfies` checks the module's form and keeps the exact parameter and result types of each
 * method, which a type annotation would widen.
 */
export const projectHubsModule = {
  methods: {
    async 'projectHubs.list'(
      computer: Computer,
      { includeArchived = false }: { includeArchived?: boolean },
    ): Promise<{ hubs: Hub[] }> {
      // Looks the title up when hubRows asks for it. By then fetchSummaries has waited for the
      // shell, so the live projects are not read too early.
      const titleOf = (projectId: string) => computer.live.projects.get(projectId)?.title
      return {
        hubs: hubRows(await fetchSummaries(computer), knownThreads(computer), titleOf, includeArchived),
      }
    },

    async 'projectHubs.overview'(computer: Computer, { hubId }: HubParams): Promise<HubOverview> {
      // Set inside the catch below and read only after the Promise.all has settled.
      let fault: string | null = null
      // The four reads run side by side but don't weigh the same. Failing summaries reject the
      // whole call, a failing overview becomes `fault`, and library and documents each become an
      // unavailable part. The wait for the shell inside fetchSummaries also covers the reads of
      // `live` further down.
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
      // One source is enough to show the hub. If the overview failed but the summary lists it, the
      // screen still opens, with `fault` set.
      if (!summary && !config) throw new ProjectGoneError()
      const { live } = computer
      const workers = overview?.workers ?? []
      // The summary's coordinator wins over the configuration's. Without a summary the member and
      // waiting lists are empty, and the workers alone supply the other threads.
      const threadIds = {
        coordinatorThreadId: summary?.coordinatorThreadId ?? config?.coordinatorThreadId ?? '',
        memberThreadIds: summary?.memberThreadIds ?? [],
        needsYouThreadIds: summary?.needsYouThreadIds ?? [],
      }
      const { coordinatorThreadId } = threadIds
      // Joins both sources without duplicates. With members [a, b], workers on [b, c] and
      // coordinator a, this gives a, b, c, and the next step leaves b, c.
      const members = new Set([...threadIds.memberThreadIds, ...workers.map(({ threadId }) => threadId)])
      // The coordinator is handed to the usage summary separately from the members, so it must not
      // be among them too.
      members.delete(coordinatorThreadId)
      const previews = knownLastMessages(computer, members)
      // An empty list from the overview stands, as `??` passes over null and undefined only: a hub
      // whose last link was removed does not get the summary's links back.
      const linkedIds = overview?.linkedProjectIds ?? summary?.linkedProjectIds ?? []
      const toLinkableProject = (id: string): LinkableProject => {
        const { title = id, workspaceRoot = '' } = live.projects.get(id) ?? {}
        return { id, title, workspaceRoot }
      }
      const coordinatorThread = live.threads.get(coordinatorThreadId)
      const threads = hubThreads({ summary: threadIds, workers, previews, ...knownThreads(computer) })
      // The name is chosen with `||`, so an empty title gives way to the coordinator's name. Icon
      // and colour use `??`, where the configuration comes before the summary and only null or
      // undefined gives way.
      return {
        name: live.projects.get(hubId)?.title || summary?.coordinatorName || config?.coordinatorName || '',
        coordinatorThreadId,
        ...(coordinatorThread && { saidAt: lastUserMessageAt(coordinatorThread) }),
        coordinatorIcon: config?.coordinatorIcon ?? summary?.coordinatorIcon ?? null,
        coordinatorColor: config?.coordinatorColor ?? summary?.coordinatorColor ?? null,
        coordinatorStatus: summary?.coordinatorStatus || 'idle',
        pausedAt: config?.pausedAt ?? summary?.pausedAt ?? null,
        archivedAt: config?.archivedAt ?? summary?.archivedAt ?? null,
        needsYou: threadIds.needsYouThreadIds.length > 0,
        config,
        fault,
        linkedProjects: linkedIds.map(toLinkableProject),
        availableProjects: [...live.projects.values()]
          .filter(({ id, kind }) => id !== hubId && kind !== 'group' && kind !== 'chat')
          .map(({ id }) => ({ ...toLinkableProject(id), linked: linkedIds.includes(id) })),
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

    /** By the id of the user's message in the hub's chat. */
    async 'projectHubs.workLines'(
      computer: Computer,
      { hubId, chatId }: HubParams & { chatId: string },
    ): Promise<{ byMessage: Record<string, HubWorkLine[]> }> {
      const { live } = computer
      // Unlike in the overview, no failure is caught here: work lines without workers or messages
      // would look like a hub that did nothing. A cached chat is used as it is, and the live one
      // is asked for only when there is none.
      const [overview, summaries, thread] = await Promise.all([
        fetchOverview(computer, hubId),
        fetchSummaries(computer),
        live.cached(chatId) ?? live.thread(chatId),
      ])
      const lines = groupHubWorkLinesByMessageId({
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
      { icon, color, goal, runtimeMode, ...hub }: Omit<NewAgentRequest, 'kind'> & NewHubOptions,
      commandId: string,
    ): Promise<{ hubId: string; isAsWished: boolean }> {
      // Creating and setting up are two steps. Only what `create` takes goes in here; icon,
      // colour, goal and runtime mode follow as a change to the new hub's configuration.
      const { tarnbotId: hubId } = await create(computer, { ...hub, kind: 'hub' }, commandId)
      // Blank values are dropped, not sent as empty ones: an icon of two spaces adds no key, and a
      // goal ' Ship ' becomes 'Ship'. `seen` is undefined since there is no earlier goal to
      // compare with, so fetchConfig skips that check.
      const initialChanges = {
        ...(icon?.trim() && { coordinatorIcon: icon.trim() }),
        ...(color?.trim() && { coordinatorColor: color.trim() }),
        ...(goal?.trim() && { goal: { text: goal.trim(), seen: undefined } }),
        ...(runtimeMode && { runtimeMode }),
      }
      if (Object.keys(initialChanges).length === 0) return { hubId, isAsWished: true }
      // The hub is there in any case. Whoever made it is told what it lacks.
      const isAsWished = await sendNextStep(options =>
        sendHubConfig(computer, hubId, initialChanges, computer.phone.newId(), options),
      ).then(
        () => true,
        () => false,
      )
      // False after any failure of the second step. It must not reject, or the caller would lose
      // the id of a hub that exists.
      return { hubId, isAsWished }
    },

    'projectHubs.configure': (
      computer: Computer,
      { hubId, ...changes }: HubParams & HubChanges,
      commandId: string,
    ) => configureHub(computer, hubId, changes, commandId),
    'projectHubs.pause': (computer: Computer, { hubId }: HubParams, requestId: string) =>
      sendAgentAction(computer, 'projectAgent.pause', hubId, requestId),
    'projectHubs.resume': (computer: Computer, { hubId }: HubParams, requestId: string) =>
      sendAgentAction(computer, 'projectAgent.resume', hubId, requestId),
    'projectHubs.archive': (computer: Computer, { hubId }: HubParams, requestId: string) =>
      sendAgentAction(computer, 'projectAgent.archive', hubId, requestId),
    'projectHubs.unarchive': (computer: Computer, { hubId }: HubParams, requestId: string) =>
      sendAgentAction(computer, 'projectAgent.unarchive', hubId, requestId),
    'projectHubs.restart': (computer: Computer, { hubId }: HubParams, requestId: string) =>
      sendAgentAction(computer, 'projectAgent.restartCoordinator', hubId, requestId),

    async 'projectHubs.delete'(
      computer: Computer,
      { hubId, confirmName, seen }: HubParams & { confirmName: string; seen: WithLastMessageTime },
      requestId: string,
    ): Promise<EmptyResponse> {
      const name = confirmName.trim()
      // Stops a blank name before anything is sent. A name with content goes on to deleteAgent,
      // along with the `seen` state.
      if (!name) throw new TarnRpcError(t('Enter the project name to confirm deletion.'))
      return deleteAgent(computer, hubId, name, seen, requestId)
    },

    'projectHubs.linkProject': (
      computer: Computer,
      { hubId, linkedProjectId }: HubParams & { linkedProjectId: string },
      requestId: string,
    ) => sendAgentAction(computer, 'projectAgent.linkProject', hubId, requestId, { linkedProjectId }),
    'projectHubs.unlinkProject': (
      computer: Computer,
      { hubId, linkedProjectId }: HubParams & { linkedProjectId: string },
      requestId: string,
    ) => sendAgentAction(computer, 'projectAgent.unlinkProject', hubId, requestId, { linkedProjectId }),

    /** One that was never written is empty. Whatever else kept it from being read is told. */
    async 'projectHubs.readDocument'(
      computer: Computer,
      { hubId: projectId, logicalPath }: HubParams & { logicalPath: string },
    ): Promise<HubDocument> {
      try {
        const payload = { projectId, logicalPath }
        const { head, document } = await computer.query(
          'projectAgent.readDocument',
          payload,
          documentResponse,
        )
        // The document's own revision comes first, then the one of its head. With neither it is 0,
        // the same number as for a document never written.
        return { content: document.content, revision: document.revision ?? head?.revision ?? 0 }
      } catch (failure) {
        // A failed read alone doesn't say that the document is missing, so its existence is asked
        // for separately. If it exists, the first failure is passed on; if this check fails too,
        // its own failure is thrown. Returning empty content in those cases would invite saving
        // over a real text.
        if (await doesProjectDocumentExist(computer, projectId, logicalPath)) throw failure
        return { content: '', revision: 0 }
      }
    },
    /** The computer refuses a change to an older version. */
    async 'projectHubs.writeDocument'(
      computer: Computer,
      { hubId: projectId, logicalPath, content, revision }: HubParams & HubDocument & { logicalPath: string },
      requestId: string,
    ): Promise<{ revision: number }> {
      // `expectedRevision` is the revision the editor started from, not the one to be written. For
      // a new document that is 0.
      const change = { requestId, projectId, logicalPath, expectedRevision: revision, content }
      const { head } = await computer.sendWithRetry('projectAgent.writeDocument', change, writeResponse)
      // Without a head in the answer, one write is taken to raise the revision by one: a change
      // based on 4 returns 5. The caller needs this number for its next write.
      return { revision: head?.revision ?? revision + 1 }
    },

    /** Null for a chat that works for none. */
    'projectHubs.hubOf': async (computer: Computer, { threadId }: { threadId: string }) => {
      // Looks only in the cached hubs and sends nothing, so null can also mean that the hubs are
      // not cached yet. Only member threads are compared here.
      const hub = stateOf(computer)
        .agents.cachedHubs()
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
      // Null when the conversation is a plain chat. The agent is then looked up by the chat's own
      // id.
      const tarnbotId = tarnbotIdOf(conversationId)
      const agent = await stateOf(computer).agents.findAgentOfChat(tarnbotId ?? conversationId)
      if (!agent) return { rest: null }
      // The archive is checked before the pause, so an agent that is both archived and paused
      // after `since` is reported as archived. For a plain chat, an archive time before `since`
      // does not count.
      const { archivedAt, pausedAt } = agent
      // A Tarnbot in the archive can't be told anything.
      if (archivedAt && (tarnbotId !== null || parseIsoTime(archivedAt) >= since)) return { rest: 'archived' }
      // A pause without a date counts as one that came after the message, and `isDated` is then
      // false. With dates, a pause at 10:05 counts for a message of 10:00, and one at 9:55 does
      // not, since the user wrote knowing of it.
      const wasPausedSince = isAgentPaused(agent) && (!pausedAt || parseIsoTime(pausedAt) >= since)
      return wasPausedSince ? { rest: 'paused', isDated: !!pausedAt } : { rest: null }
    },
    'projectHubs.pinThread': (
      computer: Computer,
      { threadId, pinned }: { threadId: string; pinned: boolean },
      commandId: string,
    ) => pinSession(computer, threadId, pinned, commandId),
  },
  // Works from the cached hubs and the live threads without a request, so it can be called often.
  hubChats: (computer: Computer) =>
    stateOf(computer)
      .agents.cachedHubs()
      .flatMap(hub => activeChatsOf(hub, computer)),
} satisfies FeatureModule

/**
 * Lists the coordinator's chat whenever it is live and not archived, but a member's chat only
 * while it waits for the user.
 */
function activeChatsOf(
  { projectId: hubId, coordinatorName, coordinatorThreadId, memberThreadIds }: ProjectAgentSummary,
  { live: { projects, threads }, phone }: Computer,
): HubChat[] {
  const name = projects.get(hubId)?.title || coordinatorName || ''
  // The Set keeps a coordinator that is also listed as a member from showing up twice, and puts it
  // before the members.
  return [...new Set([coordinatorThreadId ?? '', ...memberThreadIds])].flatMap((id): HubChat[] => {
    const thread = threads.get(id)
    if (!thread || thread.archivedAt) return []
    const own = id === coordinatorThreadId
    const waiting = userRequestOf(thread)
    const chat = { id, hubId, name, own, busy: isBusy(thread, phone.clock.now()) }
    // Waiting is checked first so that the coordinator's chat carries its request too. A member
    // without one yields an empty list, which flatMap drops.
    return waiting ? [{ ...chat, waiting }] : own ? [chat] : []
  })
}

/**
 * Blank texts count as not given. The runtime mode has the same values as in a later change.
 */
interface NewHubOptions extends Pick<HubChanges, 'runtimeMode'> {
  icon?: string
  goal?: string
}

async function fetchSummaries(computer: Computer): Promise<ProjectAgentSummary[]> {
  // Callers look up titles and threads in `live` right after this, and those lookups would miss
  // entries before the shell is ready.
  await computer.live.whenShellReady()
  return (await computer.query('projectAgent.listSummaries', {}, agentSummariesShape)).summaries
}

function fetchOverview(
  computer: Computer,
  projectId: string,
  options?: RequestOptionsWithTimeout,
): Promise<OverviewResponse> {
  return computer.query('projectAgent.getOverview', { projectId }, overviewResponse, options)
}

/** What is known of them at once. The rest is read, and told as news of the lists. */
function knownLastMessages(computer: Computer, threadIds: Iterable<string>): Map<string, string> {
  const { lines } = stateOf(computer)
  const { threads, isBusy } = knownThreads(computer)
  const known = [...threadIds].flatMap((id): [string, string][] => {
    const thread = threads.get(id)
    // Threads that aren't live are left out of the map rather than given an empty line.
    if (!thread) return []
    // One at work would be read anew with each of its steps.
    const line = (isBusy(thread) ? null : lines.getOrRequestPreview(thread)) ?? lines.lastKnownPreview(thread)
    // Undefined means that no line is known yet, so the thread gets no entry.
    return line === undefined ? [] : [[id, line]]
  })
  return new Map(known)
}

function knownThreads({ live, phone }: Computer) {
  // The clock is read at each call, so a function that is kept for a while still judges by the
  // current time.
  return { threads: live.threads, isBusy: (thread: Thread) => isBusy(thread, phone.clock.now()) }
}

/** The form may know it as it was typed, and the computer keep it without the blanks around it. */
const normalizeGoal = (goal: string) => removeInvisibleCharacters(goal).trim()

/**
 * Reads the configuration fresh and checks the goal before a change is built on it. Without
 * `goal`, or with `seen` undefined, only the configuration's presence is checked.
 */
async function fetchConfig(
  computer: Computer,
  projectId: string,
  goal: NewGoal | undefined,
  options?: RequestOptionsWithTimeout,
): Promise<StoredAgentConfig> {
  const { config } = await fetchOverview(computer, projectId, options)
  if (!config) throw new TarnRpcError(t('This project is no longer configured on your computer.'))
  // Both sides are normalized before comparing. If 'Ship it' was seen and 'Ship v2' is wanted, a
  // stored 'Ship it' or 'Ship v2' lets the change through, while any third text reaches
  // expectUnchanged as a mismatch.
  const currentGoal = normalizeGoal(config.goal)
  // After a lost answer it may be there already.
  if (goal?.seen !== undefined && currentGoal !== normalizeGoal(goal.text))
    expectUnchanged(normalizeGoal(goal.seen), currentGoal)
  return config
}

/**
 * A new name needs two requests, the project's title and then the hub's configuration. Everything
 * else goes in one.
 */
async function configureHub(
  computer: Computer,
  projectId: string,
  changes: HubChanges,
  requestId: string,
): Promise<EmptyResponse> {
  const name = changes.name?.trim()
  // The title that people see is the project's own: a name that failed half way is seen by it.
  const title = computer.live.projects.get(projectId)?.title
  // No rename is needed when the name is blank, the project isn't live, or the title already
  // matches. The last case also serves saving again after a half-finished change: once the new
  // title is live, only the configuration is sent.
  if (!name || title === undefined || title === name)
    return sendHubConfig(computer, projectId, changes, requestId)
  // Run for its checks alone; the result is dropped. A missing configuration or a goal changed
  // elsewhere must stop the change before the title is touched.
  await fetchConfig(computer, projectId, changes.goal, SEND_PROMPTLY)
  // The suffix gives the rename an id distinct from the configuration's, and one that stays the
  // same when the whole change is repeated with the same request id.
  await computer.dispatch({ type: 'project.meta.update', projectId, title: name }, `${requestId}:title`)
  try {
    await sendNextStep(options => sendHubConfig(computer, projectId, changes, requestId, options))
    return {}
  } catch (failure) {
    // A refusal is a definite answer and keeps its own message. After any other failure it is open
    // whether the configuration was saved, while the rename is done, so the user is told both.
    if (deliveryStatus(failure) === 'refused') throw failure
    throw new PartialFailureError(
      'The project was renamed, but your other changes may not have been saved. Save again.',
    )
  }
}

/**
 * Merges one level deep: { a: 1 } with { runtimeMode: 'full-access' } keeps `a` and adds the mode.
 * With no changes the current value goes back untouched, or {} if there is none.
 */
const mergeFields = (current: unknown, changes: object) =>
  Object.keys(changes).length > 0 ? { ...asRecord(current), ...changes } : (current ?? {})

/** What isn't changed goes back as the computer has it. */
async function sendHubConfig(
  computer: Computer,
  projectId: string,
  changes: HubChanges,
  requestId: string,
  options?: RequestOptionsWithTimeout,
): Promise<EmptyResponse> {
  // Read again even after configureHub has just done so, because the payload below is filled from
  // it and its revision is the base for the later comparison.
  const config = await fetchConfig(computer, projectId, changes.goal, options ?? SEND_PROMPTLY)
  const { modelSelection, runtimeMode, continueOnUsageLimitReset } = changes
  // A blank name falls back to the stored one, so it can't erase the coordinator's name.
  const name = changes.name?.trim() || config.coordinatorName
  // Defaults apply to undefined only. Leaving the icon out keeps the stored one, while null passes
  // through and clears it.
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
    ...pickUnparsed(config, 'coordinatorName', 'goal', 'coordinatorIcon', 'coordinatorColor'),
  }
  // Reads the configuration once more and compares revisions: if 7 was read above and 8 is there
  // now, someone else has saved in between, and this payload would put old values back. The goal
  // is left out as the revision covers it.
  const expectSameRevision = async (now: RequestOptionsWithTimeout) =>
    expectUnchanged(config.revision, (await fetchConfig(computer, projectId, undefined, now)).revision)
  // `options` is passed as received, possibly undefined; the SEND_PROMPTLY default above is for
  // the read only.
  return configureAgent(computer, payload, expectSameRevision, options)
}
