// Content of the quick-jump panel above a tab: the tab's newest items, and an action that creates a new one.
import { chatHref, type RouteOrPath } from '@/features/shell/chatNavigation'
import { type AppShellTextKey, shellT } from '@/features/shell/places/appShellTexts'
import { routeForTab, type TabId, tabIcon, tabLabel } from '@/features/shell/places/navigationDestinations'
import { type LibraryFile, libraryMediaFileOf } from '@/features/space/openSpaceItem'
import {
  type ActivityStatus,
  chatActivity,
  hubActivityStatus,
  roomActivity,
  tarnbotActivityStatus,
} from '@/tarn/adapter/activityStatus'
import type { Project, SessionSummary, Tarnbot, TarnbotRoom } from '@/tarn/adapter/workspaceCatalog'
import type { MediaFile } from '@/tarn/files/mediaRef'
import type { Hub } from '@/tarn/hubs/hubProjects'
import type { IconName } from '@/ui/icons/Icon'
import { resolveProjectColor, resolveProjectIconName } from '@/ui/projects/projectAppearance'
import type { Scheme } from '@/ui/theme/theme'
import { relativeTime } from '@/ui/time/timeLabels'

/**
 * The cut comes after a panel has put its rows in order, so with 30 chats the panel shows the
 * first 4 of the sorted list.
 */
export const MAX_QUICK_JUMP_ITEMS = 4

/** A page, or a file of the library. */
export type QuickJumpTarget = RouteOrPath | MediaFile

export interface QuickJumpItem {
  /** Unique within a panel. */
  id: string
  title: string
  subtitle?: string
  status: ActivityStatus
  /** Only set for idle items. */
  timeLabel?: string
  icon: IconName
  accentColor?: string
  href: QuickJumpTarget
}

export interface QuickJumpData {
  tab: TabId
  heading: string
  items: QuickJumpItem[]
  /** Shown instead of rows if there are no items. */
  emptyLabel: string
  createAction: { id: string; label: string; icon: IconName; href: RouteOrPath }
}

/**
 * Leaves out four hub fields that the rows don't read, so a caller can pass hubs without them.
 */
type QuickJumpHub = Omit<Hub, 'coordinatorThreadId' | 'coordinatorStatus' | 'pausedAt' | 'linkedProjectIds'>

/** Item of the computer's Space: a page, an output of a chat, or a file of the library. */
interface QuickJumpSpaceItem extends LibraryFile {
  kind: string
  pinned?: boolean
  /** ISO date from the computer. */
  updatedAt?: string
  /**
   * Any non-empty value keeps the item out of the panel. Null and a missing field both mean that
   * it isn't in the trash.
   */
  trashedAt?: string | null
  sourceType?: string
  outputPath?: string
  workspaceRoot?: string
  sourceThreadId?: string | null
  threadTitle?: string
}

interface QuickJumpAutomation {
  id: string
  name: string
  updatedAt?: string
  archivedAt?: string | null
}

export interface QuickJumpInput {
  sessions: readonly SessionSummary[]
  /** In the same order as in the workspace lists. */
  projects: readonly Project[]
  tarnbots: readonly Tarnbot[]
  rooms: readonly TarnbotRoom[]
  /**
   * A list that is missing here or below counts as empty, so its panel shows the empty label
   * instead of failing.
   */
  hubs?: readonly QuickJumpHub[]
  /** If several items have the same id, only the first one is used. */
  spaceItems?: readonly QuickJumpSpaceItem[]
  automations?: readonly QuickJumpAutomation[]
  /**
   * If given, this set alone decides which bots are unread, and the bot's own `unread` count is
   * ignored. A bot with `unread` 3 that isn't in the set doesn't count as unread.
   */
  unreadTarnbots?: ReadonlySet<string>
  /**
   * Rooms have no count to fall back on: without this set, no room counts as unread.
   */
  unreadRooms?: ReadonlySet<string>
  scheme?: Scheme
  now: number
}

/** An item with its timestamp. The time label is added only to the items that are shown. */
type QuickJumpRow = Omit<QuickJumpItem, 'timeLabel'> & { at?: number }

/**
 * Holds text keys instead of texts, so `shellT` looks them up on each build and not once when the
 * module loads.
 */
