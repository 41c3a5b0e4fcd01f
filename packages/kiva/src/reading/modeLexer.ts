// Cuts a text into tokens where the meaning of a character depends on where it stands, with a stack of modes. It never
// fails: where no rule fits it ends the list with "INVALID", and the parser says so when it gets there.
import { isWordChar } from './characters.ts'
import { skipSpace } from './statements.ts'
import type { TokenList } from './tokenCursor.ts'

export abstract class ModeLexer<Kind extends string, Mode extends string> {
  protected readonly text: string
  protected at = 0
  protected mode: Mode
  private readonly suspended: Mode[] = []
  private readonly outermost: Mode
  protected readonly tokens: TokenList<Kind | 'INVALID' | '$end'> = { kinds: [], texts: [], starts: [] }

  /** Each reads what stands at `at` and moves on, or says that nothing there fits. */
  protected abstract readonly rules: Record<Mode, () => boolean>
  /** What a text that ends too early is short of. */
  protected abstract readonly closing: Partial<Record<Mode, Kind>>

  constructor(text: string, mode: Mode) {
    this.text = text
    this.mode = mode
    this.outermost = mode
  }

  run(): TokenList<Kind | 'INVALID' | '$end'> {
    while (this.at < this.text.length) {
      if (this.rules[this.mode]()) continue
      this.push('INVALID', this.at, '')
      return this.tokens
    }
    const closing = this.closing[this.mode]
    if (closing) this.push(closing, this.at, '')
    this.push('$end', this.at, '')
    return this.tokens
  }

  protected get char(): string {
    return this.text[this.at]!
  }

  /** `end` is that of the token in the text, which its own text doesn't always tell. */
  protected push(kind: Kind | 'INVALID' | '$end', start: number, text: string, _end?: number): void {
    this.tokens.kinds.push(kind)
    this.tokens.starts.push(start)
    this.tokens.texts.push(text)
  }

  protected take(kind: Kind, end: number, mode?: Mode | 'leave'): true {
    this.push(kind, this.at, this.text.slice(this.at, end))
    return this.skip(end - this.at, mode)
  }

  protected skip(length: number, mode?: Mode | 'leave'): true {
    this.at += length
    if (mode === 'leave') this.mode = this.suspended.pop() ?? this.outermost
    else if (mode) {
      this.suspended.push(this.mode)
      this.mode = mode
    }
    return true
  }

  protected skipAndLeave(char: string): boolean {
    return this.char === char && this.skip(1, 'leave')
  }

  protected starts(text: string): boolean {
    return this.text.startsWith(text, this.at)
  }

  /** The same, and the word ends there. */
  protected isWord(word: string): boolean {
    return this.starts(word) && !isWordChar(this.text.charCodeAt(this.at + word.length))
  }

  /** The end of a sticky match, -1 for none. */
  protected match(pattern: RegExp, at = this.at): number {
    pattern.lastIndex = at
    return pattern.test(this.text) ? pattern.lastIndex : -1
  }

  /** `end` is global. Without one, all that is left. */
  protected upTo(kind: Kind, end: RegExp, from = this.at): true {
    end.lastIndex = from
    return this.take(kind, end.exec(this.text)?.index ?? this.text.length)
  }

  /** White space. With a line feed in it, it becomes one line break, and the blanks behind that stay. */
  protected lineBreakOrSpace(lineBreak: Kind, mode?: 'leave'): boolean {
    const end = skipSpace(this.text, this.at)
    if (end === this.at) return false
    const lineFeed = this.text.lastIndexOf('\n', end - 1)
    return lineFeed >= this.at ? this.take(lineBreak, lineFeed + 1, mode) : this.skip(end - this.at)
  }

  /** The line break behind it stays: it may end a statement before the comment. */
  protected skipCommentText(): true {
    const end = this.text.indexOf('\n', this.at)
    return this.skip((end < 0 ? this.text.length : end) - this.at)
  }

  protected upToLineEnd(kind: Kind): true {
    const end = this.text.indexOf('\n', this.at)
    return this.take(kind, end < 0 ? this.text.length : end, 'leave')
  }
}
