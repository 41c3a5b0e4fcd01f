// Everything that the phone uses to work with one paired computer: the link, the live state, and the methods that
// screens call by name. The other files in this folder implement these methods.

import { type Stop, withTimeout } from '../clock'
import { buildConversation } from '../conversation/buildConversation'
import type { TurnRange } from '../conversation/paging'
import type { DesktopRpcLink, LinkCredentials, LongRunningActionCallbacks } from '../link/desktopRpcLink'
import { ProjectGoneError, unreachableError, WorktreeGoneError } from '../link/requestErrors'
import { MAX_SEND_DELAY_MS, type ReadTag, type ReplaceTag, type SetTag } from '../link/requestTagKinds'
import {
  type CheckOutcome,
  done,
  type EmptyResponse,
  openStream,
  query,
  type RequestOptionsWithTimeout,
  receivePendingEvents,
  sendRequest,
  type ThrowIfStateChanged,
  type ValidatingRpcLink,
} from '../link/validatedRequests'
import { ListenerSet } from '../listeners'
import { TarnLive } from '../live/liveDesktopState'
import { PROJECTS_AND_THREADS_TOPIC } from '../live/syncStatusTracker'
import { ModelSelectionResolver } from '../models/modelSelectionResolver'
import { ProviderModelCache } from '../models/providerModelCache'
import type { ComputerStore } from '../perComputerStorage'
import type { WorkspacePaths } from '../projects/chatHomeProject'
import type { ShapeValidator } from '../shapes/shapes'
import { catchAsUnavailable, type OrUnavailable } from '../unavailableResponseParts'
import { branchesOf } from './branchLists'
import { ChatRunSettingsStore } from './chatRunSettings'
import { createCommandOutcomeCheck } from './commandOutcomes'
import type { ComputerClient, PhoneSystemServices } from './computerClient'
import {
  callMethod,
  type FeatureModule,
  featureMethod,
  featureTarnbots,
  resolveFeatureConversation,
} from './computerFeatureModule'
import { computerNow } from './computerNow'
import { Watch } from './conversationWatch'
import { findCoreMethodHandler } from './coreMethods'
import { CurrentBranchCache } from './currentBranchCache'
import type { DeleteThreadCommand, DesktopCommand } from './desktopCommands'
import { checkThenSend } from './expectUnchanged'
import { IdempotentRequestSender } from './idempotentRequestSender'
import {
  checkRequestOutcomeWithRetry,
  retryUntilConfirmed,
  sendOnceAndCheck,
  WAIT_FOR_CONNECTION_OPTIONS,
} from './lostResponses'
import { PendingAccessRevocations } from './pendingAccessRevocations'
import { CLOCK_TOLERANCE_MS, disposePendingStopRequests } from './pendingStops'
import { unavailableOnPhoneError } from './unavailableOnPhoneError'
import type { HubChat, Tarnbot } from './workspaceCatalog'
import { WorkspacePathsCache } from './workspacePathsCache'

/**
 * After a reconnect, long chats wait up to this time, so that the lists arrive first. A message that is sent again may
 * need the lists, to check whether an earlier attempt has arrived.
 */
const LISTS_HEAD_START_MS = 3000

export interface TarnAdapterDependencies extends PhoneSystemServices {
  openLink(credentials: LinkCredentials): DesktopRpcLink
  /** Stores the phone's data about the computer with this origin. */
  computerStoreOf(origin: string): Pick<ComputerStore, 'read' | 'write'>
  /** Measures how long it takes to build a conversation. Only used in builds that measure their performance. */
  timeBuild?<Built>(build: () => Built): Built
}

/**
 * Returns the modules that add methods to the adapter. This is a function, because the first frame is drawn before they
 * are loaded.
 */
export type GetFeatureModules = () => readonly FeatureModule[]

export class TarnAdapter implements ComputerClient {
  readonly credentials: LinkCredentials
  readonly phone: TarnAdapterDependencies
  readonly link: DesktopRpcLink
  readonly live: TarnLive
  readonly models: ProviderModelCache
  readonly choices: ModelSelectionResolver
  readonly runSettings: ChatRunSettingsStore
  readonly branches: CurrentBranchCache
  readonly folders: WorkspacePathsCache
  readonly listListeners = new ListenerSet()
  /** Maps each open watch to its conversation. */
  private readonly watches = new Map<Watch, string>()
  readonly hostName: string
  openThreadId: string | null = null
  private readonly getFeatureModules: GetFeatureModules
  private readonly idempotentRequests: IdempotentRequestSender
  private readonly revocations: PendingAccessRevocations

