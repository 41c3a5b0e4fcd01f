// Reads a growing text again and again at the cost of its last block. Blocks that no further text can
// change are settled: they stay the same objects from then on. So do the rows of a table and the items of a list
// that still grows.
import { closeOpenMarkers } from '../reveal/openMarkers'
import { BlockReader, linesOf, parseMarkdown } from './blocks'
import { type Begun, beginning, doneParts, joined, wordsAfter } from './growing'
import { lineKind } from './lines'
import type { MarkdownBlock } from './tree'
import { numberWords } from './words'

/**
 * Blocks are handed to the view in pages. A page that is full and settled stays the same object, so that a
 * word more costs a long reply no more than a short one.
 */
export interface MarkdownPage {
  blocks: readonly MarkdownBlock[]
  /** For each block its first word and the one after its last. */
  ranges: readonly [number, number][]
}

export interface ReadMarkdown {
  pages: readonly MarkdownPage[]
  /** How many words there are. */
  count: number
}

const PAGE_LENGTH = 16

/**
 * A paragraph, quote or fence is read whole. One that is longer than this is read again only when it has grown by
 * a fiftieth, or its cost would grow with the square of its length.
 */
const LONG_BLOCK = 8000
const STRIDE = 1 / 50

/** Reads a text that is complete. */
export function readMarkdown(text: string): ReadMarkdown {
  const blocks = parseMarkdown(text)
  const { count, ranges } = numberWords(blocks)
  return { pages: pagesOf(blocks, ranges), count }
}

export class StreamedMarkdown {
  private last: { text: string; read: ReadMarkdown } | null = null
  private settled = ''
  private words = 0
  private pages: readonly MarkdownPage[] = []
  /** The settled blocks that don't fill a page yet. */
  private begun: MarkdownPage = { blocks: [], ranges: [] }
  /** What has settled of the block that grows. */
  private growing: Begun | null = null

  /** The same text gives the same answer, however often it is drawn. */
  read(text: string): ReadMarkdown {
    if (!this.last || !this.isNearly(this.last.text, text)) this.last = { text, read: this.readOn(text) }
    return this.last.read
  }

  private isNearly(known: string, text: string): boolean {
    if (known === text) return true
    const open = known.length - this.settled.length
    return open > LONG_BLOCK && text.length - known.length < open * STRIDE && text.startsWith(known)
  }

  private readOn(text: string): ReadMarkdown {
    if (!text.startsWith(this.settled)) this.forget()
    const { head = '', headWords = 0 } = this.growing ?? {}
    const split = splitSettledMarkdown(head + text.slice(this.settled.length))
    const { settledBlocks, blocks } = split
    const { count, ranges } = numberWords(blocks, this.words - headWords)
    if (this.growing) {
      const whole = joined(this.growing, blocks[0])
      if (!whole) {
        this.forget()
        return this.readOn(text)
      }
      blocks[0] = whole
      ranges[0] = [this.growing.firstWord, ranges[0]?.[1] ?? count]
    }
    const rest = pagesOf(this.begun.blocks.concat(blocks), this.begun.ranges.concat(ranges))
    const pages = this.pages.concat(rest)
    if (settledBlocks > 0) {
      const begun = this.begun.blocks.length + settledBlocks
      const full = Math.floor(begun / PAGE_LENGTH)
      this.settled += split.settled.slice(head.length)
      this.words = ranges[settledBlocks - 1]?.[1] ?? 0
      this.pages = this.pages.concat(rest.slice(0, full))
      this.begun = pageStart(rest[full], begun % PAGE_LENGTH)
      this.growing = null
    }
    if (split.begun) this.settleParts(split.begun, blocks.at(-1), ranges.at(-1)?.[0] ?? 0)
    return { pages, count }
  }

  private settleParts(
    { text, head, left }: BegunText,
    block: MarkdownBlock | undefined,
    firstWord: number,
  ): void {
    const begun = beginning(block, left)
    if (!begun) return
    this.settled += text.slice(this.growing?.head.length)
    this.words = wordsAfter(begun, firstWord)
    const headWords =
      this.growing?.headWords ??
      (begun.type === 'table'
        ? wordsAfter({ ...begun, rows: begun.rows.slice(0, 1) }, firstWord) - firstWord
        : 0)
    this.growing = { block: begun, head, headWords, firstWord }
  }