interface PanelDefinition {
  heading: AppShellTextKey
  empty: AppShellTextKey
  /**
   * Returns all rows in display order. `buildQuickJumpData` cuts the list and adds the time
   * labels.
   */
  rows: (workspaceData: QuickJumpInput) => QuickJumpRow[]
  createAction: (
    workspaceData: QuickJumpInput,
  ) => [id: string, label: AppShellTextKey, to: RouteOrPath, icon?: IconName]
}

/**
 * A tab without an entry is valid: its panel has no items, only an action that opens the tab's
 * page.
 */
const PANELS: Partial<Record<TabId, PanelDefinition>> = {
  home: {
    heading: 'quickJump.recentChats',
    empty: 'quickJump.emptyChats',
    // Chats of a tarnbot are removed before the list is cut to its maximum, so they can't take the
    // place of ordinary chats.
    rows: workspaceData =>
      sortNewestFirst(workspaceData.sessions.filter(({ tarnbotId }) => !tarnbotId)).map(
        createChatRowMapper(workspaceData),
      ),
    createAction: () => ['create:chat', 'quickJump.newChat', '/'],
  },
  tarnbots: {
    heading: 'quickJump.recentBots',
    empty: 'quickJump.emptyBots',
    rows: tarnbotRows,
    createAction: () => ['create:bot', 'quickJump.newBot', '/tarnbot-new'],
  },
  computer: {
    heading: 'quickJump.recentComputer',
    empty: 'quickJump.emptyComputer',
    rows: computerRows,
    // The new chat goes to the first project in workspace order that isn't a container. If a
    // container comes first and project B second, the route gets B's id. Without such a project,
    // the action opens the computer page.
    createAction({ projects }) {
      const first = projects.find(isRegularProject)
      const to = first ? { pathname: '/', params: { projectId: first.id } } : '/computer'
      return ['create:computer', 'quickJump.newComputer', to]
    },
  },
  space: {
    heading: 'quickJump.recentSpace',
    empty: 'quickJump.emptySpace',
    rows: spaceRows,
    createAction: () => ['create:space', 'quickJump.newSpace', '/space'],
  },
  hubs: {
    heading: 'quickJump.recentHubs',
    empty: 'quickJump.emptyHubs',
    rows: hubRows,
    createAction: () => ['create:hub', 'quickJump.newHub', '/hubs/new'],
  },
  projects: {
    heading: 'quickJump.recentProjects',
    empty: 'quickJump.emptyGeneric',
    // Not sorted, so the rows keep the order of the workspace lists. They also have no `at`, so
    // they never get a time label.
    rows: ({ projects }) => projects.filter(isRegularProject).map(projectRow),
    createAction: () => ['create:project', 'quickJump.newProject', '/projects', 'folder'],
  },
  tasks: {
    heading: 'quickJump.recentTasks',
    empty: 'quickJump.emptyGeneric',
    rows: taskRows,
    createAction: () => ['create:task', 'quickJump.newTask', '/automations/edit'],
  },
}

/**
 * Looks up the tab's definition, lets it produce its rows and create action, and turns the text
 * keys into texts. It reads no clock itself: the time labels are relative to the `now` of the
 * input.
 */
export function buildQuickJumpData(tab: TabId, workspaceData: QuickJumpInput): QuickJumpData {
  const panel = PANELS[tab]
  if (!panel) {
    const heading = tabLabel(tab)
    const label = shellT('quickJump.openPlace', { label: heading })
    const createAction = { id: `open:${tab}`, label, icon: tabIcon(tab), href: routeForTab(tab) }
    return { tab, heading, items: [], emptyLabel: shellT('quickJump.emptyGeneric'), createAction }
  }
  const { now } = workspaceData
  // Most definitions return three values, and the icon then becomes 'add'. The projects panel
  // passes 'folder' as the fourth.
  const [id, label, href, icon = 'add'] = panel.createAction(workspaceData)
  // Cutting comes before labelling, so `relativeTime` runs for at most 4 rows. `at` is removed
  // from the rows that get a label. A timestamp of 0 stands for an unknown date and gives no
  // label, even if the item is idle.
  return {
    tab,
    heading: shellT(panel.heading),
    items: panel
      .rows(workspaceData)
      .slice(0, MAX_QUICK_JUMP_ITEMS)
      .map(({ at, ...row }) =>
        row.status === 'idle' && at ? { ...row, timeLabel: relativeTime(at, now) } : row,
      ),
    emptyLabel: shellT(panel.empty),
    createAction: { id, label: shellT(label), icon, href },
  }
}

const isRegularProject = ({ container }: Project) => !container

