// The live state of one computer: its projects and threads, the status of its agents, guest shares, and every open
// thread in full. Nothing is stored on the phone, so the state is empty at first.

import { type Clock, type Stop, systemClock, withTimeout } from '../clock'
import { connectionClosedError, deliveryStatus, unreachableError } from '../link/requestErrors'
import {
  type EmptyResponse,
  openStream,
  query,
  type RequestOptionsWithTimeout,
} from '../link/validatedRequests'
import { WaitQueue } from '../link/waitQueue'
import { ListenerSet } from '../listeners'
import { createLiveTaskStore, type LiveTaskStore } from './automationTasks'
import { createLiveGuestShareStore, type LiveGuestShareStore } from './liveGuestShares'
import type { StreamingLink } from './openThread'
import { OpenThreads } from './openThreads'
import type { DesktopProject, ProviderStatus, Thread } from './projectAndThreadRecords'
import {
  type ProjectsAndThreadsEvent,
  projectsAndThreadsEventShape,
  projectsAndThreadsSnapshotShape,
} from './projectAndThreadShapes'
import {
  applyProjectsAndThreadsEvents,
  applySidebarOrder,
  isSnapshotEvent,
  NO_PROJECTS_AND_THREADS,
  type ProjectsAndThreads,
  pinnedThreadIds,
} from './projectsAndThreads'
import { ProviderStatuses } from './providerStatuses'
import { StaleResponseGuard } from './staleResponseGuard'
import { PROJECTS_AND_THREADS_TOPIC, SyncStatusTracker } from './syncStatusTracker'
import { createLiveTodoStore, type LiveTodoStore } from './todos'

const SHELL_STREAM = 'orchestration.subscribeShell'
const PROJECTS_AND_THREADS_TIMEOUT_MS = 10_000
/**
 * If the user pins several threads while the phone reconnects, all commands are sent at once. The computer then accepts
 * only one of them in each round.
 */
const MAX_PIN_ATTEMPTS = 10

export class TarnLive {
  /** The desktop's shell: all projects, a summary of every thread, and the order of the sidebar. */
  private shell = NO_PROJECTS_AND_THREADS
  private readonly shellListeners = new ListenerSet()
  private readonly threadListeners = new Set<(thread: Thread) => void>()
  private readonly shellWaits: WaitQueue
  private pinned: { of: ProjectsAndThreads; ids: ReadonlySet<string> } = {
    of: NO_PROJECTS_AND_THREADS,
    ids: new Set(),
  }
  private orderReadAt = 0
  private readonly orderGuard = new StaleResponseGuard()
  readonly sync: SyncStatusTracker
  private readonly openThreads: OpenThreads
  private readonly statuses: ProviderStatuses
  private liveTasks: LiveTaskStore | null = null
  private liveTodos: LiveTodoStore | null = null
  private liveGuestShares: LiveGuestShareStore | null = null
  private readonly stopShell: Stop
  private readonly link: StreamingLink
  private readonly clock: Clock

  constructor(link: StreamingLink, clock: Clock = systemClock) {
    this.link = link
    this.clock = clock
    this.shellWaits = new WaitQueue(clock)
    this.sync = new SyncStatusTracker(clock)
    this.openThreads = new OpenThreads(link, clock, this.sync, thread => {
      if (!this.hasSyncedLists) this.notifyThreadListeners(thread)
    })
    this.statuses = new ProviderStatuses(link)
    this.stopShell = openStream(link, SHELL_STREAM, {}, projectsAndThreadsEventShape, items =>
      this.applyShell(items),
    )
  }

  /** Whether the lists are up to date. */
  get hasSyncedLists(): boolean {
    return this.sync.isSynced(PROJECTS_AND_THREADS_TOPIC)
  }

  /** See `SyncStatusTracker.resumeConnection`. */
  async resumeConnection(...args: Parameters<SyncStatusTracker['resumeConnection']>): Promise<void> {
    if (await this.sync.resumeConnection(...args)) this.shellListeners.notify()
  }

  dispose(): void {
    this.stopShell()
    this.statuses.closeStream()
    this.liveTasks?.stop()
    this.liveTodos?.stop()
    this.liveGuestShares?.stop()
    this.shellWaits.releaseAll(connectionClosedError)
    this.openThreads.closeAll()
  }

  // ---- Projects and threads

