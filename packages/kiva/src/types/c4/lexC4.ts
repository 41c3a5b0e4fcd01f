// Cuts the text of a C4 diagram into tokens.
import { isSpaceChar, isWordChar } from '../../reading/characters.ts'
import { ModeLexer } from '../../reading/modeLexer.ts'
import { createDirectionFinder, skipSpace } from '../../reading/statements.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'
import { type C4Token, c4Keywords, isMacro } from './words.ts'

type Mode =
  | 'initial'
  | 'afterMacro'
  | 'attributes'
  | 'quoted'
  | 'keyName'
  | 'afterKey'
  | 'quotedValue'
  | 'accTitle'
  | 'accDescr'
  | 'accBlock'

const LONGEST_KEYWORD = Math.max(...Array.from(c4Keywords.keys(), word => word.length))

export function lexC4(text: string): TokenList<C4Token> {
  return new C4Lexer(text, 'initial').run()
}

class C4Lexer extends ModeLexer<C4Token, Mode> {
  private readonly findDirection = createDirectionFinder(this.text)

  protected readonly closing = {
    initial: 'EOF',
    afterMacro: 'EOF_IN_STRUCT',
    quoted: 'STR',
    accTitle: 'acc_title_value',
    accDescr: 'acc_descr_value',
    accBlock: 'acc_descr_multiline_value',
  } as const

  protected readonly rules: Record<Mode, () => boolean> = {
    initial: () => this.initial(),
    afterMacro: () => this.afterMacro(),
    attributes: () => this.attributes(),
    quoted: () => (this.char === '"' ? this.enter('attributes', 1) : this.upTo('STR', /"/g)),
    keyName: () => this.upTo('STR_KEY', /=/g) && this.enter('afterKey'),
    afterKey: () => this.afterKey(),
    quotedValue: () => (this.char === '"' ? this.enter('attributes', 1) : this.upTo('STR_VALUE', /"/g)),
    accTitle: () => this.upTo('acc_title_value', /\n/g) && this.enter('initial'),
    accDescr: () => this.upTo('acc_descr_value', /\n/g) && this.enter('initial'),
    accBlock: () =>
      this.char === '}' ? this.enter('initial', 1) : this.upTo('acc_descr_multiline_value', /\}/g),
  }

  /** No mode stands within another here. */
  private enter(mode: Mode, length = 0): true {
    this.mode = mode
    return this.skip(length)
  }

  private initial(): boolean {
    const { text, at, char } = this
    const direction = this.findDirection(at)
    if (direction) return this.take(`direction_${direction.word.toLowerCase()}` as C4Token, direction.end)
    if (char === 't' && this.title()) return true
    if (char === 'a' && (this.toLineEnd('accDescription') || this.accessibleText())) return true
    if (this.starts('%%')) return this.comment()
    if (isSpaceChar(text.charCodeAt(at))) return this.space()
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

  private accessibleText(): boolean {
    const isTitle = this.starts('accTitle')
    if (!isTitle && !this.starts('accDescr')) return false
    const sign = skipSpace(this.text, this.at + 8)
    const start = skipSpace(this.text, sign + 1)
    if (this.text[sign] === ':')
      return (
        this.take(isTitle ? 'acc_title' : 'acc_descr', start) && this.enter(isTitle ? 'accTitle' : 'accDescr')
      )
    return !isTitle && this.text[sign] === '{' && this.enter('accBlock', start - this.at)
  }

  /** It takes the line break with it. */
  private comment(): true {
    const end = this.text.indexOf('\n', this.at)
    return this.skip((end < 0 ? this.text.length : this.match(/[\n\r]+/y, end)) - this.at)
  }

  /** Blank lines belong to the line break before them. */
  private space(): true {
    const end = skipSpace(this.text, this.at)
    const lineFeed = this.text.lastIndexOf('\n', end - 1)
    return lineFeed >= this.at ? this.take('NEWLINE', lineFeed + 1) : this.skip(end - this.at)
  }

  private keyword(): boolean {
    const { text, at } = this
    let end = at
    while (end - at <= LONGEST_KEYWORD && isWordChar(text.charCodeAt(end))) end++
    const token = c4Keywords.get(text.slice(at, end))
    if (!token) return false
    this.take(token, end)
    return !isMacro(token) || this.enter('afterMacro')
  }

  private afterMacro(): boolean {
    if (this.char === ')') return this.enter('initial', 1)
    if (this.char !== '(') return false
    const next = this.skipSpaces(this.at + 1)
    if (this.text[next] === ',') this.take('ATTRIBUTE_EMPTY', next + 1)
    else this.skip(1)
    return this.enter('attributes')
  }

  private attributes(): boolean {
    const { text, at, char } = this
    if (char === ')') return this.enter('initial', 1)
    if (char === ',') return text[at + 1] === ',' ? this.take('ATTRIBUTE_EMPTY', at + 2) : this.skip(1)
    const next = this.skipSpaces(at)
    if (text[next] === '$') return this.enter('keyName', next + 1 - at)
    if (text[next] !== '"') return this.upTo('STR', /,/g)
    return text[next + 1] === '"'
      ? this.take('ATTRIBUTE_EMPTY', next + 2)
      : this.enter('quoted', next + 1 - at)
  }

  private afterKey(): boolean {
    const quote = this.skipSpaces(this.at + 1)
    return this.char === '=' && this.text[quote] === '"' && this.enter('quotedValue', quote + 1 - this.at)
  }

  private skipSpaces(position: number): number {
    let at = position
    while (this.text[at] === ' ') at++
    return at
  }
}
