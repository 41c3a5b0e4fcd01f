// The projects and threads of this desktop, and what its lists hear when one of them changes.
import type { Clock, Stop } from '../clock.ts'
import type { Kept, Memory } from '../keep.ts'
import { type Disk, HOME } from '../machine/disk.ts'
import { Websites } from '../machine/websites.ts'
import { sampleSpace } from '../samples/space.ts'
import { AgentBrowsers } from '../screen/agentBrowsers.ts'
import { ComputerScreen } from '../screen/computerScreen.ts'
import { Refusal } from '../service/refusal.ts'
import type { DesktopProject, ShellChange, SidebarOrder, SidebarOrderItem, Thread } from './records.ts'
import { followForReplay } from './replay.ts'
import { Space } from './space.ts'
import { applyThreadEvent, summaryOf, type ThreadEvent } from './threadEvents.ts'

/**
 * Putting a project covers both adding and changing it: `applyProjectEvent` decides which by its
 * id.
 */
type ProjectEvent =
  { type: 'project.put'; project: DesktopProject } | { type: 'project.removed'; projectId: string }

export type KeptThread = Kept<Thread, ThreadEvent>

/**
 * `replay` is bound to the same `kept`, so both leave the map together when the thread is removed.
 */
interface HeldThread {
  kept: KeptThread
  replay: () => object[]
}

export interface Sample {
  projects: DesktopProject[]
  threads: Thread[]
  sidebar: SidebarOrderItem[]
  /** Chats whose agents are at work when the desktop opens for the first time. */
  running: { thread: Thread; text: string }[]
}

/**
 * Marks the names in memory that belong to threads: a thread "t1" is kept as "thread:t1", and the
 * constructor cuts the prefix off again to get the id.
 */
const THREAD = 'thread:'

/**
 * Every change of a project, a thread or the sidebar order ends in `tell`, which hands it to the
 * listeners of `follow` as a `ShellChange`. Threads reach it through the follower that `open` sets
 * up, or directly when they are added or removed.
 */
export class Workspace {
  readonly projects: Kept<DesktopProject[], ProjectEvent>
  readonly sidebar: Kept<SidebarOrder, SidebarOrder>
  readonly disk: Disk
  readonly websites: Websites
  readonly screen: ComputerScreen
  readonly browsers = new AgentBrowsers()
  readonly space: Space
  /** What the agents begin with; empty when the workspace was opened before. */
  readonly starts: readonly { kept: KeptThread; text: string }[]
  private readonly memory: Memory
  private readonly clock: Clock
  private readonly threads = new Map<string, HeldThread>()
  private readonly listeners = new Set<(change: ShellChange) => void>()

  constructor(memory: Memory, disk: Disk, clock: Clock, sample: () => Sample) {
    this.disk = disk
    this.websites = new Websites(disk)
    this.screen = new ComputerScreen(clock)
    // `at` reads `this.clock`, which is set only further down, so this function must not be called
    // while the `Space` is being constructed.
    this.space = new Space(
      memory,
      () => this.at(),
      () => sampleSpace(clock.now()),
    )
    this.memory = memory
    this.clock = clock
    // Looked up before "projects" is kept below. If memory has such a name already, `first` is
    // null and each use of the sample falls back to an empty list.
    const first = memory.names('projects').length ? null : sample()
    this.projects = memory.keep<DesktopProject[], ProjectEvent>(
      'projects',
      () => first?.projects ?? [],
      applyProjectEvent,
    )
    this.sidebar = memory.value('sidebar', () => ({ items: first?.sidebar ?? [], revision: 1 }))
    for (const thread of first?.threads ?? []) this.hold(thread)
    this.starts = (first?.running ?? []).map(({ thread, text }) => ({ kept: this.hold(thread), text }))
    // Threads of the sample are already open here, and `open` just returns those. The others are
    // opened without a `start`, so they depend on what memory holds.
    for (const name of memory.names(THREAD)) this.open(name.slice(THREAD.length))
    this.projects.follow(event =>
      this.tell(
        event.type === 'project.put'
          ? { kind: 'project-upserted', project: event.project }
          : { kind: 'project-removed', projectId: event.projectId },
      ),
    )
    this.sidebar.follow(({ items, revision }) =>
      this.tell({
        kind: 'sidebar-order-changed',
        sidebarOrderItems: items,
        sidebarOrderRevision: revision,
      }),
    )
  }