/**
 * Compares by code units and not by the rules of a language, so 'B' comes before 'a'. Used to
 * break ties, it gives the same order whatever the order of the input.
 */
const compareStrings = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

/**
 * `toSorted` returns a copy, so the workspace's own list keeps its order. Items of the same time
 * are ordered by id: c at 50, b at 90 and a at 90 become a, b, c.
 */
function sortNewestFirst<Item extends { id: string; updatedAt: number }>(items: readonly Item[]): Item[] {
  return items.toSorted((a, b) => b.updatedAt - a.updatedAt || compareStrings(a.id, b.id))
}

/** Returns 0 for a missing or invalid date. */
const parseTimestamp = (date: string | undefined) => Date.parse(date ?? '') || 0

/**
 * Builds the project map once for the whole list, so that a row needs only a lookup. The returned
 * function is meant for one build, because it keeps the projects it was given.
 */
function createChatRowMapper({ projects }: QuickJumpInput): (session: SessionSummary) => QuickJumpRow {
  const regularProjects = new Map(projects.filter(isRegularProject).map(project => [project.id, project]))
  return session => {
    // Undefined for a chat in a container or an unknown project. The row then has neither a
    // subtitle nor an accent color.
    const project = regularProjects.get(session.projectId)
    return {
      id: `chat:${session.id}`,
      title: session.title || shellT('quickJump.newChat'),
      ...(project && { subtitle: project.name, accentColor: project.color }),
      status: chatActivity(session),
      at: session.updatedAt,
      icon: 'chat',
      href: chatHref(session.projectId, session.id),
    }
  }
}

/**
 * Prefers chats that belong to a regular project, and uses all chats only if there are none. One
 * project chat among ten therefore gives a panel with a single row.
 */
function computerRows(workspaceData: QuickJumpInput): QuickJumpRow[] {
  const { sessions, projects } = workspaceData
  const regularProjectIds = new Set(projects.filter(isRegularProject).map(({ id }) => id))
  const projectSessions = sessions.filter(({ projectId }) => regularProjectIds.has(projectId))
  const asChat = createChatRowMapper(workspaceData)
  return sortNewestFirst(projectSessions.length > 0 ? projectSessions : sessions).map(session => {
    // The project name is taken out of the row so it can be joined with the branch. 'Lamp' and
    // 'main' give 'Lamp · main', and a branch alone gives 'main'. If both are missing, the row
    // gets no subtitle. The new id and icon must come after the spread to replace those of the
    // chat row.
    const { subtitle: name, ...row } = asChat(session)
    const subtitle = [name, session.branch].filter(Boolean).join(' · ')
    return { ...row, id: `computer:${session.id}`, icon: 'code', ...(subtitle && { subtitle }) }
  })
}

function tarnbotRows({ tarnbots, rooms, unreadTarnbots, unreadRooms }: QuickJumpInput): QuickJumpRow[] {
  const botRows = tarnbots.map((tarnbot): QuickJumpRow => {
    const { id, name, color, unread, lastActiveAt } = tarnbot
    // An empty set still counts as given: it marks every bot as read. Only a missing set brings
    // the bot's own count into use.
    const isUnread = unreadTarnbots ? unreadTarnbots.has(id) : unread > 0
    return {
      id: `bot:${id}`,
      title: name,
      status: isUnread ? 'waiting' : tarnbotActivityStatus(tarnbot),
      at: lastActiveAt,
      icon: 'bot',
      accentColor: color,
      href: { pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId: id } },
    }
  })
  const roomRows = rooms.map((room): QuickJumpRow => {
    const { id, name, lastActiveAt } = room
    return {
      id: `room:${id}`,
      title: name,
      status: unreadRooms?.has(id) ? 'waiting' : roomActivity(room),
      at: lastActiveAt,
      icon: 'people',
      href: { pathname: '/tarnbot-room/[roomId]', params: { roomId: id } },
    }
  })
  // The spread makes a new array, which can be sorted in place. Rows without a time count as 0 and
  // go last. The sort is stable, so at equal times bots stay before rooms, and both keep their
  // input order.
  return [...botRows, ...roomRows].sort((a, b) => (b.at ?? 0) - (a.at ?? 0))
}

/**
 * A kind that isn't listed gets the 'note' icon. Because this is a Map, a kind such as
 * 'constructor' finds nothing, while a plain object would return an inherited member.
 */
