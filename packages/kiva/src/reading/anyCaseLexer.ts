// The lexer with modes, for languages whose keywords may be written in any case.
import { AccessibleTextLexer } from './accessibleTextLexer.ts'
import { isWordChar, lowerCaseForKeywords } from './characters.ts'

export abstract class AnyCaseLexer<Kind extends string, Mode extends string> extends AccessibleTextLexer<
  Kind,
  Mode
> {
  /** What keywords are looked for in. */
  protected readonly lower = lowerCaseForKeywords(this.text)

  /** The word, and then none of its letters. */
  protected isKeyword(word: string): boolean {
    return this.lower.startsWith(word, this.at) && !isWordChar(this.text.charCodeAt(this.at + word.length))
  }

  protected override accessibleText(): boolean {
    return super.accessibleText(this.lower, 'acctitle', 'accdescr')
  }
}
