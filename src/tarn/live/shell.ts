// The desktop's shell: every project, a summary of every thread, and the order of the sidebar.
import { structuralEqual } from '../structuralEqual'
import type { DesktopProject, SidebarOrderItem, Thread } from './records'
import type { ShellSnapshot, ShellStreamItem } from './shapes'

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

/** Applies one batch of the shell's stream. Returns the same object if nothing has changed. */
export function applyShellItems(
  shell: ProjectsAndThreads,
  items: readonly ShellStreamItem[],
): ProjectsAndThreads {
  const change = new ShellUpdate(shell)
  for (const item of items) change.apply(item)
  return change.shell
}

/** A snapshot without valid lists is ignored. Otherwise it would clear what the phone shows. */
export const isShellSnapshot = ({ kind, snapshot }: ShellStreamItem) =>
  kind === 'snapshot' && snapshot !== undefined

/** Copies each map at most once, however many items a batch has. */
class ShellUpdate {
  shell: ProjectsAndThreads
  private projects: Map<string, DesktopProject> | null = null
  private threads: Map<string, Thread> | null = null

  constructor(shell: ProjectsAndThreads) {
    this.shell = shell
  }

  apply(item: ShellStreamItem): void {
    if (item.kind === 'snapshot') {
      this.applySnapshot(item.snapshot)
      return
    }
    if (item.kind === 'project-upserted') this.putProject(item.project)
    else if (item.kind === 'project-removed') this.removeProject(item.projectId)
    else if (item.kind === 'thread-removed') this.removeThread(item.threadId)
    else this.putThread(item.thread)
    this.setSidebarOrder(takeSidebarOrder(this.shell.sidebarOrder, item))
  }

  private applySnapshot(snapshot: ShellSnapshot | undefined): void {
    if (!snapshot) return
    const { projects, threads } = this.shell
    const order = snapshot.sidebarOrderItems ? takeSidebarOrder(this.shell.sidebarOrder, snapshot) : null
    const hasNewOrder = order !== this.shell.sidebarOrder
    if (
      hasNewOrder ||
      !hasSameItems(projects, snapshot.projects) ||
      !hasSameItems(threads, snapshot.threads)
    ) {
      this.projects = reuseEqualItems(projects, snapshot.projects)
      this.threads = reuseEqualItems(threads, snapshot.threads)
      this.shell = { ready: true, projects: this.projects, threads: this.threads, sidebarOrder: order }
    } else if (!this.shell.ready) {
      this.shell = { ...this.shell, ready: true }
    }
  }

  private putProject(project: DesktopProject | undefined): void {
    if (!project || structuralEqual(this.shell.projects.get(project.id), project)) return
    this.editableProjects().set(project.id, project)
  }

  private putThread(thread: Thread | undefined): void {
    if (!thread || structuralEqual(this.shell.threads.get(thread.id), thread)) return
    this.editableThreads().set(thread.id, thread)
  }

  private removeProject(id = ''): void {
    if (this.shell.projects.has(id)) this.editableProjects().delete(id)
  }

  private removeThread(id = ''): void {
    if (this.shell.threads.has(id)) this.editableThreads().delete(id)
  }

  private setSidebarOrder(sidebarOrder: SidebarOrder | null): void {
    if (sidebarOrder !== this.shell.sidebarOrder) this.shell = { ...this.shell, sidebarOrder }
  }

  private editableProjects(): Map<string, DesktopProject> {
    if (!this.projects) {
      this.projects = new Map(this.shell.projects)
      this.shell = { ...this.shell, projects: this.projects }
    }
    return this.projects
  }

  private editableThreads(): Map<string, Thread> {
    if (!this.threads) {
      this.threads = new Map(this.shell.threads)
      this.shell = { ...this.shell, threads: this.threads }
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
    const known = previous.get(item.id)
    merged.set(item.id, known && structuralEqual(known, item) ? known : item)
  }
  return merged
}

type SidebarOrderSource = Pick<ShellStreamItem, 'sidebarOrderItems' | 'sidebarOrderRevision'>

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
 * Applies only the sidebar order of a snapshot. Everything else in `shell` may already be newer, because events update
 * it.
 */
export function applySidebarOrder(shell: ProjectsAndThreads, snapshot: ShellSnapshot): ProjectsAndThreads {
  if (snapshot.sidebarOrderItems) {
    const sidebarOrder = takeSidebarOrder(shell.sidebarOrder, snapshot)
    return sidebarOrder === shell.sidebarOrder ? shell : { ...shell, sidebarOrder }
  }
  const repinned = snapshot.threads.flatMap(({ id, isPinned }) => {
    const held = shell.threads.get(id)
    return held && held.isPinned !== isPinned ? [{ ...held, isPinned }] : []
  })
  if (repinned.length === 0) return shell
  const threads = new Map(shell.threads)
  for (const thread of repinned) threads.set(thread.id, thread)
  return { ...shell, threads }
}

/** Ids of the pinned threads, in the order of the desktop's sidebar. */
export function pinnedThreadIds({ sidebarOrder, threads }: ProjectsAndThreads): string[] {
  if (!sidebarOrder)
    return [...threads.values()].filter(thread => thread.isPinned === true).map(({ id }) => id)
  return sidebarOrder.items
    .filter(isPinnedThread)
    .sort((a, b) => a.sortOrder - b.sortOrder || a.key.localeCompare(b.key))
    .map(item => item.key.slice(THREAD_KEY.length))
}

const THREAD_KEY = 'thread:'

function isPinnedThread(item: SidebarOrderItem): boolean {
  return (
    item.itemType === 'thread' &&
    item.destination === 'pinned' &&
    // Only null means that the thread isn't in a section. If the field is missing, this desktop may store the section
    // in another field.
    item.sectionId === null &&
    item.key.startsWith(THREAD_KEY)
  )
}
