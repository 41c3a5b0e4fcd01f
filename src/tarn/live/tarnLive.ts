// The phone's live picture of one computer: its projects and threads, the agents' state, guest shares, and every
// thread that somebody looks at in full. It keeps nothing and starts empty with every pairing.

import { type Clock, type Stop, systemClock, withTimeout } from '../clock'
import { type EmptyResponse, openStream, query, type RequestOptionsWithTimeout } from '../link/checkedLink'
import { deliveryStatus, linkClosedError, unreachableError } from '../link/failures'
import { WaitQueue } from '../link/waitQueue'
import { Listeners } from '../listeners'
import { createLiveSharesWithGuests, type LiveSharesWithGuests } from './guestShares'
import type { StreamingLink } from './openThread'
import { OpenThreads } from './openThreads'
import { ProviderStatuses } from './providerStatuses'
import type { DesktopProject, ProviderStatus, Thread } from './records'
import { type ShellStreamItem, shellSnapshotShape, shellStreamItemShape } from './shapes'
import {
  applyShellItems,
  applySidebarOrder,
  isShellSnapshot,
  NO_PROJECTS_AND_THREADS,
  type ProjectsAndThreads,
  pinnedThreadIds,
} from './shell'
import { StaleResponseGuard } from './staleResponseGuard'
import { PROJECTS_AND_THREADS_TOPIC, SyncTracker } from './syncTracker'
import { createLiveTasks, type LiveTasks } from './tasks'
import { createLiveTodos, type LiveTodos } from './todos'

const SHELL_TIMEOUT_MS = 10_000
const MAX_PIN_ATTEMPTS = 3

export class TarnLive {
  private shell = NO_PROJECTS_AND_THREADS
  private readonly shellListeners = new Listeners()
  private readonly threadListeners = new Set<(thread: Thread) => void>()
  private readonly shellWaits: WaitQueue
  private pinned: { of: ProjectsAndThreads; ids: ReadonlySet<string> } = {
    of: NO_PROJECTS_AND_THREADS,
    ids: new Set(),
  }
  private orderReadAt = 0
  private readonly orderGuard = new StaleResponseGuard()
  readonly sync: SyncTracker
  private readonly openThreads: OpenThreads
  private readonly statuses: ProviderStatuses
  private liveTasks: LiveTasks | null = null
  private liveTodos: LiveTodos | null = null
  private liveGuestShares: LiveSharesWithGuests | null = null
  private readonly stopShell: Stop
  private readonly link: StreamingLink
  private readonly clock: Clock

  constructor(link: StreamingLink, clock: Clock = systemClock) {
    this.link = link
    this.clock = clock
    this.shellWaits = new WaitQueue(clock)
    this.sync = new SyncTracker(clock)
    this.openThreads = new OpenThreads(link, clock, this.sync, thread => {
      if (!this.hasSyncedLists) this.notifyThreadListeners(thread)
    })
    this.statuses = new ProviderStatuses(link)
    this.stopShell = openStream(link, 'orchestration.subscribeShell', {}, shellStreamItemShape, items =>
      this.applyShell(items),
    )
  }

  /** The lists are current. */
  get hasSyncedLists(): boolean {
    return this.sync.isSynced(PROJECTS_AND_THREADS_TOPIC)
  }

  /** As `SyncTracker.resumeConnection`. */
  async resumeConnection(...args: Parameters<SyncTracker['resumeConnection']>): Promise<void> {
    if (await this.sync.resumeConnection(...args)) this.shellListeners.notify()
  }

  dispose(): void {
    this.stopShell()
    this.statuses.stop()
    this.liveTasks?.stop()
    this.liveTodos?.stop()
    this.liveGuestShares?.stop()
    this.shellWaits.releaseAll(linkClosedError)
    this.openThreads.closeAll()
  }

  // ---- Projects and threads

  /** The same object until something in it changed; `onShell` tells when. */
  snapshot(): ProjectsAndThreads {
    return this.shell
  }

  /** In the desktop's order, as `threads`. */
  get projects(): ReadonlyMap<string, DesktopProject> {
    return this.shell.projects
  }

  /** Every thread in short; `thread` and `watch` give one in full. */
  get threads(): ReadonlyMap<string, Thread> {
    return this.shell.threads
  }

