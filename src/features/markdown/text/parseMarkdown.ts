// Parses Markdown line by line. The dialect is smaller than CommonMark: a quote includes every line up to a blank one,
// and no text is invalid.
import { isWhitespace, skipWhitespace } from '@/tarn/characters'
import { MARKDOWN_MATH, MAX_MARKDOWN_NESTING_DEPTH } from './markdownConstants'
import { isDigit, listMarkerEnd, markdownLineKind, splitTableRow, unclosedFenceAfter } from './markdownLines'
import { MARKDOWN_ALERT_KINDS, type MarkdownBlock, type MarkdownList } from './markdownTree'
import { parseInline } from './parseInline'

export function parseMarkdown(text: string): MarkdownBlock[] {
  return parseBlocks(splitLines(text))
}

export function splitLines(text: string): string[] {
  return (text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text).split('\n')
}

function parseBlocks(lines: readonly string[], depth = 0): MarkdownBlock[] {
  if (depth >= MAX_MARKDOWN_NESTING_DEPTH) return plainParagraph(lines)
  const reader = new MarkdownBlockReader(lines, depth)
  const blocks: MarkdownBlock[] = []
  for (let block = reader.readNextBlock(); block; block = reader.readNextBlock()) blocks.push(block)
  return blocks
}

function plainParagraph(lines: readonly string[]): MarkdownBlock[] {
  const text = lines.join('\n').trim()
  return text === '' ? [] : [{ type: 'paragraph', inline: [{ type: 'text', text }] }]
}

