// Cuts the text of a block diagram into tokens. It knows no lines, but for the few values that reach to a line's end.
import { AccessibleTextLexer, type AccessibleTextMode } from '../../reading/accessibleTextLexer.ts'
import { isDigitChar, isWhiteSpaceChar, isWordChar } from '../../reading/characters.ts'
import { type AccessibleTextKind, skipSpace } from '../../reading/statements.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

/** As error messages name them. */
export type BlockToken =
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
  | AccessibleTextKind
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
 * Each mode has its own rule in `BlockLexer`. Modes nest: `string` and `markdown` can be entered
 * from several others and return to the one they came from.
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

/** The first that fits counts. */
const KEYWORDS: readonly (readonly [pattern: RegExp, kind: BlockToken, mode?: Mode])[] = [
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

/** Most words are none, and begin with another letter. */
const KEYWORDS_BY_LETTER = new Map(
  [...'bcdeils'].map(letter => [letter, KEYWORDS.filter(([pattern]) => pattern.source.startsWith(letter))]),
)

/** The token's text is the number in them. */
const COUNTS: readonly (readonly [pattern: RegExp, kind: BlockToken])[] = [
  [/columns\s+(\d+|auto(?!\w))/y, 'COLUMNS'],
  [/space:(\d+)/y, 'SPACE_BLOCK'],
  [/space(?!\w)/y, 'SPACE_BLOCK'],
]

/**
 * The optional parts are greedy, so `[[` or `(((` becomes one token instead of several. Like the
 * other patterns with the flag `y`, it matches only exactly at `lastIndex`.
 */
const OPENING = /\((?:-|\[|\(\(?)?|\)\)?|\{\{?|-\)|>|\[[[|(\\/]?/y
/**
 * Accepts any closing bracket, whichever one opened the shape. The two aren't compared here.
 */
const CLOSING = /\((?:-|\(\(?)?|\)(?:\)\)?|\])?|\}\}?|-\)|\][\])>]?|[\\/]\]/y
/**
 * Two dashes or equals signs need a head to be a complete link, three or more don't. So `-->` and
 * `---` match, but `--` alone doesn't and is left to `LINK_START`. Trailing spaces belong to the
 * link.
 */
