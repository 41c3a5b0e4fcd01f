// Parses a growing text repeatedly, but only its last block. Earlier blocks are settled: further text can't change
// them, and they remain the same objects.
import { closeOpenMarkers } from '../reveal/closeOpenMarkers'
import { markdownLineKind } from './markdownLines'
import type { MarkdownBlock } from './markdownTree'
import { numberWords } from './markdownWords'
import { MarkdownBlockReader, parseMarkdown, splitLines } from './parseMarkdown'
import {
  appendToSettledRowsOrItems,
  countSettledRowsOrItems,
  type SettledRowsOrItems,
  withoutLastRowsOrItems,
  wordIndexAfterTableOrList,
} from './settledRowsOrItems'

/**
 * Blocks are rendered in chunks. Full chunks remain the same objects, so React skips them, and long replies stay fast.
 */
export interface MarkdownChunk {
  blocks: readonly MarkdownBlock[]
  /** For each block, the index of its first word and the index after its last word. */
  ranges: readonly [number, number][]
}

export interface ParsedMarkdown {
  chunks: readonly MarkdownChunk[]
  /** Total number of words. */
  count: number
}

const BLOCKS_PER_CHUNK = 16

/**
 * A block longer than `LONG_BLOCK_LENGTH` is parsed again only after it has grown by `MIN_GROWTH`. Otherwise, the total
 * time would grow with the square of its length.
 */
const LONG_BLOCK_LENGTH = 8000
const MIN_GROWTH = 1 / 50

/** Parses a complete text. */
export function parseMarkdownInChunks(text: string): ParsedMarkdown {
  const blocks = parseMarkdown(text)
  const { count, ranges } = numberWords(blocks)
  return { chunks: groupIntoChunks(blocks, ranges), count }
}

export class StreamedMarkdownParser {
  private last: { text: string; parsed: ParsedMarkdown } | null = null
  /** The beginning of the text, which isn't parsed again. */
  private settledText = ''
  private settledWordCount = 0
  private settledChunks: readonly MarkdownChunk[] = []
  /** The settled blocks that don't fill a chunk yet. */
  private partialChunk: MarkdownChunk = { blocks: [], ranges: [] }
  private settledBlockPart: SettledRowsOrItems | null = null

  /** Returns the same object if the text hasn't changed since the last call. */
  parse(textSoFar: string): ParsedMarkdown {
    if (!this.last || !this.canKeepLastResult(this.last.text, textSoFar))
      this.last = { text: textSoFar, parsed: this.parseUpdate(textSoFar) }
    return this.last.parsed
  }

  private canKeepLastResult(lastText: string, text: string): boolean {
    if (lastText === text) return true
    const open = lastText.length - this.settledText.length
    return (
      open > LONG_BLOCK_LENGTH &&
      text.length - lastText.length < open * MIN_GROWTH &&
      text.startsWith(lastText)
    )
  }

  private parseUpdate(textSoFar: string): ParsedMarkdown {
    if (!textSoFar.startsWith(this.settledText)) this.reset()
    const { head = '', headWordCount = 0 } = this.settledBlockPart ?? {}
    const split = splitSettledMarkdown(head + textSoFar.slice(this.settledText.length))
    const { settledBlocks, blocks } = split
    const { count, ranges } = numberWords(blocks, this.settledWordCount - headWordCount)
    if (this.settledBlockPart) {
      const mergedBlock = appendToSettledRowsOrItems(this.settledBlockPart, blocks[0])
      if (!mergedBlock) {
        this.reset()
        return this.parseUpdate(textSoFar)
      }
      blocks[0] = mergedBlock
      ranges[0] = [this.settledBlockPart.firstWordIndex, ranges[0]?.[1] ?? count]
    }
    const rest = groupIntoChunks(
      this.partialChunk.blocks.concat(blocks),
      this.partialChunk.ranges.concat(ranges),
    )
    const chunks = this.settledChunks.concat(rest)
    if (settledBlocks > 0) {
      const settledCount = this.partialChunk.blocks.length + settledBlocks
      const full = Math.floor(settledCount / BLOCKS_PER_CHUNK)
      this.settledText += split.settled.slice(head.length)
      this.settledWordCount = ranges[settledBlocks - 1]?.[1] ?? 0
      this.settledChunks = this.settledChunks.concat(rest.slice(0, full))
      this.partialChunk = truncateChunk(rest[full], settledCount % BLOCKS_PER_CHUNK)
      this.settledBlockPart = null
    }
    if (split.settledPart) this.settleParts(split.settledPart, blocks.at(-1), ranges.at(-1)?.[0] ?? 0)
    return { chunks, count }
  }

