// The lexer with modes, for languages with "accTitle" and "accDescr" among their statements.
import { ModeLexer } from './modeLexer.ts'
import { type AccessibleTextKind, skipSpace } from './statements.ts'

export type AccessibleTextMode = 'accTitle' | 'accDescr' | 'accDescrBlock'

/**
 * The rules and closing tokens are keyed by mode, so a new text mode needs an entry in both
 * records or it won't compile.
 */
export abstract class AccessibleTextLexer<Kind extends string, Mode extends string> extends ModeLexer<
  Kind | AccessibleTextKind,
  Mode | AccessibleTextMode
> {
  protected readonly accessibleTextRules: Record<AccessibleTextMode, () => boolean> = {
    accTitle: () => this.upToLineEnd('acc_title_value'),
    accDescr: () => this.upToLineEnd('acc_descr_value'),
    // The brace is tried first, so text is read only where the block doesn't end yet.
    accDescrBlock: () => this.skipAndLeave('}') || this.upTo('acc_descr_multiline_value', /\}/g),
  }
  protected readonly accessibleTextClosing = {
    accTitle: 'acc_title_value',
    accDescr: 'acc_descr_value',
    accDescrBlock: 'acc_descr_multiline_value',
  } as const

  /** Up to where the text itself begins. The words are looked for in `written`. */
  protected accessibleText(written = this.text, title = 'accTitle', description = 'accDescr'): boolean {
    // `this.at` indexes both texts, so `written` must keep every character at its offset in
    // `this.text`.
    const isTitle = written.startsWith(title, this.at)
    if (!isTitle && !written.startsWith(description, this.at)) return false
    // Both words must have eight letters. With "accTitle : Pets" at 0, `sign` is 9 and `start` is
    // 11; "accTitles:" fails because "s" stands at `sign`.
    const sign = skipSpace(this.text, this.at + 8)
    const start = skipSpace(this.text, sign + 1)
    if (this.text[sign] === ':')
      return isTitle ? this.take('acc_title', start, 'accTitle') : this.take('acc_descr', start, 'accDescr')
    // Only descriptions have a block form, so "accTitle {" returns false.
    return !isTitle && this.text[sign] === '{' && this.skip(start - this.at, 'accDescrBlock')
  }
}
