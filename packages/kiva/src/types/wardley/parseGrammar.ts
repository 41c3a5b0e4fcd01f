// Reads the statements of a wardley map.
import { readStatements, skipLineBreaks } from '../../reading/ownTexts.ts'
import { unquoteString } from '../../reading/sharedTokens.ts'
import { tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import type { Strategy } from './model.ts'
import type {
  LabelOffset,
  Pair,
  Placed,
  Stage,
  WardleyStatements,
  WrittenComponent,
  WrittenLink,
  WrittenPipeline,
} from './statements.ts'
import { type Keyword, kindOf, WARDLEY_TOKENS, type WardleyToken } from './tokens.ts'

/**
 * Each call gets a new reader, because the token position and the lists it fills are never reset
 * for a second text.
 */
export function parseWardleyGrammar(text: string, frontMatterTitle?: string): WardleyStatements {
  return new WardleyReader(text).read(frontMatterTitle)
}

class WardleyReader {
  private readonly parser: TokenParser
  /**
   * Each list keeps the order of its own statements, but the order between different kinds is
   * lost. `size` and `stages` are absent until their statement is read.
   */
  private readonly map: WardleyStatements = {
    texts: {},
    anchors: [],
    components: [],
    links: [],
    evolves: [],
    pipelines: [],
    notes: [],
    annotationBoxes: [],
    annotations: [],
    accelerators: [],
    deaccelerators: [],
  }

  /**
   * `read` has consumed the keyword before one of these runs, so each starts at the token behind
   * it. They touch `this.parser` only when called, which is why they can be set up before the
   * constructor assigns it.
   */
  private readonly statements = new Map<Keyword, () => void>([
    ['size', () => this.readSize()],
    ['evolution', () => this.readEvolution()],
    ['anchor', () => this.map.anchors.push(this.readPlaced())],
    ['component', () => this.map.components.push(this.readComponent())],
    ['evolve', () => this.map.evolves.push({ name: this.readName(), target: this.readDecimal() })],
    ['pipeline', () => this.map.pipelines.push(this.readPipeline())],
    ['note', () => this.map.notes.push({ name: this.readString(), at: this.readPair() })],
    ['annotations', () => this.map.annotationBoxes.push(this.readPair(() => this.readNumber()))],
    ['annotation', () => this.readAnnotation()],
    ['accelerator', () => this.map.accelerators.push(this.readPlaced())],
    ['deaccelerator', () => this.map.deaccelerators.push(this.readPlaced())],
  ])

  constructor(text: string) {
    this.parser = new TokenParser(tokenize(text, WARDLEY_TOKENS, 'wardley'), WARDLEY_TOKENS, 'wardley')
  }

  read(frontMatterTitle?: string): WardleyStatements {
    skipLineBreaks(this.parser)
    this.expect('wardley-beta')
    const readStatement = () => {
      for (const [keyword, read] of this.statements) {
        if (!this.accept(keyword)) continue
        read()
        return true
      }
      // Links have no keyword: once the keywords are ruled out, a leading name starts one. With
      // false, nothing was read here.
      if (!this.isName()) return false
      this.map.links.push(this.readLink())
      return true
    }
    this.map.texts = readStatements(this.parser, readStatement, 'a statement', frontMatterTitle)
    return this.map
  }

  private is(token: WardleyToken): boolean {
    return this.parser.kind === kindOf(token)
  }

  private accept(token: WardleyToken): boolean {
    return this.parser.accept(kindOf(token))
  }

  private expect(token: WardleyToken): string {
    return this.parser.expect(kindOf(token))
  }

  private takeIf(token: WardleyToken): string | undefined {
    return this.is(token) ? this.parser.take() : undefined
  }

  private isName(): boolean {
    return this.is('STRING') || this.is('ID') || this.is('NAME_WITH_SPACES')
  }

  /**
   * A STRING loses its quotes, while an ID or a NAME_WITH_SPACES is returned as it was written.
   */
  private readName(): string {
    if (this.is('STRING')) return this.readString()
    return this.isName() ? this.parser.take() : this.parser.fail('a name')
  }

  private readString(): string {
    return unquoteString(this.expect('STRING'))
  }

  /**
   * An INT token doesn't match here. Where both kinds are allowed, callers go through
   * `readNumber`.
   */
  private readDecimal(): number {
    return Number(this.expect('WARDLEY_NUMBER'))
  }

  private readWhole(): number {
    return Number(this.expect('INT'))
  }

  private readNumber(): number {
    return this.is('WARDLEY_NUMBER') ? this.readDecimal() : this.readWhole()
  }

  /**
   * Keeps the written order of the two values. `read` runs once for each and decides which number
   * tokens are allowed; by default a whole number isn't.
   */
  private readPair(read = () => this.readDecimal()): Pair {
    this.expect('[')
    const first = read()
    this.expect(',')
    const second = read()
    this.expect(']')
    return [first, second]
  }

  private readPlaced(): Placed {
    // Properties are evaluated from top to bottom, so their order here is the order of the tokens:
    // the name, then the pair.
    return { name: this.readName(), at: this.readPair() }
  }

  private readLabel(): { label?: LabelOffset } {
    if (!this.accept('label')) return {}
    // The minus is a token of its own, so `label [-12, 5]` is read as minus, 12, comma, 5 and
    // gives [-12, 5].
    return { label: this.readPair(() => (this.accept('-') ? -this.readWhole() : this.readWhole())) }
  }

  private readSize(): void {
    const [width, height] = this.readPair(() => this.readWhole())
    this.map.size = { width, height }
  }

  /**
   * Needs at least two stages: one before the first arrow and one behind it. A later statement
   * replaces the stages of an earlier one.
   */
  private readEvolution(): void {
    const stages = [this.readStage()]
    this.expect('ARROW')
    do stages.push(this.readStage())
    while (this.accept('ARROW'))
    this.map.stages = stages
  }

  private readStage(): Stage {
    const stage: Stage = { name: this.readName() }
    // The boundary has to come before the second name, since `@` is no longer looked for once `/`
    // was read.
    if (this.accept('@')) stage.boundary = this.readDecimal()
    if (this.accept('/')) stage.secondName = this.readName()
    return stage
  }

  private readComponent(): WrittenComponent {
    const component: WrittenComponent = { ...this.readPlaced(), ...this.readLabel(), inertia: false }
    const { parser } = this
    // A parenthesis may open a strategy or the inertia mark. Looking one token ahead without
    // taking anything leaves the `(` in place for the second case.
    if (this.is('(') && parser.kinds[parser.i + 1] === kindOf('STRATEGY')) {
      parser.take()
      component.strategy = parser.take() as Strategy
      this.expect(')')
    }
    // Reached with or without a strategy, so a component can have both, in that order. Inertia may
    // also be written without parentheses.
    if (this.accept('(')) {
      this.expect('inertia')
      this.expect(')')
      component.inertia = true
    } else component.inertia = this.accept('inertia')
    return component
  }

  private readPipeline(): WrittenPipeline {
    const pipeline: WrittenPipeline = { parent: this.readName(), components: [] }
    this.expect('{')
    this.expect('NEWLINE')
    skipLineBreaks(this.parser)
    // The body runs before the check, so a pipeline without components is rejected.
    do {
      this.expect('component')
      const name = this.readName()
      this.expect('[')
      const evolution = this.readDecimal()
      this.expect(']')
      pipeline.components.push({ name, evolution, ...this.readLabel() })
      // Skipping line breaks alone would let two components share a line. The last component needs
      // its line break too, before the `}`.
      if (!this.is('NEWLINE')) this.parser.fail('a line break or the end of input')
      skipLineBreaks(this.parser)
    } while (this.is('component'))
    this.expect('}')
    return pipeline
  }

  private readAnnotation(): void {
    const number = this.readWhole()
    this.expect(',')
    const at = this.readPair(() => this.readNumber())
    // The text is read while the object is built, so the number and the position must already be
    // taken from the tokens.
    this.map.annotations.push({ number, at, text: this.readString() })
  }

  private readLink(): WrittenLink {
    const from = this.readName()
    const fromPort = this.takeIf('LINK_PORT')
    // The arrow is optional: two names in a row already make a link.
    const arrow = this.takeIf('LINK_ARROW') ?? this.takeIf('ARROW')
    const to = this.readName()
    const toPort = this.takeIf('LINK_PORT')
    // Drops the first character of the token, then the blanks around the rest. A label of which
    // nothing remains is left out of the result below.
    const label = this.takeIf('LINK_LABEL')?.slice(1).trim()
    return {
      from,
      to,
      ...(fromPort && { fromPort }),
      ...(toPort && { toPort }),
      ...(arrow && { arrow }),
      ...(label && { label }),
    }
  }
}
