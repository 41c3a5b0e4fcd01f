// Splits entity relationship diagrams into tokens.
import { isDigitChar, isSpaceChar, isWordChar, lowerCaseKeepingOffsets } from '../../reading/characters.ts'
import { ModeLexer } from '../../reading/modeLexer.ts'
import {
  type AccessibilityTextTokenKind,
  createDirectionFinder,
  parseAccDescr,
  skipWhiteSpace,
} from '../../reading/textScanning.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

/** "MD_PARENT" is written as "u", as in "u--", and drawn as a diamond. */
export type Cardinality = 'ZERO_OR_ONE' | 'ZERO_OR_MORE' | 'ONE_OR_MORE' | 'ONLY_ONE' | 'MD_PARENT'
export type ErRelationshipType = 'IDENTIFYING' | 'NON_IDENTIFYING'

/** Error messages contain these names. */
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
  | AccessibilityTextTokenKind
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
  | ErRelationshipType
  | 'WORD'
  | 'CHAR'

type Mode = 'initial' | 'block' | 'backtick' | 'style'
type TokenTexts = readonly (readonly [text: string, kind: ErToken])[]

/** These texts are always tokens, whatever the characters before and after them are. */
const SYMBOL_TOKENS: TokenTexts = [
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

/** Longer keywords come first. A keyword only matches if it isn't part of a longer word. */
const KEYWORDS: TokenTexts = [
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

/**
 * Keeps the order of the list within each group, and the first match wins. That is why ":::"
 * stands before ":" in the list: the other way round, it would be read as three colons.
 */
const groupByFirstChar = (tokenTexts: TokenTexts) =>
  new Map(tokenTexts.map(([{ 0: char }]) => [char, tokenTexts.filter(([text]) => text[0] === char)]))
const SYMBOLS_BY_CHAR = groupByFirstChar(SYMBOL_TOKENS)
const KEYWORDS_BY_CHAR = groupByFirstChar(KEYWORDS)

/**
 * Style mode knows only these signs. A "--" there is part of a STYLE_TEXT, not a relationship.
 */
const STYLE_SYMBOLS = new Map<string, ErToken>([
  [':', 'COLON'],
  [',', 'COMMA'],
  ['#', 'BRKT'],
  [';', 'SEMI'],
])

export function lexEr(entityRelationshipText: string): TokenList<ErToken> {
  return new ErLexer(entityRelationshipText, 'initial').tokenize()
}

/**
 * Each mode has one rule, which takes or skips something at the current position and returns
 * whether it could. "{" leads from initial to block mode and "}" back, a backtick leads from block
 * to backtick mode, and "style" or "classDef" switch to style mode until the line ends.
 */
class ErLexer extends ModeLexer<ErToken, Mode> {
  /** Keywords are searched in lower case, because users may write them in any case. */
  private readonly lowerCaseText = lowerCaseKeepingOffsets(this.text)
  /**
   * Reads lowerCaseText, so this field has to stay below it: fields are initialized from top to
   * bottom.
   */
  private readonly findDirection = createDirectionFinder(this.lowerCaseText, ['tb', 'bt', 'rl', 'lr'])
  private readonly endOfGenericType = createGenericTypeFinder(this.text)

  protected readonly endTokens = { initial: 'EOF' } as const

  protected readonly rules: Record<Mode, () => boolean> = {
    initial: () => this.takeInitialToken(),
    block: () => this.takeBlockToken(),
    backtick: () => this.tryLeaveMode('`') || this.takeTokenUntil('ATTRIBUTE_WORD', /`/g),
    style: () => this.takeStyleToken(),
  }

  /**
   * The text passed in must be in lower case, or it never matches. Offsets are the same in both
   * texts, so the position fits either one.
   */
  protected override startsWith(text: string): boolean {
    return this.lowerCaseText.startsWith(text, this.position)
  }

  private takeInitialToken(): boolean {
    const { position, currentChar, text } = this
    // The function gets the token list itself, so only the position is left to move here. An end
    // at the position means that nothing was found.
    const accessibilityTextEnd = parseAccDescr(text, position, this.tokens)
    if (accessibilityTextEnd > position) return this.skipCharacters(accessibilityTextEnd - position)
    const direction = this.findDirection(position)
    if (direction) return this.takeToken(`direction_${direction.word}` as ErToken, direction.end)
    // All white space but the line feed, which is a token of its own in this mode.
    const blanksEnd = this.endOfMatch(/[^\S\n]+/y)
    if (blanksEnd >= 0) return this.skipCharacters(blanksEnd - position)
    if (currentChar === '\n') return this.takeToken('NEWLINE', this.endOfMatch(/\n+/y))
    if (currentChar === '{') return this.takeToken('BLOCK_START', position + 1, 'block')
    if (currentChar === '"') return this.takeQuotedText()
    // Symbols come before numbers and words. Otherwise "1+" would begin with a number, and
    // "many(0)" would be read as the keyword "many" and some leftovers.
    if (this.takeListedToken(SYMBOLS_BY_CHAR, word => this.startsWith(word))) return true
    if (isDigitChar(text.charCodeAt(position))) return this.takeNumber()
    return this.takeWord()
  }

  private takeListedToken(
    table: ReadonlyMap<string | undefined, TokenTexts>,
    isHere: (tokenText: string) => boolean,
  ): boolean {
    // At the end of the text the character is undefined, which has no group, so nothing is found.
    const found = table.get(this.lowerCaseText[this.position])?.find(([tokenText]) => isHere(tokenText))
    return found !== undefined && this.takeToken(found[1], this.position + found[0].length)
  }

  private takeWord(): boolean {
    const { position } = this
    if (this.startsWithWord('end')) return this.takeToken('END', skipWhiteSpace(this.text, position + 3))
    // Names after "style" and "classDef" are lexed in style mode and become STYLE_TEXT. "class"
    // doesn't switch, so its names are UNICODE_TEXT.
    if (this.startsWithWord('style')) return this.takeToken('STYLE', position + 5, 'style')
    if (this.startsWithWord('classdef')) return this.takeToken('CLASSDEF', position + 8, 'style')
    if (this.takeListedToken(KEYWORDS_BY_CHAR, word => this.startsWithWord(word))) return true
    // Takes only the "u" and leaves the sign after it for the relationship type. In "user" no such
    // sign follows, so it stays a name.
    if (this.endOfMatch(/u[.|-]/iy) >= 0) return this.takeToken('MD_PARENT', position + 1)
    // Hyphens and dots belong to names, so "LINE-ITEM" is one token. A bar isn't included and ends
    // the name, as in "ITEM||--".
    const nameEnd = this.endOfMatch(/[\w*.\u0080-\uffff-]+/y)
    return nameEnd >= 0 ? this.takeToken('UNICODE_TEXT', nameEnd) : this.takeToken('CHAR', position + 1)
  }

  private takeQuotedText(): boolean {
    const { text, position } = this
    const end = text.indexOf('"', position + 1)
    if (end < 0) return this.takeToken('CHAR', position + 1)
    // Empty quotes, or quotes around one of these characters, give a WORD. The parser accepts that
    // as the label of a relationship, but not as a name. Inside the brackets, \b is a backspace.
    // The token keeps its quotes.
    const isPlain = end > position + 1 && !/[%\\\r\n\v\b]/.test(text.slice(position + 1, end))
    return this.takeToken(isPlain ? 'ENTITY_NAME' : 'WORD', end + 1)
  }

  /** A "1" may be a cardinality, or the name of an entity. */
  private takeNumber(): boolean {
    const { text, position } = this
    // Needs a digit after the point, so "1.5" is a decimal number while "1.." goes on to the
    // checks below.
    const decimalEnd = this.endOfMatch(/\d+\.\d+/y)
    if (decimalEnd >= 0) return this.takeToken('DECIMAL_NUM', decimalEnd)
    if (this.currentChar === '1') {
      const next = text.charCodeAt(position + 1)
      // In "1 to" a word follows the blank, so the 1 is a cardinality. In "1 ||--" a bar follows,
      // so it is an entity named 1.
      const isBeforeWord = isSpaceChar(next) && /[\w"']/.test(text[skipWhiteSpace(text, position + 1)] ?? '')
      if (isBeforeWord || this.endOfMatch(/1[.-]{2}/y) >= 0) return this.takeToken('ONLY_ONE', position + 1)
      if (!isWordChar(next)) return this.takeToken('ENTITY_ONE', position + 1)
    }
    return this.takeToken('NUM', this.endOfMatch(/\d+/y))
  }

  private takeBlockToken(): boolean {
    const { text, position, currentChar } = this
    // White space gives no token in a block, so the parser can tell attributes apart only by the
    // order of their tokens.
    const start = skipWhiteSpace(text, position)
    if (start > position) return this.skipCharacters(start - position)
    // Checked before words, because the pattern below would take "PK" as well. Whole words only:
    // "pkid" is an attribute word.
    if (['pk', 'fk', 'uk'].some(key => this.startsWithWord(key)))
      return this.takeToken('ATTRIBUTE_KEY', position + 2)
    // Both searches return -1 if they fail, and the longer match wins. For "Map~K, V~ name" the
    // pattern stops at 3, before the "~", but the generic type runs to 9.
    const wordEnd = Math.max(
      this.endOfGenericType(position),
      this.endOfMatch(/[A-Za-z_*\xb5\xc0-\uffff][\w*.[\](),\xb5\xc0-\uffff-]*/y),
    )
    if (wordEnd >= 0) return this.takeToken('ATTRIBUTE_WORD', wordEnd)
    if (currentChar === '`') return this.skipCharacters(1, 'backtick')
    const quote = currentChar === '"' ? text.indexOf('"', position + 1) : -1
    if (quote >= 0) return this.takeToken('COMMENT', quote + 1)
    return currentChar === '}'
      ? this.takeToken('BLOCK_STOP', position + 1, 'leave')
      : this.takeToken('CHAR', position + 1)
  }

  private takeStyleToken(): boolean {
    const { text, position, currentChar } = this
    // Comes before the check for white space, which would skip the line break and never leave this
    // mode.
    if (currentChar === '\n') return this.takeToken('NEWLINE', this.endOfMatch(/\n+/y), 'leave')
    if (isSpaceChar(text.charCodeAt(position))) return this.skipCharacters(1)
    const symbol = STYLE_SYMBOLS.get(currentChar)
    if (symbol) return this.takeToken(symbol, position + 1)
    const end = this.endOfMatch(/[\w*\u0080-\uffff-]+/y)
    return end >= 0 && this.takeToken('STYLE_TEXT', end)
  }
}

/**
 * Returns a function that finds the end of a generic type such as "Map~K, V~", or returns -1. The type ends at the
 * first white space after the last "~" of the line. No part of the text is searched twice.
 */
function createGenericTypeFinder(text: string): (at: number) => number {
  // Remembers the last match and searches again only once the position has passed it. This relies
  // on positions that never go back, which holds because the lexer only moves forward.
  const nextOf = (pattern: RegExp) => {
    let matchIndex = -1
    return (at: number) => {
      if (matchIndex < at) {
        pattern.lastIndex = at
        // The length of the text stands for "no more matches". It is never below a later position,
        // so the search isn't repeated.
        matchIndex = pattern.exec(text)?.index ?? text.length
      }
      return matchIndex
    }
  }
  const [nextTilde, nextBlank, nextLineEnd] = [/~/g, /\s/g, /[\n\r\u2028\u2029]/g].map(nextOf) as [
    (at: number) => number,
    (at: number) => number,
    (at: number) => number,
  ]
  let [currentLineEnd, lastTilde] = [-1, -1]
  return at => {
    const first = nextTilde(at)
    // The "~" must belong to the word at this position, not to one after a blank.
    if (first >= nextBlank(at)) return -1
    const end = nextLineEnd(at)
    // The last "~" is the same for all words of a line, so it is looked up once per line.
    if (end !== currentLineEnd) {
      currentLineEnd = end
      lastTilde = text.lastIndexOf('~', end)
    }
    // A single "~" is both the first and the last one, which makes no generic type.
    return lastTilde > first ? nextBlank(lastTilde) : -1
  }
}
