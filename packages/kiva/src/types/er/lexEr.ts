// Cuts the text of an entity relationship diagram into tokens.
import { isDigitChar, isSpaceChar, isWordChar, lowerCaseForKeywords } from '../../reading/characters.ts'
import { ModeLexer } from '../../reading/modeLexer.ts'
import {
  type AccessibleTextKind,
  createDirectionFinder,
  parseAccDescr,
  skipSpace,
} from '../../reading/statements.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

export type Cardinality = 'ZERO_OR_ONE' | 'ZERO_OR_MORE' | 'ONE_OR_MORE' | 'ONLY_ONE' | 'MD_PARENT'
export type RelationType = 'IDENTIFYING' | 'NON_IDENTIFYING'

/** As error messages name them. */
export type ErToken =
  | '$end'
  | 'INVALID'
  | 'ER_DIAGRAM'
  | 'EOF'
  | 'NEWLINE'
  | 'COLON'
  | 'STYLE_SEPARATOR'
  | 'BLOCK_START'
  | 'BLOCK_STOP'
  | 'SQS'
  | 'SQE'
  | AccessibleTextKind
  | 'END'
  | 'SUBGRAPH'
  | `direction_${'tb' | 'bt' | 'rl' | 'lr'}`
  | 'CLASSDEF'
  | 'UNICODE_TEXT'
  | 'STYLE_TEXT'
  | 'COMMA'
  | 'CLASS'
  | 'STYLE'
  | 'SEMI'
  | 'NUM'
  | 'BRKT'
  | 'ENTITY_NAME'
  | 'DECIMAL_NUM'
  | 'ENTITY_ONE'
  | 'ATTRIBUTE_WORD'
  | 'ATTRIBUTE_KEY'
  | 'COMMENT'
  | Cardinality
  | RelationType
  | 'WORD'
  | 'CHAR'

type Mode = 'initial' | 'block' | 'backtick' | 'style'
type Written = readonly (readonly [text: string, kind: ErToken])[]

/** What may follow anything, and be followed by anything. */
const SIGNS: Written = [
  ['o|', 'ZERO_OR_ONE'],
  ['o{', 'ZERO_OR_MORE'],
  ['many(0)', 'ZERO_OR_MORE'],
  ['many(1)', 'ONE_OR_MORE'],
  ['||', 'ONLY_ONE'],
  ['|{', 'ONE_OR_MORE'],
  ['}|', 'ONE_OR_MORE'],
  ['..', 'NON_IDENTIFYING'],
  ['.-', 'NON_IDENTIFYING'],
  ['-.', 'NON_IDENTIFYING'],
  ['--', 'IDENTIFYING'],
  ['1+', 'ONE_OR_MORE'],
  ['0+', 'ZERO_OR_MORE'],
  [':::', 'STYLE_SEPARATOR'],
  [':', 'COLON'],
  [',', 'COMMA'],
  ['#', 'BRKT'],
  ['[', 'SQS'],
  [']', 'SQE'],
]

/** Longer ones first. The word ends where they do. */
const KEYWORDS: Written = [
  ['erdiagram', 'ER_DIAGRAM'],
  ['subgraph', 'SUBGRAPH'],
  ['class', 'CLASS'],
  ['one or zero', 'ZERO_OR_ONE'],
  ['zero or one', 'ZERO_OR_ONE'],
  ['one or more', 'ONE_OR_MORE'],
  ['one or many', 'ONE_OR_MORE'],
  ['zero or more', 'ZERO_OR_MORE'],
  ['zero or many', 'ZERO_OR_MORE'],
  ['many', 'ZERO_OR_MORE'],
  ['only one', 'ONLY_ONE'],
  ['one', 'ONLY_ONE'],
  ['|o', 'ZERO_OR_ONE'],
  ['}o', 'ZERO_OR_MORE'],
  ['optionally to', 'NON_IDENTIFYING'],
  ['to', 'IDENTIFYING'],
]

const byFirst = (written: Written) =>
  new Map(written.map(([{ 0: char }]) => [char, written.filter(([text]) => text[0] === char)]))
const SIGNS_BY_CHAR = byFirst(SIGNS)
const KEYWORDS_BY_CHAR = byFirst(KEYWORDS)

const STYLE_SIGNS = new Map<string, ErToken>([
  [':', 'COLON'],
  [',', 'COMMA'],
  ['#', 'BRKT'],
  [';', 'SEMI'],
])

export function lexEr(text: string): TokenList<ErToken> {
  return new ErLexer(text, 'initial').run()
}

class ErLexer extends ModeLexer<ErToken, Mode> {
  /** Keywords may be in any case. */
  private readonly lower = lowerCaseForKeywords(this.text)
  private readonly findDirection = createDirectionFinder(this.lower, ['tb', 'bt', 'rl', 'lr'])
  private readonly genericEnd = createGenericFinder(this.text)

  protected readonly closing = { initial: 'EOF' } as const

