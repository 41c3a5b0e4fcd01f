// What the drawer lists: pinned things, each project with its chats, and the conversations that belong to none.

import {
  newestFirst,
  type RecentChat,
  type RecentConversation,
} from '@/features/sessions/recentConversations'
import type { Project, Tarnbot } from '@/tarn/adapter/records'
import { type Standing, tarnbotStanding } from '@/tarn/adapter/standing'
import type { IconName } from '@/ui/icons/Icon'
import { resolveProjectIconName } from '@/ui/projects/projectAppearance'

/** A project may have a look of its own beside its colour. */
export interface DrawerProject extends Project {
  /**
   * An empty string counts as absent here, so the icon is then looked up by `mascot`.
   */
  coordinatorIcon?: string
  /**
   * Takes precedence over `color` for the pinned project itself. Pinned chats of the project keep
   * using `color`.
   */
  coordinatorColor?: string
  mascot?: string
}

export function projectIcon({ coordinatorIcon, mascot }: DrawerProject): IconName {
  return resolveProjectIconName(coordinatorIcon || mascot, 'folder')
}

/** A page of the computer's space. */
export interface DrawerPage {
  id: string
  title: string
  kind: string
  pinned?: boolean
  /**
   * Any non-empty value keeps the page out of the pinned items, even while `pinned` is true.
   */
  trashedAt?: string | null
}

interface PinnedItem {
  /** Unique in the whole drawer. */
  key: string
  title: string
  icon: IconName
  status: Standing
  /** Absent for the plain ink of icons. */
  accentColor?: string
}

/**
 * Checking `kind` tells TypeScript which source record the item carries, so a row can open or
 * render the original chat, tarnbot, project or page.
 */
export type DrawerPinnedItem = PinnedItem &
  (
    | { kind: 'pinned-chat'; chatRow: RecentChat }
    | { kind: 'pinned-bot'; tarnbot: Tarnbot }
    | { kind: 'pinned-project'; project: DrawerProject }
    | { kind: 'pinned-space'; page: DrawerPage }
  )

/**
 * One shared default for every omitted set. It must stay empty, because all calls without such a
 * set read this same object.
 */
const NONE: ReadonlySet<string> = new Set()

interface Pinnable {
  pinnedChats: readonly RecentChat[]
  tarnbots: readonly Tarnbot[]
  projects: readonly DrawerProject[]
  spacePages?: readonly DrawerPage[]
  unreadTarnbots?: ReadonlySet<string>
  pinnedTarnbotIds?: ReadonlySet<string>
  pinnedProjectIds?: ReadonlySet<string>
}

/** Kind after kind, each in the order it is given in. Tarnbots that work or wait are listed unpinned, too. */
export function buildDrawerPinnedItems({
  pinnedChats,
  tarnbots,
  projects,
  spacePages = [],
  unreadTarnbots = NONE,
  pinnedTarnbotIds = NONE,
  pinnedProjectIds = NONE,
}: Pinnable): DrawerPinnedItem[] {
  // Projects with a `container` are left out. They therefore can't appear as pinned projects, and
  // a pinned chat in one finds no project below and looks like a chat without one.
  const ordinary = new Map(projects.flatMap(project => (project.container ? [] : [[project.id, project]])))
  return [
    ...pinnedChats.map(chatRow => pinnedChat(chatRow, ordinary.get(chatRow.chat.projectId))),
    ...tarnbots
      .filter(({ id, status }) => status !== 'idle' || pinnedTarnbotIds.has(id))
      .map(tarnbot => pinnedTarnbot(tarnbot, unreadTarnbots.has(tarnbot.id))),
    ...[...ordinary.values()].filter(({ id }) => pinnedProjectIds.has(id)).map(pinnedProject),
    ...spacePages.filter(({ pinned, trashedAt }) => pinned && !trashedAt).map(pinnedPage),
  ]
}

