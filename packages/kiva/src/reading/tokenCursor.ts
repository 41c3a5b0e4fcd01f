// Steps through the tokens of a hand-written lexer, and throws the errors of its grammar.
import { KivaError } from '../contract/diagramError.ts'
import { grammarError, lexicalError, locateSourcePosition } from './positions.ts'

/**
 * The tokens as parallel arrays. Kinds have the names that error messages use. The last token is "$end", or "INVALID"
 * if the lexer found text that isn't a token.
 */
export interface TokenList<Kind extends string> {
  kinds: Kind[]
  texts: string[]
  starts: number[]
  /** Message for an "INVALID" token. Without it, the error only says that the text is unrecognized. */
  error?: string
}

interface CursorOptions<Kind extends string> {
  /** Returns the name of an unexpected token for error messages. Default: its kind. */
  nameOf?: (kind: Kind, text: string) => string
  /** Maps the start of a token to its position in `source`, for lexers that read a modified copy of the text. */
  toSourceOffset?: (start: number) => number
}

export class TokenCursor<Kind extends string> {
  /** The index of the current token. */
  index = 0
  private readonly type: string
  private readonly source: string
  private readonly tokens: TokenList<Kind>
  private readonly options: CursorOptions<Kind>

  /** `source` is the text that was passed to the parser of the diagram type. */
  constructor(type: string, source: string, tokens: TokenList<Kind>, options: CursorOptions<Kind> = {}) {
    this.type = type
    this.source = source
    this.tokens = tokens
    this.options = options
  }

  get kind(): Kind {
    return this.tokens.kinds[this.index]!
  }

  get tokenText(): string {
    return this.tokens.texts[this.index]!
  }

  get tokenStart(): number {
    return this.tokens.starts[this.index]!
  }

  /** Whether there is a line feed between the previous token and the current one. */
  get isAfterLineBreak(): boolean {
    const { starts, texts } = this.tokens
    const before = this.index - 1
    return (
      before >= 0 &&
      this.source.slice(starts[before]! + texts[before]!.length, this.tokenStart).includes('\n')
    )
  }

  /** Returns the kind of a later token, or of the last token if there are not that many. */
  peekKind(distance = 1): Kind {
    const { kinds } = this.tokens
    return kinds[Math.min(this.index + distance, kinds.length - 1)]!
  }

  take(): string {
    const { tokenText } = this
    if (this.index < this.tokens.kinds.length - 1) this.index++
    return tokenText
  }

  accept(kind: Kind): boolean {
    if (this.kind !== kind) return false
    this.take()
    return true
  }

  /** `expected` is the list of kinds for the error message. */
  expect(kind: Kind, expected = `'${kind}'`): string {
    if (this.kind !== kind) this.fail(expected)
    return this.take()
  }

  /** `expected` lists kinds in single quotes, separated by ", ". */
  fail(expected: string): never {
    const sourceOffset = this.options.toSourceOffset?.(this.tokenStart) ?? this.tokenStart
    if (this.kind === 'INVALID') {
      const { type, source, tokens } = this
      if (tokens.error === undefined) throw lexicalError(type, source, sourceOffset)
      throw new KivaError(tokens.error, 'syntax', { type, ...locateSourcePosition(source, sourceOffset) })
    }
    const found = this.options.nameOf?.(this.kind, this.tokenText) ?? this.kind
    throw grammarError(this.type, this.source, sourceOffset, `Expecting ${expected}, got '${found}'`)
  }
}