const SPACE_ICONS = new Map<string, IconName>([
  ['slides', 'slides'],
  ['sheet', 'table'],
  ['board', 'metrics'],
  ['design', 'sparkle'],
  ['app', 'globe'],
  ['site', 'globe'],
  ['image', 'image'],
  ['file', 'file'],
])
const SPACE_SOURCES = ['page', 'output', 'app']

/**
 * Trashed items are skipped before the id is recorded, so a trashed item doesn't hide a later one
 * with the same id that isn't in the trash.
 */
function spaceRows({ spaceItems = [] }: QuickJumpInput): QuickJumpRow[] {
  const itemsById = new Map<string, QuickJumpSpaceItem & { at: number }>()
  for (const item of spaceItems)
    if (!item.trashedAt && !itemsById.has(item.id))
      itemsById.set(item.id, { ...item, at: parseTimestamp(item.updatedAt) })
  // Pinned items come first whatever their date, then newer before older, then by id. A pinned
  // item from Monday stands above an unpinned one from Friday. Items without a valid date have
  // `at` 0, so they end their group and show no time.
  return [...itemsById.values()]
    .sort(
      (a, b) =>
        Number(b.pinned ?? false) - Number(a.pinned ?? false) || b.at - a.at || compareStrings(a.id, b.id),
    )
    .map(item => ({
      id: `space:${item.id}`,
      title: item.title || item.id,
      status: 'idle',
      at: item.at,
      icon: SPACE_ICONS.get(item.kind) ?? 'note',
      href: item.sourceType === 'library' ? libraryMediaFileOf(item) : spaceHref(item),
    }))
}

/**
 * Optional values are left out of the params if they are missing or null, and a source type is
 * passed on only if `SPACE_SOURCES` lists it. Library items don't come here, as `spaceRows` opens
 * them as files.
 */
function spaceHref(item: QuickJumpSpaceItem): RouteOrPath {
  const { id, kind, title, sourceType = '', outputPath, workspaceRoot, sourceThreadId, threadTitle } = item
  return {
    pathname: '/space/[pageId]',
    params: {
      pageId: id,
      kind,
      title,
      ...(SPACE_SOURCES.includes(sourceType) && { sourceType }),
      ...(outputPath && { outputPath }),
      ...(workspaceRoot && { workspaceRoot }),
      ...(sourceThreadId && { threadId: sourceThreadId }),
      ...(threadTitle && { threadTitle }),
    },
  }
}

/**
 * `filter` returns a new array, so the sort doesn't touch the caller's hubs. Hubs updated at the
 * same time are ordered by name, not by id. The scheme is needed to resolve the accent color.
 */
function hubRows({ hubs = [], scheme = 'light' }: QuickJumpInput): QuickJumpRow[] {
  return hubs
    .filter(({ archivedAt }) => !archivedAt)
    .sort((a, b) => b.updatedAt - a.updatedAt || compareStrings(a.name, b.name))
    .map(hub => ({
      id: `hub:${hub.id}`,
      title: hub.name,
      status: hubActivityStatus(hub),
      at: hub.updatedAt,
      icon: resolveProjectIconName(hub.coordinatorIcon),
      accentColor: resolveProjectColor(hub.coordinatorColor, scheme),
      href: { pathname: '/hub-chat/[hubId]', params: { hubId: hub.id } },
    }))
}

function projectRow({ id, name, branch, busy, color }: Project): QuickJumpRow {
  return {
    id: `project:${id}`,
    title: name,
    ...(branch && { subtitle: branch }),
    status: busy ? 'working' : 'idle',
    icon: 'folder',
    accentColor: color,
    href: { pathname: '/', params: { projectId: id } },
  }
}

/**
 * Dates become numbers first, because `sortNewestFirst` subtracts them. Tasks without a valid date
 * get 0: they go last, ordered by id, and show no time label.
 */
function taskRows({ automations = [] }: QuickJumpInput): QuickJumpRow[] {
  const tasks = automations.filter(({ archivedAt }) => !archivedAt)
  return sortNewestFirst(
    tasks.map(({ id, name, updatedAt }) => ({ id, name, updatedAt: parseTimestamp(updatedAt) })),
  ).map(({ id, name, updatedAt }) => ({
    id: `task:${id}`,
    title: name,
    status: 'idle',
    at: updatedAt,
    icon: 'tasks',
    href: { pathname: '/automations/[automationId]', params: { automationId: id } },
  }))
}