  /** Returns the same object until something in it changes. `onShell` reports the changes. */
  snapshot(): ProjectsAndThreads {
    return this.shell
  }

  /** In the desktop's order, like `threads`. */
  get projects(): ReadonlyMap<string, DesktopProject> {
    return this.shell.projects
  }

  /** A summary of every thread. `thread` and `watch` provide complete threads. */
  get threads(): ReadonlyMap<string, Thread> {
    return this.shell.threads
  }

  get hasShell(): boolean {
    return this.shell.ready
  }

  onShell(onProjectsOrThreadsChange: () => void): Stop {
    return this.shellListeners.add(onProjectsOrThreadsChange)
  }

  /**
   * Calls the listener for each change of a thread in the lists, even if several changes arrive together. Until the
   * lists are up to date, changes of open threads are reported, too.
   */
  onThreadUpdate(listener: (thread: Thread) => void): Stop {
    this.threadListeners.add(listener)
    return () => this.threadListeners.delete(listener)
  }

  private notifyThreadListeners(thread: Thread): void {
    for (const listener of this.threadListeners) listener(thread)
  }

  async whenShellReady(timeoutMs = PROJECTS_AND_THREADS_TIMEOUT_MS): Promise<void> {
    this.link.retryPausedStreams(SHELL_STREAM)
    if (!this.shell.ready) await this.shellWaits.waitForRelease(timeoutMs, unreachableError)
  }

