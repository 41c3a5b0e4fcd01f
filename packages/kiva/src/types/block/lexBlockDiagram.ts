// Splits block diagrams into tokens. Line breaks have no meaning, except after the few values that extend to the end of
// their line.
import {
  AccessibilityTextLexer,
  type AccessibilityTextLexerMode,
} from '../../reading/accessibilityTextLexer.ts'
import { isDigitChar, isWhiteSpaceChar, isWordChar } from '../../reading/characters.ts'
import { type AccessibilityTextTokenKind, skipWhiteSpace } from '../../reading/textScanning.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

/** Error messages contain these names. */
export type BlockDiagramToken =
  | '$end'
  | 'INVALID'
  | 'BLOCK_DIAGRAM_KEY'
  | 'id-block'
  | 'COLUMNS'
  | 'MD_STR'
  | 'STR'
  | 'SPACE_BLOCK'
  | 'DEFAULT'
  | 'LINKSTYLE'
  | 'INTERPOLATE'
  | 'classDef'
  | 'DEFAULT_CLASSDEF_ID'
  | 'CLASSDEF_ID'
  | 'CLASSDEF_STYLEOPTS'
  | 'class'
  | 'CLASSENTITY_IDS'
  | 'STYLECLASS'
  | 'style'
  | 'STYLE_ENTITY_IDS'
  | 'STYLE_DEFINITION_DATA'
  | AccessibilityTextTokenKind
  | 'end'
  | 'NODE_DSTART'
  | 'NODE_DEND'
  | 'BLOCK_ARROW_START'
  | 'BLOCK_ARROW_END'
  | 'DIR'
  | 'NODE_ID'
  | 'LINK'
  | 'START_LINK'
  | 'LINK_LABEL'
  | 'SIZE'
  | 'EOF'

/**
 * Modes form a stack. A shape, an arrow label, a link label or a string is nested on the mode
 * around it and left at its end. The steps after "classDef", "class" and "style" replace one
 * another instead, so a single leave at the line end leads back to "main".
 */
type Mode =
  | 'main'
  | 'string'
  | 'markdown'
  | 'shape'
  | 'arrowLabel'
  | 'arrowDirections'
  | 'linkLabel'
  | 'classDefName'
  | 'classDefStyles'
  | 'classIds'
  | 'className'
  | 'styleIds'
  | 'styleText'

/** The first matching pattern is used. */
const KEYWORDS: readonly (readonly [pattern: RegExp, kind: BlockDiagramToken, mode?: Mode])[] = [
  [/block-beta(?!\w)/y, 'BLOCK_DIAGRAM_KEY'],
  [/block:/y, 'id-block'],
  [/block(?!\w)/y, 'BLOCK_DIAGRAM_KEY'],
  [/classDef\s+/y, 'classDef', 'classDefName'],
  [/class\s+/y, 'class', 'classIds'],
  [/default(?!\w)/y, 'DEFAULT'],
  [/end(?!\w)\s*/y, 'end'],
  [/interpolate(?!\w)/y, 'INTERPOLATE'],
  [/linkStyle(?!\w)/y, 'LINKSTYLE'],
  [/style\s+/y, 'style', 'styleIds'],
]

/**
 * The keywords by their first letter. Most words in a text start with another letter, so no pattern has to be tried for
 * them.
 */
const KEYWORDS_BY_LETTER = new Map(
  [...'bcdeils'].map(letter => [letter, KEYWORDS.filter(([pattern]) => pattern.source.startsWith(letter))]),
)

/** The text of these tokens is only the number, such as "3" for "columns 3". */
const COUNT_PATTERNS: readonly (readonly [pattern: RegExp, kind: BlockDiagramToken])[] = [
  [/columns\s+(\d+|auto(?!\w))/y, 'COLUMNS'],
  [/space:(\d+)/y, 'SPACE_BLOCK'],
  [/space(?!\w)/y, 'SPACE_BLOCK'],
]

/**
 * Brackets are matched as long as possible, because the parser joins start and end to look up the
 * type: "[(" and ")]" give "[()]". Taking only "[" here would leave "(" behind as unreadable text
 * in "shape" mode.
 */
const SHAPE_START = /\((?:-|\[|\(\(?)?|\)\)?|\{\{?|-\)|>|\[[[|(\\/]?/y
const SHAPE_END = /\((?:-|\(\(?)?|\)(?:\)\)?|\])?|\}\}?|-\)|\][\])>]?|[\\/]\]/y
/**
 * Two dashes or equals signs need an arrowhead after them to be a complete link, while three may
 * stand alone. So "-->" and "---" match, but "-- " doesn't and can begin a labelled link. Trailing
 * white space belongs to the token.
 */