function pinnedChat(chatRow: RecentChat, project: DrawerProject | undefined): DrawerPinnedItem {
  return {
    kind: 'pinned-chat',
    key: `pinned:${chatRow.key}`,
    title: chatRow.chat.title,
    icon: project ? 'code' : 'chat',
    status: chatRow.status,
    accentColor: project?.color,
    chatRow,
  }
}

/**
 * Unread wins over the tarnbot's own standing: a pinned, idle tarnbot with unread messages shows
 * as 'waiting'. Being unread doesn't add a tarnbot to the list, since the filter in
 * `buildDrawerPinnedItems` looks at status and pinned ids.
 */
function pinnedTarnbot(tarnbot: Tarnbot, unread: boolean): DrawerPinnedItem {
  const { id, name, color } = tarnbot
  return {
    kind: 'pinned-bot',
    key: `pinned:tarnbot:${id}`,
    title: name,
    icon: 'bot',
    status: unread ? 'waiting' : tarnbotStanding(tarnbot),
    accentColor: color,
    tarnbot,
  }
}

/**
 * The status is fixed, so a waiting chat inside the project doesn't show on this item.
 */
function pinnedProject(project: DrawerProject): DrawerPinnedItem {
  return {
    kind: 'pinned-project',
    key: `pinned:project:${project.id}`,
    title: project.name,
    icon: projectIcon(project),
    status: 'idle',
    accentColor: project.coordinatorColor || project.color,
    project,
  }
}

/**
 * Kinds that aren't listed here get the 'note' icon in `pinnedPage`.
 */
const PAGE_ICONS = new Map<string, IconName>([
  ['slides', 'slides'],
  ['sheet', 'table'],
])

function pinnedPage(page: DrawerPage): DrawerPinnedItem {
  return {
    kind: 'pinned-space',
    key: `pinned:space:${page.id}`,
    title: page.title || page.id,
    icon: PAGE_ICONS.get(page.kind) ?? 'note',
    status: 'idle',
    page,
  }
}

export interface ProjectDrawerGroup {
  project: DrawerProject
  threads: RecentChat[]
  hasWaiting: boolean
}

/** Every project has a group, also one without a chat. */
export function buildProjectDrawerGroups({
  projects,
  recents,
}: {
  projects: readonly DrawerProject[]
  recents: readonly RecentConversation[]
}): { projectGroups: ProjectDrawerGroup[]; standaloneRows: RecentConversation[] } {
  // Starts an empty list for each project without a `container`. Having an entry here is what
  // later decides both where a chat goes and whether its project gets a group.
  const threadsOf = new Map(
    projects.flatMap(({ id, container }) => (container ? [] : [[id, [] as RecentChat[]]])),
  )
  const standaloneRows: RecentConversation[] = []
  for (const row of recents) {
    // Stays undefined for conversations that aren't chats, and for chats whose project is unknown
    // or has a `container`. All of these end up in `standaloneRows`, so no conversation is
    // dropped.
    const threads = row.kind === 'chat' ? threadsOf.get(row.chat.projectId) : undefined
    // The second check of `kind` is for TypeScript, which can't tell from `threads` alone that the
    // row is a chat.
    if (threads && row.kind === 'chat') threads.push(row)
    else standaloneRows.push(row)
  }
  return {
    projectGroups: projects.flatMap(project => {
      // Sorting in place is fine, because the array was created above. The caller's `recents`
      // keeps its order.
      const threads = threadsOf.get(project.id)?.sort(pinnedFirst)
      if (!threads) return []
      return [{ project, threads, hasWaiting: threads.some(({ status }) => status === 'waiting') }]
    }),
    standaloneRows: standaloneRows.sort(pinnedFirst),
  }
}

const isPinned = (row: RecentConversation) => row.kind === 'chat' && row.pinned

/**
 * A negative result puts `a` first. If just `a` is pinned, this gives 0 - 1 = -1. If both or
 * neither are pinned, the difference is 0 and `newestFirst` decides.
 */
export function pinnedFirst(a: RecentConversation, b: RecentConversation): number {
  return Number(isPinned(b)) - Number(isPinned(a)) || newestFirst(a, b)
}
