// Splits off the complete rows of a growing table, or items of a growing list, so that they aren't parsed again for
// every new word.
import { markdownLineKind } from './markdownLines'
import type { MarkdownBlock } from './markdownTree'
import { wordIndexAfterBlock } from './markdownWords'

type TableOrList = Extract<MarkdownBlock, { type: 'table' | 'list' }>

/** The part of a growing block that no longer changes. */
export interface SettledRowsOrItems {
  block: TableOrList
  /**
   * The header lines of a table, or an empty string for a list. They are put before the rest of the text, so that it is
   * parsed as the same table.
   */
  head: string
  /** Number of words in `head`. */
  headWordCount: number
  /** Index of the first word of the block. */
  firstWordIndex: number
}

/**
 * Returns how many rows or items at the start of the block can no longer change. The rest can still be parsed on its
 * own. `growingLine` is the index of the line that is still being written.
 */
export function countSettledRowsOrItems(
  block: MarkdownBlock | undefined,
  starts: readonly number[],
  lines: readonly string[],
  growingLine: number,
): number {
  if (block?.type === 'table') {
    const done = starts.findLastIndex(start => start < growingLine)
    return done > 1 ? done : 0
  }
  if (block?.type !== 'list') return 0
  // Check the next line as well, because a line that looks like a list item could still be the header of a table.
  const done = starts.findLastIndex(
    start => start + 1 < growingLine && markdownLineKind(lines, start) === 'item',
  )
  return Math.max(done, 0)
}

/** Returns the block without its last rows or items, or null if it is neither a table nor a list. */
export function withoutLastRowsOrItems(block: MarkdownBlock | undefined, count: number): TableOrList | null {
  if (block?.type === 'table') return { ...block, rows: block.rows.slice(0, block.rows.length - count) }
  if (block?.type !== 'list') return null
  const { checked, ...list } = block
  const items = list.items.slice(0, list.items.length - count)
  return withChecked({ ...list, items }, checked?.slice(0, items.length))
}

/**
 * Adds the rest of the block to the settled part. Returns null if the rest is no longer parsed as the same kind of
 * block.
 */
export function appendToSettledRowsOrItems(
  { block }: SettledRowsOrItems,
  rest: MarkdownBlock | undefined,
): TableOrList | null {
  if (block.type === 'table')
    return rest?.type === 'table' ? { ...block, rows: block.rows.concat(rest.rows.slice(1)) } : null
  if (rest?.type !== 'list') return null
  const { checked, ...list } = block
  const noTasks = (items: readonly unknown[]) => items.map(() => null)
  return withChecked(
    { ...list, items: list.items.concat(rest.items) },
    (checked ?? rest.checked) && [
      ...(checked ?? noTasks(list.items)),
      ...(rest.checked ?? noTasks(rest.items)),
    ],
  )
}

function withChecked(
  list: Extract<MarkdownBlock, { type: 'list' }>,
  checked: (boolean | null)[] | undefined,
): TableOrList {
  return checked?.some(state => state !== null) ? { ...list, checked } : list
}

/** Returns the index after the last word of a block. `firstWordIndex` is the index of its first word. */
export function wordIndexAfterTableOrList(block: TableOrList, firstWordIndex: number): number {
  return Math.max(firstWordIndex, wordIndexAfterBlock(block))
}