  protected readonly rules: Record<Mode, () => boolean> = {
    initial: () => this.initial(),
    block: () => this.block(),
    backtick: () => this.skipAndLeave('`') || this.upTo('ATTRIBUTE_WORD', /`/g),
    style: () => this.style(),
  }

  protected override starts(text: string): boolean {
    return this.lower.startsWith(text, this.at)
  }

  private initial(): boolean {
    const { at, char, text } = this
    const described = parseAccDescr(text, at, this.tokens)
    if (described > at) return this.skip(described - at)
    const direction = this.findDirection(at)
    if (direction) return this.take(`direction_${direction.word}` as ErToken, direction.end)
    const blanks = this.match(/[ \t\r]+/y)
    if (blanks >= 0) return this.skip(blanks - at)
    if (char === '\n') return this.take('NEWLINE', this.match(/\n+/y))
    if (char === '{') return this.take('BLOCK_START', at + 1, 'block')
    if (char === '"') return this.quoted()
    if (this.sign(SIGNS_BY_CHAR, word => this.starts(word))) return true
    if (isDigitChar(text.charCodeAt(at))) return this.number()
    return this.word()
  }

  private sign(
    table: ReadonlyMap<string | undefined, Written>,
    isHere: (written: string) => boolean,
  ): boolean {
    const found = table.get(this.lower[this.at])?.find(([written]) => isHere(written))
    return found !== undefined && this.take(found[1], this.at + found[0].length)
  }

  private word(): boolean {
    const { at } = this
    if (this.isWord('end')) return this.take('END', skipSpace(this.text, at + 3))
    if (this.isWord('style')) return this.take('STYLE', at + 5, 'style')
    if (this.isWord('classdef')) return this.take('CLASSDEF', at + 8, 'style')
    if (this.sign(KEYWORDS_BY_CHAR, word => this.isWord(word))) return true
    if (this.match(/u[.|-]/iy) >= 0) return this.take('MD_PARENT', at + 1)
    const name = this.match(/[\w*.\u0080-\uffff-]+/y)
    return name >= 0 ? this.take('UNICODE_TEXT', name) : this.take('CHAR', at + 1)
  }

  private quoted(): boolean {
    const { text, at } = this
    const end = text.indexOf('"', at + 1)
    if (end < 0) return this.take('CHAR', at + 1)
    const isPlain = end > at + 1 && !/[%\\\r\n\v\b]/.test(text.slice(at + 1, end))
    return this.take(isPlain ? 'ENTITY_NAME' : 'WORD', end + 1)
  }

  /** A "1" may be a cardinality, or the name of an entity. */
  private number(): boolean {
    const { text, at } = this
    const decimal = this.match(/\d+\.\d+/y)
    if (decimal >= 0) return this.take('DECIMAL_NUM', decimal)
    if (this.char === '1') {
      const next = text.charCodeAt(at + 1)
      const isBeforeWord = isSpaceChar(next) && /[\w"']/.test(text[skipSpace(text, at + 1)] ?? '')
      if (isBeforeWord || this.match(/1[.-]{2}/y) >= 0) return this.take('ONLY_ONE', at + 1)
      if (!isWordChar(next)) return this.take('ENTITY_ONE', at + 1)
    }
    return this.take('NUM', this.match(/\d+/y))
  }

  private block(): boolean {
    const { text, at, char } = this
    const start = skipSpace(text, at)
    if (start > at) return this.skip(start - at)
    if (['pk', 'fk', 'uk'].some(key => this.isWord(key))) return this.take('ATTRIBUTE_KEY', at + 2)
    const word = Math.max(
      this.genericEnd(at),
      this.match(/[A-Za-z_*\xb5\xc0-\uffff][\w*.[\](),\xb5\xc0-\uffff-]*/y),
    )
    if (word >= 0) return this.take('ATTRIBUTE_WORD', word)
    if (char === '`') return this.skip(1, 'backtick')
    const quote = char === '"' ? text.indexOf('"', at + 1) : -1
    if (quote >= 0) return this.take('COMMENT', quote + 1)
    return char === '}' ? this.take('BLOCK_STOP', at + 1, 'leave') : this.take('CHAR', at + 1)
  }

  private style(): boolean {
    const { text, at, char } = this
    if (char === '\n') return this.take('NEWLINE', this.match(/\n+/y), 'leave')
    if (isSpaceChar(text.charCodeAt(at))) return this.skip(1)
    const sign = STYLE_SIGNS.get(char)
    if (sign) return this.take(sign, at + 1)
    const end = this.match(/[\w*\u0080-\uffff-]+/y)
    return end >= 0 && this.take('STYLE_TEXT', end)
  }
}

/**
 * The end of a type such as "Map~K, V~", which begins in the word at a place and goes on to the last "~" of its line;
 * -1 for none. What was found is searched again only behind it.
 */
function createGenericFinder(text: string): (at: number) => number {
  const nextOf = (pattern: RegExp) => {
    let found = -1
    return (at: number) => {
      if (found < at) {
        pattern.lastIndex = at
        found = pattern.exec(text)?.index ?? text.length
      }
      return found
    }
  }
  const [tilde, blank, lineEnd] = [/~/g, /\s/g, /[\n\r\u2028\u2029]/g].map(nextOf) as [
    (at: number) => number,
    (at: number) => number,
    (at: number) => number,
  ]
  let [line, last] = [-1, -1]
  return at => {
    const first = tilde(at)
    if (first >= blank(at)) return -1
    const end = lineEnd(at)
    if (end !== line) {
      line = end
      last = text.lastIndexOf('~', end)
    }
    return last > first ? blank(last) : -1
  }
}