  get hasShell(): boolean {
    return this.shell.ready
  }

  onShell(listener: () => void): Stop {
    return this.shellListeners.add(listener)
  }

  /**
   * Each change that the lists tell of a thread, also when others follow at once: `onShell` tells after the last. While
   * the lists are still coming, those of the threads that are held in full.
   */
  onThreadUpdate(listener: (thread: Thread) => void): Stop {
    this.threadListeners.add(listener)
    return () => this.threadListeners.delete(listener)
  }

  private notifyThreadListeners(thread: Thread): void {
    for (const listener of this.threadListeners) listener(thread)
  }

  async whenShellReady(timeoutMs = SHELL_TIMEOUT_MS): Promise<void> {
    if (!this.shell.ready) await this.shellWaits.waitForRelease(timeoutMs, unreachableError)
  }

  private applyShell(items: readonly ShellStreamItem[]): void {
    const before = this.shell
    this.shell = applyShellItems(before, items)
    for (const { thread } of items) if (thread) this.notifyThreadListeners(thread)
    const { threads } = this.shell
    if (this.shell.sidebarOrder !== before.sidebarOrder) this.orderGuard.ignorePendingResponses()
    if (threads !== before.threads)
      this.openThreads.applyThreadSummaries(threads, before.ready ? before.threads : null)
    const hasSnapshot = items.some(isShellSnapshot)
    if (hasSnapshot) {
      this.sync.markSynced(PROJECTS_AND_THREADS_TOPIC)
      this.orderReadAt = this.clock.now()
      this.shellWaits.releaseAll()
      this.liveTasks?.scheduleRefreshIfOutdated()
      this.liveTodos?.scheduleRefreshIfOutdated()
      this.liveGuestShares?.scheduleRefreshIfOutdated()
    }
    if (hasSnapshot || this.shell !== before) this.shellListeners.notify()
  }

  // ---- Pins

  /** In the order of the desktop's sidebar. */
  get pinnedThreadIds(): ReadonlySet<string> {
    if (this.pinned.of !== this.shell) {
      const ids = pinnedThreadIds(this.shell)
      this.pinned = {
        of: this.shell,
        ids: isSameOrder(ids, this.pinned.ids) ? this.pinned.ids : new Set(ids),
      }
    }
    return this.pinned.ids
  }

  get sidebarOrderRevision(): unknown {
    return this.shell.sidebarOrder?.revision
  }

  /** Resolves once the computer accepted it. Until it says so, nothing is pinned here either. */
  async pinThread(
    threadId: string,
    pinned: boolean,
    commandId: string,
    { timeoutMs, ...options }: RequestOptionsWithTimeout = {},
  ): Promise<EmptyResponse> {
    for (let attempts = 1; ; attempts++) {
      const revision = this.sidebarOrderRevision
      try {
        await this.link.request(
          'orchestration.dispatchCommand',
          this.createPinCommand(threadId, pinned, commandId),
          timeoutMs,
          options,
        )
        break
      } catch (failure) {
        if (deliveryStatus(failure) !== 'refused' || revision == null || attempts === MAX_PIN_ATTEMPTS)
          throw failure
        // Another pin was first, from here or elsewhere, and the computer tells of it or is asked.
        if (revision === this.sidebarOrderRevision) await this.refreshSidebarOrder().catch(() => {})
        if (revision === this.sidebarOrderRevision) throw failure
      }
    }
    try {
      await this.refreshSidebarOrder()
    } catch {
      // The pin is there; only the look at it failed. Whoever asks next for the order reads it again.
      this.orderReadAt = 0
    }
    return {}
  }

  private createPinCommand(threadId: string, pinned: boolean, commandId: string): object {
    const revision = this.sidebarOrderRevision
    return {
      type: 'sidebar-section.thread.place',
      commandId,
      threadId,
      sectionId: null,
      destination: pinned ? 'pinned' : 'default',
      beforeThreadId: null,
      sectionCreatedAt: null,
      ...(revision == null ? {} : { expectedSidebarOrderRevision: revision }),
      createdAt: new Date(this.clock.now()).toISOString(),
    }
  }

