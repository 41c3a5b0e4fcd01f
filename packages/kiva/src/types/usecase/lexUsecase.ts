// Cuts the text of a use case diagram into tokens.
import { isWordChar } from '../../reading/characters.ts'
import { usecaseLexError } from './positions.ts'
import type { TokenName, UsecaseTokens } from './tokens.ts'

type Rule = readonly [pattern: RegExp, type: TokenName]

/** What begins with a character that belongs to no word. The first that fits holds. */
const SIGNS = new Map<string, readonly Rule[]>([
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
const OTHER_SIGNS: readonly Rule[] = [
  [/[!$&*+/=?^|~]/y, 'CSS_PUNCTUATION'],
  [/[!-~]/y, 'LABEL_PUNCTUATION'],
  [/[^ -~\t\n\r]+/y, 'LABEL_SYMBOL'],
]

/** A longer word that begins with one of them is a name, which no dash goes on with. */
const KEYWORD =
  /BT|LR|RL|TD|TB|actor|classDef|class|direction|end|[eE][xX][tT][eE][nN][dD]|for|false|[iI][nN][cC][lL][uU][dD][eE]|json|note|systemBoundary|style|true/y
const KEYWORD_TYPES = new Map<string, TokenName>([
  ['classDef', 'CLASS_DEF'],
  ['systemBoundary', 'SYSTEM_BOUNDARY'],
])
const NAMES: readonly Rule[] = [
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

class UsecaseLexer {
  private readonly text: string
  private readonly tokens: UsecaseTokens = { types: [], starts: [], ends: [] }
  private at = 0
  private isLineStart = true
  /** No later "}" closes a description either. */
  private hasOpenDescription = false

  constructor(text: string) {
    this.text = text
  }

  run(): UsecaseTokens {
    const { text } = this
    while (this.at < text.length) {
      const code = text.charCodeAt(this.at)
      if (code === 32 || code === 9) this.at++
      else if (isWordChar(code)) this.word()
      else this.sign()
    }
    // The parser looks two tokens ahead.
    for (let count = 0; count < 3; count++) this.take('EOF', this.at)
    return this.tokens
  }

  private take(type: TokenName, end: number): true {
    this.tokens.types.push(type)
    this.tokens.starts.push(this.at)
    this.tokens.ends.push(end)
    this.at = end
    this.isLineStart = type === 'NEWLINE'
    return true
  }

  /** The end of a sticky match, -1 for none. */
  private match(pattern: RegExp, at = this.at): number {
    pattern.lastIndex = at
    return pattern.test(this.text) ? pattern.lastIndex : -1
  }

  private lineEnd(from = this.at): number {
    return this.match(/[^\n\r]*/y, from)
  }

  private firstOf(rules: readonly Rule[]): boolean {
    return rules.some(([pattern, type]) => {
      const end = this.match(pattern)
      return end >= 0 && this.take(type, end)
    })
  }

  // ---- Signs

  private sign(): void {
    const { text, at } = this
    const char = text[at]!
    if (char === '\n' || char === '\r') this.take('NEWLINE', this.match(/\r?\n|\r/y))
    else if (char === '"' || char === "'") this.string()
    else if (this.isLineStart && text.startsWith('%%', at)) this.take('COMMENT', this.lineEnd())
    else if (text.startsWith('<<', at)) this.stereotype()
    else this.firstOf(SIGNS.get(char) ?? OTHER_SIGNS) || this.firstOf(OTHER_SIGNS)
  }

  private string(): void {
    const { text, at } = this
    if (text.startsWith('"`', at)) {
      const end = text.indexOf('`"', at + 2)
      if (end < 0) this.take('UNCLOSED_MARKDOWN_STRING', text.length)
      else this.take('MARKDOWN_STRING', end + 2)
      return
    }
    const end = this.stringEnd(at)
    if (end < 0) throw this.unclosedString()
    this.take('PLAIN_STRING', end)
  }

  private stringEnd(at: number): number {
    return this.match(/"[^"\n\r]*"|'[^'\n\r]*'/y, at)
  }

  /** Up to where a token could begin. */
  private unclosedString(): Error {
    const { text, at } = this
    let next = at + 1
    const isStray = () =>
      /["']/.test(text[next] ?? '') && !text.startsWith('"`', next) && this.stringEnd(next) < 0
    while (isStray()) next++
    return usecaseLexError(text, at, next - at)
  }

  private stereotype(): void {
    const { text } = this
    this.take('STEREOTYPE_START', this.at + 2)
    const { at } = this
    if (at === text.length) return
    const lineEnd = this.lineEnd()
    const closing = text.slice(at, lineEnd).indexOf('>>')
    if (closing > 0 && text.slice(at, at + closing).trim()) this.take('STEREOTYPE_TEXT', at + closing)
    else if (closing !== 0) {
      if (lineEnd === at) throw usecaseLexError(text, at, this.match(/[\n\r]+/y) - at)
      this.take('UNCLOSED_STEREOTYPE_TEXT', lineEnd)
      return
    }
    this.take('STEREOTYPE_END', this.at + 2)
  }

  // ---- Words

  private word(): void {
    if (this.accessibleText() || this.json()) return
    const { text, at } = this
    if (text.startsWith('usecase-beta', at)) {
      this.take('USECASE', at + 12)
      return
    }
    const keyword = this.match(KEYWORD)
    if (keyword < 0) {
      this.firstOf(NAMES)
      return
    }
    const end = this.match(/\w+/y)
    const written = text.slice(at, end)
    const type = KEYWORD_TYPES.get(written) ?? (written.toUpperCase() as TokenName)
    this.take(end === keyword ? type : 'IDENTIFIER', end)
  }

  private accessibleText(): boolean {
    const { text, at } = this
    const sign = this.isLineStart ? this.match(/acc(?:Descr|Title)[ \t]*/y) : -1
    if (sign < 0) return false
    const isDescription = text[at + 3] === 'D'
    if (text[sign] === ':')
      return this.take(isDescription ? 'ACC_DESCR_LINE' : 'ACC_TITLE_LINE', this.lineEnd())
    if (text[sign] !== '{' || !isDescription || this.hasOpenDescription) return false
    const end = text.indexOf('}', sign)
    if (end >= 0) return this.take('ACC_DESCR_BLOCK', end + 1)
    this.hasOpenDescription = true
    return false
  }

  /** The name of a table, and the object that it shows. */
  private json(): boolean {
    const { text } = this
    const start = this.match(/json[ \t]+\w+[ \t]*@[ \t]*(?=\{)/y)
    if (start < 0) return false
    this.take('JSON_DECLARATION_START', start)
    // Braces in strings close nothing.
    let depth = 0
    let isString = false
    for (let end = start; end < text.length; end++) {
      const char = text[end]
      if (char === '"') isString = !isString
      else if (isString) end += char === '\\' ? 1 : 0
      else if (char === '{') depth++
      else if (char === '}' && --depth === 0) return this.take('JSON_OBJECT_LITERAL', end + 1)
    }
    return this.take('UNCLOSED_JSON_OBJECT_LITERAL', text.length)
  }
}
