// Rows for the list of Space: the folders, and the items outside of them. If the user has opened a folder or set a
// filter, or if there are no folders, the rows are the matching items, with pinned ones first.

import { type TextKey, t } from '@/i18n'
import {
  buildSpaceGalleryTree,
  filterSpaceItems,
  groupSpaceItems,
  type SpaceFolder,
  type SpaceItemSummary,
  type SpaceKindFilter,
} from '@/tarn/space/spaceItems'
import type { SpaceContents } from '../spaceStore'

/**
 * Turns the contents of Space and a filter into one flat array that a list can draw. Items in the
 * trash are removed before the folder tree is built. Without a kind, search text or open folder,
 * the folders come first and then the loose items, and otherwise the matching items are split into
 * pinned and recent. Prefixes in the ids of headings and folders keep them apart from item ids,
 * since the list uses them as keys.
 */
export type SpaceRow =
  | { type: 'heading'; id: string; title: string }
  | { type: 'folder'; id: string; folder: SpaceFolder }
  | { type: 'item'; id: string; item: SpaceItemSummary }

export interface SpaceItemFilter {
  kind: SpaceKindFilter
  query: string
  folderKey: string | null
}

const itemRows = (items: readonly SpaceItemSummary[]): SpaceRow[] =>
  items.map(item => ({ type: 'item', id: item.id, item }))
/**
 * Three folders give "Folders 3" in English. Only a missing count is left out, not a zero.
 */
const headingRow = (id: string, label: TextKey, n?: number): SpaceRow => ({
  type: 'heading',
  id: `heading:${id}`,
  title: n === undefined ? t(label) : `${t(label)} ${n}`,
})

export function buildSpaceRows(space: SpaceContents, filter: SpaceItemFilter) {
  const items = space.items ?? []
  const untrashedItems = items.filter(({ trashedAt }) => trashedAt === null)
  const { folders, loose } = buildSpaceGalleryTree({ ...space, items: untrashedItems })
  // An outdated key finds nothing, which has the same effect as no open folder.
  const folder = folders.find(({ key }) => key === filter.folderKey)
  const rows: SpaceRow[] = []
  if (filter.kind === 'all' && !filter.query.trim() && !folder && folders.length > 0) {
    rows.push(headingRow('folders', 'Folders', folders.length))
    rows.push(
      ...folders.map((each): SpaceRow => ({ type: 'folder', id: `folder:${each.key}`, folder: each })),
    )
    if (loose.length > 0) rows.push(headingRow('loose', 'Not in a folder', loose.length), ...itemRows(loose))
  } else {
    const { pinned, recent } = groupSpaceItems(
      filterSpaceItems(folder?.items ?? items, filter.kind, filter.query),
    )
    if (pinned.length > 0) rows.push(headingRow('pinned', 'Pinned'), ...itemRows(pinned))
    // Without pinned items above, the recent ones need no heading.
    if (pinned.length > 0 && recent.length > 0) rows.push(headingRow('recent', 'Recent'))
    rows.push(...itemRows(recent))
  }
  // Ignores the filter, so a search without matches doesn't count as an empty Space.
  return { rows, folder, isEmpty: untrashedItems.length === 0 && folders.length === 0 }
}
