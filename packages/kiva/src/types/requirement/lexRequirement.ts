// Cuts the text of a requirement diagram into tokens.
import { AnyCaseLexer } from '../../reading/anyCaseLexer.ts'
import { isSpaceChar } from '../../reading/characters.ts'
import { type AccessibleTextKind, createDirectionFinder, skipSpace } from '../../reading/statements.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

/**
 * The keys must be lower case, because words are looked up in the lower-case copy of the text. A
 * key with a capital letter would never match.
 */
const KEYWORDS = {
  requirementdiagram: 'RD',
  id: 'ID',
  text: 'TEXT',
  risk: 'RISK',
  verifymethod: 'VERIFYMTHD',
  requirement: 'REQUIREMENT',
  functionalrequirement: 'FUNCTIONAL_REQUIREMENT',
  interfacerequirement: 'INTERFACE_REQUIREMENT',
  performancerequirement: 'PERFORMANCE_REQUIREMENT',
  physicalrequirement: 'PHYSICAL_REQUIREMENT',
  designconstraint: 'DESIGN_CONSTRAINT',
  low: 'LOW_RISK',
  medium: 'MED_RISK',
  high: 'HIGH_RISK',
  analysis: 'VERIFY_ANALYSIS',
  demonstration: 'VERIFY_DEMONSTRATION',
  inspection: 'VERIFY_INSPECTION',
  test: 'VERIFY_TEST',
  element: 'ELEMENT',
  contains: 'CONTAINS',
  copies: 'COPIES',
  derives: 'DERIVES',
  satisfies: 'SATISFIES',
  verifies: 'VERIFIES',
  refines: 'REFINES',
  traces: 'TRACES',
  type: 'TYPE',
  docref: 'DOCREF',
  style: 'STYLE',
  classdef: 'CLASSDEF',
  class: 'CLASS',
} as const

type Keyword = (typeof KEYWORDS)[keyof typeof KEYWORDS]

/** As error messages name them. */
export type RequirementToken =
  | '$end'
  | 'INVALID'
  | 'title'
  | AccessibleTextKind
  | `direction_${'tb' | 'bt' | 'rl' | 'lr'}`
  | 'NEWLINE'
  | 'EOF'
  | 'STRUCT_START'
  | 'STRUCT_STOP'
  | 'STYLE_SEPARATOR'
  | 'COLONSEP'
  | Keyword
  | 'ALPHA'
  | 'COLON'
  | 'SEMICOLON'
  | 'PERCENT'
  | 'MINUS'
  | 'BRKT'
  | 'END_ARROW_L'
  | 'END_ARROW_R'
  | 'LINE'
  | 'qString'
  | 'unqString'
  | 'COMMA'

type Mode = 'initial' | 'string' | 'style'

/**
 * A map has no inherited keys, so a name such as "constructor" isn't mistaken for a keyword.
 */
const KEYWORD_KINDS = new Map<string, Keyword>(Object.entries(KEYWORDS))
/**
 * After these keywords the lexer changes to the style mode, in which words such as "low" or "id"
 * are plain ALPHA tokens.
 */
const WITH_STYLES: ReadonlySet<Keyword | undefined> = new Set(['STYLE', 'CLASSDEF', 'CLASS'])

/** Longer ones first. */
const SIGNS: readonly (readonly [text: string, kind: RequirementToken])[] = [
  ['{', 'STRUCT_START'],
  ['}', 'STRUCT_STOP'],
  [':::', 'STYLE_SEPARATOR'],
  [':', 'COLONSEP'],
  ['<-', 'END_ARROW_L'],
  ['->', 'END_ARROW_R'],
  ['-', 'LINE'],
  [',', 'COMMA'],
]
/**
 * The same sign can have another kind here: ":" is COLON in styles, but COLONSEP elsewhere.
 */
const STYLE_SIGNS: readonly (readonly [text: string, kind: RequirementToken])[] = [
  [':', 'COLON'],
  [';', 'SEMICOLON'],
  ['%', 'PERCENT'],
  ['-', 'MINUS'],
  ['#', 'BRKT'],
  [',', 'COMMA'],
]

