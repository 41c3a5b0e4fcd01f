// Reads a growing text again and again at the cost of its last block. Blocks that no further text can
// change are settled: they stay the same objects from then on.
import { closeOpenMarkers } from '../reveal/openMarkers'
import { BlockReader, linesOf, parseMarkdown } from './blocks'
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

  /** The same text gives the same answer, however often it is drawn. */
  read(text: string): ReadMarkdown {
    if (this.last?.text !== text) this.last = { text, read: this.readOn(text) }
    return this.last.read
  }

  private readOn(text: string): ReadMarkdown {
    if (!text.startsWith(this.settled)) this.forget()
    const { settled, settledBlocks, blocks } = splitSettledMarkdown(text.slice(this.settled.length))
    const { count, ranges } = numberWords(blocks, this.words)
    const rest = pagesOf(this.begun.blocks.concat(blocks), this.begun.ranges.concat(ranges))
    const pages = this.pages.concat(rest)
    if (settledBlocks > 0) {
      const begun = this.begun.blocks.length + settledBlocks
      const full = Math.floor(begun / PAGE_LENGTH)
      this.settled += settled
      this.words = ranges[settledBlocks - 1]?.[1] ?? 0
      this.pages = this.pages.concat(rest.slice(0, full))
      this.begun = pageStart(rest[full], begun % PAGE_LENGTH)
    }
    return { pages, count }
  }

  private forget(): void {
    this.settled = ''
    this.words = 0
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

export interface SplitMarkdown {
  /** The text of the settled blocks and the blank lines after them. */
  settled: string
  /** The rest. It begins with a block of its own. */
  tail: string
  /** What the whole text says, with the markers closed that its end leaves open. */
  blocks: MarkdownBlock[]
  settledBlocks: number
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
  for (let block = reader.next(); block; block = reader.next()) {
    blocks.push(block)
    if (settledBlocks === blocks.length - 1 && isSettled(block, reader.at, shown, growing)) {
      settledBlocks = blocks.length
      settledLines = reader.at
    }
  }
  while (settledLines > 0 && settledLines < growing && lineKind(lines, settledLines) === 'blank')
    settledLines++
  const length = lines.slice(0, settledLines).reduce((sum, line) => sum + line.length + 1, 0)
  return { settled: text.slice(0, length), tail: text.slice(length), blocks, settledBlocks }
}

const NO_LIST_LINE = /^[^\s\d*+-]/

/** Whether nothing that follows can change the block that ends before line `end`; line `growing` still may. */
function isSettled(block: MarkdownBlock, end: number, lines: readonly string[], growing: number): boolean {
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
      return end + 1 < growing || (end + 1 === growing && NO_LIST_LINE.test(lines[growing] ?? ''))
    default:
      return end < growing
  }
}
