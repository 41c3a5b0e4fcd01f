// Splits mind maps and kanban boards into tokens.

import { type BlankTokenKind, blankTokenAt, findLineEnd } from '../../reading/indentedLines.ts'
import { ModeLexer } from '../../reading/modeLexer.ts'

/**
 * The name of a keyword is also its text: the header is matched against it in any case, and its
 * token has the same name as kind.
 */
export type IndentedDiagramKeyword = 'MINDMAP' | 'KANBAN'
export type IndentedTreeToken =
  | (IndentedDiagramKeyword | BlankTokenKind | 'EOF' | 'ICON' | 'CLASS' | 'SHAPE_DATA')
  | ('NODE_ID' | 'NODE_DSTART' | 'NODE_DESCR' | 'NODE_DEND')

/** "data" is the YAML of a kanban card, as in `@{ priority: High }`, and "dataString" is a quoted text in it. */
type Mode = 'line' | 'label' | 'quoted' | 'markdown' | 'class' | 'icon' | 'data' | 'dataString'

/**
 * Has to be tried before the single signs, or `((` would be read as the opener `(` with a label
 * that starts with `(`.
 */
const TWO_CHAR_OPENER = /-\)|\(-|\(\(|\)\)|\{\{/y
/**
 * A hyphen is allowed here, so `(-text-)` gives the label `text-` and is closed by `)` alone.
 */
const LABEL_TEXT = /[^)\](}]+/y
/** A label in brackets up to the end of its line, which may contain other signs: "[Refactor it (part 2)]". */
const LABEL_IN_BRACKETS = /[^[\]"\n][^[\]\n]*(?=\][^\S\n]*(?:\n|$|@\{))/y
const MARKDOWN_TEXT = /[^`"]+/y
const DATA_TEXT = /[^}^"]+/y

/**
 * Parentheses after a space are part of the text, as in `Search (web)`. So are brackets if there are several words before
 * them, which can't be an id: `Fix login [urgent]`. With quotes inside, as in `a ("text")`, both set the shape of the node
 * instead.
 */
function createIdPattern(charPattern: string): RegExp {
  // The text `id ("Text")` fails the check for a quote, so the id ends before the parenthesis and
  // `Text` becomes the label. A number such as `(-5 %)` passes, because a hyphen matters only
  // before a quote.
  const inParentheses = String.raw`(?<=\s)\((?!-?")[^()[\]{}\n]+\)(?!\))`
  const inBrackets = String.raw`(?<=\s)\[(?!")[^[\]\n]+\]`
  // Looks ahead without consuming anything. `Add tests [P1]` passes because `t` follows the first
  // space. `id [Text]` doesn't, because `[` follows it, so `[Text]` remains a label.
  const severalWords = String.raw`(?=(?:(?!\s)${charPattern})+[^\S\n]+[^\s[])`
  return new RegExp(
    `${severalWords}${charPattern}+(?:(?:${inParentheses}|${inBrackets})${charPattern}*)*|` +
      `${charPattern}+(?:${inParentheses}${charPattern}*)*`,
    'y',
  )
}
/**
 * In a kanban board, an id also ends at `@`, which leaves `@{` to start the data of the card.
 */
const ID_PATTERN_BY_HEADER = {
  MINDMAP: createIdPattern(String.raw`[^([\n){}]`),
  KANBAN: createIdPattern(String.raw`[^([\n){}@]`),
}

export class IndentedTreeLexer extends ModeLexer<IndentedTreeToken, Mode> {
  /**
   * Text that ends inside a label gets no `EOF`. The parser then finds `$end`, which its errors
   * call '1', as for `A((b`.
   */
  protected readonly endTokens = { line: 'EOF' } as const
  protected readonly rules = {
    line: () => this.lexLineToken(),
    label: () => this.lexLabelToken(),
    // An empty pair of quotes is left without a token, so `A[""]` is rejected for its missing
    // `NODE_DESCR`.
    quoted: () => this.tryLeaveMode('"') || this.takeTokenUntil('NODE_DESCR', /"/g),
    markdown: () =>
      this.startsWith('`"')
        ? this.skipCharacters(2, 'leave')
        : this.takeTokenIfMatches('NODE_DESCR', MARKDOWN_TEXT),
    class: () => this.lexClassToken(),
    icon: () => this.tryLeaveMode(')') || this.takeTokenUntil('ICON', /\)/g),
    data: () => this.lexShapeDataToken(),
    dataString: () => this.lexStringInsideShapeData(),
  }
  private readonly diagramKeyword: IndentedDiagramKeyword
  private readonly headerPattern: RegExp

  constructor(text: string, diagramKeyword: IndentedDiagramKeyword) {
    super(text, 'line')
    this.diagramKeyword = diagramKeyword
    // The lookahead keeps `mindmapping` in one piece, as the id of a node.
    this.headerPattern = new RegExp(`${diagramKeyword}(?!\\w)`, 'iy')
  }

  private takeTokenIfMatches(kind: IndentedTreeToken, pattern: RegExp): boolean {
    const end = this.endOfMatch(pattern)
    return end >= 0 && this.takeToken(kind, end)
  }

  private lexLineToken(): boolean {
    const blank = blankTokenAt(this.text, this.position)
    if (blank) return this.takeToken(blank.kind, blank.end)
    if (this.diagramKeyword === 'KANBAN' && this.startsWith('@{')) {
      // The parser joins all tokens of this kind, so this one marks the card as having data even
      // if the braces are empty.
      this.addToken('SHAPE_DATA', this.position, '')
      return this.skipCharacters(2, 'data')
    }
    // Comes before the ids, so a later line that consists of the keyword is a header token, which
    // the parser rejects.
    const headerEnd = this.endOfMatch(this.headerPattern)
    if (headerEnd >= 0) return this.takeToken(this.diagramKeyword, headerEnd)
    if (this.startsWith(':::')) return this.skipCharacters(3, 'class')
    // Applies only where a token starts. In `A ::icon(b)`, the id has already taken `A ::icon`,
    // and `(b)` becomes its label.
    if (this.endOfMatch(/::icon\(/iy) >= 0) return this.skipCharacters(7, 'icon')
    const openerEnd = this.endOfMatch(TWO_CHAR_OPENER)
    if (openerEnd >= 0) return this.takeToken('NODE_DSTART', openerEnd, 'label')
    if (['(', ')', '['].includes(this.currentChar))
      return this.takeToken('NODE_DSTART', this.position + 1, 'label')
    return this.takeTokenIfMatches('NODE_ID', ID_PATTERN_BY_HEADER[this.diagramKeyword])
  }

  private lexLabelToken(): boolean {
    if (this.startsWith('"`')) return this.skipCharacters(2, 'markdown')
    const { currentChar } = this
    // True only directly after the opening bracket. `f(x) {y} - part 2)` is then taken as a whole,
    // while the rules below would end the label at its first parenthesis.
    if (this.tokens.texts.at(-1) === '[') {
      const end = this.endOfMatch(LABEL_IN_BRACKETS)
      if (end >= 0) return this.takeToken('NODE_DESCR', end)
    }
    if (currentChar === '"') return this.skipCharacters(1, 'quoted')
    if (currentChar === '(' || currentChar === ')') {
      // Signs of either direction close a label, and whether they fit the opener isn't checked
      // here: `(text(` and `[text)` are both accepted.
      const isDouble = this.text[this.position + 1] === currentChar || this.startsWith('(-')
      return this.takeToken('NODE_DEND', this.position + (isDouble ? 2 : 1), 'leave')
    }
    if (currentChar === ']') return this.takeToken('NODE_DEND', this.position + 1, 'leave')
    if (this.startsWith('}}') || this.startsWith('-)'))
      return this.takeToken('NODE_DEND', this.position + 2, 'leave')
    if (currentChar === '}') return this.takeToken('NODE_DESCR', findLineEnd(this.text, this.position))
    return this.takeTokenIfMatches('NODE_DESCR', LABEL_TEXT)
  }

  private lexClassToken(): boolean {
    const end = findLineEnd(this.text, this.position)
    if (end > this.position) return this.takeToken('CLASS', end, 'leave')
    return this.tryLeaveMode('\n')
  }

  private lexShapeDataToken(): boolean {
    // The quotes stay in the data, because the YAML needs them. The separate mode lets a quoted
    // text contain `}` without ending the data.
    if (this.currentChar === '"') return this.takeToken('SHAPE_DATA', this.position + 1, 'dataString')
    return this.tryLeaveMode('}') || this.takeTokenIfMatches('SHAPE_DATA', DATA_TEXT)
  }

  /** Replaces line breaks with `<br/>`, because the YAML parser would join the lines otherwise. */
  private lexStringInsideShapeData(): boolean {
    if (this.currentChar === '"') return this.takeToken('SHAPE_DATA', this.position + 1, 'leave')
    const close = this.text.indexOf('"', this.position)
    const end = close < 0 ? this.text.length : close
    // Indentation after a line break is dropped too, so a break and three spaces become one
    // `<br/>`. As the token differs from the source, the position is moved separately, by the
    // length of the source.
    this.addToken('SHAPE_DATA', this.position, this.text.slice(this.position, end).replace(/\n\s*/g, '<br/>'))
    return this.skipCharacters(end - this.position)
  }
}
