// Reads whole texts line by line. The dialect is the app's own and smaller than CommonMark: quotes take
// every line up to a blank one, and nothing is ever an error.
import { isWhitespace, skipWhitespace } from '@/tarn/characters'
import { DEEPEST_NESTING, MARKDOWN_MATH } from './constants'
import { parseInline } from './inline'
import { fenceAfter, isDigit, itemMarkerEnd, lineKind, rowCells } from './lines'
import { MARKDOWN_ALERT_KINDS, type MarkdownBlock, type MarkdownList } from './tree'

export function parseMarkdown(text: string): MarkdownBlock[] {
  return parseBlocks(linesOf(text))
}

export function linesOf(text: string): string[] {
  return (text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text).split('\n')
}

function parseBlocks(lines: readonly string[], depth = 0): MarkdownBlock[] {
  if (depth >= DEEPEST_NESTING) return plainParagraph(lines)
  const reader = new BlockReader(lines, depth)
  const blocks: MarkdownBlock[] = []
  for (let block = reader.next(); block; block = reader.next()) blocks.push(block)
  return blocks
}

function plainParagraph(lines: readonly string[]): MarkdownBlock[] {
  const text = lines.join('\n').trim()
  return text === '' ? [] : [{ type: 'paragraph', inline: [{ type: 'text', text }] }]
}

