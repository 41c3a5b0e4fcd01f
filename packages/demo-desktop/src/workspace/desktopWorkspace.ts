// The projects and threads of this desktop. Subscribers are notified when the lists of them change.
import type { Clock, Stop } from '../clock.ts'
import type { DesktopStateStorage, PersistentStateStore } from '../desktopStateStorage.ts'
import { DEMO_HOME_FOLDER, type DemoDisk } from '../machine/demoDisk.ts'
import { DevServerRunner } from '../machine/devServerRunner.ts'
import { createSampleSpace } from '../samples/space.ts'
import { AgentBrowserRegistry } from '../screen/agentBrowserRegistry.ts'
import { DemoComputerScreen } from '../screen/demoComputerScreen.ts'
import { RequestError } from '../service/requestError.ts'
import { bufferEventsForNewSubscribers } from './bufferEventsForNewSubscribers.ts'
import { SpacePageStore } from './spacePageStore.ts'
import { applyThreadEvent, summarizeThread, type ThreadEvent } from './threadEvents.ts'
import type { DesktopProject, ShellChange, SidebarOrder, SidebarOrderItem, Thread } from './workspaceTypes.ts'

type ProjectEvent =
  { type: 'project.put'; project: DesktopProject } | { type: 'project.removed'; projectId: string }

export type ThreadStore = PersistentStateStore<Thread, ThreadEvent>

interface OpenThread {
  store: ThreadStore
  eventsForNewSubscriber: () => object[]
}

export interface SampleWorkspace {
  projects: DesktopProject[]
  threads: Thread[]
  sidebar: SidebarOrderItem[]
  /** Chats whose agents are working when the desktop opens for the first time. */
  running: { thread: Thread; text: string }[]
}

const THREAD_PREFIX = 'thread:'

export class DesktopWorkspace {
  readonly projects: PersistentStateStore<DesktopProject[], ProjectEvent>
  readonly sidebar: PersistentStateStore<SidebarOrder, SidebarOrder>
  readonly disk: DemoDisk
  readonly devServers: DevServerRunner
  readonly screen: DemoComputerScreen
  readonly browsers = new AgentBrowserRegistry()
  readonly space: SpacePageStore
  /** Chats whose agents start to work when a new workspace is opened for the first time, with their prompts. */
  readonly initialPrompts: readonly { threadStore: ThreadStore; text: string }[]
  private readonly storage: DesktopStateStorage
  private readonly clock: Clock
  private readonly threads = new Map<string, OpenThread>()
  private readonly listeners = new Set<(change: ShellChange) => void>()

  constructor(storage: DesktopStateStorage, disk: DemoDisk, clock: Clock, sample: () => SampleWorkspace) {
    this.disk = disk
    this.devServers = new DevServerRunner(disk)
    this.screen = new DemoComputerScreen(clock)
    this.space = new SpacePageStore(
      storage,
      () => this.currentIsoTime(),
      () => createSampleSpace(clock.now()),
    )
    this.storage = storage
    this.clock = clock
    const initialSample = storage.unopenedStoreNames('projects').length ? null : sample()
    this.projects = storage.openStore<DesktopProject[], ProjectEvent>(
      'projects',
      () => initialSample?.projects ?? [],
      applyProjectEvent,
    )
    this.sidebar = storage.openValueStore('sidebar', () => ({
      items: initialSample?.sidebar ?? [],
      revision: 1,
    }))
    for (const thread of initialSample?.threads ?? []) this.createThreadStore(thread)
    this.initialPrompts = (initialSample?.running ?? []).map(({ thread, text }) => ({
      threadStore: this.createThreadStore(thread),
      text,
    }))
    for (const name of storage.unopenedStoreNames(THREAD_PREFIX))
      this.openThreadStore(name.slice(THREAD_PREFIX.length))
    this.projects.subscribe(event =>
      this.notifySubscribers(
        event.type === 'project.put'
          ? { kind: 'project-upserted', project: event.project }
          : { kind: 'project-removed', projectId: event.projectId },
      ),
    )
    this.sidebar.subscribe(({ items, revision }) =>
      this.notifySubscribers({
        kind: 'sidebar-order-changed',
        sidebarOrderItems: items,
        sidebarOrderRevision: revision,
      }),
    )
  }

