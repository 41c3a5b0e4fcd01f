// The rows of a growing table and the items of a growing list settle one by one: a long one would else be read
// whole for each word more.
import { lineKind } from './lines'
import type { MarkdownBlock } from './tree'
import { wordsEnd } from './words'

type PartedBlock = Extract<MarkdownBlock, { type: 'table' | 'list' }>

/** What has settled of a block that still grows. */
export interface Begun {
  block: PartedBlock
  /** Written before the rest of the text, this makes it more of the same block: the first lines of a table. */
  head: string
  headWords: number
  /** The number of the block's first word. */
  firstWord: number
}

/** How many of the block's parts are done, before line `growing`. The one after them can still be read alone. */
export function doneParts(
  block: MarkdownBlock | undefined,
  starts: readonly number[],
  lines: readonly string[],
  growing: number,
): number {
  if (block?.type === 'table') {
    const done = starts.findLastIndex(start => start < growing)
    return done > 1 ? done : 0
  }
  // With the line after it, what looks like an item could still be the head of a table.
  if (block?.type !== 'list') return 0
  const done = starts.findLastIndex(start => start + 1 < growing && lineKind(lines, start) === 'item')
  return Math.max(done, 0)
}

/** The block without its last `left` parts. */
export function beginning(block: MarkdownBlock | undefined, left: number): PartedBlock | null {
  if (block?.type === 'table') return { ...block, rows: block.rows.slice(0, block.rows.length - left) }
  if (block?.type !== 'list') return null
  const { checked, ...list } = block
  const items = list.items.slice(0, list.items.length - left)
  return withChecked({ ...list, items }, checked?.slice(0, items.length))
}

/** Null when the rest no longer reads as more of the block. */
export function joined({ block }: Begun, rest: MarkdownBlock | undefined): PartedBlock | null {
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
): PartedBlock {
  return checked?.some(state => state !== null) ? { ...list, checked } : list
}

/** The number after the last word of a block that begins with number `first`. */
export function wordsAfter(block: PartedBlock, first: number): number {
  return Math.max(first, wordsEnd(block))
}