const FENCE = /^( *)(`+|~+)\s*([\w+-]*)/
const ALERT = /^\[!(\w+)\][ \t]*$/
const TASK = /^\[([ xX])\](?:\s+|$)/

export class BlockReader {
  /** The line that is read next. */
  at = 0
  /** The lines on which the rows or items of the latest block begin, when it is a table or list. */
  parts: readonly number[] = []
  /** Whether the latest list ends in code that isn't closed: more of it may follow any number of blank lines. */
  endsInCode = false
  private readonly lines: readonly string[]
  private readonly depth: number

  constructor(lines: readonly string[], depth = 0) {
    this.lines = lines
    this.depth = depth
  }

  /** The next block, or null at the end. */
  next(): MarkdownBlock | null {
    const { lines } = this
    while (this.at < lines.length) {
      const kind = lineKind(lines, this.at)
      switch (kind) {
        case 'blank':
        case 'break':
          this.at++
          break
        case 'fence':
          return this.fence()
        case 'math':
          return this.math()
        case 'heading':
          return this.heading()
        case 'rule':
          this.at++
          return { type: 'rule' }
        case 'quote':
          return this.quote()
        case 'table':
          return this.table()
        case 'item':
          return this.list()
        case 'text':
          return this.paragraph()
      }
    }
    return null
  }

  private line(at = this.at): string {
    return this.lines[at] ?? ''
  }

  private fence(): MarkdownBlock {
    const [, margin = '', fence = '', lang = ''] = FENCE.exec(this.line()) ?? []
    const { lines } = this
    const start = this.at + 1
    let end = start
    while (end < lines.length && !this.line(end).trimStart().startsWith(fence)) end++
    this.at = end + 1
    const written = lines.slice(start, end).join('\n')
    // Code that is copied from a step would else be indented.
    const text = margin ? written.replace(new RegExp(`^ {1,${margin.length}}`, 'gm'), '') : written
    return end < lines.length ? { type: 'code', lang, text } : { type: 'code', lang, text, open: true }
  }

  /** Text behind the opening dollars is the formula's first line. */
  private math(): MarkdownBlock {
    const { lines } = this
    const opener = this.line()
    const formula = [opener.slice(opener.indexOf(MARKDOWN_MATH.display) + MARKDOWN_MATH.display.length)]
    this.at++
    while (this.at < lines.length && !closesMath(this.line())) formula.push(this.line(this.at++))
    this.at++
    return { type: 'math', tex: formula.join('\n').trim() }
  }

  private heading(): MarkdownBlock {
    const line = this.line(this.at++).trim()
    const level = line.search(/[^#]/)
    let end = line.length
    while (line[end - 1] === '#') end--
    const content = level < 0 ? '' : line.slice(level, Math.max(end, level)).trim()
    return { type: 'heading', level: level < 0 ? line.length : level, inline: this.inline(content) }
  }

  private quote(): MarkdownBlock {
    const quoted: string[] = []
    for (; this.at < this.lines.length; this.at++) {
      const line = this.line()
      const start = skipWhitespace(line, 0)
      if (start === line.length) break
      quoted.push(lineKind([line], 0) === 'quote' ? line.slice(start + 1).replace(/^\s/, '') : line)
    }
    const marker = ALERT.exec(quoted[0] ?? '')?.[1]?.toLowerCase()
    const alert = MARKDOWN_ALERT_KINDS.find(kind => kind === marker)
    if (!alert) return { type: 'quote', children: this.inside(quoted) }
    return { type: 'quote', children: this.inside(quoted.slice(1)), alert }
  }

  private table(): MarkdownBlock {
    const rows = [this.row()]
    const parts = [this.at]
    this.at += 2
    while (this.line().includes('|')) {
      parts.push(this.at)
      rows.push(this.row())
      this.at++
    }
    this.parts = parts
    return { type: 'table', rows }
  }

  private row() {
    return rowCells(this.line()).map(cell => this.inline(cell))
  }

  private paragraph(): MarkdownBlock {
    const taken = [this.line(this.at++).trim()]
    while (this.at < this.lines.length) {
      const kind = lineKind(this.lines, this.at)
      if (kind !== 'text' && kind !== 'break') break
      taken.push(this.line(this.at++).trim())
    }
    return { type: 'paragraph', inline: this.inline(taken.join('\n')) }
  }

  private list(): MarkdownList {
    const first = readItem(this.line())
    const { indent, ordered, start } = first!
    let inset = 0
    const items: string[][] = []
    const checked: (boolean | null)[] = []
    let item: string[] = []
    const parts: number[] = []
    let fence = ''
    for (; this.at < this.lines.length; this.at++) {
      const line = this.line()
      const lead = skipWhitespace(line, 0)
      if (lead === line.length) {
        const next = fence ? this.nextWritten() : this.at + 1
        if (!this.continuesList(next, indent)) break
        for (; this.at < next - 1; this.at++) item.push('')
        item.push('')
        continue
      }
      const marked = readItem(line)
      if (marked?.indent === indent && marked.ordered === ordered) {
        const task = ordered ? null : TASK.exec(marked.text)
        const text = task ? marked.text.slice(task[0].length) : marked.text
        item = [text]
        items.push(item)
        parts.push(this.at)
        inset = marked.inset
        fence = fenceAfter('', text)
        checked.push(task ? task[1] !== ' ' : null)
      } else {
        if (lead <= indent && (marked || endsList(line))) break
        item.push(lead > indent ? outdented(line, inset) : line.trim())
        fence = fenceAfter(fence, line)
      }
    }
    this.parts = parts
    this.endsInCode = fence !== ''
    const list: MarkdownList = { type: 'list', ordered, start, items: items.map(lines => this.inside(lines)) }
    if (checked.some(state => state !== null)) list.checked = checked
    return list
  }

  private nextWritten(): number {
    let { at } = this
    while (at < this.lines.length && lineKind(this.lines, at) === 'blank') at++
    return at
  }

  /** A blank line stays in the list when the line after it belongs to the list too. */
  private continuesList(at: number, indent: number): boolean {
    const line = this.line(at)
    const lead = skipWhitespace(line, 0)
    return lead < line.length && (lead > indent || (lead === indent && itemMarkerEnd(line, lead) > 0))
  }

  private inside(lines: readonly string[]): MarkdownBlock[] {
    return parseBlocks(lines, this.depth + 1)
  }

  private inline(text: string) {
    return parseInline(text, this.depth)
  }
}

/** A tab reaches to the next of every four columns: cut as one blank, it would take the code's own with it. */
function outdented(line: string, columns: number): string {
  let at = 0
  for (let column = 0; column < columns && isWhitespace(line.charCodeAt(at)); at++)
    column += line[at] === '\t' ? 4 - (column % 4) : 1
  return line.slice(at)
}

function closesMath(line: string): boolean {
  return lineKind([line], 0) === 'math' && line.trim() === MARKDOWN_MATH.display
}

function endsList(line: string): boolean {
  const kind = lineKind([line], 0)
  return kind === 'fence' || kind === 'heading'
}

interface ItemLine {
  indent: number
  /** Where the item's text begins. Lines below lose as much, or code copied from a step would be indented. */
  inset: number
  ordered: boolean
  start: number
  text: string
}

function readItem(line: string): ItemLine | null {
  const indent = skipWhitespace(line, 0)
  const end = itemMarkerEnd(line, indent)
  if (end === 0) return null
  const ordered = isDigit(line.charCodeAt(indent))
  const text = skipWhitespace(line, end)
  return {
    indent,
    inset: text < line.length && text - end <= 4 ? text : end + 1,
    ordered,
    start: ordered ? Number.parseInt(line.slice(indent, end), 10) : 1,
    text: line.slice(text),
  }
}