  /** The current time in the format that records use. */
  currentIsoTime(): string {
    return new Date(this.clock.now()).toISOString()
  }

  findProject(id: string): DesktopProject | undefined {
    return this.projects.current.find(project => project.id === id)
  }

  /**
   * Whether a file belongs to a project or to a worktree of a project. The project that contains chats without a
   * project doesn't count, because its folder is the complete home folder.
   */
  isInProject(filePath: string): boolean {
    return (
      this.projects.current.some(
        project => project.kind !== 'chat' && filePath.startsWith(`${project.workspaceRoot}/`),
      ) || filePath.startsWith(`${DEMO_HOME_FOLDER}/.worktrees/`)
    )
  }

  /**
   * Returns the normalized path of a folder that phones may read and change. Throws if the folder is outside all
   * projects, for example because of ".." in the path.
   */
  resolveAllowedFolder(requestedPath: string): string {
    const folder = this.disk.toDemoPath(this.disk.toRealPath(requestedPath))
    if (this.isInProject(`${folder}/`)) return folder
    throw new RequestError(`${requestedPath} is outside the workspace.`, { code: 'FORBIDDEN', status: 403 })
  }

  saveProject(project: DesktopProject): void {
    this.projects.record({ type: 'project.put', project })
  }

  findThreadStore(id: string): ThreadStore | undefined {
    return this.threads.get(id)?.store
  }

  allThreads(): Thread[] {
    return [...this.threads.values()].map(({ store }) => store.current)
  }

  /** Returns the first values that a new subscriber of the thread receives. */
  threadEventsForNewSubscriber(threadId: string): object[] {
    return this.threads.get(threadId)?.eventsForNewSubscriber() ?? []
  }

  addThread(thread: Thread): ThreadStore {
    const store = this.createThreadStore(thread)
    this.notifySubscribers({ kind: 'thread-upserted', thread: summarizeThread(thread) })
    return store
  }

  removeThread(id: string): void {
    if (!this.threads.delete(id)) return
    this.storage.deleteStore(THREAD_PREFIX + id)
    this.notifySubscribers({ kind: 'thread-removed', threadId: id })
  }

  subscribe(listener: (change: ShellChange) => void): Stop {
    this.listeners.add(listener)
    return () => {
      this.listeners.delete(listener)
    }
  }

  private createThreadStore(thread: Thread): ThreadStore {
    return this.openThreadStore(thread.id, thread)
  }

  private openThreadStore(id: string, initialThread?: Thread): ThreadStore {
    const existing = this.threads.get(id)
    if (existing) return existing.store
    const store = this.storage.openStore<Thread, ThreadEvent>(
      THREAD_PREFIX + id,
      () => {
        if (!initialThread) throw new Error(`There is no thread ${id}.`)
        return initialThread
      },
      applyThreadEvent,
    )
    this.threads.set(id, { store, eventsForNewSubscriber: bufferEventsForNewSubscribers(store) })
    let lastSummary = JSON.stringify(summarizeThread(store.current))
    store.subscribe((event, now) => {
      // Ignore changes to a deleted thread, because it must not reappear in lists. An agent that is being stopped may
      // change its thread once more.
      if (this.threads.get(id)?.store !== store) return
      // Lists don't show streamed text.
      if (event.type === 'thread.message-sent' && event.payload.streaming) return
      const thread = summarizeThread(now)
      const next = JSON.stringify(thread)
      if (next === lastSummary) return
      lastSummary = next
      this.notifySubscribers({ kind: 'thread-upserted', thread })
    })
    return store
  }

  private notifySubscribers(change: ShellChange): void {
    for (const listener of [...this.listeners]) listener(change)
  }
}

function applyProjectEvent(projects: DesktopProject[], event: ProjectEvent): DesktopProject[] {
  if (event.type === 'project.removed') return projects.filter(project => project.id !== event.projectId)
  const index = projects.findIndex(project => project.id === event.project.id)
  return index < 0 ? [...projects, event.project] : projects.with(index, event.project)
}
