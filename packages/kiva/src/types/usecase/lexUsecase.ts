// Splits the text of a use case diagram into tokens.
import { isWordChar } from '../../reading/characters.ts'
import type { UsecaseTokens, UsecaseTokenType } from './tokens.ts'
import { usecaseLexError } from './usecaseErrorPositions.ts'

/**
 * The pattern must be sticky, because it's tested at exactly one position. In a list of rules,
 * longer tokens have to come before their own prefixes.
 */
type TokenRule = readonly [pattern: RegExp, type: UsecaseTokenType]

/** Rules for tokens that start with a symbol, by that symbol. The first matching rule is used. */
const SYMBOL_RULES = new Map<string, readonly TokenRule[]>([
  [
    '-',
    [
      [/--\|>/y, 'GENERALIZATION'],
      [/--+>/y, 'FORWARD_SOLID'],
      [/--o/y, 'FORWARD_CIRCLE'],
      [/--x/y, 'FORWARD_CROSS'],
      [/--+/y, 'MARKERLESS_SOLID'],
      [/-/y, 'DASH'],
    ],
  ],
  [
    '.',
    [
      [/\.\.>/y, 'DEPENDENCY_ARROW'],
      [/\.\d+[A-Za-z]*/y, 'NUMBER'],
      [/\./y, 'DOT'],
    ],
  ],
  [
    ':',
    [
      [/:::/y, 'CLASS_SEPARATOR'],
      [/:/y, 'COLON'],
    ],
  ],
  [
    '@',
    [
      [/@\{/y, 'METADATA_START'],
      [/@/y, 'AT'],
    ],
  ],
  [
    '#',
    [
      [/#[\da-fA-F]+/y, 'HASH_COLOR'],
      [/#/y, 'CSS_PUNCTUATION'],
    ],
  ],
  ['<', [[/<--+/y, 'BACKWARD_SOLID']]],
  ['\\', [[/\\,/y, 'CSS_ESCAPED_COMMA']]],
  ['%', [[/%/y, 'PERCENT']]],
  ['{', [[/\{/y, 'LBRACE']]],
  ['}', [[/\}/y, 'RBRACE']]],
  ['[', [[/\[/y, 'LBRACKET']]],
  [']', [[/\]/y, 'RBRACKET']]],
  ['(', [[/\(/y, 'LPAREN']]],
  [')', [[/\)/y, 'RPAREN']]],
  [',', [[/,/y, 'COMMA']]],
])
/**
 * The fallback for symbols without a matching rule of their own, such as a single "<". The second
 * pattern also covers the characters of the first, so the order matters. Together with the third,
 * they match each character that `takeSymbol` passes on, which guarantees that the lexer advances.
 */
const OTHER_SYMBOL_RULES: readonly TokenRule[] = [
  [/[!$&*+/=?^|~]/y, 'CSS_PUNCTUATION'],
  [/[!-~]/y, 'LABEL_PUNCTUATION'],
  [/[^ -~\t\n\r]+/y, 'LABEL_SYMBOL'],
]

/**
 * A longer word that starts with a keyword, such as "endpoint", is an identifier. Unlike other identifiers, it can't
 * contain dashes.
 */
const KEYWORD =
  /BT|LR|RL|TD|TB|actor|classDef|class|direction|end|[eE][xX][tT][eE][nN][dD]|for|false|[iI][nN][cC][lL][uU][dD][eE]|json|note|systemBoundary|style|true/y
/**
 * Only contains keywords whose token type isn't simply the word in upper case.
 */
const KEYWORD_TYPES = new Map<string, UsecaseTokenType>([
  ['classDef', 'CLASS_DEF'],
  ['systemBoundary', 'SYSTEM_BOUNDARY'],
])
/**
 * The order decides: "o--" would otherwise start with the identifier "o", and "1.5em" would be
 * split at the dot. A name that starts with a digit ends before a dash, while "my-class" is a
 * single token. In "a--b", the double dash doesn't fit the dashed pattern, so "a" is taken alone
 * and the line follows as its own token.
 */
const NAME_RULES: readonly TokenRule[] = [
  [/o--/y, 'BACKWARD_CIRCLE'],
  [/x--/y, 'BACKWARD_CROSS'],
  [/\d+\.\d+[A-Za-z]*/y, 'NUMBER'],
  [/\d\w*/y, 'IDENTIFIER'],
  [/\w+(?:-\w+)+/y, 'CSS_IDENTIFIER'],
  [/\w+/y, 'IDENTIFIER'],
]

export function lexUsecase(text: string): UsecaseTokens {
  return new UsecaseLexer(text).run()
}

/**
 * Moves through the text once. `run` chooses a method by the next character, and the `take...`
 * methods add tokens through `take`, which also advances `position`.
 */
class UsecaseLexer {
  private readonly text: string
  /**
   * Parallel lists: the same index in all three describes one token. The text of a token isn't
   * stored, only its range.
   */
  private readonly tokens: UsecaseTokens = { types: [], starts: [], ends: [] }
  private position = 0
  /**
   * Blanks are skipped without a token and leave this unchanged, so an indented comment or
   * accessibility text still counts as being at the start of its line.
   */
  private isLineStart = true
  /**
   * Whether a description without a closing "}" was found. Later descriptions can't be closed either, so the lexer
   * doesn't search for the "}" again.
   */
  private hasUnclosedDescription = false

  constructor(text: string) {
    this.text = text
  }

  run(): UsecaseTokens {
    const { text } = this
    while (this.position < text.length) {
      const code = text.charCodeAt(this.position)
      if (code === 32 || code === 9) this.position++
      else if (isWordChar(code)) this.takeWord()
      else this.takeSymbol()
    }
    // The parser looks up to two tokens ahead, so the list has to end with three "EOF" tokens.
    for (let count = 0; count < 3; count++) this.take('EOF', this.position)
    return this.tokens
  }

  /**
   * Adds the token from the current position to `end`, and continues there. It returns true so
   * that callers can use it directly as their "something was taken" result.
   */
  private take(type: UsecaseTokenType, end: number): true {
    this.tokens.types.push(type)
    this.tokens.starts.push(this.position)
    this.tokens.ends.push(end)
    this.position = end
    this.isLineStart = type === 'NEWLINE'
    return true
  }

  /** Returns the end of the match, or -1 if the pattern doesn't match at this position. The pattern must be sticky. */
  private endOfMatch(pattern: RegExp, start = this.position): number {
    // The patterns are shared constants that remember `lastIndex` from their previous use, so it
    // has to be set before each test.
    pattern.lastIndex = start
    return pattern.test(this.text) ? pattern.lastIndex : -1
  }

  private endOfLine(from = this.position): number {
    return this.endOfMatch(/[^\n\r]*/y, from)
  }

  /**
   * `some` stops at the first rule that matches, so no more than one token is taken.
   */
  private takeFirstMatch(rules: readonly TokenRule[]): boolean {
    return rules.some(([pattern, type]) => {
      const end = this.endOfMatch(pattern)
      return end >= 0 && this.take(type, end)
    })
  }

  // ---- Symbols

  private takeSymbol(): void {
    const { text, position } = this
    const char = text[position]!
    // "\r\n" is one token, not two.
    if (char === '\n' || char === '\r') this.take('NEWLINE', this.endOfMatch(/\r?\n|\r/y))
    else if (char === '"' || char === "'") this.takeString()
    else if (this.isLineStart && text.startsWith('%%', position)) this.take('COMMENT', this.endOfLine())
    else if (text.startsWith('<<', position)) this.takeStereotype()
    else
      this.takeFirstMatch(SYMBOL_RULES.get(char) ?? OTHER_SYMBOL_RULES) ||
        this.takeFirstMatch(OTHER_SYMBOL_RULES)
  }

  private takeString(): void {
    const { text, position } = this
    // A markdown string can span several lines, unlike a plain string. If it isn't closed, the
    // rest of the text becomes one token instead of an error here.
    if (text.startsWith('"`', position)) {
      const end = text.indexOf('`"', position + 2)
      if (end < 0) this.take('UNCLOSED_MARKDOWN_STRING', text.length)
      else this.take('MARKDOWN_STRING', end + 2)
      return
    }
    const end = this.endOfString(position)
    if (end < 0) throw this.unclosedStringError()
    this.take('PLAIN_STRING', end)
  }

  /**
   * Returns -1 if the line ends before the same kind of quote occurs again. The other kind is
   * allowed inside, as in "it's".
   */
  private endOfString(start: number): number {
    return this.endOfMatch(/"[^"\n\r]*"|'[^'\n\r]*'/y, start)
  }

  /** Several unclosed quotes in a row are reported as one error. */
  private unclosedStringError(): Error {
    const { text, position } = this
    let next = position + 1
    // Only counts quotes that don't start a string of their own. For '" at the end of a line, both
    // quotes are stray, so the error has length 2.
    const isStray = () =>
      /["']/.test(text[next] ?? '') && !text.startsWith('"`', next) && this.endOfString(next) < 0
    while (isStray()) next++
    return usecaseLexError(text, position, next - position)
  }

  /**
   * Splits `<<a b>>` into a start token (0 to 2), a text token (2 to 5) and an end token (5 to 7).
   * For `<<>>`, there is no text token.
   */
  private takeStereotype(): void {
    const { text } = this
    this.take('STEREOTYPE_START', this.position + 2)
    // Has to be read after the start token was taken, because `take` moved the position behind
    // "<<".
    const { position } = this
    // At the end of the text there is no line break to measure for the error below, so only the
    // start token is produced.
    if (position === text.length) return
    const lineEnd = this.endOfLine()
    // The search is limited to this line, so that a ">>" further down can't close the stereotype.
    const closing = text.slice(position, lineEnd).indexOf('>>')
    if (closing > 0 && text.slice(position, position + closing).trim())
      this.take('STEREOTYPE_TEXT', position + closing)
    else if (closing !== 0) {
      if (lineEnd === position) throw usecaseLexError(text, position, this.endOfMatch(/[\n\r]+/y) - position)
      this.take('UNCLOSED_STEREOTYPE_TEXT', lineEnd)
      return
    }
    this.take('STEREOTYPE_END', this.position + 2)
  }

  // ---- Words

  private takeWord(): void {
    // These two take whole stretches of text, so they must run before the keyword and name rules,
    // which would split them into words.
    if (this.takeAccessibilityText() || this.takeJsonDeclaration()) return
    const { text, position } = this
    // Must come before the name rules, which would take it as a dashed identifier.
    if (text.startsWith('usecase-beta', position)) {
      this.take('USECASE', position + 12)
      return
    }
    const keyword = this.endOfMatch(KEYWORD)
    if (keyword < 0) {
      this.takeFirstMatch(NAME_RULES)
      return
    }
    const end = this.endOfMatch(/\w+/y)
    const word = text.slice(position, end)
    const type = KEYWORD_TYPES.get(word) ?? (word.toUpperCase() as UsecaseTokenType)
    // If the keyword ends before the word does, the word only starts with it. For "classDef", both
    // end at 8 because `KEYWORD` tries it before "class". "Include" becomes "INCLUDE" through the
    // upper-case conversion.
    this.take(end === keyword ? type : 'IDENTIFIER', end)
  }

  private takeAccessibilityText(): boolean {
    const { text, position } = this
    const afterKeyword = this.isLineStart ? this.endOfMatch(/acc(?:Descr|Title)[ \t]*/y) : -1
    if (afterKeyword < 0) return false
    // The character after "acc" tells "accDescr" from "accTitle".
    const isDescription = text[position + 3] === 'D'
    if (text[afterKeyword] === ':')
      return this.take(isDescription ? 'ACC_DESCR_LINE' : 'ACC_TITLE_LINE', this.endOfLine())
    // Only a description can have a block in braces. After false, `takeWord` reads the keyword as
    // an ordinary name.
    if (text[afterKeyword] !== '{' || !isDescription || this.hasUnclosedDescription) return false
    // Searches beyond the end of the line, so a block can span several lines.
    const end = text.indexOf('}', afterKeyword)
    if (end >= 0) return this.take('ACC_DESCR_BLOCK', end + 1)
    this.hasUnclosedDescription = true
    return false
  }

  /** Takes the declaration of a JSON table up to the end of its object, such as json id@{"a": 1}. */
  private takeJsonDeclaration(): boolean {
    const { text } = this
    // The lookahead leaves "{" out of this token, so the object literal starts with its own brace
    // and the depth goes from 0 to 1 there.
    const start = this.endOfMatch(/json[ \t]+\w+[ \t]*@[ \t]*(?=\{)/y)
    if (start < 0) return false
    this.take('JSON_DECLARATION_START', start)
    // Find the brace that closes the object. Braces inside strings don't count.
    let depth = 0
    // In `{"a":"}"}`, the brace at 6 is inside a string and is ignored, and the one at 8 closes
    // the object. After a backslash in a string, the next character is skipped, so an escaped
    // quote doesn't end the string.
    let isInString = false
    for (let end = start; end < text.length; end++) {
      const char = text[end]
      if (char === '"') isInString = !isInString
      else if (isInString) end += char === '\\' ? 1 : 0
      else if (char === '{') depth++
      else if (char === '}' && --depth === 0) return this.take('JSON_OBJECT_LITERAL', end + 1)
    }
    return this.take('UNCLOSED_JSON_OBJECT_LITERAL', text.length)
  }
}
