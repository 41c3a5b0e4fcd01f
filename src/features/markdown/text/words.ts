// Numbers the words of a parsed text, so that each can fade in on its own while a reply streams.
import { isWhitespace } from '@/tarn/characters'
import type { MarkdownBlock, MarkdownInline } from './tree'

interface NumberedWords {
  /** How many words there are, those before the first block included. */
  count: number
  /** The first word of each block and the one after its last. */
  ranges: [number, number][]
}

/** Writes the word numbers into the blocks, the first word being number `first`. */
export function numberWords(blocks: readonly MarkdownBlock[], first = 0): NumberedWords {
  const ranges: [number, number][] = []
  let count = first
  for (const block of blocks) {
    const start = count
    count = numberBlock(block, count)
    ranges.push([start, count])
  }
  return { count, ranges }
}

function numberBlock(block: MarkdownBlock, first: number): number {
  switch (block.type) {
    case 'paragraph':
    case 'heading':
      return numberInline(block.inline, first)
    case 'list':
      return block.items.reduce((next, item) => numberAll(item, next), first)
    case 'quote':
      return numberAll(block.children, first)
    case 'table':
      return block.rows.reduce(
        (next, row) => row.reduce((inRow, cell) => numberInline(cell, inRow), next),
        first,
      )
    default:
      return first
  }
}

function numberAll(blocks: readonly MarkdownBlock[], first: number): number {
  return blocks.reduce((next, block) => numberBlock(block, next), first)
}

function numberInline(nodes: readonly MarkdownInline[], first: number): number {
  let count = first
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

/** The number after a numbered block's last word; 0 when it has none. Looks only at its end. */
export function wordsEnd(block: MarkdownBlock): number {
  switch (block.type) {
    case 'paragraph':
    case 'heading':
      return inlineWordsEnd(block.inline)
    case 'list':
      return lastEnd(block.items, item => lastEnd(item, wordsEnd))
    case 'quote':
      return lastEnd(block.children, wordsEnd)
    case 'table':
      return lastEnd(block.rows, row => lastEnd(row, inlineWordsEnd))
    default:
      return 0
  }
}

export function inlineWordsEnd(nodes: readonly MarkdownInline[]): number {
  return lastEnd(nodes, node => {
    if (node.type === 'text') return (node.word ?? 0) + countWords(node.text)
    return node.type === 'strong' || node.type === 'em' || node.type === 'strike'
      ? inlineWordsEnd(node.children)
      : 0
  })
}

function lastEnd<Part>(parts: readonly Part[], endOf: (part: Part) => number): number {
  for (let at = parts.length - 1; at >= 0; at--) {
    const end = endOf(parts[at]!)
    if (end > 0) return end
  }
  return 0
}

/** Counts without making the words: a pattern takes five times as long on a phone. */
export function countWords(text: string): number {
  let words = 0
  let between = true
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (code <= 0x20 || code >= 0xa0 ? isWhitespace(code) : false) between = true
    else if (between) {
      words++
      between = false
    }
  }
  return words
}

/** Words and the white space between them, in turn; joined they are the text again. */
export function splitWords(text: string): string[] {
  return text.match(/\s+|\S+/g) ?? []
}
