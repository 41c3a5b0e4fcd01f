// The lexer with modes, for languages whose keywords may be written in any case.
import { AccessibleTextLexer } from './accessibleTextLexer.ts'
import { isWordChar, lowerCaseForKeywords } from './characters.ts'

export abstract class CaseInsensitiveLexer<
  Kind extends string,
  Mode extends string,
> extends AccessibleTextLexer<Kind, Mode> {
  /** What keywords are looked for in. */
  protected readonly lowerCaseText = lowerCaseForKeywords(this.text)

  /** The word, and then none of its letters. */
  protected startsWithKeyword(word: string): boolean {
    return (
      this.lowerCaseText.startsWith(word, this.position) &&
      !isWordChar(this.text.charCodeAt(this.position + word.length))
    )
  }

  protected override takeAccessibleText(): boolean {
    return super.takeAccessibleText(this.lowerCaseText, 'acctitle', 'accdescr')
  }
}
