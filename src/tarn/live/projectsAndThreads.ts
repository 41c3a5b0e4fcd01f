// The desktop's shell: every project, a summary of every thread, and the order of the sidebar.
import { structuralEqual } from '../structuralEqual'
import type { DesktopProject, SidebarOrderItem, Thread } from './projectAndThreadRecords'
import type { ProjectsAndThreadsEvent, ShellSnapshot } from './projectAndThreadShapes'

export interface ProjectsAndThreads {
  /** True once the desktop has sent its first snapshot. */
  readonly ready: boolean
  /** Projects and threads are in the desktop's order. New ones are added at the end. */
  readonly projects: ReadonlyMap<string, DesktopProject>
  readonly threads: ReadonlyMap<string, Thread>
  /** Null if the desktop sends no order. Then `isPinned` of each thread is used. */
  readonly sidebarOrder: SidebarOrder | null
}

export interface SidebarOrder {
  readonly items: readonly SidebarOrderItem[]
  /** Only the desktop knows the meaning of this value. The phone sends it back unchanged. */
  readonly revision: unknown
}

export const NO_PROJECTS_AND_THREADS: ProjectsAndThreads = {
  ready: false,
  projects: new Map(),
  threads: new Map(),
  sidebarOrder: null,
}

/** Applies one batch of events. Returns the same object if nothing has changed. */
export function applyProjectsAndThreadsEvents(
  current: ProjectsAndThreads,
  events: readonly ProjectsAndThreadsEvent[],
): ProjectsAndThreads {
  const change = new ProjectsAndThreadsUpdate(current)
  for (const event of events) change.apply(event)
  return change.current
}

/** A snapshot without valid lists is ignored. Otherwise it would clear what the phone shows. */
export const isSnapshotEvent = ({ kind, snapshot }: ProjectsAndThreadsEvent) =>
  kind === 'snapshot' && snapshot !== undefined

/** Copies each map at most once, however many events a batch has. */
class ProjectsAndThreadsUpdate {
  current: ProjectsAndThreads
  private projects: Map<string, DesktopProject> | null = null
  private threads: Map<string, Thread> | null = null

  constructor(current: ProjectsAndThreads) {
    this.current = current
  }

  apply(event: ProjectsAndThreadsEvent): void {
    if (event.kind === 'snapshot') {
      this.applySnapshot(event.snapshot)
      return
    }
    if (event.kind === 'project-upserted') this.putProject(event.project)
    else if (event.kind === 'project-removed') this.removeProject(event.projectId)
    else if (event.kind === 'thread-removed') this.removeThread(event.threadId)
    else this.putThread(event.thread)
    this.setSidebarOrder(takeSidebarOrder(this.current.sidebarOrder, event))
  }

  private applySnapshot(snapshot: ShellSnapshot | undefined): void {
    if (!snapshot) return
    const { projects, threads } = this.current
    const order = snapshot.sidebarOrderItems ? takeSidebarOrder(this.current.sidebarOrder, snapshot) : null
    const hasNewOrder = order !== this.current.sidebarOrder
    if (
      hasNewOrder ||
      !hasSameItems(projects, snapshot.projects) ||
      !hasSameItems(threads, snapshot.threads)
    ) {
      this.projects = reuseEqualItems(projects, snapshot.projects)
      this.threads = reuseEqualItems(threads, snapshot.threads)
      this.current = { ready: true, projects: this.projects, threads: this.threads, sidebarOrder: order }
    } else if (!this.current.ready) {
      this.current = { ...this.current, ready: true }
    }
  }

  private putProject(project: DesktopProject | undefined): void {
    if (!project || structuralEqual(this.current.projects.get(project.id), project)) return
    this.editableProjects().set(project.id, project)
  }

  private putThread(thread: Thread | undefined): void {
    if (!thread || structuralEqual(this.current.threads.get(thread.id), thread)) return
    this.editableThreads().set(thread.id, thread)
  }

  private removeProject(id = ''): void {
    if (this.current.projects.has(id)) this.editableProjects().delete(id)
  }