  private settleParts(
    { text, head, incompleteCount }: SettledPartText,
    block: MarkdownBlock | undefined,
    firstWordIndex: number,
  ): void {
    const settledBlock = withoutLastRowsOrItems(block, incompleteCount)
    if (!settledBlock) return
    this.settledText += text.slice(this.settledBlockPart?.head.length)
    this.settledWordCount = wordIndexAfterTableOrList(settledBlock, firstWordIndex)
    const headWordCount =
      this.settledBlockPart?.headWordCount ??
      (settledBlock.type === 'table'
        ? wordIndexAfterTableOrList(
            { ...settledBlock, rows: settledBlock.rows.slice(0, 1) },
            firstWordIndex,
          ) - firstWordIndex
        : 0)
    this.settledBlockPart = { block: settledBlock, head, headWordCount, firstWordIndex }
  }

  private reset(): void {
    this.settledText = ''
    this.settledWordCount = 0
    this.settledBlockPart = null
    this.settledChunks = []
    this.partialChunk = truncateChunk(undefined, 0)
  }
}

function groupIntoChunks(blocks: readonly MarkdownBlock[], ranges: MarkdownChunk['ranges']): MarkdownChunk[] {
  const chunks: MarkdownChunk[] = []
  for (let at = 0; at < blocks.length; at += BLOCKS_PER_CHUNK) {
    chunks.push({
      blocks: blocks.slice(at, at + BLOCKS_PER_CHUNK),
      ranges: ranges.slice(at, at + BLOCKS_PER_CHUNK),
    })
  }
  return chunks
}

function truncateChunk(chunk: MarkdownChunk | undefined, length: number): MarkdownChunk {
  return { blocks: chunk?.blocks.slice(0, length) ?? [], ranges: chunk?.ranges.slice(0, length) ?? [] }
}

/** The rows or items of a growing block that can no longer change. */
interface SettledPartText {
  text: string
  /** See `SettledRowsOrItems`. */
  head: string
  /** Number of rows or items after them. */
  incompleteCount: number
}

interface SettledAndGrowingMarkdown {
  /** The text of the settled blocks, including the blank lines after them. */
  settled: string
  /** The rest of the text, which begins with a new block. */
  tail: string
  /** The blocks of the complete text, in which open markers at the end are closed. */
  blocks: MarkdownBlock[]
  /** Number of settled blocks. */
  settledBlocks: number
  /** The settled rows or items of the tail. Set only if the tail is a single block that has some. */
  settledPart?: SettledPartText
}

export function splitSettledMarkdown(streamedText: string): SettledAndGrowingMarkdown {
  const lines = splitLines(streamedText)
  // If the text has carriage returns, its lines no longer match positions in the text, so nothing can be settled.
  const growingLine = streamedText.includes('\r') ? 0 : lines.length - 1
  const completedLines = splitLines(closeOpenMarkers(streamedText))
  const reader = new MarkdownBlockReader(completedLines)
  const blocks: MarkdownBlock[] = []
  let settledBlocks = 0
  let settledLines = 0
  let partStarts: readonly number[] = []
  for (let block = reader.readNextBlock(); block; block = reader.readNextBlock()) {
    blocks.push(block)
    partStarts = reader.partStarts
    if (settledBlocks === blocks.length - 1 && isSettled(block, reader, completedLines, growingLine)) {
      settledBlocks = blocks.length
      settledLines = reader.lineIndex
    }
  }
  while (settledLines > 0 && settledLines < growingLine && markdownLineKind(lines, settledLines) === 'blank')
    settledLines++
  const textOf = (from: number, to: number) =>
    lines
      .slice(from, to)
      .map(line => `${line}\n`)
      .join('')
  const settled = textOf(0, settledLines)
  const split = { settled, tail: streamedText.slice(settled.length), blocks, settledBlocks }
  const last = settledBlocks === blocks.length - 1 ? blocks.at(-1) : undefined
  const done = countSettledRowsOrItems(last, partStarts, lines, growingLine)
  if (done === 0) return split
  const [start = 0] = partStarts
  const settledPart = {
    text: textOf(settledLines, partStarts[done] ?? 0),
    head: last?.type === 'table' ? textOf(start, start + 2) : '',
    incompleteCount: partStarts.length - done,
  }
  return { ...split, settledPart }
}

const CANNOT_CONTINUE_LIST = /^[^\s\d*+-]/

/** Whether no further text can change the block that was just parsed. */
function isSettled(
  block: MarkdownBlock,
  { lineIndex: end, endsInCode }: MarkdownBlockReader,
  lines: readonly string[],
  growingLine: number,
): boolean {
  switch (block.type) {
    case 'heading':
    case 'rule':
    case 'code':
    case 'math':
      return end <= growingLine
    case 'paragraph':
      return end + (markdownLineKind(lines, end) === 'table' ? 1 : 0) < growingLine
    case 'list':
      if (markdownLineKind(lines, end) !== 'blank') return end < growingLine
      if (endsInCode) return lines.slice(end, growingLine).some(line => line.trim() !== '')
      return (
        end + 1 < growingLine ||
        (end + 1 === growingLine && CANNOT_CONTINUE_LIST.test(lines[growingLine] ?? ''))
      )
    default:
      return end < growingLine
  }
}