  private forget(): void {
    this.settled = ''
    this.words = 0
    this.growing = null
    this.pages = []
    this.begun = pageStart(undefined, 0)
  }
}

function pagesOf(blocks: readonly MarkdownBlock[], ranges: MarkdownPage['ranges']): MarkdownPage[] {
  const pages: MarkdownPage[] = []
  for (let at = 0; at < blocks.length; at += PAGE_LENGTH) {
    pages.push({ blocks: blocks.slice(at, at + PAGE_LENGTH), ranges: ranges.slice(at, at + PAGE_LENGTH) })
  }
  return pages
}

function pageStart(page: MarkdownPage | undefined, length: number): MarkdownPage {
  return { blocks: page?.blocks.slice(0, length) ?? [], ranges: page?.ranges.slice(0, length) ?? [] }
}

/** The done rows or items of a block that still grows. */
interface BegunText {
  text: string
  /** See `Begun`. */
  head: string
  /** How many rows or items are not done. */
  left: number
}

interface SplitMarkdown {
  /** The text of the settled blocks and the blank lines after them. */
  settled: string
  /** The rest. It begins with a block of its own. */
  tail: string
  /** What the whole text says, with the markers closed that its end leaves open. */
  blocks: MarkdownBlock[]
  settledBlocks: number
  /** There when the first block of the tail is the last one and some of it is done. */
  begun?: BegunText
}

export function splitSettledMarkdown(text: string): SplitMarkdown {
  const lines = linesOf(text)
  // Lines that ended in carriage returns have lost their place in the text, so none of them settles.
  const growing = text.includes('\r') ? 0 : lines.length - 1
  const shown = linesOf(closeOpenMarkers(text))
  const reader = new BlockReader(shown)
  const blocks: MarkdownBlock[] = []
  let settledBlocks = 0
  let settledLines = 0
  let parts: readonly number[] = []
  for (let block = reader.next(); block; block = reader.next()) {
    blocks.push(block)
    parts = reader.parts
    if (settledBlocks === blocks.length - 1 && isSettled(block, reader, shown, growing)) {
      settledBlocks = blocks.length
      settledLines = reader.at
    }
  }
  while (settledLines > 0 && settledLines < growing && lineKind(lines, settledLines) === 'blank')
    settledLines++
  const textOf = (from: number, to: number) =>
    lines
      .slice(from, to)
      .map(line => `${line}\n`)
      .join('')
  const settled = textOf(0, settledLines)
  const split = { settled, tail: text.slice(settled.length), blocks, settledBlocks }
  const last = settledBlocks === blocks.length - 1 ? blocks.at(-1) : undefined
  const done = doneParts(last, parts, lines, growing)
  if (done === 0) return split
  const [start = 0] = parts
  const begun = {
    text: textOf(settledLines, parts[done] ?? 0),
    head: last?.type === 'table' ? textOf(start, start + 2) : '',
    left: parts.length - done,
  }
  return { ...split, begun }
}

const NO_LIST_LINE = /^[^\s\d*+-]/

/** Whether nothing that follows can change the block that was just read; line `growing` still may. */
function isSettled(
  block: MarkdownBlock,
  { at: end, endsInCode }: BlockReader,
  lines: readonly string[],
  growing: number,
): boolean {
  switch (block.type) {
    case 'heading':
    case 'rule':
    case 'code':
    case 'math':
      return end <= growing
    case 'paragraph':
      return end + (lineKind(lines, end) === 'table' ? 1 : 0) < growing
    case 'list':
      if (lineKind(lines, end) !== 'blank') return end < growing
      if (endsInCode) return lines.slice(end, growing).some(line => line.trim() !== '')
      return end + 1 < growing || (end + 1 === growing && NO_LIST_LINE.test(lines[growing] ?? ''))
    default:
      return end < growing
  }
}
