// One paired computer as the phone works with it: its link, its live picture, and the vocabulary in which every
// screen speaks to it. What the words do is in one file for each topic beside this one.

import { type Stop, withTimeout } from '../clock'
import type { ComputerStore } from '../computerStore'
import { buildConversation } from '../conversation/buildConversation'
import type { TurnWindow } from '../conversation/paging'
import {
  type CheckOutcome,
  done,
  type EmptyResponse,
  type ExpectUnchanged,
  openStream,
  query,
  type RequestOptionsWithTimeout,
  type ResponseCheckingLink,
  receivePendingEvents,
  sendRequest,
} from '../link/checkedLink'
import type { DesktopLink, LinkCredentials, LongActionCallbacks } from '../link/desktopLink'
import { ProjectGoneError, unreachableError, WorktreeGoneError } from '../link/failures'
import { MAX_SEND_DELAY_MS, type ReadTag, type ReplaceTag, type SetTag } from '../link/requestKinds'
import { Listeners } from '../listeners'
import { PROJECTS_AND_THREADS_TOPIC } from '../live/syncTracker'
import { TarnLive } from '../live/tarnLive'
import { ModelCache } from '../models/modelCache'
import { ModelSelector } from '../models/modelSelector'
import type { WorkspacePaths } from '../projects/chatHome'
import type { Shape } from '../shapes/shapes'
import { catchAsUnavailable, type OrUnavailable } from '../unavailableParts'
import { CurrentBranchCache } from './branchCache'
import { branchesOf } from './branchLists'
import { ChatRunSettings } from './chatRunSettings'
import { createCommandOutcomeCheck } from './commandOutcomes'
import type { Computer, PhoneServices } from './computer'
import { findCoreAdapterMethod } from './coreMethods'
import type { DeleteThreadCommand, DesktopCommand } from './desktopCommands'
import { checkThenSend } from './expectUnchanged'
import {
  callMethod,
  type FeatureModule,
  featureMethod,
  featureTarnbots,
  resolveFeatureConversation,
} from './featureModule'
import { IdempotentRequests } from './idempotentRequests'
import {
  checkOutcomeTwice,
  retryUntilConfirmed,
  sendOnceAndCheck,
  WAIT_FOR_LINK_OPTIONS,
} from './lostResponses'
import { PendingAccessRevocations } from './pendingAccessRevocations'
import { CLOCK_TOLERANCE_MS, disposePendingStopRequests } from './pendingStops'
import type { HubChat, Tarnbot } from './records'
import { unavailableError } from './unavailableError'
import { Watch } from './watch'
import { WorkspacePathsCache } from './workspacePathsCache'

/**
 * So long the lists go before long chats over a new connection: what the user said may wait for them. By then it looks
 * itself whether it has arrived, and holds the chats back until it knows.
 */
const LISTS_HEAD_START_MS = 3000

export interface AdapterServices extends PhoneServices {
  openLink(credentials: LinkCredentials): DesktopLink
  /** What the phone keeps of the computer with this origin. */
  computerStoreOf(origin: string): Pick<ComputerStore, 'read' | 'write'>
  /** Notes how long conversations take to build, in builds that measure themselves. */
  timeBuild?<Built>(build: () => Built): Built
}

/** The areas of the app that add their words to the adapter's own. Asked for late: the first frame needs none. */
export type GetFeatureModules = () => readonly FeatureModule[]

export class TarnAdapter implements Computer {
  readonly credentials: LinkCredentials
  readonly phone: AdapterServices
  readonly link: DesktopLink
  readonly live: TarnLive
  readonly models: ModelCache
  readonly choices: ModelSelector
  readonly runSettings: ChatRunSettings
  readonly branches: CurrentBranchCache
  readonly folders: WorkspacePathsCache
  readonly listListeners = new Listeners()
  /** Each with the conversation that it follows. */
  private readonly watches = new Map<Watch, string>()
  readonly hostName: string
  openThreadId: string | null = null
  private readonly getFeatureModules: GetFeatureModules
  private readonly idempotentRequests: IdempotentRequests
  private readonly revocations: PendingAccessRevocations

