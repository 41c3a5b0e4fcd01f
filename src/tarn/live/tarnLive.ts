// The phone's live picture of one computer: its projects and threads, the agents' state, guest shares, and every
// thread that somebody looks at in full. It keeps nothing and starts empty with every pairing.

import { type Clock, inTime, type Stop, systemClock } from '../clock'
import { type AskOptions, ask, type Done, follow } from '../link/ask'
import { deliveryAfter, disposed, unreachable } from '../link/failures'
import { Waits } from '../link/waits'
import { Listeners } from '../listeners'
import { type LiveGuestShares, liveGuestShares } from './guestShares'
import { NewestAnswer } from './newestAnswer'
import type { LiveLink } from './openThread'
import { OpenThreads } from './openThreads'
import { ProviderStatuses } from './providerStatuses'
import type { DesktopProject, ProviderStatus, Thread } from './records'
import { type ShellItem, shellItem, shellSnapshot } from './shapes'
import {
  applyShellItems,
  EMPTY_SHELL,
  isShellSnapshot,
  pinnedThreads,
  type Shell,
  shellAfterOrderRead,
} from './shell'
import { type LiveTasks, liveTasks } from './tasks'
import { type LiveTodos, liveTodos } from './todos'
import { LISTS, Told } from './told'

const SHELL_WAIT_MS = 10_000
const MOST_PLACINGS = 3

export class TarnLive {
  private shell = EMPTY_SHELL
  private readonly shellListeners = new Listeners()
  private readonly threadTellings = new Set<(thread: Thread) => void>()
  private readonly untilReady: Waits
  private pinned: { of: Shell; ids: ReadonlySet<string> } = { of: EMPTY_SHELL, ids: new Set() }
  private orderReadAt = 0
  private readonly orders = new NewestAnswer()
  readonly told: Told
  private readonly openThreads: OpenThreads
  private readonly statuses: ProviderStatuses
  private followedTasks: LiveTasks | null = null
  private followedTodos: LiveTodos | null = null
  private followedShares: LiveGuestShares | null = null
  private readonly stopShell: Stop
  private readonly link: LiveLink
  private readonly clock: Clock

  constructor(link: LiveLink, clock: Clock = systemClock) {
    this.link = link
    this.clock = clock
    this.untilReady = new Waits(clock)
    this.told = new Told(clock)
    this.openThreads = new OpenThreads(link, clock, this.told, thread => {
      if (!this.isTold) this.tellOf(thread)
    })
    this.statuses = new ProviderStatuses(link)
    this.stopShell = follow(link, 'orchestration.subscribeShell', {}, shellItem, items =>
      this.applyShell(items),
    )
  }

  /** The lists are current. */
  get isTold(): boolean {
    return this.told.has(LISTS)
  }

  /** As `Told.goOnOver`. */
  async goOnOver(...way: Parameters<Told['goOnOver']>): Promise<void> {
    if (await this.told.goOnOver(...way)) this.shellListeners.tell()
  }

  dispose(): void {
    this.stopShell()
    this.statuses.stop()
    this.followedTasks?.stop()
    this.followedTodos?.stop()
    this.followedShares?.stop()
    this.untilReady.endAll(disposed)
    this.openThreads.closeAll()
  }

  // ---- Projects and threads

