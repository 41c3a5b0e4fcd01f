// Numbers the words of a parsed text, so that each word can fade in separately while a reply streams.
import { isWhitespace } from '@/tarn/characters'
import type { MarkdownBlock, MarkdownInline } from './markdownTree'

interface WordIndexRanges {
  /** Number of words, including those before the first block. */
  count: number
  /** For each block, the index of its first word and the index after its last word. */
  ranges: [number, number][]
}

/** Stores the word indices in the blocks. The first word gets the index `firstWordIndex`. */
export function numberWords(blocks: readonly MarkdownBlock[], firstWordIndex = 0): WordIndexRanges {
  const ranges: [number, number][] = []
  let count = firstWordIndex
  for (const block of blocks) {
    const start = count
    count = numberBlock(block, count)
    ranges.push([start, count])
  }
  return { count, ranges }
}

function numberBlock(block: MarkdownBlock, firstWordIndex: number): number {
  switch (block.type) {
    case 'paragraph':
    case 'heading':
      return numberInline(block.inline, firstWordIndex)
    case 'list':
      return block.items.reduce((next, item) => numberBlocks(item, next), firstWordIndex)
    case 'quote':
      return numberBlocks(block.children, firstWordIndex)
    case 'table':
      return block.rows.reduce(
        (next, row) => row.reduce((inRow, cell) => numberInline(cell, inRow), next),
        firstWordIndex,
      )
    default:
      return firstWordIndex
  }
}

function numberBlocks(blocks: readonly MarkdownBlock[], firstWordIndex: number): number {
  return blocks.reduce((next, block) => numberBlock(block, next), firstWordIndex)
}

function numberInline(nodes: readonly MarkdownInline[], firstWordIndex: number): number {
  let count = firstWordIndex
  for (const node of nodes) {
    if (node.type === 'text') {
      node.word = count
      count += countWords(node.text)
    } else if (node.type === 'strong' || node.type === 'em' || node.type === 'strike') {
      count = numberInline(node.children, count)
    }
  }
  return count
}

/**
 * Returns the index after the last word of a numbered block, or 0 if it has no words. Only checks the end of the block.
 */
export function wordIndexAfterBlock(block: MarkdownBlock): number {
  switch (block.type) {
    case 'paragraph':
    case 'heading':
      return wordIndexAfterNodes(block.inline)
    case 'list':
      return lastNonZeroEnd(block.items, item => lastNonZeroEnd(item, wordIndexAfterBlock))
    case 'quote':
      return lastNonZeroEnd(block.children, wordIndexAfterBlock)
    case 'table':
      return lastNonZeroEnd(block.rows, row => lastNonZeroEnd(row, wordIndexAfterNodes))
    default:
      return 0
  }
}

export function wordIndexAfterNodes(nodes: readonly MarkdownInline[]): number {
  return lastNonZeroEnd(nodes, node => {
    if (node.type === 'text') return (node.word ?? 0) + countWords(node.text)
    return node.type === 'strong' || node.type === 'em' || node.type === 'strike'
      ? wordIndexAfterNodes(node.children)
      : 0
  })
}

function lastNonZeroEnd<Part>(parts: readonly Part[], endOf: (part: Part) => number): number {
  for (let at = parts.length - 1; at >= 0; at--) {
    const end = endOf(parts[at]!)
    if (end > 0) return end
  }
  return 0
}

/** Counts the words without splitting the text, because a regular expression takes five times as long on a phone. */
export function countWords(text: string): number {
  let count = 0
  let isBetweenWords = true
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (code <= 0x20 || code >= 0xa0 ? isWhitespace(code) : false) isBetweenWords = true
    else if (isBetweenWords) {
      count++
      isBetweenWords = false
    }
  }
  return count
}

/** Returns the words and the white space between them. Joined, they are the original text. */
export function splitWords(text: string): string[] {
  return text.match(/\s+|\S+/g) ?? []
}
