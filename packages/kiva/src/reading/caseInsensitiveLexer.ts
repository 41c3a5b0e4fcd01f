// Base class of lexers for languages in which the case of keywords doesn't matter.
import { AccessibilityTextLexer } from './accessibilityTextLexer.ts'
import { isWordChar, lowerCaseKeepingOffsets } from './characters.ts'

export abstract class CaseInsensitiveLexer<
  Kind extends string,
  Mode extends string,
> extends AccessibilityTextLexer<Kind, Mode> {
  /**
   * Lower-case copy of the source, which is searched for keywords. All characters have the same positions in both
   * texts.
   */
  protected readonly lowerCaseText = lowerCaseKeepingOffsets(this.text)

  /** Requires the complete word: "end" isn't found in "endpoint". */
  protected startsWithKeyword(word: string): boolean {
    return (
      this.lowerCaseText.startsWith(word, this.position) &&
      !isWordChar(this.text.charCodeAt(this.position + word.length))
    )
  }

  protected override takeAccessibilityTextStart(): boolean {
    return super.takeAccessibilityTextStart(this.lowerCaseText, 'acctitle', 'accdescr')
  }
}