  private removeThread(id = ''): void {
    if (this.current.threads.has(id)) this.editableThreads().delete(id)
  }

  private setSidebarOrder(sidebarOrder: SidebarOrder | null): void {
    if (sidebarOrder !== this.current.sidebarOrder) this.current = { ...this.current, sidebarOrder }
  }

  private editableProjects(): Map<string, DesktopProject> {
    if (!this.projects) {
      this.projects = new Map(this.current.projects)
      this.current = { ...this.current, projects: this.projects }
    }
    return this.projects
  }

  private editableThreads(): Map<string, Thread> {
    if (!this.threads) {
      this.threads = new Map(this.current.threads)
      this.current = { ...this.current, threads: this.threads }
    }
    return this.threads
  }
}

/** True if both have equal items in the same order, which is the order that lists show. */
function hasSameItems<Item extends { id: string }>(
  previous: ReadonlyMap<string, Item>,
  fresh: Item[],
): boolean {
  const current = [...previous.values()]
  return (
    current.length === fresh.length && fresh.every((item, index) => structuralEqual(current[index], item))
  )
}

function reuseEqualItems<Item extends { id: string }>(
  previous: ReadonlyMap<string, Item>,
  fresh: Item[],
): Map<string, Item> {
  const merged = new Map<string, Item>()
  for (const item of fresh) {
    const previousItem = previous.get(item.id)
    merged.set(item.id, previousItem && structuralEqual(previousItem, item) ? previousItem : item)
  }
  return merged
}

type SidebarOrderSource = Pick<ProjectsAndThreadsEvent, 'sidebarOrderItems' | 'sidebarOrderRevision'>

/**
 * Returns the sidebar order in `source`, or `previous` if there is none or it is equal. An empty list is a valid order.
 */
export function takeSidebarOrder(
  previous: SidebarOrder | null,
  source: SidebarOrderSource,
): SidebarOrder | null {
  const { sidebarOrderItems: items, sidebarOrderRevision } = source
  if (!items) return previous
  const fresh = { items, revision: sidebarOrderRevision ?? previous?.revision }
  return structuralEqual(previous, fresh) ? previous : fresh
}

/**
 * Applies only the sidebar order of a snapshot. Everything else in `current` may already be newer, because events
 * update it.
 */
export function applySidebarOrder(current: ProjectsAndThreads, snapshot: ShellSnapshot): ProjectsAndThreads {
  if (snapshot.sidebarOrderItems) {
    const sidebarOrder = takeSidebarOrder(current.sidebarOrder, snapshot)
    return sidebarOrder === current.sidebarOrder ? current : { ...current, sidebarOrder }
  }
  const repinned = snapshot.threads.flatMap(({ id, isPinned }) => {
    const thread = current.threads.get(id)
    return thread && thread.isPinned !== isPinned ? [{ ...thread, isPinned }] : []
  })
  if (repinned.length === 0) return current
  const threads = new Map(current.threads)
  for (const thread of repinned) threads.set(thread.id, thread)
  return { ...current, threads }
}

/** Ids of the pinned threads, in the order of the desktop's sidebar. */
export function pinnedThreadIds({ sidebarOrder, threads }: ProjectsAndThreads): string[] {
  if (!sidebarOrder)
    return [...threads.values()].filter(thread => thread.isPinned === true).map(({ id }) => id)
  return sidebarOrder.items
    .filter(isPinnedThread)
    .sort((a, b) => a.sortOrder - b.sortOrder || a.key.localeCompare(b.key))
    .map(item => item.key.slice(THREAD_KEY_PREFIX.length))
}

const THREAD_KEY_PREFIX = 'thread:'

function isPinnedThread(item: SidebarOrderItem): boolean {
  return (
    item.itemType === 'thread' &&
    item.destination === 'pinned' &&
    // Only null means that the thread isn't in a section. If the field is missing, this desktop may store the section
    // in another field.
    item.sectionId === null &&
    item.key.startsWith(THREAD_KEY_PREFIX)
  )
}
