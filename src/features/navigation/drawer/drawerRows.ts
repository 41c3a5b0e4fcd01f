// Turns the drawer's lists into one flat list of rows. Leaves out the rows that the user has collapsed.
import {
  conversationActivity,
  type RecentChatEntry,
  type RecentConversation,
} from '@/features/sessions/recentConversations'
import type { DrawerPinnedItem, ProjectDrawerGroup } from './drawerItems'
import type { ConversationSearchResult } from './mergeSearchResults'

export type DrawerSectionKey = 'projects' | 'pinned' | 'recents' | 'results'

export type DrawerRow =
  | { entryKind: 'heading'; key: string; section: DrawerSectionKey }
  | { entryKind: 'project-header'; key: string; group: ProjectDrawerGroup; expanded: boolean }
  | { entryKind: 'project-thread'; key: string; row: RecentChatEntry }
  | { entryKind: 'pinned'; key: string; item: DrawerPinnedItem }
  | ({ entryKind: 'recent'; key: string } & ConversationSearchResult)
  /** Button that shows the rest of the list above it, or collapses that list again. */
  | { entryKind: 'more'; key: string; list: ExpandableList; expanded: boolean }
  /** Note below the search results, shown if the computer has returned only the first matches. */
  | { entryKind: 'cut'; key: string }

type ExpandableList = 'project' | 'pinned' | 'recents'

const INITIAL_ROW_COUNTS: Readonly<Record<ExpandableList, number>> = { project: 8, pinned: 3, recents: 24 }

/** What the user has collapsed or expanded in the drawer. */
export interface DrawerExpansionState {
  pinnedCollapsed: boolean
  collapsedProjects: ReadonlySet<string>
  /** Keys of the "more" rows whose lists are fully shown. */
  expandedLists: ReadonlySet<string>
}

export const INITIAL_DRAWER_EXPANSION: DrawerExpansionState = {
  pinnedCollapsed: false,
  collapsedProjects: new Set(),
  expandedLists: new Set(),
}

export function toggleInSet(set: ReadonlySet<string>, id: string): ReadonlySet<string> {
  const next = new Set(set)
  if (!next.delete(id)) next.add(id)
  return next
}

interface DrawerLists {
  groups: readonly ProjectDrawerGroup[]
  pinned: readonly DrawerPinnedItem[]
  recents: readonly RecentConversation[]
}

export function buildBrowseRows(
  { groups, pinned, recents }: DrawerLists,
  expansion: DrawerExpansionState,
): DrawerRow[] {
  const pinnedRows = pinned.map((item): DrawerRow => ({ entryKind: 'pinned', key: item.key, item }))
  const recentRows = recents.map((row): DrawerRow => ({ entryKind: 'recent', key: row.key, row }))
  return [
    ...withHeading('projects', groups.length, () =>
      groups.flatMap(group => buildGroupRows(group, expansion)),
    ),
    ...withHeading('pinned', pinned.length, () =>
      expansion.pinnedCollapsed ? [] : limitRows(pinnedRows, 'pinned', 'more:pinned', expansion),
    ),
    ...withHeading('recents', recents.length, () =>
      limitRows(recentRows, 'recents', 'more:recents', expansion),
    ),
  ]
}

function withHeading(
  section: DrawerSectionKey,
  count: number,
  buildRows: () => readonly DrawerRow[],
): DrawerRow[] {
  return count > 0 ? [{ entryKind: 'heading', key: `heading:${section}`, section }, ...buildRows()] : []
}

function limitRows(
  rows: readonly DrawerRow[],
  list: ExpandableList,
  key: string,
  expansion: DrawerExpansionState,
): DrawerRow[] {
  const count = INITIAL_ROW_COUNTS[list]
  if (rows.length <= count) return [...rows]
  const expanded = expansion.expandedLists.has(key)
  const visibleRows = expanded ? rows : rows.filter((row, index) => index < count || isWaiting(row))
  return visibleRows.length === rows.length && !expanded
    ? [...rows]
    : [...visibleRows, { entryKind: 'more', key, list, expanded }]
}

/** Whether a row waits for the user. Such rows are always shown, even beyond the limit of a collapsed list. */
function isWaiting(row: DrawerRow): boolean {
  if (row.entryKind === 'pinned') return row.item.status === 'waiting'
  return (
    (row.entryKind === 'recent' || row.entryKind === 'project-thread') &&
    conversationActivity(row.row) === 'waiting'
  )
}

function buildGroupRows(group: ProjectDrawerGroup, expansion: DrawerExpansionState): DrawerRow[] {
  const { id } = group.project
  const expanded = !expansion.collapsedProjects.has(id)
  const header: DrawerRow = { entryKind: 'project-header', key: `project:${id}`, group, expanded }
  if (!expanded) return [header]
  const rows = group.threads.map((row): DrawerRow => {
    return { entryKind: 'project-thread', key: `project:${id}:${row.key}`, row }
  })
  return [header, ...limitRows(rows, 'project', `more:project:${id}`, expansion)]
}

export function buildSearchResultRows(
  results: readonly ConversationSearchResult[],
  isTruncated: boolean,
): DrawerRow[] {
  return withHeading('results', results.length, () => [
    ...results.map(({ row, searchHit }) => ({ entryKind: 'recent' as const, key: row.key, row, searchHit })),
    ...(isTruncated ? [{ entryKind: 'cut' as const, key: 'cut' }] : []),
  ])
}
