// The lexer with modes, for languages whose keywords may be written in any case.
import { asciiLowerCase, isWordChar } from './characters.ts'
import { ModeLexer } from './modeLexer.ts'
import { type AccessibleTextKind, skipSpace } from './statements.ts'

export type AccessibleTextMode = 'accTitle' | 'accDescr' | 'accDescrBlock'

export abstract class AnyCaseLexer<Kind extends string, Mode extends string> extends ModeLexer<
  Kind | AccessibleTextKind,
  Mode | AccessibleTextMode
> {
  /** What keywords are looked for in. */
  protected readonly lower = asciiLowerCase(this.text)

  protected readonly accessibleTextRules: Record<AccessibleTextMode, () => boolean> = {
    accTitle: () => this.upToLineEnd('acc_title_value'),
    accDescr: () => this.upToLineEnd('acc_descr_value'),
    accDescrBlock: () => this.skipAndLeave('}') || this.upTo('acc_descr_multiline_value', /\}/g),
  }
  protected readonly accessibleTextClosing = {
    accTitle: 'acc_title_value',
    accDescr: 'acc_descr_value',
    accDescrBlock: 'acc_descr_multiline_value',
  } as const

  /** The word, and then none of its letters. */
  protected isKeyword(word: string): boolean {
    return this.lower.startsWith(word, this.at) && !isWordChar(this.text.charCodeAt(this.at + word.length))
  }

  /** Up to where the text itself begins. */
  protected accessibleText(): boolean {
    const isTitle = this.lower.startsWith('acctitle', this.at)
    if (!isTitle && !this.lower.startsWith('accdescr', this.at)) return false
    const sign = skipSpace(this.text, this.at + 8)
    const start = skipSpace(this.text, sign + 1)
    if (this.text[sign] === ':')
      return isTitle ? this.take('acc_title', start, 'accTitle') : this.take('acc_descr', start, 'accDescr')
    return !isTitle && this.text[sign] === '{' && this.skip(start - this.at, 'accDescrBlock')
  }
}