  async refreshSidebarOrder(): Promise<void> {
    this.orderReadAt = this.clock.now()
    const isNewest = this.orderGuard.createNewestResponseCheck()
    const snapshot = await query(this.link, 'orchestration.getShellSnapshot', {}, shellSnapshotShape)
    if (!isNewest()) return
    const before = this.pinnedThreadIds
    this.shell = applySidebarOrder(this.shell, snapshot)
    if (this.pinnedThreadIds !== before) this.shellListeners.notify()
  }

  sidebarOrderOlderThan(maxAgeMs: number): boolean {
    return this.clock.now() - this.orderReadAt > maxAgeMs
  }

  // ---- Agents

  /** Null until the first ones came. */
  get providerStatuses(): ProviderStatus[] | null {
    return this.statuses.list
  }

  createStaleProviderStatusesReplacer(): ReturnType<ProviderStatuses['createStaleResponseReplacer']> {
    return this.statuses.createStaleResponseReplacer()
  }

  /** For lists that came as the answer to a request. */
  setProviderStatuses(list: ProviderStatus[]): void {
    this.statuses.set(list)
  }

  onProviderStatuses(listener: () => void): Stop {
    return this.statuses.onChange(listener)
  }

  watchProviderStatuses(): void {
    this.statuses.startStream()
  }

  // ---- Automations, to-dos and guest shares, each followed once somebody looks

  get tasks(): LiveTasks {
    this.liveTasks ??= createLiveTasks(this.link, this.clock, this.sync)
    return this.liveTasks
  }

  get todos(): LiveTodos {
    this.liveTodos ??= createLiveTodos(this.link, this.clock, this.sync)
    return this.liveTodos
  }

  get guestShares(): LiveSharesWithGuests {
    this.liveGuestShares ??= createLiveSharesWithGuests(this.link, this.clock, this.sync)
    return this.liveGuestShares
  }

  // ---- Threads in full

  /** The whole record if the thread is held already. */
  cached(threadId: string): Thread | null {
    return this.openThreads.cached(threadId)
  }

  /** In short, as long as the lists are current. */
  threadSummaryIfSynced(threadId: string): Thread | undefined {
    return this.hasSyncedLists ? this.threads.get(threadId) : undefined
  }

  /** As it was told last, in short or in full. The lists hear first what a chat runs with. */
  newestThreadVersion(threadId: string): Thread | undefined {
    const fullThread = this.cached(threadId) ?? undefined
    const syncedThread =
      this.threadSummaryIfSynced(threadId) ?? (this.sync.isSynced(threadId) ? fullThread : undefined)
    return syncedThread ?? this.threads.get(threadId) ?? fullThread
  }

  /** The whole record, or null when the computer has no such thread. */
  thread(threadId: string): Promise<Thread | null> {
    return this.openThreads.thread(threadId)
  }

  /**
   * The chat as it is at the computer now; null when there is none. It waits for the chat or for the lists, whichever come
   * first: on a slow network all lists take minutes.
   */
  async getSyncedThread(threadId: string, timeoutMs = SHELL_TIMEOUT_MS): Promise<Thread | null> {
    const fromLists = this.sync
      .whenSynced(PROJECTS_AND_THREADS_TOPIC)
      .then(() => this.threads.get(threadId) ?? this.thread(threadId))
    const fromStream = this.hasSyncedLists ? fromLists : this.openThreads.getSyncedThread(threadId)
    return withTimeout(this.clock, timeoutMs, Promise.race([fromStream, fromLists]), unreachableError)
  }

  /** The same with all that was said in it. */
  getSyncedFullThread(threadId: string, timeoutMs = SHELL_TIMEOUT_MS): Promise<Thread | null> {
    return withTimeout(this.clock, timeoutMs, this.openThreads.getSyncedThread(threadId), unreachableError)
  }

  /** Other words have taken the place of a message and of all that followed it in `before`. */
  removeReplacedMessages(replacedMessageId: string, earlierThread: Thread): void {
    this.openThreads.removeReplacedMessages(replacedMessageId, earlierThread)
  }

  /** Keeps the thread current, and tells after each change of what `cached` gives. */
  watch(threadId: string, listener: () => void): Stop {
    return this.openThreads.watch(threadId, listener)
  }
}

function isSameOrder(ids: readonly string[], current: ReadonlySet<string>): boolean {
  return ids.length === current.size && [...current].every((id, place) => id === ids[place])
}