  constructor(credentials: LinkCredentials, phone: AdapterServices, getFeatureModules: GetFeatureModules) {
    this.getFeatureModules = getFeatureModules
    this.credentials = credentials
    this.phone = phone
    this.link = phone.openLink(credentials)
    this.live = new TarnLive(this.link, phone.clock)
    const { link, live } = this
    link.onState(state => {
      if (state !== 'open') live.sync.markConnectionInterrupted()
    })
    link.onNewConnection(() => {
      live.sync.switchConnection(link.connection)
      link.deferLongStreams(
        withTimeout(
          phone.clock,
          LISTS_HEAD_START_MS,
          live.sync.whenSynced(PROJECTS_AND_THREADS_TOPIC),
          unreachableError,
        ),
      )
    })
    link.onConnectionResumed(
      () => void live.resumeConnection(link.connection, () => receivePendingEvents(link)),
    )
    this.models = new ModelCache(this.link, this.live, phone.clock)
    this.choices = new ModelSelector(this.live, this.models)
    this.branches = new CurrentBranchCache(this.link, phone.clock)
    this.folders = new WorkspacePathsCache(this)
    this.hostName = hostLabel(credentials.origin)
    const memory = phone.computerStoreOf(credentials.origin)
    this.idempotentRequests = new IdempotentRequests(memory, this)
    this.runSettings = new ChatRunSettings(memory, this)
    this.revocations = new PendingAccessRevocations(memory, this.live, (name, params) =>
      this.idempotentRequests.send(name, params, (wishes, id) => this.runMethod(name, wishes, id)),
    )
  }

  receivePendingEvents(limitMs: number): Promise<void> {
    return receivePendingEvents(this.link, limitMs)
  }

  dispose(): void {
    disposePendingStopRequests(this)
    this.runSettings.dispose()
    this.revocations.dispose()
    this.models.dispose()
    for (const watch of this.watches.keys()) watch.close()
    this.live.dispose()
    this.link.dispose()
  }

  /** One word of the phone's vocabulary. A feature's own handling comes before the adapter's. */
  async request(name: string, params: object = {}, commandId?: string): Promise<unknown> {
    return commandId === undefined
      ? this.revocations.request(name, params)
      : this.runMethod(name, params, commandId)
  }

  private async runMethod(name: string, params: object, commandId: string): Promise<unknown> {
    const method = featureMethod(this.getFeatureModules(), name)
    if (!method) return this.core(name, params, commandId)
    // Screens have only the id of their conversation, also where a word asks for a thread.
    const resolved = 'threadId' in params ? await this.resolveThreadIdParam(params, 'threadId') : params
    return callMethod(method, this, resolved, commandId)
  }

  /** The adapter's own vocabulary. Nothing that it doesn't know is ever sent to the computer. */
  async core(name: string, params: object, commandId: string): Promise<unknown> {
    const resolved = await this.resolveThreadIdParam(
      await this.resolveThreadIdParam(params, 'threadId'),
      'conversationId',
    )
    const method = findCoreAdapterMethod(name)
    if (!method) throw unavailableError()
    return callMethod(method, this, resolved, commandId)
  }

  private async resolveThreadIdParam(params: object, field: 'threadId' | 'conversationId'): Promise<object> {
    const conversationId: unknown = Reflect.get(params, field)
    if (typeof conversationId !== 'string') return params
    const threadId = await this.threadIdFor(conversationId)
    return threadId === conversationId ? params : { ...params, [field]: threadId }
  }

  /** A conversation is a thread of the desktop, unless a feature knows its id to stand for another one. */
  async threadIdFor(conversationId: string): Promise<string> {
    return (
      (await resolveFeatureConversation(this.getFeatureModules(), this, conversationId)) ?? conversationId
    )
  }

  /** Follows a conversation until the watch is closed. */
  async openWatch(conversationId: string, window: TurnWindow = {}): Promise<Watch> {
    this.idempotentRequests.allowRecreatingOpenedItems([conversationId])
    const threadId = await this.threadIdFor(conversationId)
    const { clock, timeBuild = build => build() } = this.phone
    const watch = new Watch(threadId, window, this.live, clock, (thread, now) =>
      timeBuild(() => buildConversation(thread, now)),
    )
    this.watches.set(watch, conversationId)
    if (threadId !== this.openThreadId) this.listListeners.notify()
    this.openThreadId = threadId
    watch.onClose(() => this.watches.delete(watch))
    return watch
  }

  readonly query: ResponseCheckingLink['query'] = (...question) => query(this.link, ...question)

  readonly sendWithRetry: ResponseCheckingLink['sendWithRetry'] = async (
    tag,
    payload,
    shape,
    { look, askedAt, ...options } = {},
  ) => {
    const { clock, computerTime = time => time } = this.phone
    const since = computerTime(askedAt ?? clock.now()) - CLOCK_TOLERANCE_MS
    const findCreated = look && (() => checkOutcomeTwice(clock, limits => look(since, limits)))
    const send = (limits: RequestOptionsWithTimeout) =>
      sendRequest(this.link, tag, payload, shape, { ...limits, ...options })
    return (askedAt !== undefined && (await findCreated?.())) || retryUntilConfirmed(send, findCreated)
  }

  readonly sendOnce: ResponseCheckingLink['sendOnce'] = (tag, payload, shape, look, options) =>
    this.sendChange(tag, payload, shape, look, null, options)

