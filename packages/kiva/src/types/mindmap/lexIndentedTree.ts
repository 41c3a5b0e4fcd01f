// Cuts the text of a mind map or a board into tokens.
import { ModeLexer } from '../../reading/modeLexer.ts'
import { type BlankKind, blankTokenAt, endOfLine } from '../../reading/outline.ts'

export type TreeHeader = 'MINDMAP' | 'KANBAN'
export type TreeKind =
  | (TreeHeader | BlankKind | 'EOF' | 'ICON' | 'CLASS' | 'SHAPE_DATA')
  | ('NODE_ID' | 'NODE_DSTART' | 'NODE_DESCR' | 'NODE_DEND')

type Mode = 'line' | 'label' | 'quoted' | 'markdown' | 'class' | 'icon' | 'data' | 'dataString'

const TWO_CHAR_OPENER = /-\)|\(-|\(\(|\)\)|\{\{/y
const LABEL = /[^)\](}]+/y
const MARKDOWN = /[^`"]+/y
const DATA = /[^}^"]+/y

/** Round brackets after a blank are words, too, as in "Search (web)". With quotes in them they give a shape. */
const idMadeOf = (letter: string) =>
  new RegExp(String.raw`${letter}+(?:(?<=\s)\((?!-?")[^()[\]{}\n]+\)(?!\))${letter}*)*`, 'y')
const ID = { MINDMAP: idMadeOf(String.raw`[^([\n){}]`), KANBAN: idMadeOf(String.raw`[^([\n){}@]`) }

export class IndentedTreeLexer extends ModeLexer<TreeKind, Mode> {
  protected readonly closing = { line: 'EOF' } as const
  protected readonly rules = {
    line: () => this.readLine(),
    label: () => this.readLabel(),
    quoted: () => this.skipAndLeave('"') || this.upTo('NODE_DESCR', /"/g),
    markdown: () => (this.starts('`"') ? this.skip(2, 'leave') : this.readRun('NODE_DESCR', MARKDOWN)),
    class: () => this.readClass(),
    icon: () => this.skipAndLeave(')') || this.upTo('ICON', /\)/g),
    data: () => this.readData(),
    dataString: () => this.readDataString(),
  }
  private readonly header: TreeHeader
  private readonly headerWord: RegExp

  constructor(text: string, header: TreeHeader) {
    super(text, 'line')
    this.header = header
    this.headerWord = new RegExp(`${header}(?!\\w)`, 'iy')
  }

  private readRun(kind: TreeKind, pattern: RegExp): boolean {
    const end = this.match(pattern)
    return end >= 0 && this.take(kind, end)
  }

  private readLine(): boolean {
    const blank = blankTokenAt(this.text, this.at)
    if (blank) return this.take(blank.kind, blank.end)
    if (this.header === 'KANBAN' && this.starts('@{')) {
      this.push('SHAPE_DATA', this.at, '')
      return this.skip(2, 'data')
    }
    const headerEnd = this.match(this.headerWord)
    if (headerEnd >= 0) return this.take(this.header, headerEnd)
    if (this.starts(':::')) return this.skip(3, 'class')
    if (this.match(/::icon\(/iy) >= 0) return this.skip(7, 'icon')
    const opener = this.match(TWO_CHAR_OPENER)
    if (opener >= 0) return this.take('NODE_DSTART', opener, 'label')
    if (['(', ')', '['].includes(this.char)) return this.take('NODE_DSTART', this.at + 1, 'label')
    return this.readRun('NODE_ID', ID[this.header])
  }

  private readLabel(): boolean {
    if (this.starts('"`')) return this.skip(2, 'markdown')
    const { char } = this
    if (char === '"') return this.skip(1, 'quoted')
    if (char === '(' || char === ')') {
      const isDouble = this.text[this.at + 1] === char || this.starts('(-')
      return this.take('NODE_DEND', this.at + (isDouble ? 2 : 1), 'leave')
    }
    if (char === ']') return this.take('NODE_DEND', this.at + 1, 'leave')
    if (this.starts('}}') || this.starts('-)')) return this.take('NODE_DEND', this.at + 2, 'leave')
    if (char === '}') return this.take('NODE_DESCR', endOfLine(this.text, this.at))
    return this.readRun('NODE_DESCR', LABEL)
  }

  private readClass(): boolean {
    const end = endOfLine(this.text, this.at)
    if (end > this.at) return this.take('CLASS', end, 'leave')
    return this.skipAndLeave('\n')
  }

  private readData(): boolean {
    if (this.char === '"') return this.take('SHAPE_DATA', this.at + 1, 'dataString')
    return this.skipAndLeave('}') || this.readRun('SHAPE_DATA', DATA)
  }

  /** YAML would join the lines of a string; on a card they stay lines. */
  private readDataString(): boolean {
    if (this.char === '"') return this.take('SHAPE_DATA', this.at + 1, 'leave')
    const close = this.text.indexOf('"', this.at)
    const end = close < 0 ? this.text.length : close
    this.push('SHAPE_DATA', this.at, this.text.slice(this.at, end).replace(/\n\s*/g, '<br/>'))
    return this.skip(end - this.at)
  }
}