  private applyShell(events: readonly ProjectsAndThreadsEvent[]): void {
    const before = this.shell
    this.shell = applyProjectsAndThreadsEvents(before, events)
    for (const { thread } of events) if (thread) this.notifyThreadListeners(thread)
    const { threads } = this.shell
    if (this.shell.sidebarOrder !== before.sidebarOrder) this.orderGuard.ignorePendingResponses()
    if (threads !== before.threads) {
      // An event with a thread only adds or changes it. With many threads, looking for deleted ones takes a while.
      if (before.ready && events.some(({ thread }) => !thread))
        this.openThreads.closeUnlistedThreads(threads, before.threads)
      this.openThreads.applyThreadSummaries(threads, before.ready ? before.threads : null)
    }
    const hasSnapshot = events.some(isSnapshotEvent)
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

  /** Pins or unpins a thread. Resolves once the computer has accepted the change. */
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
        // Somebody else has changed the order first, so `revision` is outdated. Get the new order, unless it has
        // already arrived, and try again.
        if (revision === this.sidebarOrderRevision) await this.refreshSidebarOrder().catch(() => {})
        if (revision === this.sidebarOrderRevision) throw failure
      }
    }
    try {
      await this.refreshSidebarOrder()
    } catch {
      // The thread is pinned, and only reading the new order has failed. Make the next caller that needs the order read
      // it again.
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
    const snapshot = await query(
      this.link,
      'orchestration.getShellSnapshot',
      {},
      projectsAndThreadsSnapshotShape,
    )
    if (!isNewest()) return
    const before = this.pinnedThreadIds
    this.shell = applySidebarOrder(this.shell, snapshot)
    if (this.pinnedThreadIds !== before) this.shellListeners.notify()
  }

  sidebarOrderOlderThan(maxAgeMs: number): boolean {
    return this.clock.now() - this.orderReadAt > maxAgeMs
  }

  // ---- Agents

  /** Null until the first list arrives. */
  get providerStatuses(): ProviderStatus[] | null {
    return this.statuses.list
  }

  createNewestProviderStatusesSelector(): ReturnType<ProviderStatuses['createNewestStatusesSelector']> {
    return this.statuses.createNewestStatusesSelector()
  }

  /** Call this with a list that came as the response to a request, not over the stream. */
  setProviderStatuses(list: ProviderStatus[]): void {
    this.statuses.replaceAll(list)
  }

  /** Call this after the computer has accepted the change. */
  setProviderEnabled(provider: string, enabled: boolean): void {
    this.statuses.setEnabled(provider, enabled)
  }

  onProviderStatuses(onStatusChange: () => void): Stop {
    return this.statuses.onChange(onStatusChange)
  }

  watchProviderStatuses(): void {
    this.statuses.startStream()
  }

  // ---- Automations, to-dos and guest shares, each created on first use

  get tasks(): LiveTaskStore {
    this.liveTasks ??= createLiveTaskStore(this.link, this.clock, this.sync)
    return this.liveTasks
  }

  get todos(): LiveTodoStore {
    this.liveTodos ??= createLiveTodoStore(this.link, this.clock, this.sync)
    return this.liveTodos
  }

  get guestShares(): LiveGuestShareStore {
    this.liveGuestShares ??= createLiveGuestShareStore(this.link, this.clock, this.sync)
    return this.liveGuestShares
  }

  // ---- Complete threads

  /** Returns the complete thread if it is already loaded. */
  cached(threadId: string): Thread | null {
    return this.openThreads.cached(threadId)
  }

  /** Whether the thread has disappeared from the lists, usually because it was deleted. */
  hasDisappeared(threadId: string): boolean {
    return this.openThreads.unlistedThreads.has(threadId)
  }

  /** The summary of a thread. Undefined if the lists are not up to date. */
  threadSummaryIfSynced(threadId: string): Thread | undefined {
    return this.hasSyncedLists ? this.threads.get(threadId) : undefined
  }

  /**
   * Returns the latest version of a thread, either its summary or the complete thread. An up-to-date summary is
   * preferred, because the lists get changed settings first.
   */
  newestThreadVersion(threadId: string): Thread | undefined {
    const fullThread = this.cached(threadId) ?? undefined
    const syncedThread =
      this.threadSummaryIfSynced(threadId) ?? (this.sync.isSynced(threadId) ? fullThread : undefined)
    return syncedThread ?? this.threads.get(threadId) ?? fullThread
  }

  /** Like `newestThreadVersion`, but also returns a thread that was deleted since the app started. */
  lastThreadVersion(threadId: string): Thread | undefined {
    return this.newestThreadVersion(threadId) ?? this.openThreads.unlistedThreads.get(threadId)
  }

  /** Resolves with the complete thread, or with null if the computer has no such thread. */
  thread(threadId: string): Promise<Thread | null> {
    return this.openThreads.thread(threadId).catch(failure => {
      if (this.isRefusedBecauseGone(threadId, failure)) return null
      throw failure
    })
  }

  /**
   * Some computers refuse to read a thread that they don't have. If the lists still contain the thread, or aren't up to
   * date, there may be another reason.
   */
  isRefusedBecauseGone(threadId: string, failure: unknown): boolean {
    return deliveryStatus(failure) === 'refused' && this.hasSyncedLists && !this.threads.has(threadId)
  }

  /**
   * Resolves with the up-to-date thread, or with null if there is none. Uses the complete thread or its summary,
   * whichever arrives first.
   */
  async getSyncedThread(
    threadId: string,
    timeoutMs = PROJECTS_AND_THREADS_TIMEOUT_MS,
  ): Promise<Thread | null> {
    const fromLists = this.sync
      .whenSynced(PROJECTS_AND_THREADS_TOPIC)
      .then(() => this.threads.get(threadId) ?? this.thread(threadId))
    const fromStream = this.hasSyncedLists ? fromLists : this.openThreads.getSyncedThread(threadId)
    return withTimeout(this.clock, timeoutMs, Promise.race([fromStream, fromLists]), unreachableError)
  }

  /** Like `getSyncedThread`, but always resolves with the complete thread, never with its summary. */
  getSyncedFullThread(threadId: string, timeoutMs = PROJECTS_AND_THREADS_TIMEOUT_MS): Promise<Thread | null> {
    return withTimeout(this.clock, timeoutMs, this.openThreads.getSyncedThread(threadId), unreachableError)
  }

  /**
   * Called when the user has replaced a message. Removes the old message and everything after it. `threadBeforeEdit` is
   * the thread from before the replacement.
   */
  removeMessagesReplacedByEdit(editedMessageId: string, threadBeforeEdit: Thread): void {
    this.openThreads.removeMessagesReplacedByEdit(editedMessageId, threadBeforeEdit)
  }

  /** Call this before the phone sends a message. Its thread then isn't read again just to find out who sent it. */
  recordSentMessage(messageId: string): void {
    this.openThreads.sentMessageIds.add(messageId)
  }

  /** Keeps the thread up to date. Calls the listener after each change of the thread that `cached` returns. */
  watch(threadId: string, onThreadChange: () => void): Stop {
    return this.openThreads.watch(threadId, onThreadChange)
  }
}

function isSameOrder(ids: readonly string[], current: ReadonlySet<string>): boolean {
  return ids.length === current.size && [...current].every((id, index) => id === ids[index])
}