const WORD = /\w+/y
/**
 * The five dots stand for the word "title", which the caller has already compared without regard
 * to case. The match ends before "#", ";" or a line feed.
 */
const TITLE = /.{5}\s[^#;\n]+/y
const LINE_FEEDS = /\n+/y
/** What ends a name or a value that isn't a keyword. They may hold blanks and letters of any script. */
const NAME_END = /[:,\r\n{<>=-]/g

export function lexRequirement(text: string): TokenList<RequirementToken> {
  return new RequirementLexer(text, 'initial').run()
}

class RequirementLexer extends AnyCaseLexer<RequirementToken, Mode> {
  /**
   * Field initializers run after the constructor of the base class, so the lower-case text is
   * available here.
   */
  private readonly findDirection = createDirectionFinder(this.lower, ['tb', 'bt', 'rl', 'lr'])

  protected readonly closing = { ...this.accessibleTextClosing, initial: 'EOF', string: 'qString' } as const

  protected readonly rules = {
    ...this.accessibleTextRules,
    initial: () => this.initial(),
    // The closing quote is tried first, so an empty string yields no qString token at all.
    string: () => this.skipAndLeave('"') || this.upTo('qString', /"/g),
    style: () => {
      const word = this.match(WORD)
      if (word >= 0) return this.take('ALPHA', word)
      if (this.char === ' ') return this.skip(1)
      return this.skipAndLeave('\n') || this.sign(STYLE_SIGNS) || this.openString()
    },
  }

  /**
   * Titles, accessibility texts and directions must be tried before words. Otherwise word() would
   * take "title" as the start of an unquoted name, because it isn't in the table of keywords.
   */
  private initial(): boolean {
    const { text, at, char } = this
    const letter = this.lower[at]
    const titleEnd = letter === 't' && this.lower.startsWith('title', at) ? this.match(TITLE) : -1
    if (titleEnd >= 0) return this.take('title', titleEnd)
    if (letter === 'a' && this.accessibleText()) return true
    const direction = this.findDirection(at)
    if (direction) return this.take(`direction_${direction.word}` as RequirementToken, direction.end)
    // Several line feeds in a row become one NEWLINE token.
    if (char === '\n') return this.take('NEWLINE', this.match(LINE_FEEDS))
    if (isSpaceChar(text.charCodeAt(at))) return this.skip(skipSpace(text, at) - at)
    // A comment ends before its line feed, so the NEWLINE token after it is kept. In the style
    // mode, both signs are tokens instead.
    if (char === '#' || char === '%') {
      const end = text.indexOf('\n', at)
      return this.skip((end < 0 ? text.length : end) - at)
    }
    return this.word() || this.sign(SIGNS) || this.openString()
  }

  private word(): boolean {
    const { text, lower, at } = this
    const end = this.match(WORD)
    if (end < 0) return false
    // Only the first word decides: "text of mine" gives TEXT and then the name "of mine", while
    // "my text" is a single name.
    const keyword = KEYWORD_KINDS.get(lower.slice(at, end))
    if (keyword) return this.take(keyword, end, WITH_STYLES.has(keyword) ? 'style' : undefined)
    // The pattern is shared and keeps its position between calls, so the search must be set to the
    // current place each time.
    NAME_END.lastIndex = at
    const length = (NAME_END.exec(text)?.index ?? text.length) - at
    this.push('unqString', at, text.slice(at, at + length).trim())
    // Skips the untrimmed length, including blanks before the next sign. It is at least 1, because
    // a word character never ends a name.
    return this.skip(length)
  }

  private sign(signs: typeof SIGNS): boolean {
    const found = signs.find(([written]) => this.starts(written))
    return found !== undefined && this.take(found[1], this.at + found[0].length)
  }

  private openString(): boolean {
    // The quote itself gives no token; it only starts the string mode.
    return this.char === '"' && this.skip(1, 'string')
  }
}
