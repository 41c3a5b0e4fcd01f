// Cuts the text of a C4 diagram into tokens.
import { AccessibleTextLexer, type AccessibleTextMode } from '../../reading/accessibleTextLexer.ts'
import { isSpaceChar, isWordChar } from '../../reading/characters.ts'
import { createDirectionFinder, skipSpace } from '../../reading/statements.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'
import { type C4Token, c4Keywords, isMacro } from './words.ts'

type Mode = 'initial' | 'afterMacro' | 'attributes' | 'quoted' | 'keyName' | 'afterKey' | 'quotedValue'

const LONGEST_KEYWORD = Math.max(...Array.from(c4Keywords.keys(), word => word.length))

export function lexC4(text: string): TokenList<C4Token> {
  return new C4Lexer(text, 'initial').run()
}

class C4Lexer extends AccessibleTextLexer<C4Token, Mode> {
  private readonly findDirection = createDirectionFinder(this.text)

  protected readonly closing = {
    ...this.accessibleTextClosing,
    initial: 'EOF',
    afterMacro: 'EOF_IN_STRUCT',
    quoted: 'STR',
  } as const

  protected readonly rules: Record<Mode | AccessibleTextMode, () => boolean> = {
    ...this.accessibleTextRules,
    initial: () => this.initial(),
    afterMacro: () => this.afterMacro(),
    attributes: () => this.attributes(),
    quoted: () => this.skipAndLeave('"') || this.upTo('STR', /"/g),
    keyName: () => this.upTo('STR_KEY', /=/g) && this.goOn('afterKey'),
    afterKey: () => this.afterKey(),
    quotedValue: () => this.skipAndLeave('"') || this.upTo('STR_VALUE', /"/g),
  }

  /** In a mode that takes the place of this one. */
  private goOn(mode: Mode, length = 0): true {
    this.mode = mode
    return this.skip(length)
  }

  private initial(): boolean {
    const { at, char } = this
    const direction = this.findDirection(at)
    if (direction) return this.take(`direction_${direction.word.toLowerCase()}` as C4Token, direction.end)
    if (char === 't' && this.title()) return true
    if (char === 'a' && (this.toLineEnd('accDescription') || this.accessibleText())) return true
    if (this.starts('%%')) return this.skipCommentText()
    if (this.lineBreakOrSpace('NEWLINE')) return true
    if (char === '{') return this.take('LBRACE', at + 1)
    if (char === '}') return this.take('RBRACE', at + 1)
    return this.keyword()
  }

  private title(): boolean {
    const { text, at } = this
    if (this.match(/title[^\S\n\r]*(?:\n|$)/y) >= 0) return this.skip(skipSpace(text, at + 5) - at)
    return this.toLineEnd('title')
  }

  /** A word and what it says. A "#" or ";" ends it, and then nothing can follow. */
  private toLineEnd(word: 'title' | 'accDescription'): boolean {
    const said = this.at + word.length
    if (!this.starts(word) || !isSpaceChar(this.text.charCodeAt(said))) return false
    const end = /[#;\n]/g
    end.lastIndex = said + 1
    const place = end.exec(this.text)?.index ?? this.text.length
    return place > said + 1 && this.take(word, place)
  }

  private keyword(): boolean {
    const { text, at } = this
    let end = at
    while (end - at <= LONGEST_KEYWORD && isWordChar(text.charCodeAt(end))) end++
    const token = c4Keywords.get(text.slice(at, end))
    if (!token) return false
    return this.take(token, end, isMacro(token) ? 'afterMacro' : undefined)
  }

  private afterMacro(): boolean {
    if (this.skipAndLeave(')')) return true
    if (this.char !== '(') return false
    const next = this.skipSpaces(this.at + 1)
    if (this.text[next] === ',') this.take('ATTRIBUTE_EMPTY', next + 1)
    else this.skip(1)
    return this.goOn('attributes')
  }

  private attributes(): boolean {
    const { text, at, char } = this
    if (this.skipAndLeave(')')) return true
    if (char === ',') return text[at + 1] === ',' ? this.take('ATTRIBUTE_EMPTY', at + 2) : this.skip(1)
    const next = this.skipSpaces(at)
    if (text[next] === '$') return this.skip(next + 1 - at, 'keyName')
    if (text[next] !== '"') return this.upTo('STR', /,/g)
    return text[next + 1] === '"'
      ? this.take('ATTRIBUTE_EMPTY', next + 2)
      : this.skip(next + 1 - at, 'quoted')
  }

  private afterKey(): boolean {
    const quote = this.skipSpaces(this.at + 1)
    return this.char === '=' && this.text[quote] === '"' && this.goOn('quotedValue', quote + 1 - this.at)
  }

  private skipSpaces(position: number): number {
    let at = position
    while (this.text[at] === ' ') at++
    return at
  }
}
