// Cuts a text into tokens where the meaning of a character depends on where it stands, with a stack of modes. It never
// fails: where no rule fits it ends the list with "INVALID", and the parser says so when it gets there.
import { isWordChar } from './characters.ts'
import { skipSpace } from './scanning.ts'
import type { TokenList } from './tokenCursor.ts'

export abstract class ModeLexer<Kind extends string, Mode extends string> {
  protected readonly text: string
  protected position = 0
  protected mode: Mode
  private readonly outerModes: Mode[] = []
  private readonly initialMode: Mode
  protected readonly tokens: TokenList<Kind | 'INVALID' | '$end'> = { kinds: [], texts: [], starts: [] }

  /** Each reads what stands at `position` and moves on, or says that nothing there fits. */
  protected abstract readonly rules: Record<Mode, () => boolean>
  /** What a text that ends too early is short of. */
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

  /** `end` is that of the token in the text, which its own text doesn't always tell. */
  protected addToken(kind: Kind | 'INVALID' | '$end', start: number, text: string, _end?: number): void {
    this.tokens.kinds.push(kind)
    this.tokens.starts.push(start)
    this.tokens.texts.push(text)
  }

  protected takeToken(kind: Kind, end: number, nextMode?: Mode | 'leave'): true {
    this.addToken(kind, this.position, this.text.slice(this.position, end))
    return this.skipCharacters(end - this.position, nextMode)
  }

  protected skipCharacters(length: number, nextMode?: Mode | 'leave'): true {
    this.position += length
    if (nextMode === 'leave') this.mode = this.outerModes.pop() ?? this.initialMode
    else if (nextMode) {
      this.outerModes.push(this.mode)
      this.mode = nextMode
    }
    return true
  }

  protected leaveModeAt(char: string): boolean {
    return this.currentChar === char && this.skipCharacters(1, 'leave')
  }

  protected startsWith(text: string): boolean {
    return this.text.startsWith(text, this.position)
  }

  /** The same, and the word ends there. */
  protected startsWithWord(word: string): boolean {
    return this.startsWith(word) && !isWordChar(this.text.charCodeAt(this.position + word.length))
  }

  /** The end of a sticky match, -1 for none. */
  protected endOfMatch(pattern: RegExp, position = this.position): number {
    pattern.lastIndex = position
    return pattern.test(this.text) ? pattern.lastIndex : -1
  }

  /** `end` is global. Without one, all that is left. */
  protected takeTokenUntil(kind: Kind, end: RegExp, from = this.position): true {
    end.lastIndex = from
    return this.takeToken(kind, end.exec(this.text)?.index ?? this.text.length)
  }

  /** White space. With a line feed in it, it becomes one line break, and the blanks behind that stay. */
  protected takeLineBreakOrSkipSpace(lineBreak: Kind, nextMode?: 'leave'): boolean {
    const end = skipSpace(this.text, this.position)
    if (end === this.position) return false
    const lineFeed = this.text.lastIndexOf('\n', end - 1)
    return lineFeed >= this.position
      ? this.takeToken(lineBreak, lineFeed + 1, nextMode)
      : this.skipCharacters(end - this.position)
  }

  /** The line break behind it stays: it may end a statement before the comment. */
  protected skipToLineEnd(): true {
    const end = this.text.indexOf('\n', this.position)
    return this.skipCharacters((end < 0 ? this.text.length : end) - this.position)
  }

  protected takeTokenUntilLineEnd(kind: Kind): true {
    const end = this.text.indexOf('\n', this.position)
    return this.takeToken(kind, end < 0 ? this.text.length : end, 'leave')
  }
}
