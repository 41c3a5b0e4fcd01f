// Splits requirement diagrams into tokens.
import { CaseInsensitiveLexer } from '../../reading/caseInsensitiveLexer.ts'
import { isSpaceChar } from '../../reading/characters.ts'
import {
  type AccessibilityTextTokenKind,
  createDirectionFinder,
  skipWhiteSpace,
} from '../../reading/textScanning.ts'
import type { TokenList } from '../../reading/tokenCursor.ts'

/**
 * Splits the text of a requirement diagram into tokens by running the rules of the current mode.
 * In the initial mode, titles, accessibility texts and directions are tried before line breaks,
 * blanks, comments, words and symbols, since a word would otherwise swallow them. A style keyword
 * switches to the style mode, where words are plain and punctuation gets other kinds, until a line
 * feed. An opening quote switches to the string mode, which reads up to the closing quote.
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

type KeywordToken = (typeof KEYWORDS)[keyof typeof KEYWORDS]

/** Error messages contain these names. */
export type RequirementToken =
  | '$end'
  | 'INVALID'
  | 'title'
  | AccessibilityTextTokenKind
  | `direction_${'tb' | 'bt' | 'rl' | 'lr'}`
  | 'NEWLINE'
  | 'EOF'
  | 'STRUCT_START'
  | 'STRUCT_STOP'
  | 'STYLE_SEPARATOR'
  | 'COLONSEP'
  | KeywordToken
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
 * A Map finds just the listed keywords, whereas indexing the object with a word such as
 * "constructor" would find an inherited property.
 */
const TOKEN_BY_KEYWORD = new Map<string, KeywordToken>(Object.entries(KEYWORDS))
const STYLE_KEYWORDS: ReadonlySet<KeywordToken | undefined> = new Set(['STYLE', 'CLASSDEF', 'CLASS'])

/** Longer symbols come first, because the first match is used. */
const SYMBOL_TOKENS: readonly (readonly [text: string, kind: RequirementToken])[] = [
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
 * In the style mode "#" is a token and starts no comment, so "#f9f" becomes BRKT and ALPHA.
 */
const STYLE_SYMBOL_TOKENS: readonly (readonly [text: string, kind: RequirementToken])[] = [
  [':', 'COLON'],
  [';', 'SEMICOLON'],
  ['%', 'PERCENT'],
  ['-', 'MINUS'],
  ['#', 'BRKT'],
  [',', 'COMMA'],
]

const WORD = /\w+/y
/**
 * Stops before "#" or ";". In "title Plan #1" the match is "title Plan ".
 */
const TITLE = /.{5}\s[^#;\n]+/y
const LINE_FEEDS = /\n+/y
/** Matches the characters that end a name or value. Names and values may contain spaces and letters of any script. */
const NAME_END = /[:,\r\n{<>=-]/g

export function lexRequirement(text: string): TokenList<RequirementToken> {
  return new RequirementLexer(text, 'initial').tokenize()
}

class RequirementLexer extends CaseInsensitiveLexer<RequirementToken, Mode> {
  private readonly findDirection = createDirectionFinder(this.lowerCaseText, ['tb', 'bt', 'rl', 'lr'])

  protected readonly endTokens = {
    ...this.accessibilityTextEndTokens,
    initial: 'EOF',
    string: 'qString',
  } as const

  protected readonly rules = {
    ...this.accessibilityTextRules,
    initial: () => this.takeInitialToken(),
    // The closing quote is tried first, so an empty pair of quotes never reaches takeTokenUntil.
    string: () => this.tryLeaveMode('"') || this.takeTokenUntil('qString', /"/g),
    style: () => {
      // Words aren't looked up as keywords here, so a class named "test" is ALPHA, not
      // VERIFY_TEST.
      const wordEnd = this.endOfMatch(WORD)
      if (wordEnd >= 0) return this.takeToken('ALPHA', wordEnd)
      if (this.currentChar === ' ') return this.skipCharacters(1)
      return this.tryLeaveMode('\n') || this.takeSymbol(STYLE_SYMBOL_TOKENS) || this.enterString()
    },
  }

  private takeInitialToken(): boolean {
    const { text, position, currentChar } = this
    const letter = this.lowerCaseText[position]
    const titleEnd =
      letter === 't' && this.lowerCaseText.startsWith('title', position) ? this.endOfMatch(TITLE) : -1
    if (titleEnd >= 0) return this.takeToken('title', titleEnd)
    if (letter === 'a' && this.takeAccessibilityTextStart()) return true
    // Must precede takeWord, which would read "direction LR" as one unqString.
    const direction = this.findDirection(position)
    if (direction) return this.takeToken(`direction_${direction.word}` as RequirementToken, direction.end)
    // Must precede the skipping of white space, which also passes over line breaks once it has
    // started at a blank.
    if (currentChar === '\n') return this.takeToken('NEWLINE', this.endOfMatch(LINE_FEEDS))
    if (isSpaceChar(text.charCodeAt(position)))
      return this.skipCharacters(skipWhiteSpace(text, position) - position)
    // Stops before the line feed, so that it can still become a NEWLINE. A "#" inside a name or
    // value starts no comment, because takeWord reads on: "issue #4" is one unqString.
    if (currentChar === '#' || currentChar === '%') {
      const end = text.indexOf('\n', position)
      return this.skipCharacters((end < 0 ? text.length : end) - position)
    }
    return this.takeWord() || this.takeSymbol(SYMBOL_TOKENS) || this.enterString()
  }

  /**
   * The first word alone decides. "test case" gives VERIFY_TEST and then "case", whereas "my test"
   * is one unqString.
   */
  private takeWord(): boolean {
    const { text, lowerCaseText, position } = this
    const end = this.endOfMatch(WORD)
    if (end < 0) return false
    const keyword = TOKEN_BY_KEYWORD.get(lowerCaseText.slice(position, end))
    if (keyword) return this.takeToken(keyword, end, STYLE_KEYWORDS.has(keyword) ? 'style' : undefined)
    // The shared global expression keeps its position between calls, so the start must be set
    // before each search.
    NAME_END.lastIndex = position
    const length = (NAME_END.exec(text)?.index ?? text.length) - position
    // The token is trimmed but the skipped length isn't: "my req {" gives "my req" and skips 7
    // characters, up to the brace.
    this.addToken('unqString', position, text.slice(position, position + length).trim())
    return this.skipCharacters(length)
  }

  private takeSymbol(symbols: typeof SYMBOL_TOKENS): boolean {
    const found = symbols.find(([symbol]) => this.startsWith(symbol))
    return found !== undefined && this.takeToken(found[1], this.position + found[0].length)
  }

  private enterString(): boolean {
    return this.currentChar === '"' && this.skipCharacters(1, 'string')
  }
}