  readonly sendIfUnchanged: ResponseCheckingLink['sendIfUnchanged'] = (...change) =>
    this.sendChange(...change)

  private sendChange<Answer>(
    tag: SetTag | ReplaceTag | 'orchestration.dispatchCommand',
    payload: object,
    shape: Shape<Answer>,
    checkOutcome: CheckOutcome<Answer> | null,
    expectUnchanged: ExpectUnchanged | null,
    callerOptions?: RequestOptionsWithTimeout,
  ): Promise<Answer> {
    const send = (limits?: RequestOptionsWithTimeout) => {
      const options = { ...limits, ...callerOptions }
      const { sendWithinMs = MAX_SEND_DELAY_MS, isWanted = () => true } = options
      const sendNow = (more?: RequestOptionsWithTimeout) =>
        sendRequest(this.link, tag, payload, shape, { ...options, ...more })
      if (!expectUnchanged) return sendNow()
      return checkThenSend(this, sendWithinMs, expectUnchanged, (_, now) =>
        sendNow({ ...now, isWanted: () => now.isWanted() && isWanted() }),
      )
    }
    return checkOutcome ? sendOnceAndCheck(this.phone.clock, send, checkOutcome) : send()
  }

  openStream<Item>(
    tag: ReadTag | SetTag,
    payload: object,
    shape: Shape<Item>,
    onItems: (items: readonly Item[]) => void,
    after?: (() => void) | LongActionCallbacks,
  ): Stop {
    return openStream(this.link, tag, payload, shape, onItems, after)
  }

  readonly dispatch: Computer['dispatch'] = (
    command,
    commandId = this.phone.newId(),
    { once = false, ...options } = {},
  ) => {
    const payload = this.createCommandPayload(command, commandId)
    const send = (limits?: RequestOptionsWithTimeout) =>
      sendRequest(this.link, 'orchestration.dispatchCommand', payload, done, { ...limits, ...options })
    if (once) return send(WAIT_FOR_LINK_OPTIONS)
    const checkOutcome = createCommandOutcomeCheck(this, command)
    return checkOutcome ? sendOnceAndCheck(this.phone.clock, send, checkOutcome) : retryUntilConfirmed(send)
  }

  dispatchDelete(
    command: DeleteThreadCommand,
    expectUnchanged: ExpectUnchanged,
    commandId: string,
  ): Promise<EmptyResponse> {
    const payload = this.createCommandPayload(command, commandId)
    return this.sendChange(
      'orchestration.dispatchCommand',
      payload,
      done,
      createCommandOutcomeCheck(this, command),
      expectUnchanged,
    )
  }

  private createCommandPayload(command: DesktopCommand | DeleteThreadCommand, commandId: string): object {
    const { clock, computerTime = time => time } = this.phone
    // A message dated by a clock that is ahead would stand below its own answer.
    const createdAt = new Date(computerTime(clock.now())).toISOString()
    return { ...command, commandId, createdAt }
  }

  workspacePaths(): Promise<WorkspacePaths> {
    return this.folders.readPaths()
  }

  async cwd(projectId: string, worktreePath?: string | null): Promise<string> {
    await this.live.whenShellReady()
    // A chat that works in a folder has it from the computer.
    for (const thread of this.live.threads.values())
      if (worktreePath && thread.worktreePath === worktreePath) return worktreePath
    const project = this.live.projects.get(projectId)
    // Without a folder, the work would happen wherever the computer stands.
    if (!project?.workspaceRoot) throw new ProjectGoneError()
    if (!worktreePath) return project.workspaceRoot
    // An address can name any folder, and a message would have an agent work there.
    for (const fresh of [false, true]) {
      const { branches } = await branchesOf(this, project.workspaceRoot, { fresh })
      if (branches.some(branch => branch.worktreePath === worktreePath)) return worktreePath
    }
    throw new WorktreeGoneError()
  }

  async tarnbots(previousTarnbots: readonly Tarnbot[]): Promise<OrUnavailable<Tarnbot[]>> {
    const tarnbots = await catchAsUnavailable(
      featureTarnbots(this.getFeatureModules(), this, previousTarnbots),
    )
    this.moveWatchesToCurrentThreads()
    this.runSettings.refreshThreadIds()
    return tarnbots
  }

  hubChats(): HubChat[] {
    return this.getFeatureModules().flatMap(({ hubChats }) => hubChats?.(this) ?? [])
  }

  /** One that started afresh may go on in another thread: whoever has its chat open goes along. */
  private moveWatchesToCurrentThreads(): void {
    for (const [watch, conversationId] of this.watches) {
      this.threadIdFor(conversationId).then(
        threadId => watch.switchThread(threadId),
        () => {},
      )
    }
  }
}

function hostLabel(origin: string): string {
  try {
    return new URL(origin).hostname
  } catch {
    return origin
  }
}
