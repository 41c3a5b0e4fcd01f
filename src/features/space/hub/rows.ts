// The rows of the space's list: folders while nothing is looked for, else what was found, pinned things first.

import { type TextKey, t } from '@/i18n'
import {
  buildSpaceGalleryTree,
  filterSpaceItems,
  groupSpaceItems,
  type SpaceFolder,
  type SpaceItemSummary,
  type SpaceKindFilter,
} from '@/tarn/space/items'
import type { ShelfState } from '../shelf'

type SpaceRow =
  | { type: 'heading'; id: string; title: string }
  | { type: 'folder'; id: string; folder: SpaceFolder }
  | { type: 'item'; id: string; item: SpaceItemSummary }

export interface SpaceView {
  kind: SpaceKindFilter
  query: string
  folderKey: string | null
}

const rowsOf = (items: readonly SpaceItemSummary[]): SpaceRow[] =>
  items.map(item => ({ type: 'item', id: item.id, item }))
/**
 * The prefix in the id keeps headings apart from item rows, which use the bare item id, and from
 * folder rows, which start with `folder:`. A count, when given, is appended to the title, so
 * `heading('loose', 'Not in a folder', 2)` ends in " 2".
 */
const heading = (id: string, words: TextKey, n?: number): SpaceRow => ({
  type: 'heading',
  id: `heading:${id}`,
  title: n === undefined ? t(words) : `${t(words)} ${n}`,
})

export function spaceRows(shelf: ShelfState, view: SpaceView) {
  const items = shelf.items ?? []
  const live = items.filter(({ trashedAt }) => trashedAt === null)
  const { folders, loose } = buildSpaceGalleryTree({ ...shelf, items: live })
  // A null key, or the key of a folder that is no longer in the tree, gives undefined, and the
  // list then behaves as if no folder were open.
  const folder = folders.find(({ key }) => key === view.folderKey)
  const rows: SpaceRow[] = []
  if (view.kind === 'all' && !view.query.trim() && !folder && folders.length > 0) {
    rows.push(heading('folders', 'Folders', folders.length))
    rows.push(
      ...folders.map((each): SpaceRow => ({ type: 'folder', id: `folder:${each.key}`, folder: each })),
    )
    if (loose.length > 0) rows.push(heading('loose', 'Not in a folder', loose.length), ...rowsOf(loose))
  } else {
    // Without an open folder, this searches `items` rather than `live`, so trashed items reach
    // `filterSpaceItems` too.
    const { pinned, recent } = groupSpaceItems(
      filterSpaceItems(folder?.items ?? items, view.kind, view.query),
    )
    if (pinned.length > 0) rows.push(heading('pinned', 'Pinned'), ...rowsOf(pinned))
    // "Recent" is there to set the rest apart from pinned items, so without pinned ones the rows
    // follow with no heading.
    if (pinned.length > 0 && recent.length > 0) rows.push(heading('recent', 'Recent'))
    rows.push(...rowsOf(recent))
  }
  return { rows, folder, isEmpty: live.length === 0 && folders.length === 0 }
}