  constructor(
    credentials: LinkCredentials,
    phone: TarnAdapterDependencies,
    getFeatureModules: GetFeatureModules,
  ) {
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
      link.deferLargeStreams(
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
    this.models = new ProviderModelCache(this.link, this.live, phone.clock)
    this.choices = new ModelSelectionResolver(this.live, this.models)
    this.branches = new CurrentBranchCache(this.link, phone.clock)
    this.folders = new WorkspacePathsCache(this)
    this.hostName = hostLabel(credentials.origin)
    const computerStore = phone.computerStoreOf(credentials.origin)
    this.idempotentRequests = new IdempotentRequestSender(computerStore, this)
    this.runSettings = new ChatRunSettingsStore(computerStore, this)
    this.revocations = new PendingAccessRevocations(computerStore, this.live, (name, params) =>
      this.idempotentRequests.send(name, params, (paramsToSend, id) =>
        this.runMethod(name, paramsToSend, id),
      ),
    )
  }

  receivePendingEvents(timeoutMs: number): Promise<void> {
    return receivePendingEvents(this.link, timeoutMs)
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

  /**
   * Calls a method by name. Methods of feature modules take precedence over the adapter's own. Without `commandId`, a
   * repeated request can't create anything twice. With `commandId`, the caller is responsible for repetitions.
   */
  async request(methodName: string, params: object = {}, commandId?: string): Promise<unknown> {
    return commandId === undefined
      ? this.revocations.sendAndTrackRevocation(methodName, params)
      : this.runMethod(methodName, params, commandId)
  }

  private async runMethod(methodName: string, params: object, commandId: string): Promise<unknown> {
    const method = featureMethod(this.getFeatureModules(), methodName)
    if (!method) return this.core(methodName, params, commandId)
    // Screens always pass the id of a conversation, even as `threadId`.
    const paramsWithThreadId =
      'threadId' in params ? await this.resolveThreadIdIn(params, 'threadId') : params
    return callMethod(method, this, paramsWithThreadId, commandId)
  }

  /** Calls one of the adapter's own methods. An unknown name fails without a request to the computer. */
  async core(coreMethodName: string, params: object, commandId: string): Promise<unknown> {
    const paramsWithThreadId = await this.resolveThreadIdIn(
      await this.resolveThreadIdIn(params, 'threadId'),
      'conversationId',
    )
    const method = findCoreMethodHandler(coreMethodName)
    if (!method) throw unavailableOnPhoneError()
    return callMethod(method, this, paramsWithThreadId, commandId)
  }

  private async resolveThreadIdIn(params: object, field: 'threadId' | 'conversationId'): Promise<object> {
    const conversationId: unknown = Reflect.get(params, field)
    if (typeof conversationId !== 'string') return params
    const threadId = await this.threadIdFor(conversationId)
    return threadId === conversationId ? params : { ...params, [field]: threadId }
  }

  /** Usually, a conversation has the same id as its thread. Feature modules know the exceptions. */
  async threadIdFor(conversationId: string): Promise<string> {
    return (
      (await resolveFeatureConversation(this.getFeatureModules(), this, conversationId)) ?? conversationId
    )
  }

  /** Watches a conversation until the returned watch is closed. */
  async openWatch(conversationId: string, turnRange: TurnRange = {}): Promise<Watch> {
    this.idempotentRequests.deletePendingRequestsThatCreated([conversationId])
    const threadId = await this.threadIdFor(conversationId)
    const { timeBuild = build => build() } = this.phone
    const watch = new Watch(threadId, turnRange, this.live, this.phone, (thread, now) =>
      timeBuild(() => buildConversation(thread, now)),
    )
    this.watches.set(watch, conversationId)
    if (threadId !== this.openThreadId) this.listListeners.notify()
    this.openThreadId = threadId
    watch.onClose(() => this.watches.delete(watch))
    return watch
  }

  readonly query: ValidatingRpcLink['query'] = (...queryArgs) => query(this.link, ...queryArgs)

  readonly sendWithRetry: ValidatingRpcLink['sendWithRetry'] = async (
    tag,
    payload,
    shape,
    { checkOutcome, firstAttemptAt, ...options } = {},
  ) => {
    const { clock, computerTime = time => time } = this.phone
    const since = computerTime(firstAttemptAt ?? clock.now()) - CLOCK_TOLERANCE_MS
    const findCreated =
      checkOutcome && (() => checkRequestOutcomeWithRetry(clock, limits => checkOutcome(since, limits)))
    const send = (limits: RequestOptionsWithTimeout) =>
      sendRequest(this.link, tag, payload, shape, { ...limits, ...options })
    return (firstAttemptAt !== undefined && (await findCreated?.())) || retryUntilConfirmed(send, findCreated)
  }

  readonly sendOnce: ValidatingRpcLink['sendOnce'] = (tag, payload, shape, checkOutcome, options) =>
    this.sendChange(tag, payload, shape, checkOutcome, null, options)

  readonly sendIfUnchanged: ValidatingRpcLink['sendIfUnchanged'] = (...changeArgs) =>
    this.sendChange(...changeArgs)

  private sendChange<ResponseData>(
    tag: SetTag | ReplaceTag | 'orchestration.dispatchCommand',
    payload: object,
    shape: ShapeValidator<ResponseData>,
    checkOutcome: CheckOutcome<ResponseData> | null,
    expectUnchanged: ThrowIfStateChanged | null,
    callerOptions?: RequestOptionsWithTimeout,
  ): Promise<ResponseData> {
    const send = (limits?: RequestOptionsWithTimeout) => {
      const options = { ...limits, ...callerOptions }
      const { sendWithinMs = MAX_SEND_DELAY_MS, isWanted = () => true } = options
      const sendNow = (extraOptions?: RequestOptionsWithTimeout) =>
        sendRequest(this.link, tag, payload, shape, { ...options, ...extraOptions })
      if (!expectUnchanged) return sendNow()
      return checkThenSend(this, sendWithinMs, expectUnchanged, (_, conditions) =>
        sendNow({ ...conditions, isWanted: () => conditions.isWanted() && isWanted() }),
      )
    }
    return checkOutcome ? sendOnceAndCheck(this.phone.clock, send, checkOutcome) : send()
  }

  openStream<Item>(
    tag: ReadTag | SetTag,
    payload: object,
    shape: ShapeValidator<Item>,
    onItems: (items: readonly Item[]) => void,
    after?: (() => void) | LongRunningActionCallbacks,
  ): Stop {
    return openStream(this.link, tag, payload, shape, onItems, after)
  }

  readonly dispatch: ComputerClient['dispatch'] = (
    command,
    commandId = this.phone.newId(),
    { once = false, ...options } = {},
  ) => {
    if (command.type === 'thread.turn.start') this.live.recordSentMessage(command.message.messageId)
    const payload = this.createCommandPayload(command, commandId)
    const send = (limits?: RequestOptionsWithTimeout) =>
      sendRequest(this.link, 'orchestration.dispatchCommand', payload, done, { ...limits, ...options })
    if (once) return send(WAIT_FOR_CONNECTION_OPTIONS)
    const checkOutcome = createCommandOutcomeCheck(this, command)
    return checkOutcome ? sendOnceAndCheck(this.phone.clock, send, checkOutcome) : retryUntilConfirmed(send)
  }

  dispatchDelete(
    command: DeleteThreadCommand,
    expectUnchanged: ThrowIfStateChanged,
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
    // Use the computer's time. If the phone's clock is ahead, a message with its time would appear below its own reply.
    const createdAt = new Date(computerNow(this.phone)).toISOString()
    return { ...command, commandId, createdAt }
  }

  workspacePaths(): Promise<WorkspacePaths> {
    return this.folders.readPaths()
  }

  async cwd(projectId: string, worktreePath?: string | null): Promise<string> {
    await this.live.whenShellReady()
    // If another chat already works in this folder, the path is safe, because it comes from the computer.
    for (const thread of this.live.threads.values())
      if (worktreePath && thread.worktreePath === worktreePath) return worktreePath
    const project = this.live.projects.get(projectId)
    // Without a project folder, the agent would work in whatever folder Tarn was started in on the computer.
    if (!project?.workspaceRoot) throw new ProjectGoneError()
    if (!worktreePath) return project.workspaceRoot
    // The path may come from a link, and could name any folder on the computer. So only accept worktrees of the
    // project.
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
    this.switchThreadsOfOpenChats()
    this.runSettings.refreshConversationThreadIds()
    return tarnbots
  }

  hubChats(): HubChat[] {
    return this.getFeatureModules().flatMap(({ hubChats }) => hubChats?.(this) ?? [])
  }

  hubIdOf(threadId: string): string | undefined {
    // Called for every listed chat, so don't look through all modules.
    return this.getFeatureModules()
      .find(({ hubIdOf }) => hubIdOf)
      ?.hubIdOf?.(this, threadId)
  }

  /**
   * Moves open chats to other threads if necessary, because a Tarnbot that was restarted may continue in another
   * thread.
   */
  private switchThreadsOfOpenChats(): void {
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