const LINK_PATTERN = '[xo<]?(?:\\.+-[xo>]?|-{2,}[xo>]|-{3,}|={2,}[xo>]|={3,}|-\\.+-[xo>]?)\\s*'
const LINK = new RegExp(LINK_PATTERN, 'y')
const LINK_AFTER_LABEL = new RegExp(`\\s*${LINK_PATTERN}`, 'y')
const LINK_START = /<?(?:--|-\.|==)\s*/y
/** What ends an id. Quotes, dots and the letters of all scripts don't. */
const ID = /[^\s()\-:<=>[{}]+/y
/**
 * Spaces are allowed after a comma but not before it, so the list ends at the first space that
 * doesn't follow a comma.
 */
const ID_LIST = /\w+(?:,\s*\w+)*/y
/**
 * The comma with its spaces is captured separately from the word, because only the word becomes
 * the token's text.
 */
const ARROW_DIRECTION = /(,\s*)?(\s*(?:right|left|x|y|up|down)\s*)/y

class BlockLexer extends AccessibleTextLexer<BlockToken, Mode> {
  /**
   * A rule reads one piece at the current position and returns true, or returns false if nothing
   * fits there.
   */
  protected readonly rules: Record<Mode | AccessibleTextMode, () => boolean> = {
    ...this.accessibleTextRules,
    main: () => this.readStatement(),
    // At the closing quote it returns to the mode before. Anything else up to the next quote
    // becomes a single token.
    string: () => this.skipAndLeave('"') || this.upTo('STR', /"/g),
    markdown: () => this.readMarkdown(),
    shape: () => this.enterString() || this.takeMatch(CLOSING, 'NODE_DEND', 'leave'),
    // After the label, `]>` and an opening parenthesis have to follow. They produce no token, and
    // the directions are read in a mode nested in this one.
    arrowLabel: () => this.enterString() || this.skipMatch(/\]>\s*\(/y, 'arrowDirections'),
    arrowDirections: () => this.readArrowDirection(),
    linkLabel: () => this.readLinkLabel(),
    // The uppercase word has to be tried first, since the general pattern for names would match it
    // too.
    classDefName: () =>
      this.takeAndSwitch(/DEFAULT\s+/y, 'DEFAULT_CLASSDEF_ID', 'classDefStyles') ||
      this.takeAndSwitch(/\w+\s+/y, 'CLASSDEF_ID', 'classDefStyles'),
    classDefStyles: () => this.upToLineEnd('CLASSDEF_STYLEOPTS'),
    classIds: () => this.takeAndSwitch(ID_LIST, 'CLASSENTITY_IDS', 'className'),
    className: () => this.upToLineEnd('STYLECLASS'),
    styleIds: () => this.takeAndSwitch(ID_LIST, 'STYLE_ENTITY_IDS', 'styleText'),
    styleText: () => this.upToLineEnd('STYLE_DEFINITION_DATA'),
  }

  protected readonly closing: Partial<Record<Mode | AccessibleTextMode, BlockToken>> = {
    ...this.accessibleTextClosing,
    main: 'EOF',
    string: 'STR',
    classDefStyles: 'CLASSDEF_STYLEOPTS',
    className: 'STYLECLASS',
    styleText: 'STYLE_DEFINITION_DATA',
  }

  /**
   * `match` gives a negative number if the pattern doesn't fit. Without `mode` the lexer stays in
   * its current mode.
   */
  private takeMatch(pattern: RegExp, kind: BlockToken, mode?: Mode | 'leave'): boolean {
    const end = this.match(pattern)
    return end >= 0 && this.take(kind, end, mode)
  }

  private skipMatch(pattern: RegExp, mode: Mode): boolean {
    const end = this.match(pattern)
    // `skip` expects a length, whereas `take` expects the position of the end.
    return end >= 0 && this.skip(end - this.at, mode)
  }

  /** The next mode takes the place of this one. */
  private takeAndSwitch(pattern: RegExp, kind: BlockToken, mode: Mode): boolean {
    if (!this.takeMatch(pattern, kind)) return false
    // Replaces the mode instead of nesting another one, so a chain such as `classIds` and
    // `className` is still left in a single step.
    this.mode = mode
    return true
  }

  private enterString(): boolean {
    if (this.char !== '"') return false
    // The longer opening has to be checked first, because a Markdown string also begins with a
    // plain quote.
    return this.starts('"`') ? this.skip(2, 'markdown') : this.skip(1, 'string')
  }

  private readStatement(): boolean {
    const { text, at, char } = this
    if (isWhiteSpaceChar(char)) return this.skip(skipSpace(text, at) - at)
    // Keywords take precedence over ids. If none fits, as with `classic`, the whole word is read
    // as an id.
    if (isWordChar(text.charCodeAt(at))) return this.readKeyword() || this.takeMatch(ID, 'NODE_ID')
    if (char === '"') return this.enterString()
    // Must precede the links, which can begin with `<` as well.
    if (this.starts('<[')) return this.take('BLOCK_ARROW_START', at + 2, 'arrowLabel')
    // Must precede the links too, because `-)` is an opening bracket that begins with a dash.
    if (this.takeMatch(OPENING, 'NODE_DSTART', 'shape')) return true
    if (char === ':') return this.readSize()
    if (char === '-' || char === '<' || char === '=')
      return this.takeMatch(LINK, 'LINK') || this.takeMatch(LINK_START, 'START_LINK', 'linkLabel')
    // Reached by ids that don't begin with a word character.
    return this.takeMatch(ID, 'NODE_ID')
  }

  private readSize(): boolean {
    let end = this.at + 1
    while (isDigitChar(this.text.charCodeAt(end))) end++
    // A colon without digits isn't a size, and nothing has been consumed yet.
    if (end === this.at + 1) return false
    // The text is only the number, so `:3` gives 3, but the colon is skipped along with it.
    this.push('SIZE', this.at, this.text.slice(this.at + 1, end))
    return this.skip(end - this.at)
  }

  private readKeyword(): boolean {
    const { char } = this
    for (const [pattern, kind, mode] of KEYWORDS_BY_LETTER.get(char) ?? [])
      if (this.takeMatch(pattern, kind, mode)) return true
    if (char === 'a') return this.accessibleText()
    // False here isn't an error: `readStatement` then reads the word as an id.
    return (char === 'c' || char === 's') && this.readCount()
  }

  private readCount(): boolean {
    for (const [pattern, kind] of COUNTS) {
      // The patterns are shared by all calls and keep their `lastIndex`, so it has to be set
      // before each use.
      pattern.lastIndex = this.at
      const found = pattern.exec(this.text)
      if (!found) continue
      // A plain `space` has no captured number and counts as 1. `columns auto` is passed on as -1,
      // and `space:3` as 3.
      const [whole, count = '1'] = found
      this.push(kind, this.at, count === 'auto' ? '-1' : count)
      return this.skip(whole.length)
    }
    return false
  }

  private readMarkdown(): boolean {
    if (this.starts('`"')) return this.skip(2, 'leave')
    // A single backtick or quote that isn't part of the closing pair is not accepted within the
    // text.
    return this.char !== '`' && this.char !== '"' && this.upTo('MD_STR', /[`"]/g)
  }

  private readArrowDirection(): boolean {
    if (this.char === ')') {
      this.push('BLOCK_ARROW_END', this.at, ']>')
      // Two modes have to be left, `arrowDirections` and the `arrowLabel` around it. This call
      // leaves the first without consuming anything, the next one leaves the second and skips the
      // parenthesis with the space after it.
      this.skip(0, 'leave')
      return this.skip(skipSpace(this.text, this.at + 1) - this.at, 'leave')
    }
    ARROW_DIRECTION.lastIndex = this.at
    const found = ARROW_DIRECTION.exec(this.text)
    if (!found) return false
    const [, comma = '', word = ''] = found
    // The token starts behind the comma. Its text keeps any spaces around the word, so `x , y`
    // first gives an x with a space after it.
    this.push('DIR', this.at + comma.length, word)
    return this.skip(comma.length + word.length)
  }

  private readLinkLabel(): boolean {
    if (this.starts('"`')) return this.enterString()
    // The quote itself becomes the `LINK_LABEL` token, and the text follows as `STR`. After the
    // string the lexer is back in this mode and expects the rest of the link.
    if (this.char === '"') return this.take('LINK_LABEL', this.at + 1, 'string')
    return this.takeMatch(LINK_AFTER_LABEL, 'LINK', 'leave')
  }
}

export function lexBlock(text: string): TokenList<BlockToken> {
  return new BlockLexer(text, 'main').run()
}