  /** The current time as records carry it. */
  at(): string {
    return new Date(this.clock.now()).toISOString()
  }

  project(id: string): DesktopProject | undefined {
    return this.projects.now.find(project => project.id === id)
  }

  /** Of a project, or of a copy of one. */
  isInProject(file: string): boolean {
    // The slash keeps siblings out: with the root "/work/app", "/work/app/a.ts" is inside and
    // "/work/app-old/a.ts" is not.
    return (
      this.projects.now.some(
        project => project.kind !== 'chat' && file.startsWith(`${project.workspaceRoot}/`),
      ) || file.startsWith(`${HOME}/.worktrees/`)
    )
  }

  /** One that phones may look into and have something done in, whatever way to it they write. */
  folder(asked: string): string {
    const folder = this.disk.shown(this.disk.real(asked))
    // The slash is added so that the root of a project counts too: "/work/app" is checked as
    // "/work/app/".
    if (this.isInProject(`${folder}/`)) return folder
    throw new Refusal(`${asked} is outside the workspace.`, { code: 'FORBIDDEN', status: 403 })
  }

  putProject(project: DesktopProject): void {
    this.projects.record({ type: 'project.put', project })
  }

  thread(id: string): KeptThread | undefined {
    return this.threads.get(id)?.kept
  }

  allThreads(): Thread[] {
    return [...this.threads.values()].map(({ kept }) => kept.now)
  }

  /** What a new subscriber of the thread is told first. */
  replay(id: string): object[] {
    return this.threads.get(id)?.replay() ?? []
  }

  addThread(thread: Thread): KeptThread {
    const kept = this.hold(thread)
    // The follower in `open` reports only later events, so the new thread has to be announced
    // here.
    this.tell({ kind: 'thread-upserted', thread: summaryOf(thread) })
    return kept
  }

  removeThread(id: string): void {
    // The entry goes first: from then on the follower in `open` ignores late events of this
    // thread. Removing an unknown id tells nobody.
    if (!this.threads.delete(id)) return
    this.memory.forget(THREAD + id)
    this.tell({ kind: 'thread-removed', threadId: id })
  }

  follow(listener: (change: ShellChange) => void): Stop {
    // A function that is added twice is held once, and the first stop ends it.
    this.listeners.add(listener)
    return () => {
      this.listeners.delete(listener)
    }
  }

  private hold(thread: Thread): KeptThread {
    return this.open(thread.id, thread)
  }

  private open(id: string, start?: Thread): KeptThread {
    const held = this.threads.get(id)
    // One id has one `KeptThread`. A second follower would report each change twice; `start` is
    // ignored here.
    if (held) return held.kept
    const kept = this.memory.keep<Thread, ThreadEvent>(
      THREAD + id,
      () => {
        if (!start) throw new Error(`There is no thread ${id}.`)
        return start
      },
      applyThreadEvent,
    )
    this.threads.set(id, { kept, replay: followForReplay(kept) })
    let told = JSON.stringify(summaryOf(kept.now))
    kept.follow((event, now) => {
      // An agent that is just being stopped changes a deleted thread once more. No list may get it back.
      if (this.threads.get(id)?.kept !== kept) return
      // Streamed text changes nothing that a list shows.
      if (event.type === 'thread.message-sent' && event.payload.streaming) return
      const thread = summaryOf(now)
      // Compared as text, so that equal summaries in different objects count as unchanged.
      const next = JSON.stringify(thread)
      if (next === told) return
      told = next
      this.tell({ kind: 'thread-upserted', thread })
    })
    return kept
  }

  private tell(change: ShellChange): void {
    // Goes over a copy, so a listener that is added during the round hears only the next change.
    for (const listener of [...this.listeners]) listener(change)
  }
}

function applyProjectEvent(projects: DesktopProject[], event: ProjectEvent): DesktopProject[] {
  if (event.type === 'project.removed') return projects.filter(project => project.id !== event.projectId)
  const index = projects.findIndex(project => project.id === event.project.id)
  // A known project keeps its place in the list. Both branches return a new array and leave the
  // old state as it was.
  return index < 0 ? [...projects, event.project] : projects.with(index, event.project)
}
