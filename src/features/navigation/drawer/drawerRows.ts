// The drawer's list from top to bottom, as plain rows: what is folded away has none.
import { type RecentChat, type RecentConversation, standingOf } from '@/features/sessions/recentConversations'
import type { DrawerPinnedItem, ProjectDrawerGroup } from './drawerData'
import type { SearchResult } from './searchResults'

export type SectionKey = 'projects' | 'pinned' | 'recents' | 'results'

export type DrawerRow =
  | { entryKind: 'heading'; key: string; section: SectionKey }
  | { entryKind: 'project-header'; key: string; group: ProjectDrawerGroup; expanded: boolean }
  | { entryKind: 'project-thread'; key: string; row: RecentChat }
  | { entryKind: 'pinned'; key: string; item: DrawerPinnedItem }
  | ({ entryKind: 'recent'; key: string } & SearchResult)
  /** Shows the rest of what stands above it, or puts it away again. */
  | { entryKind: 'more'; key: string; of: MoreOf; expanded: boolean }
  /** The computer names no more results than these. */
  | { entryKind: 'cut'; key: string }

type MoreOf = 'project' | 'pinned' | 'recents'

const SHOWN_AT_FIRST: Readonly<Record<MoreOf, number>> = { project: 8, pinned: 3, recents: 24 }

/** What the user has folded away or had shown in full. */
export interface Folding {
  pinnedCollapsed: boolean
  collapsedProjects: ReadonlySet<string>
  /** Keys of "more" rows. */
  shownInFull: ReadonlySet<string>
}

export const UNFOLDED: Folding = {
  pinnedCollapsed: false,
  collapsedProjects: new Set(),
  shownInFull: new Set(),
}

export function toggled(set: ReadonlySet<string>, id: string): ReadonlySet<string> {
  const next = new Set(set)
  if (!next.delete(id)) next.add(id)
  return next
}

interface Lists {
  groups: readonly ProjectDrawerGroup[]
  pinned: readonly DrawerPinnedItem[]
  recents: readonly RecentConversation[]
}

export function browseRows({ groups, pinned, recents }: Lists, folding: Folding): DrawerRow[] {
  const pinnedRows = pinned.map((item): DrawerRow => ({ entryKind: 'pinned', key: item.key, item }))
  const recentRows = recents.map((row): DrawerRow => ({ entryKind: 'recent', key: row.key, row }))
  return [
    ...headed('projects', groups.length, () => groups.flatMap(group => rowsOfGroup(group, folding))),
    ...headed('pinned', pinned.length, () =>
      folding.pinnedCollapsed ? [] : firstOf(pinnedRows, 'pinned', 'more:pinned', folding),
    ),
    ...headed('recents', recents.length, () => firstOf(recentRows, 'recents', 'more:recents', folding)),
  ]
}

function headed(section: SectionKey, count: number, rows: () => readonly DrawerRow[]): DrawerRow[] {
  return count > 0 ? [{ entryKind: 'heading', key: `heading:${section}`, section }, ...rows()] : []
}

function firstOf(rows: readonly DrawerRow[], of: MoreOf, key: string, folding: Folding): DrawerRow[] {
  const count = SHOWN_AT_FIRST[of]
  if (rows.length <= count) return [...rows]
  const expanded = folding.shownInFull.has(key)
  const shown = expanded ? rows : rows.filter((row, place) => place < count || waits(row))
  return shown.length === rows.length && !expanded
    ? [...rows]
    : [...shown, { entryKind: 'more', key, of, expanded }]
}

/** It stands in sight, however long ago its chat began to wait. */
function waits(row: DrawerRow): boolean {
  if (row.entryKind === 'pinned') return row.item.status === 'waiting'
  return (
    (row.entryKind === 'recent' || row.entryKind === 'project-thread') && standingOf(row.row) === 'waiting'
  )
}

function rowsOfGroup(group: ProjectDrawerGroup, folding: Folding): DrawerRow[] {
  const { id } = group.project
  const expanded = !folding.collapsedProjects.has(id)
  const header: DrawerRow = { entryKind: 'project-header', key: `project:${id}`, group, expanded }
  if (!expanded) return [header]
  const rows = group.threads.map((row): DrawerRow => {
    return { entryKind: 'project-thread', key: `project:${id}:${row.key}`, row }
  })
  return [header, ...firstOf(rows, 'project', `more:project:${id}`, folding)]
}

export function resultRows(results: readonly SearchResult[], isCut: boolean): DrawerRow[] {
  return headed('results', results.length, () => [
    ...results.map(({ row, searchHit }) => ({ entryKind: 'recent' as const, key: row.key, row, searchHit })),
    ...(isCut ? [{ entryKind: 'cut' as const, key: 'cut' }] : []),
  ])
}
