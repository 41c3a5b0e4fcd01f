// The rows of a growing table and the items of a growing list settle one by one: a long one would else be read
// whole for each word more.
import { markdownLineKind } from './markdownLines'
import type { MarkdownBlock } from './markdownTree'
import { wordIndexAfterBlock } from './markdownWords'

type TableOrList = Extract<MarkdownBlock, { type: 'table' | 'list' }>

/** What has settled of a block that still grows. */
export interface SettledBlockPart {
  block: TableOrList
  /** Written before the rest of the text, this makes it more of the same block: the first lines of a table. */
  head: string
  headWords: number
  /** The number of the block's first word. */
  firstWord: number
}

/** How many of the block's parts are done, before line `growingLine`. The one after them can still be read alone. */
export function countSettledParts(
  block: MarkdownBlock | undefined,
  starts: readonly number[],
  lines: readonly string[],
  growingLine: number,
): number {
  if (block?.type === 'table') {
    const done = starts.findLastIndex(start => start < growingLine)
    return done > 1 ? done : 0
  }
  // With the line after it, what looks like an item could still be the head of a table.
  if (block?.type !== 'list') return 0
  const done = starts.findLastIndex(
    start => start + 1 < growingLine && markdownLineKind(lines, start) === 'item',
  )
  return Math.max(done, 0)
}

/** The block without its last `count` parts. */
export function withoutLastRowsOrItems(block: MarkdownBlock | undefined, count: number): TableOrList | null {
  if (block?.type === 'table') return { ...block, rows: block.rows.slice(0, block.rows.length - count) }
  if (block?.type !== 'list') return null
  const { checked, ...list } = block
  const items = list.items.slice(0, list.items.length - count)
  return withChecked({ ...list, items }, checked?.slice(0, items.length))
}

/** Null when the rest no longer reads as more of the block. */
export function appendToSettled(
  { block }: SettledBlockPart,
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

/** The number after the last word of a block that begins with number `firstWordIndex`. */
export function nextWordIndex(block: TableOrList, firstWordIndex: number): number {
  return Math.max(firstWordIndex, wordIndexAfterBlock(block))
}