  /** The same object until something in it changed; `onShell` tells when. */
  snapshot(): Shell {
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
  onThreadTold(listener: (thread: Thread) => void): Stop {
    this.threadTellings.add(listener)
    return () => this.threadTellings.delete(listener)
  }

  private tellOf(thread: Thread): void {
    for (const listener of this.threadTellings) listener(thread)
  }

  async whenShellReady(limitMs = SHELL_WAIT_MS): Promise<void> {
    if (!this.shell.ready) await this.untilReady.wait(limitMs, unreachable)
  }

  private applyShell(items: readonly ShellItem[]): void {
    const before = this.shell
    this.shell = applyShellItems(before, items)
    for (const { thread } of items) if (thread) this.tellOf(thread)
    const { threads } = this.shell
    if (this.shell.sidebarOrder !== before.sidebarOrder) this.orders.told()
    if (threads !== before.threads) this.openThreads.takeListed(threads, before.ready ? before.threads : null)
    const whole = items.some(isShellSnapshot)
    if (whole) {
      this.told.tell(LISTS)
      this.orderReadAt = this.clock.now()
      this.untilReady.endAll()
      this.followedTasks?.beginAfresh()
      this.followedTodos?.beginAfresh()
      this.followedShares?.beginAfresh()
    }
    if (whole || this.shell !== before) this.shellListeners.tell()
  }

  // ---- Pins

  /** In the order of the desktop's sidebar. */
  get pinnedThreadIds(): ReadonlySet<string> {
    if (this.pinned.of !== this.shell) {
      const ids = pinnedThreads(this.shell)
      this.pinned = { of: this.shell, ids: sameOrder(ids, this.pinned.ids) ? this.pinned.ids : new Set(ids) }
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
    { timeoutMs, ...options }: AskOptions = {},
  ): Promise<Done> {
    for (let tries = 1; ; tries++) {
      const revision = this.sidebarOrderRevision
      try {
        await this.link.request(
          'orchestration.dispatchCommand',
          this.placing(threadId, pinned, commandId),
          timeoutMs,
          options,
        )
        break
      } catch (failure) {
        if (deliveryAfter(failure) !== 'refused' || revision == null || tries === MOST_PLACINGS) throw failure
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

  private placing(threadId: string, pinned: boolean, commandId: string): object {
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
    const isNewest = this.orders.ask()
    const snapshot = await ask(this.link, 'orchestration.getShellSnapshot', {}, shellSnapshot)
    if (!isNewest()) return
    const before = this.pinnedThreadIds
    this.shell = shellAfterOrderRead(this.shell, snapshot)
    if (this.pinnedThreadIds !== before) this.shellListeners.tell()
  }

  sidebarOrderOlderThan(ms: number): boolean {
    return this.clock.now() - this.orderReadAt > ms
  }

  // ---- Agents

  /** Null until the first ones came. */
  get providerStatuses(): ProviderStatus[] | null {
    return this.statuses.list
  }

  newestProviderStatuses(): ReturnType<ProviderStatuses['newest']> {
    return this.statuses.newest()
  }

  /** For lists that came as the answer to a request. */
  setProviderStatuses(list: ProviderStatus[]): void {
    this.statuses.set(list)
  }

  onProviderStatuses(listener: () => void): Stop {
    return this.statuses.onChange(listener)
  }

  watchProviderStatuses(): void {
    this.statuses.follow()
  }

  // ---- Automations, to-dos and guest shares, each followed once somebody looks

  get tasks(): LiveTasks {
    this.followedTasks ??= liveTasks(this.link, this.clock, this.told)
    return this.followedTasks
  }

  get todos(): LiveTodos {
    this.followedTodos ??= liveTodos(this.link, this.clock, this.told)
    return this.followedTodos
  }

  get guestShares(): LiveGuestShares {
    this.followedShares ??= liveGuestShares(this.link, this.clock, this.told)
    return this.followedShares
  }

  // ---- Threads in full

  /** The whole record if the thread is held already. */
  cached(threadId: string): Thread | null {
    return this.openThreads.cached(threadId)
  }

  /** In short, as long as the lists are current. */
  listed(threadId: string): Thread | undefined {
    return this.isTold ? this.threads.get(threadId) : undefined
  }

  /** As it was told last, in short or in full. The lists hear first what a chat runs with. */
  newest(threadId: string): Thread | undefined {
    const inFull = this.cached(threadId) ?? undefined
    const now = this.listed(threadId) ?? (this.told.has(threadId) ? inFull : undefined)
    return now ?? this.threads.get(threadId) ?? inFull
  }

  /** The whole record, or null when the computer has no such thread. */
  thread(threadId: string): Promise<Thread | null> {
    return this.openThreads.thread(threadId)
  }

  /**
   * The chat as it is at the computer now; null when there is none. It waits for the chat or for the lists, whichever come
   * first: on a slow network all lists take minutes.
   */
  async threadNow(threadId: string, limitMs = SHELL_WAIT_MS): Promise<Thread | null> {
    const inLists = this.told.until(LISTS).then(() => this.threads.get(threadId) ?? this.thread(threadId))
    const inFull = this.isTold ? inLists : this.openThreads.threadNow(threadId)
    return inTime(this.clock, limitMs, Promise.race([inFull, inLists]), unreachable)
  }

  /** The same with all that was said in it. */
  wholeThreadNow(threadId: string, limitMs = SHELL_WAIT_MS): Promise<Thread | null> {
    return inTime(this.clock, limitMs, this.openThreads.threadNow(threadId), unreachable)
  }

  /** Other words have taken the place of a message and of all that followed it in `before`. */
  takeOut(messageId: string, before: Thread): void {
    this.openThreads.takeOut(messageId, before)
  }

  /** Keeps the thread current, and tells after each change of what `cached` gives. */
  watch(threadId: string, listener: () => void): Stop {
    return this.openThreads.watch(threadId, listener)
  }
}

function sameOrder(ids: readonly string[], held: ReadonlySet<string>): boolean {
  return ids.length === held.size && [...held].every((id, place) => id === ids[place])
}
