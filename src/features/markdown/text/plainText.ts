// Converts Markdown to a single line of plain text, for search and for lists of messages.
import { createMemo } from '@/tarn/memo'
import type { MarkdownBlock, MarkdownInline } from './markdownTree'
import { parseMarkdown } from './parseMarkdown'

const MAX_CACHED_LENGTH = 16_384
const cachedPlainText = createMemo<string>(256)

export function plainText(markdown: string | null | undefined): string {
  if (!markdown) return ''
  if (markdown.length > MAX_CACHED_LENGTH) return parsePlainText(markdown)
  return cachedPlainText(markdown, () => parsePlainText(markdown))
}

/**
 * Matches asterisks left over from emphasis that was cut in two. Other asterisks have symbols or spaces next to them,
 * as in "src/*.ts".
 */
const LEFTOVER_ASTERISKS =
  /(?<![\p{L}\p{N}/*])\*+(?=[\p{L}\p{N}])|(?<=[\p{L}\p{N}.,:!?])\*+(?![\p{L}\p{N}/*])/gu
/** Matches the delimiter row of a table, or the boundary between two rows that were joined into one line. */
const TABLE_REMAINS = /\|(?:\s*:?-{3,}:?\s*\|)+|\|\s+\|/
const TABLE_LINES = /\|(?:\s*:?-{3,}:?\s*\|)*/g

/** Converts an excerpt of a text, which may have lost its line breaks. */
export function markdownExcerptToPlainText(excerpt: string | undefined): string {
  const text = plainText(excerpt).replace(LEFTOVER_ASTERISKS, '')
  return TABLE_REMAINS.test(text) ? text.replace(TABLE_LINES, ' ').replace(/\s+/g, ' ').trim() : text
}

function parsePlainText(text: string): string {
  return blocksText(parseMarkdown(text)).replace(/\s+/g, ' ').trim()
}

function blocksText(blocks: readonly MarkdownBlock[]): string {
  return blocks.map(blockText).join(' ')
}

function blockText(block: MarkdownBlock): string {
  switch (block.type) {
    case 'paragraph':
    case 'heading':
      return inlinePlainText(block.inline)
    case 'code':
      return block.text
    case 'math':
      return block.tex
    case 'list':
      return block.items.map(blocksText).join(' ')
    case 'quote':
      return blocksText(block.children)
    case 'table':
      return block.rows.map(row => row.map(inlinePlainText).join(' ')).join(' ')
    case 'rule':
      return ''
  }
}

export function inlinePlainText(nodes: readonly MarkdownInline[]): string {
  let text = ''
  for (const node of nodes) {
    switch (node.type) {
      case 'text':
      case 'code':
        text += node.text
        break
      case 'math':
        text += node.tex
        break
      case 'image':
        text += node.alt
        break
      default:
        text += inlinePlainText(node.children)
    }
  }
  return text
}
