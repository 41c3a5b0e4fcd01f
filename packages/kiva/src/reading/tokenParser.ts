// Steps through the tokens that `tokenize` returns.
import { grammarError } from './positions.ts'
import type { TokenDef, TokenStream } from './tokenize.ts'

export class TokenParser {
  /** Index of the current token. */
  i = 0
  readonly tokens: TokenStream
  /** The token table of the grammar. */
  readonly types: readonly TokenDef[]
  /** The diagram type, for error messages. */
  readonly diagram: string
  readonly kinds: readonly number[]

  constructor(tokens: TokenStream, types: readonly TokenDef[], diagram: string) {
    this.tokens = tokens
    this.types = types
    this.diagram = diagram
    this.kinds = tokens.kinds
  }

  /** -1 at the end of the input. */
  get kind(): number {
    return this.kinds[this.i]!
  }

  /**
   * Returns the kind of the token with this name, which is its position in the grammar's token table. Only code that
   * several grammars share needs this method.
   */
  kindOf(tokenName: string): number {
    return this.types.findIndex(type => type.name === tokenName)
  }

  text(tokenIndex = this.i): string {
    return this.tokens.src.slice(this.tokens.starts[tokenIndex], this.tokens.ends[tokenIndex])
  }

  /** Doesn't move past the end of the input, so that later checks for the end still succeed. */
  take(): string {
    const text = this.text()
    if (this.kind !== -1) this.i++
    return text
  }

  accept(kind: number): boolean {
    if (this.kind !== kind) return false
    if (kind !== -1) this.i++
    return true
  }

  expect(kind: number): string {
    if (this.kind !== kind) this.fail(`token of type '${this.types[kind]!.name}'`)
    return this.take()
  }

  fail(expected: string): never {
    const isEnd = this.kind === -1
    const found = isEnd ? 'end of input' : `\`${this.text()}\``
    const offset = isEnd ? this.endOfLastVisibleToken() : this.tokens.starts[this.i]!
    throw grammarError(this.diagram, this.tokens.src, offset, `Expecting ${expected} but found ${found}.`)
  }

  /** Returns where to report missing text: after the last word, not below the empty lines that follow it. */
  private endOfLastVisibleToken(): number {
    for (let token = this.i - 1; token >= 0; token--) {
      if (this.text(token).trim() !== '') return this.tokens.ends[token]!
    }
    return this.tokens.src.length
  }
}
