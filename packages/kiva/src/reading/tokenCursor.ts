// Walks over the tokens of a hand-written lexer, and words the errors of its grammar.
import { KivaError } from '../contract/error.ts'
import { grammarError, lexicalError, locateSourcePosition } from './positions.ts'

/**
 * Parallel lists. Kinds are named as error messages name them. The last one is "$end", or "INVALID" where the lexer
 * found no token.
 */
export interface TokenList<Kind extends string> {
  kinds: Kind[]
  texts: string[]
  starts: number[]
  /** Why the lexer stopped, where it can say more than that it found no token. */
  error?: string
}

interface CursorOptions<Kind extends string> {
  /** What messages call a token that was found. Its kind when absent. */
  nameOf?: (kind: Kind, text: string) => string
  /** The place in `source` of a token's start, for lexers that changed the text before they read it. */
  toSourceOffset?: (start: number) => number
}

export class TokenCursor<Kind extends string> {
  /** The current token. */
  index = 0
  private readonly type: string
  private readonly source: string
  private readonly tokens: TokenList<Kind>
  private readonly options: CursorOptions<Kind>

  /** `source` is the text that the type's parser got. */
  constructor(type: string, source: string, tokens: TokenList<Kind>, options: CursorOptions<Kind> = {}) {
    this.type = type
    this.source = source
    this.tokens = tokens
    this.options = options
  }

  get kind(): Kind {
    return this.tokens.kinds[this.index]!
  }

  get text(): string {
    return this.tokens.texts[this.index]!
  }

  get start(): number {
    return this.tokens.starts[this.index]!
  }

  /** Whether the current token stands on a later line than the one before it. */
  get isOnNewLine(): boolean {
    const { starts, texts } = this.tokens
    const before = this.index - 1
    return (
      before >= 0 && this.source.slice(starts[before]! + texts[before]!.length, this.start).includes('\n')
    )
  }

  /** The kind of a token further on, the last one's past the end. */
  peek(distance = 1): Kind {
    const { kinds } = this.tokens
    return kinds[Math.min(this.index + distance, kinds.length - 1)]!
  }

  take(): string {
    const { text } = this
    if (this.index < this.tokens.kinds.length - 1) this.index++
    return text
  }

  accept(kind: Kind): boolean {
    if (this.kind !== kind) return false
    this.take()
    return true
  }

  /** `expected` is what the message lists, this kind when absent. */
  expect(kind: Kind, expected = `'${kind}'`): string {
    if (this.kind !== kind) this.fail(expected)
    return this.take()
  }

  /** `expected` lists kinds in single quotes, separated by ", ". */
  fail(expected: string): never {
    const sourceOffset = this.options.toSourceOffset?.(this.start) ?? this.start
    if (this.kind === 'INVALID') {
      const { type, source, tokens } = this
      if (tokens.error === undefined) throw lexicalError(type, source, sourceOffset)
      throw new KivaError(tokens.error, 'syntax', { type, ...locateSourcePosition(source, sourceOffset) })
    }
    const found = this.options.nameOf?.(this.kind, this.text) ?? this.kind
    throw grammarError(this.type, this.source, sourceOffset, `Expecting ${expected}, got '${found}'`)
  }
}
