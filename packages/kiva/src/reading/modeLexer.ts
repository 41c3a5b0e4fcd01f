// Base class for lexers in which the meaning of a character depends on the current mode. If no rule matches, the lexer
// adds an "INVALID" token instead of throwing, and the parser reports the error.
import { isWordChar } from './characters.ts'
import { skipWhiteSpace } from './textScanning.ts'
import type { TokenList } from './tokenCursor.ts'

export abstract class ModeLexer<Kind extends string, Mode extends string> {
  protected readonly text: string
  protected position = 0
  protected mode: Mode
  private readonly outerModes: Mode[] = []
  private readonly initialMode: Mode
  protected readonly tokens: TokenList<Kind | 'INVALID' | '$end'> = { kinds: [], texts: [], starts: [] }

  /**
   * The rule for each mode. It reads the text at the current position and moves the position forward, or returns false
   * if nothing matches.
   */
  protected abstract readonly rules: Record<Mode, () => boolean>
  /** The kind of the token that is added if the text ends in this mode, for example because a quote is missing. */
  protected abstract readonly endTokens: Partial<Record<Mode, Kind>>

  constructor(text: string, mode: Mode) {
    this.text = text
    this.mode = mode
    this.initialMode = mode
  }

  tokenize(): TokenList<Kind | 'INVALID' | '$end'> {
    while (this.position < this.text.length) {
      if (this.rules[this.mode]()) continue
      this.addToken('INVALID', this.position, '')
      return this.tokens
    }
    const endToken = this.endTokens[this.mode]
    if (endToken) this.addToken(endToken, this.position, '')
    this.addToken('$end', this.position, '')
    return this.tokens
  }

  protected get currentChar(): string {
    return this.text[this.position]!
  }

  /**
   * `_end` is the end of the token in the source, because `text` can be shorter than the token. Only subclasses use it.
   */
  protected addToken(kind: Kind | 'INVALID' | '$end', start: number, text: string, _end?: number): void {
    this.tokens.kinds.push(kind)
    this.tokens.starts.push(start)
    this.tokens.texts.push(text)
  }

  protected takeToken(kind: Kind, tokenEnd: number, nextMode?: Mode | 'leave'): true {
    this.addToken(kind, this.position, this.text.slice(this.position, tokenEnd))
    return this.skipCharacters(tokenEnd - this.position, nextMode)
  }

  /** Afterwards, enters `nextMode`, or returns to the outer mode if it is "leave". */
  protected skipCharacters(length: number, nextMode?: Mode | 'leave'): true {
    this.position += length
    if (nextMode === 'leave') this.mode = this.outerModes.pop() ?? this.initialMode
    else if (nextMode) {
      this.outerModes.push(this.mode)
      this.mode = nextMode
    }
    return true
  }

  protected tryLeaveMode(closingChar: string): boolean {
    return this.currentChar === closingChar && this.skipCharacters(1, 'leave')
  }

  protected startsWith(text: string): boolean {
    return this.text.startsWith(text, this.position)
  }

  /** Requires the complete word: "end" isn't found in "endpoint". */
  protected startsWithWord(word: string): boolean {
    return this.startsWith(word) && !isWordChar(this.text.charCodeAt(this.position + word.length))
  }

  /** Returns the end of the match, or -1 if there is none. `pattern` must be sticky. */
  protected endOfMatch(pattern: RegExp, position = this.position): number {
    pattern.lastIndex = position
    return pattern.test(this.text) ? pattern.lastIndex : -1
  }

  /** Takes the text up to the next match of `end`, or all remaining text if there is none. `end` must be global. */
  protected takeTokenUntil(kind: Kind, end: RegExp, from = this.position): true {
    end.lastIndex = from
    return this.takeToken(kind, end.exec(this.text)?.index ?? this.text.length)
  }

  /**
   * Skips white space. If it contains line breaks, they become a single token, and the indentation after them is left
   * for the next token.
   */
  protected takeLineBreakOrSkipSpace(lineBreakKind: Kind, nextMode?: 'leave'): boolean {
    const end = skipWhiteSpace(this.text, this.position)
    if (end === this.position) return false
    const lineFeed = this.text.lastIndexOf('\n', end - 1)
    return lineFeed >= this.position
      ? this.takeToken(lineBreakKind, lineFeed + 1, nextMode)
      : this.skipCharacters(end - this.position)
  }

  /** Skips a comment up to the end of the line, but not the line break, which may end a statement. */
  protected skipToLineEnd(): true {
    const end = this.text.indexOf('\n', this.position)
    return this.skipCharacters((end < 0 ? this.text.length : end) - this.position)
  }

  /** Takes the rest of the line and leaves the current mode. */
  protected takeTokenUntilLineEnd(kind: Kind): true {
    const end = this.text.indexOf('\n', this.position)
    return this.takeToken(kind, end < 0 ? this.text.length : end, 'leave')
  }
}
