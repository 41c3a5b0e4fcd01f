/*
 * Splits the text of a C4 diagram into tokens, with a separate reading rule for each mode.
 * Statements are read in `initial`. The keyword of a macro leads to `afterMacro`, which turns into
 * `attributes` at the opening parenthesis, and the closing one ends that mode. Quoted texts and
 * `$key="value"` pairs are read in modes nested in `attributes`. Within a pair, the modes replace
 * each other, so a single closing quote leads back to the attributes.
 */
import {
  AccessibilityTextLexer,
  type AccessibilityTextLexerMode,
} from '../../reading/accessibilityTextLexer.ts'
import { isSpaceChar, isWordChar } from '../../reading/characters.ts'
import { createDirectionFinder, skipWhiteSpace } from '../../reading/textScanning.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'
import { type C4Token, c4Keywords, isC4MacroToken } from './keywords.ts'

type Mode = 'initial' | 'afterMacro' | 'attributes' | 'quoted' | 'keyName' | 'afterKey' | 'quotedValue'

/**
 * Limits how far `readKeyword` scans. The longest keyword is `Enterprise_Boundary`, with 19
 * characters.
 */
const LONGEST_KEYWORD = Math.max(...Array.from(c4Keywords.keys(), word => word.length))

export function lexC4(text: string): TokenList<C4Token> {
  return new C4Lexer(text, 'initial').tokenize()
}

class C4Lexer extends AccessibilityTextLexer<C4Token, Mode> {
  /**
   * Field initializers run after the constructor of the base class, so `this.text` has to be set
   * there.
   */
  private readonly findDirection = createDirectionFinder(this.text)

  protected readonly endTokens = {
    ...this.accessibilityTextEndTokens,
    initial: 'EOF',
    afterMacro: 'EOF_IN_STRUCT',
    quoted: 'STR',
  } as const

  protected readonly rules: Record<Mode | AccessibilityTextLexerMode, () => boolean> = {
    ...this.accessibilityTextRules,
    initial: () => this.readStatementStart(),
    afterMacro: () => this.readArgumentStart(),
    attributes: () => this.readAttribute(),
    quoted: () => this.tryLeaveMode('"') || this.takeTokenUntil('STR', /"/g),
    // The key ends before "=", which stays in the text because `readValueStart` checks for it. The
    // mode changes only if a key was read.
    keyName: () => this.takeTokenUntil('STR_KEY', /=/g) && this.replaceMode('afterKey'),
    afterKey: () => this.readValueStart(),
    quotedValue: () => this.tryLeaveMode('"') || this.takeTokenUntil('STR_VALUE', /"/g),
  }

  /** Replaces the current mode, instead of nesting the new one in it. */
  private replaceMode(mode: Mode, length = 0): true {
    this.mode = mode
    return this.skipCharacters(length)
  }

  private readStatementStart(): boolean {
    const { position, currentChar } = this
    const direction = this.findDirection(position)
    if (direction)
      return this.takeToken(`direction_${direction.word.toLowerCase()}` as C4Token, direction.end)
    if (currentChar === 't' && this.readTitle()) return true
    if (currentChar === 'a' && (this.takeToLineEnd('accDescription') || this.takeAccessibilityTextStart()))
      return true
    if (this.startsWith('%%')) return this.skipToLineEnd()
    if (this.takeLineBreakOrSkipSpace('NEWLINE')) return true
    if (currentChar === '{') return this.takeToken('LBRACE', position + 1)
    if (currentChar === '}') return this.takeToken('RBRACE', position + 1)
    return this.readKeyword()
  }

  private readTitle(): boolean {
    const { text, position } = this
    // A title without text produces no token: the word, whose length is 5, and the white space
    // after it are skipped.
    if (this.endOfMatch(/title[^\S\n\r]*(?:\n|$)/y) >= 0)
      return this.skipCharacters(skipWhiteSpace(text, position + 5) - position)
    return this.takeToLineEnd('title')
  }

  /**
   * Reads a keyword and the text after it. The text ends at the end of the line, or at "#" or ";", which then cause a
   * syntax error.
   */
  private takeToLineEnd(word: 'title' | 'accDescription'): boolean {
    const textStart = this.position + word.length
    if (!this.startsWith(word) || !isSpaceChar(this.text.charCodeAt(textStart))) return false
    const terminator = /[#;\n]/g
    // The search starts after the one separating space, and at least one character has to follow
    // it. In "title Bank#1", the token ends before "#". "title #1" isn't accepted here, because
    // its text would be empty.
    terminator.lastIndex = textStart + 1
    const textEnd = terminator.exec(this.text)?.index ?? this.text.length
    return textEnd > textStart + 1 && this.takeToken(word, textEnd)
  }

  private readKeyword(): boolean {
    const { text, position } = this
    let end = position
    // Reads up to one character more than the longest keyword. A longer word is therefore cut to a
    // length that no keyword has, and can't be mistaken for a keyword that it begins with.
    while (end - position <= LONGEST_KEYWORD && isWordChar(text.charCodeAt(end))) end++
    const token = c4Keywords.get(text.slice(position, end))
    if (!token) return false
    return this.takeToken(token, end, isC4MacroToken(token) ? 'afterMacro' : undefined)
  }

  private readArgumentStart(): boolean {
    if (this.tryLeaveMode(')')) return true
    if (this.currentChar !== '(') return false
    const next = this.skipSpaces(this.position + 1)
    // In "(,", the first attribute is empty. The token also consumes the comma, so `readAttribute`
    // doesn't see it as a separator.
    if (this.text[next] === ',') this.takeToken('ATTRIBUTE_EMPTY', next + 1)
    else this.skipCharacters(1)
    return this.replaceMode('attributes')
  }

  private readAttribute(): boolean {
    const { text, position, currentChar } = this
    if (this.tryLeaveMode(')')) return true
    // A single comma only separates. In `"a",,"b"`, both commas become one token for the empty
    // attribute between them.
    if (currentChar === ',')
      return text[position + 1] === ','
        ? this.takeToken('ATTRIBUTE_EMPTY', position + 2)
        : this.skipCharacters(1)
    const next = this.skipSpaces(position)
    if (text[next] === '$') return this.skipCharacters(next + 1 - position, 'keyName')
    if (text[next] !== '"') return this.takeTokenUntil('STR', /,/g)
    // An empty pair of quotes needs its own token here, since the `quoted` mode would end at the
    // second quote without producing one.
    return text[next + 1] === '"'
      ? this.takeToken('ATTRIBUTE_EMPTY', next + 2)
      : this.skipCharacters(next + 1 - position, 'quoted')
  }

  private readValueStart(): boolean {
    // For `="x"`, the quote is at offset 1, so 2 characters are skipped and reading continues at
    // "x". A value without quotes is rejected.
    const quote = this.skipSpaces(this.position + 1)
    return (
      this.currentChar === '=' &&
      this.text[quote] === '"' &&
      this.replaceMode('quotedValue', quote + 1 - this.position)
    )
  }

  private skipSpaces(position: number): number {
    let at = position
    // Tabs and line breaks are not skipped. At the end of the text, the comparison with
    // `undefined` stops the loop.
    while (this.text[at] === ' ') at++
    return at
  }
}
