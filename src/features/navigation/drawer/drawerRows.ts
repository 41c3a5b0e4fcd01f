// The drawer's list from top to bottom, as plain rows: what is folded away has none.
import {
  conversationActivity,
  type RecentChatEntry,
  type RecentConversation,
} from '@/features/sessions/recentConversations'
import type { DrawerPinnedItem, ProjectDrawerGroup } from './drawerData'
import type { ConversationSearchResult } from './mergeSearchResults'

export type DrawerSectionKey = 'projects' | 'pinned' | 'recents' | 'results'

export type DrawerRow =
  | { entryKind: 'heading'; key: string; section: DrawerSectionKey }
  | { entryKind: 'project-header'; key: string; group: ProjectDrawerGroup; expanded: boolean }
  | { entryKind: 'project-thread'; key: string; row: RecentChatEntry }
  | { entryKind: 'pinned'; key: string; item: DrawerPinnedItem }
  | ({ entryKind: 'recent'; key: string } & ConversationSearchResult)
  /** Shows the rest of what stands above it, or puts it away again. */
  | { entryKind: 'more'; key: string; list: ExpandableList; expanded: boolean }
  /** The computer names no more results than these. */
  | { entryKind: 'cut'; key: string }

type ExpandableList = 'project' | 'pinned' | 'recents'

const INITIAL_ROW_COUNTS: Readonly<Record<ExpandableList, number>> = { project: 8, pinned: 3, recents: 24 }

/** What the user has folded away or had shown in full. */
export interface DrawerExpansionState {
  pinnedCollapsed: boolean
  collapsedProjects: ReadonlySet<string>
  /** Keys of "more" rows. */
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
  rows: () => readonly DrawerRow[],
): DrawerRow[] {
  return count > 0 ? [{ entryKind: 'heading', key: `heading:${section}`, section }, ...rows()] : []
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
  const shown = expanded ? rows : rows.filter((row, index) => index < count || isWaiting(row))
  return shown.length === rows.length && !expanded
    ? [...rows]
    : [...shown, { entryKind: 'more', key, list, expanded }]
}

/** It stands in sight, however long ago its chat began to wait. */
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