const LINK_PATTERN = '[xo<]?(?:\\.+-[xo>]?|-{2,}[xo>]|-{3,}|={2,}[xo>]|={3,}|-\\.+-[xo>]?)\\s*'
const LINK = new RegExp(LINK_PATTERN, 'y')
/**
 * White space may come first here, because no rule skips it in "linkLabel" mode. In `a -- "b"
 * -->c` the LINK token is therefore " -->".
 */
const LINK_AFTER_LABEL = new RegExp(`\\s*${LINK_PATTERN}`, 'y')
const LINK_START = /<?(?:--|-\.|==)\s*/y
/** An id ends at one of these characters. It may contain quotes, dots and letters of all scripts. */
const ID = /[^\s()\-:<=>[{}]+/y
/**
 * White space may follow a comma but not come before it. For "a, b red" the match is "a, b", and "
 * red" remains for the next mode.
 */
const ID_LIST = /\w+(?:,\s*\w+)*/y
/**
 * The comma is a group of its own so that the token can start after it. It is optional, so
 * "rightleft, up" gives three directions.
 */
const ARROW_DIRECTION = /(,\s*)?(\s*(?:right|left|x|y|up|down)\s*)/y

/**
 * Reads the text with the rule of the current mode. A rule returns true after it has taken or
 * skipped something, and false if nothing fits at the position, as at the dash of "a-b", where the
 * tokens then end with INVALID.
 */
class BlockLexer extends AccessibilityTextLexer<BlockDiagramToken, Mode> {
  protected readonly rules: Record<Mode | AccessibilityTextLexerMode, () => boolean> = {
    ...this.accessibilityTextRules,
    main: () => this.readStatement(),
    // The closing quote is tested first, so an empty string gives no STR token at all, and the
    // parser rejects a label such as `[""]`.
    string: () => this.tryLeaveMode('"') || this.takeTokenUntil('STR', /"/g),
    markdown: () => this.readMarkdown(),
    shape: () => this.enterString() || this.takeMatch(SHAPE_END, 'NODE_DEND', 'leave'),
    // The characters "]>(" give no token here. BLOCK_ARROW_END stands for them once the directions
    // have been read.
    arrowLabel: () => this.enterString() || this.skipMatch(/\]>\s*\(/y, 'arrowDirections'),
    arrowDirections: () => this.readArrowDirection(),
    linkLabel: () => this.readLinkLabel(),
    // A name needs white space after it, and a line break will do: "classDef c" before a line
    // break gives the name and then an empty CLASSDEF_STYLEOPTS.
    classDefName: () =>
      this.takeAndSwitch(/DEFAULT\s+/y, 'DEFAULT_CLASSDEF_ID', 'classDefStyles') ||
      this.takeAndSwitch(/\w+\s+/y, 'CLASSDEF_ID', 'classDefStyles'),
    classDefStyles: () => this.takeTokenUntilLineEnd('CLASSDEF_STYLEOPTS'),
    classIds: () => this.takeAndSwitch(ID_LIST, 'CLASSENTITY_IDS', 'className'),
    className: () => this.takeTokenUntilLineEnd('STYLECLASS'),
    styleIds: () => this.takeAndSwitch(ID_LIST, 'STYLE_ENTITY_IDS', 'styleText'),
    styleText: () => this.takeTokenUntilLineEnd('STYLE_DEFINITION_DATA'),
  }

  /**
   * Tokens that are added when the text ends in one of these modes. An unclosed `"a` gives STR
   * with "a" and then an empty STR, which the parser reports in place of the missing bracket.
   */
  protected readonly endTokens: Partial<Record<Mode | AccessibilityTextLexerMode, BlockDiagramToken>> = {
    ...this.accessibilityTextEndTokens,
    main: 'EOF',
    string: 'STR',
    classDefStyles: 'CLASSDEF_STYLEOPTS',
    className: 'STYLECLASS',
    styleText: 'STYLE_DEFINITION_DATA',
  }

  private takeMatch(pattern: RegExp, kind: BlockDiagramToken, mode?: Mode | 'leave'): boolean {
    const end = this.endOfMatch(pattern)
    return end >= 0 && this.takeToken(kind, end, mode)
  }

  private skipMatch(pattern: RegExp, mode: Mode): boolean {
    const end = this.endOfMatch(pattern)
    return end >= 0 && this.skipCharacters(end - this.position, mode)
  }

  /** Takes a token and replaces the current mode, instead of nesting the new one in it. */
  private takeAndSwitch(pattern: RegExp, kind: BlockDiagramToken, mode: Mode): boolean {
    // No mode is passed on, so the stack keeps its depth and the assignment below exchanges only
    // its top.
    if (!this.takeMatch(pattern, kind)) return false
    this.mode = mode
    return true
  }

  /**
   * A quote with a backtick must be tested before the plain quote, which would match it too. False
   * lets the callers go on to their next alternative.
   */
  private enterString(): boolean {
    if (this.currentChar !== '"') return false
    return this.startsWith('"`') ? this.skipCharacters(2, 'markdown') : this.skipCharacters(1, 'string')
  }

  /**
   * The order of the tests matters: a word is tried as a keyword before it can become an id, since
   * ID would match "end" or "style" as well.
   */
  private readStatement(): boolean {
    const { text, position, currentChar } = this
    if (isWhiteSpaceChar(currentChar)) return this.skipCharacters(skipWhiteSpace(text, position) - position)
    if (isWordChar(text.charCodeAt(position))) return this.readKeyword() || this.takeMatch(ID, 'NODE_ID')
    if (currentChar === '"') return this.enterString()
    if (this.startsWith('<[')) return this.takeToken('BLOCK_ARROW_START', position + 2, 'arrowLabel')
    if (this.takeMatch(SHAPE_START, 'NODE_DSTART', 'shape')) return true
    if (currentChar === ':') return this.readSize()
    // LINK has to come first, because LINK_START also matches the beginning of "-->" and would
    // then wait for a label.
    if (currentChar === '-' || currentChar === '<' || currentChar === '=')
      return this.takeMatch(LINK, 'LINK') || this.takeMatch(LINK_START, 'START_LINK', 'linkLabel')
    // Reached by ids that begin with a character outside the word characters, such as a dot or a
    // closing bracket.
    return this.takeMatch(ID, 'NODE_ID')
  }

  /**
   * Turns ":2" into a SIZE token with the text "2", so that the parser can convert it directly. A
   * colon without digits is refused, which makes "space:x" invalid after its SPACE_BLOCK.
   */
  private readSize(): boolean {
    let end = this.position + 1
    while (isDigitChar(this.text.charCodeAt(end))) end++
    if (end === this.position + 1) return false
    this.addToken('SIZE', this.position, this.text.slice(this.position + 1, end))
    return this.skipCharacters(end - this.position)
  }

  private readKeyword(): boolean {
    const { currentChar } = this
    // The order in KEYWORDS decides between "block-beta", "block:" and "block". A word such as
    // "blocks" matches none of them and becomes an id.
    for (const [pattern, kind, mode] of KEYWORDS_BY_LETTER.get(currentChar) ?? [])
      if (this.takeMatch(pattern, kind, mode)) return true
    if (currentChar === 'a') return this.takeAccessibilityTextStart()
    return (currentChar === 'c' || currentChar === 's') && this.readCount()
  }

  private readCount(): boolean {
    for (const [pattern, kind] of COUNT_PATTERNS) {
      // The patterns are shared constants and sticky, so each use has to set where the match
      // starts; otherwise a position from an earlier call would count.
      pattern.lastIndex = this.position
      const found = pattern.exec(this.text)
      if (!found) continue
      const [match, count = '1'] = found
      // "columns auto" becomes "-1", the same value as the root's default. A bare "space" has no
      // group to capture and counts as "1".
      this.addToken(kind, this.position, count === 'auto' ? '-1' : count)
      return this.skipCharacters(match.length)
    }
    return false
  }

  private readMarkdown(): boolean {
    if (this.startsWith('`"')) return this.skipCharacters(2, 'leave')
    return this.currentChar !== '`' && this.currentChar !== '"' && this.takeTokenUntil('MD_STR', /[`"]/g)
  }

  private readArrowDirection(): boolean {
    if (this.currentChar === ')') {
      // The text is fixed, so that the parser can put "<[" before it and find "<[]>" among the
      // types, whatever directions were written.
      this.addToken('BLOCK_ARROW_END', this.position, ']>')
      // Leave the mode for directions, and then the one for the label around it.
      this.skipCharacters(0, 'leave')
      return this.skipCharacters(skipWhiteSpace(this.text, this.position + 1) - this.position, 'leave')
    }
    ARROW_DIRECTION.lastIndex = this.position
    const found = ARROW_DIRECTION.exec(this.text)
    if (!found) return false
    const [, comma = '', word = ''] = found
    // For ", up" the token starts after the comma and its space. Adding a token doesn't move the
    // position, so the skip below has to cover both parts.
    this.addToken('DIR', this.position + comma.length, word)
    return this.skipCharacters(comma.length + word.length)
  }

  /**
   * After a label the string mode returns here, and only the second half of the link leaves for
   * "main". The opening quote itself becomes the LINK_LABEL token.
   */
  private readLinkLabel(): boolean {
    if (this.startsWith('"`')) return this.enterString()
    if (this.currentChar === '"') return this.takeToken('LINK_LABEL', this.position + 1, 'string')
    return this.takeMatch(LINK_AFTER_LABEL, 'LINK', 'leave')
  }
}

export function lexBlock(diagramText: string): TokenList<BlockDiagramToken> {
  return new BlockLexer(diagramText, 'main').tokenize()
}
