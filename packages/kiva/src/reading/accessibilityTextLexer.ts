// Base class of lexers for languages with `accTitle` and `accDescr` statements. These contain the title and the
// description for screen readers.
import { ModeLexer } from './modeLexer.ts'
import { type AccessibilityTextTokenKind, skipWhiteSpace } from './textScanning.ts'

export type AccessibilityTextLexerMode = 'accTitle' | 'accDescr' | 'accDescrBlock'

export abstract class AccessibilityTextLexer<Kind extends string, Mode extends string> extends ModeLexer<
  Kind | AccessibilityTextTokenKind,
  Mode | AccessibilityTextLexerMode
> {
  protected readonly accessibilityTextRules: Record<AccessibilityTextLexerMode, () => boolean> = {
    accTitle: () => this.takeTokenUntilLineEnd('acc_title_value'),
    accDescr: () => this.takeTokenUntilLineEnd('acc_descr_value'),
    accDescrBlock: () => this.tryLeaveMode('}') || this.takeTokenUntil('acc_descr_multiline_value', /\}/g),
  }
  protected readonly accessibilityTextEndTokens = {
    accTitle: 'acc_title_value',
    accDescr: 'acc_descr_value',
    accDescrBlock: 'acc_descr_multiline_value',
  } as const

  /**
   * Takes the start of an `accTitle` or `accDescr` statement, up to its text. Lexers that ignore case pass a lower-case
   * copy of the source as `searchedText`.
   */
  protected takeAccessibilityTextStart(
    searchedText = this.text,
    titleKeyword = 'accTitle',
    descriptionKeyword = 'accDescr',
  ): boolean {
    const isTitle = searchedText.startsWith(titleKeyword, this.position)
    if (!isTitle && !searchedText.startsWith(descriptionKeyword, this.position)) return false
    // Both keywords have eight letters.
    const separator = skipWhiteSpace(this.text, this.position + 8)
    const start = skipWhiteSpace(this.text, separator + 1)
    if (this.text[separator] === ':')
      return isTitle
        ? this.takeToken('acc_title', start, 'accTitle')
        : this.takeToken('acc_descr', start, 'accDescr')
    return (
      !isTitle && this.text[separator] === '{' && this.skipCharacters(start - this.position, 'accDescrBlock')
    )
  }
}