const FENCE = /^( *)(`+|~+)\s*([\w+-]*)/
const ALERT = /^\[!(\w+)\][ \t]*$/
const TASK = /^\[([ xX])\](?:\s+|$)/

export class MarkdownBlockReader {
  /** Index of the next line. */
  lineIndex = 0
  /** If the latest block is a table or list: the indexes of the lines on which its rows or items begin. */
  partStarts: readonly number[] = []
  /** Whether the latest list ends in an unclosed code block, which may continue after any number of blank lines. */
  endsInCode = false
  private readonly lines: readonly string[]
  private readonly depth: number

  constructor(lines: readonly string[], depth = 0) {
    this.lines = lines
    this.depth = depth
  }

  /** Returns the next block, or null at the end of the text. */
  readNextBlock(): MarkdownBlock | null {
    const { lines } = this
    while (this.lineIndex < lines.length) {
      const kind = markdownLineKind(lines, this.lineIndex)
      switch (kind) {
        case 'blank':
        case 'break':
          this.lineIndex++
          break
        case 'fence':
          return this.readCodeFence()
        case 'math':
          return this.readMathBlock()
        case 'heading':
          return this.readHeading()
        case 'rule':
          this.lineIndex++
          return { type: 'rule' }
        case 'quote':
          return this.readQuote()
        case 'table':
          return this.readTable()
        case 'item':
          return this.readList()
        case 'text':
          return this.readParagraph()
      }
    }
    return null
  }

  private lineAt(index = this.lineIndex): string {
    return this.lines[index] ?? ''
  }

  private readCodeFence(): MarkdownBlock {
    const [, margin = '', fence = '', lang = ''] = FENCE.exec(this.lineAt()) ?? []
    const { lines } = this
    const start = this.lineIndex + 1
    let end = start
    while (end < lines.length && !this.lineAt(end).trimStart().startsWith(fence)) end++
    this.lineIndex = end + 1
    const code = lines.slice(start, end).join('\n')
    // Remove the indentation of the fence. Otherwise code that is copied from a list item would be indented.
    const text = margin ? code.replace(new RegExp(`^ {1,${margin.length}}`, 'gm'), '') : code
    return end < lines.length ? { type: 'code', lang, text } : { type: 'code', lang, text, open: true }
  }

  /**
   * Parses a formula that begins with "$$". Text after the opening "$$" is the first line of the formula. Text before the
   * closing "$$" is its last line, because agents often write "\end{aligned}$$".
   */
  private readMathBlock(): MarkdownBlock {
    const { lines } = this
    const opener = this.lineAt()
    const formula = [opener.slice(opener.indexOf(MARKDOWN_MATH.display) + MARKDOWN_MATH.display.length)]
    this.lineIndex++
    let isClosed = false
    while (this.lineIndex < lines.length && !isClosed) {
      const line = this.lineAt(this.lineIndex++).trimEnd()
      isClosed = line.endsWith(MARKDOWN_MATH.display)
      formula.push(isClosed ? line.slice(0, -MARKDOWN_MATH.display.length) : line)
    }
    return { type: 'math', tex: formula.join('\n').trim() }
  }

  private readHeading(): MarkdownBlock {
    const line = this.lineAt(this.lineIndex++).trim()
    const level = line.search(/[^#]/)
    let end = line.length
    while (line[end - 1] === '#') end--
    const content = level < 0 ? '' : line.slice(level, Math.max(end, level)).trim()
    return { type: 'heading', level: level < 0 ? line.length : level, inline: this.parseInlineText(content) }
  }

  private readQuote(): MarkdownBlock {
    const quoted: string[] = []
    for (; this.lineIndex < this.lines.length; this.lineIndex++) {
      const line = this.lineAt()
      const start = skipWhitespace(line, 0)
      if (start === line.length) break
      quoted.push(markdownLineKind([line], 0) === 'quote' ? line.slice(start + 1).replace(/^\s/, '') : line)
    }
    const marker = ALERT.exec(quoted[0] ?? '')?.[1]?.toLowerCase()
    const alert = MARKDOWN_ALERT_KINDS.find(kind => kind === marker)
    if (!alert) return { type: 'quote', children: this.parseNestedBlocks(quoted) }
    return { type: 'quote', children: this.parseNestedBlocks(quoted.slice(1)), alert }
  }

  private readTable(): MarkdownBlock {
    const rows = [this.readTableRow()]
    const partStarts = [this.lineIndex]
    this.lineIndex += 2
    while (this.lineAt().includes('|')) {
      partStarts.push(this.lineIndex)
      rows.push(this.readTableRow())
      this.lineIndex++
    }
    this.partStarts = partStarts
    return { type: 'table', rows }
  }

  private readTableRow() {
    return splitTableRow(this.lineAt()).map(cell => this.parseInlineText(cell))
  }

  private readParagraph(): MarkdownBlock {
    const paragraphLines = [this.lineAt(this.lineIndex++).trim()]
    while (this.lineIndex < this.lines.length) {
      const kind = markdownLineKind(this.lines, this.lineIndex)
      if (kind !== 'text' && kind !== 'break') break
      paragraphLines.push(this.lineAt(this.lineIndex++).trim())
    }
    return { type: 'paragraph', inline: this.parseInlineText(paragraphLines.join('\n')) }
  }

  private readList(): MarkdownList {
    const firstItem = parseItemLine(this.lineAt())
    const { indent, ordered, start } = firstItem!
    let textIndent = 0
    const items: string[][] = []
    const checked: (boolean | null)[] = []
    let item: string[] = []
    const partStarts: number[] = []
    let fence = ''
    for (; this.lineIndex < this.lines.length; this.lineIndex++) {
      const line = this.lineAt()
      const lineIndent = skipWhitespace(line, 0)
      if (lineIndent === line.length) {
        const next = fence ? this.nextNonBlankLineIndex() : this.lineIndex + 1
        if (!this.continuesList(next, indent)) break
        for (; this.lineIndex < next - 1; this.lineIndex++) item.push('')
        item.push('')
        continue
      }
      const itemLine = parseItemLine(line)
      if (itemLine?.indent === indent && itemLine.ordered === ordered) {
        const task = ordered ? null : TASK.exec(itemLine.text)
        const text = task ? itemLine.text.slice(task[0].length) : itemLine.text
        item = [text]
        items.push(item)
        partStarts.push(this.lineIndex)
        textIndent = itemLine.textIndent
        fence = unclosedFenceAfter('', text)
        checked.push(task ? task[1] !== ' ' : null)
      } else {
        if (lineIndent <= indent && (itemLine || endsList(line))) break
        item.push(lineIndent > indent ? removeIndent(line, textIndent) : line.trim())
        fence = unclosedFenceAfter(fence, line)
      }
    }
    this.partStarts = partStarts
    this.endsInCode = fence !== ''
    const list: MarkdownList = {
      type: 'list',
      ordered,
      start,
      items: items.map(lines => this.parseNestedBlocks(lines)),
    }
    if (checked.some(state => state !== null)) list.checked = checked
    return list
  }

  private nextNonBlankLineIndex(): number {
    let { lineIndex } = this
    while (lineIndex < this.lines.length && markdownLineKind(this.lines, lineIndex) === 'blank') lineIndex++
    return lineIndex
  }

  /** Whether the line at `lineIndex` belongs to the list. If it does, so does the blank line before it. */
  private continuesList(lineIndex: number, indent: number): boolean {
    const line = this.lineAt(lineIndex)
    const lead = skipWhitespace(line, 0)
    return lead < line.length && (lead > indent || (lead === indent && listMarkerEnd(line, lead) > 0))
  }

  private parseNestedBlocks(lines: readonly string[]): MarkdownBlock[] {
    return parseBlocks(lines, this.depth + 1)
  }

  private parseInlineText(text: string) {
    return parseInline(text, this.depth)
  }
}

/**
 * Removes indentation up to the given column. A tab extends to the next multiple of four columns. If it counted as one
 * column, the tabs of indented code would be removed, too.
 */
function removeIndent(line: string, columns: number): string {
  let at = 0
  for (let column = 0; column < columns && isWhitespace(line.charCodeAt(at)); at++)
    column += line[at] === '\t' ? 4 - (column % 4) : 1
  return line.slice(at)
}

function endsList(line: string): boolean {
  const kind = markdownLineKind([line], 0)
  return kind === 'fence' || kind === 'heading'
}

interface ItemLine {
  indent: number
  /**
   * Column in which the item's text begins. The lines below lose the same indentation, so that code can be copied
   * without it.
   */
  textIndent: number
  ordered: boolean
  start: number
  text: string
}

function parseItemLine(line: string): ItemLine | null {
  const indent = skipWhitespace(line, 0)
  const end = listMarkerEnd(line, indent)
  if (end === 0) return null
  const ordered = isDigit(line.charCodeAt(indent))
  const textStart = skipWhitespace(line, end)
  return {
    indent,
    textIndent: textStart < line.length && textStart - end <= 4 ? textStart : end + 1,
    ordered,
    start: ordered ? Number.parseInt(line.slice(indent, end), 10) : 1,
    text: line.slice(textStart),
  }
}
