// Builds the drawer's lists: pinned items, projects with their chats, and conversations without a project.

import { isChatMuted } from '@/features/projects/preferencesByProject'
import {
  compareNewestFirst,
  type RecentChatEntry,
  type RecentConversation,
} from '@/features/sessions/recentConversations'
import { type ActivityStatus, tarnbotActivityStatus } from '@/tarn/adapter/activityStatus'
import type { Project, Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import type { IconName } from '@/ui/icons/Icon'
import { resolveProjectIconName } from '@/ui/projects/projectAppearance'

/**
 * A project in the drawer. The workspace's lists don't contain the optional fields. Without them, a project has a
 * folder icon in its own color.
 */
export interface DrawerProject extends Project {
  coordinatorIcon?: string
  coordinatorColor?: string
  mascot?: string
}

export function projectIconName({ coordinatorIcon, mascot }: DrawerProject): IconName {
  return resolveProjectIconName(coordinatorIcon || mascot, 'folder')
}

/** A page in Space, the computer's collection of pages, outputs and files. */
export interface SpacePageSummary {
  id: string
  title: string
  kind: string
  pinned?: boolean
  trashedAt?: string | null
}

interface PinnedItemBase {
  /** Unique among all rows of the drawer. */
  key: string
  title: string
  icon: IconName
  status: ActivityStatus
  /** Color of the icon. Defaults to the normal icon color. */
  accentColor?: string
}

export type DrawerPinnedItem = PinnedItemBase &
  (
    | { kind: 'pinned-chat'; chatRow: RecentChatEntry }
    | { kind: 'pinned-bot'; tarnbot: Tarnbot }
    | { kind: 'pinned-project'; project: DrawerProject }
    | { kind: 'pinned-space'; page: SpacePageSummary }
  )

const NO_IDS: ReadonlySet<string> = new Set()

interface PinnedItemSources {
  pinnedChats: readonly RecentChatEntry[]
  tarnbots: readonly Tarnbot[]
  projects: readonly DrawerProject[]
  spacePages?: readonly SpacePageSummary[]
  unreadTarnbots?: ReadonlySet<string>
  pinnedTarnbotIds?: ReadonlySet<string>
  pinnedProjectIds?: ReadonlySet<string>
}

/**
 * Groups the items by kind and keeps the given order within each kind. Tarnbots that are working or waiting are
 * included even if they aren't pinned.
 */
export function buildDrawerPinnedItems({
  pinnedChats,
  tarnbots,
  projects,
  spacePages = [],
  unreadTarnbots = NO_IDS,
  pinnedTarnbotIds = NO_IDS,
  pinnedProjectIds = NO_IDS,
}: PinnedItemSources): DrawerPinnedItem[] {
  const regularProjects = new Map(
    projects.flatMap(project => (project.container ? [] : [[project.id, project]])),
  )
  return [
    ...pinnedChats.map(chatRow => pinnedChatItem(chatRow, regularProjects.get(chatRow.chat.projectId))),
    ...tarnbots
      .filter(({ id, status }) => status !== 'idle' || pinnedTarnbotIds.has(id))
      .map(tarnbot => pinnedTarnbotItem(tarnbot, unreadTarnbots.has(tarnbot.id))),
    ...[...regularProjects.values()].filter(({ id }) => pinnedProjectIds.has(id)).map(pinnedProjectItem),
    ...spacePages.filter(({ pinned, trashedAt }) => pinned && !trashedAt).map(pinnedPageItem),
  ]
}

function pinnedChatItem(chatRow: RecentChatEntry, project: DrawerProject | undefined): DrawerPinnedItem {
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

function pinnedTarnbotItem(tarnbot: Tarnbot, unread: boolean): DrawerPinnedItem {
  const { id, name, color } = tarnbot
  return {
    kind: 'pinned-bot',
    key: `pinned:tarnbot:${id}`,
    title: name,
    icon: 'bot',
    status: unread ? 'waiting' : tarnbotActivityStatus(tarnbot),
    accentColor: color,
    tarnbot,
  }
}

function pinnedProjectItem(project: DrawerProject): DrawerPinnedItem {
  return {
    kind: 'pinned-project',
    key: `pinned:project:${project.id}`,
    title: project.name,
    icon: projectIconName(project),
    status: 'idle',
    accentColor: project.coordinatorColor || project.color,
    project,
  }
}

const PAGE_ICONS = new Map<string, IconName>([
  ['slides', 'slides'],
  ['sheet', 'table'],
])

function pinnedPageItem(page: SpacePageSummary): DrawerPinnedItem {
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
  threads: RecentChatEntry[]
  /** Whether a chat waits for the user. Ignores muted chats. */
  hasWaiting: boolean
}

/** Groups the chats by project. Each project has a group, even without any chats. */
export function buildProjectDrawerGroups({
  projects,
  recents,
  mutedIds = NO_IDS,
}: {
  projects: readonly DrawerProject[]
  recents: readonly RecentConversation[]
  /** Ids of muted projects and hubs. */
  mutedIds?: ReadonlySet<string>
}): { projectGroups: ProjectDrawerGroup[]; standaloneRows: RecentConversation[] } {
  const threadsByProject = new Map(
    projects.flatMap(({ id, container }) => (container ? [] : [[id, [] as RecentChatEntry[]]])),
  )
  const standaloneRows: RecentConversation[] = []
  for (const row of recents) {
    const threads = row.kind === 'chat' ? threadsByProject.get(row.chat.projectId) : undefined
    if (threads && row.kind === 'chat') threads.push(row)
    else standaloneRows.push(row)
  }
  return {
    projectGroups: projects.flatMap(project => {
      const threads = threadsByProject.get(project.id)?.sort(comparePinnedFirst)
      if (!threads) return []
      const hasWaiting = threads.some(
        ({ status, chat }) => status === 'waiting' && !isChatMuted(mutedIds, chat),
      )
      return [{ project, threads, hasWaiting }]
    }),
    standaloneRows: standaloneRows.sort(comparePinnedFirst),
  }
}

const isPinned = (row: RecentConversation) => row.kind === 'chat' && row.pinned

export function comparePinnedFirst(a: RecentConversation, b: RecentConversation): number {
  return Number(isPinned(b)) - Number(isPinned(a)) || compareNewestFirst(a, b)
}
