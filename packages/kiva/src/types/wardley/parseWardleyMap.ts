// Parses the statements of a Wardley map.
import { readStatements, skipLineBreaks } from '../../reading/diagramTexts.ts'
import { unquoteString } from '../../reading/sharedTokenDefinitions.ts'
import { tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import { WARDLEY_TOKENS, type WardleyKeyword, type WardleyToken, wardleyTokenKind } from './tokens.ts'
import type { SourcingStrategy } from './wardleyModel.ts'
import type {
  EvolutionStage,
  MapLabelOffset,
  ParsedWardleyMap,
  WardleyComponentStatement,
  WardleyElementStatement,
  WardleyLinkStatement,
  WardleyMapCoordinates,
  WardleyPipelineStatement,
} from './wardleyStatements.ts'

/** Parses the complete text of a map. */
export function parseWardleyGrammar(mapText: string, frontMatterTitle?: string): ParsedWardleyMap {
  // The parser instance is used up by one call: its tokens are consumed and its result is handed
  // out without a copy.
  return new WardleyParser(mapText).parse(frontMatterTitle)
}

class WardleyParser {
  private readonly parser: TokenParser
  /**
   * Filled while parsing and returned as it is. Names are stored as written and not looked up, so
   * a link may mention a component that is declared further down.
   */
  private readonly parsed: ParsedWardleyMap = {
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
   * Repeated statements add to their list, except `size` and `evolution`, where the last one wins.
   * In entries that build an object, the property order is the order in which tokens are read.
   */
  private readonly statementParsers = new Map<WardleyKeyword, () => void>([
    ['size', () => this.readSize()],
    ['evolution', () => this.readEvolution()],
    ['anchor', () => this.parsed.anchors.push(this.readNamedPosition())],
    ['component', () => this.parsed.components.push(this.readComponent())],
    ['evolve', () => this.parsed.evolves.push({ name: this.readName(), target: this.readDecimal() })],
    ['pipeline', () => this.parsed.pipelines.push(this.readPipeline())],
    ['note', () => this.parsed.notes.push({ name: this.readString(), at: this.readPair() })],
    ['annotations', () => this.parsed.annotationBoxes.push(this.readPair(() => this.readNumber()))],
    ['annotation', () => this.readAnnotation()],
    ['accelerator', () => this.parsed.accelerators.push(this.readNamedPosition())],
    ['deaccelerator', () => this.parsed.deaccelerators.push(this.readNamedPosition())],
  ])

  constructor(text: string) {
    this.parser = new TokenParser(tokenize(text, WARDLEY_TOKENS, 'wardley'), WARDLEY_TOKENS, 'wardley')
  }

  /**
   * Line breaks may precede the `wardley-beta` header, but no statement may. The header has to be
   * consumed first, as it isn't among the statements.
   */
  parse(frontMatterTitle?: string): ParsedWardleyMap {
    skipLineBreaks(this.parser)
    this.expect('wardley-beta')
    // Handles one statement per call and reports whether it found one. Keywords are tried in the
    // order of the map, and links come last because they can only be recognized by their leading
    // name.
    const parseStatement = () => {
      for (const [keyword, readStatement] of this.statementParsers) {
        if (!this.accept(keyword)) continue
        readStatement()
        return true
      }
      if (!this.isAtName()) return false
      this.parsed.links.push(this.readLink())
      return true
    }
    this.parsed.texts = readStatements(this.parser, parseStatement, 'a statement', frontMatterTitle)
    return this.parsed
  }

  private isAtToken(token: WardleyToken): boolean {
    return this.parser.kind === wardleyTokenKind(token)
  }

  private accept(token: WardleyToken): boolean {
    return this.parser.accept(wardleyTokenKind(token))
  }

  private expect(token: WardleyToken): string {
    return this.parser.expect(wardleyTokenKind(token))
  }

  /**
   * For optional tokens whose text matters. `accept` tells only whether the token was there.
   */
  private takeIf(token: WardleyToken): string | undefined {
    return this.isAtToken(token) ? this.parser.take() : undefined
  }

  private isAtName(): boolean {
    return this.isAtToken('STRING') || this.isAtToken('ID') || this.isAtToken('NAME_WITH_SPACES')
  }

  private readName(): string {
    // Strings go first and separately, because `take` in the next line would return them with
    // their quotes.
    if (this.isAtToken('STRING')) return this.readString()
    return this.isAtName() ? this.parser.take() : this.parser.fail('a name')
  }

  private readString(): string {
    return unquoteString(this.expect('STRING'))
  }

  private readDecimal(): number {
    return Number(this.expect('WARDLEY_NUMBER'))
  }

  private readInteger(): number {
    return Number(this.expect('INT'))
  }

  private readNumber(): number {
    // Used for the positions of annotations and their box, which may mix both kinds of number,
    // unlike the positions of components.
    return this.isAtToken('WARDLEY_NUMBER') ? this.readDecimal() : this.readInteger()
  }

  /**
   * The first value is also the first in the result, so callers that destructure it, such as
   * `readSize`, rely on the written order.
   */
  private readPair(readValue = () => this.readDecimal()): WardleyMapCoordinates {
    this.expect('[')
    const first = readValue()
    this.expect(',')
    const second = readValue()
    this.expect(']')
    return [first, second]
  }

  private readNamedPosition(): WardleyElementStatement {
    return { name: this.readName(), at: this.readPair() }
  }

  private readLabelOffset(): { label?: MapLabelOffset } {
    // Without the keyword, the empty object adds no `label` key when it is spread into a
    // component, so a missing offset differs from an offset of [0, 0].
    if (!this.accept('label')) return {}
    // The sign is checked for each value separately, so either, both or neither can be negative.
    return { label: this.readPair(() => (this.accept('-') ? -this.readInteger() : this.readInteger())) }
  }

  private readSize(): void {
    const [width, height] = this.readPair(() => this.readInteger())
    this.parsed.size = { width, height }
  }

  private readEvolution(): void {
    const stages = [this.readStage()]
    this.expect('ARROW')
    // The first arrow is consumed above and further ones by the loop condition. Three stages
    // therefore take two passes, and a trailing arrow fails for want of a name.
    do stages.push(this.readStage())
    while (this.accept('ARROW'))
    this.parsed.stages = stages
  }

  private readStage(): EvolutionStage {
    const stage: EvolutionStage = { name: this.readName() }
    if (this.accept('@')) stage.boundary = this.readDecimal()
    if (this.accept('/')) stage.secondName = this.readName()
    return stage
  }

  private readComponent(): WardleyComponentStatement {
    // The spreads are evaluated in order, so the position is read before the label offset. Both
    // must be consumed before the parentheses below are examined.
    const component: WardleyComponentStatement = {
      ...this.readNamedPosition(),
      ...this.readLabelOffset(),
      inertia: false,
    }
    const { parser } = this
    if (this.isAtToken('(') && parser.kinds[parser.i + 1] === wardleyTokenKind('STRATEGY')) {
      parser.take()
      // The cast relies on the kind checked by the lookahead: the token is a STRATEGY, and its
      // text is stored unchanged.
      component.strategy = parser.take() as SourcingStrategy
      this.expect(')')
    }
    if (this.accept('(')) {
      this.expect('inertia')
      this.expect(')')
      component.inertia = true
    } else component.inertia = this.accept('inertia')
    return component
  }

  private readPipeline(): WardleyPipelineStatement {
    const pipeline: WardleyPipelineStatement = { parent: this.readName(), components: [] }
    this.expect('{')
    this.expect('NEWLINE')
    skipLineBreaks(this.parser)
    do {
      this.expect('component')
      const name = this.readName()
      this.expect('[')
      // A component in a pipeline has a single number in its brackets, not a pair, so
      // `readNamedPosition` can't be used here.
      const evolution = this.readDecimal()
      this.expect(']')
      pipeline.components.push({ name, evolution, ...this.readLabelOffset() })
      // This check comes before the skipping, which would hide whether there was a line break at
      // all. Blank lines between components are fine.
      if (!this.isAtToken('NEWLINE')) this.parser.fail('a line break or the end of input')
      skipLineBreaks(this.parser)
    } while (this.isAtToken('component'))
    this.expect('}')
    return pipeline
  }

  private readAnnotation(): void {
    const number = this.readInteger()
    this.expect(',')
    const at = this.readPair(() => this.readNumber())
    this.parsed.annotations.push({ number, at, text: this.readString() })
  }

  /**
   * Reads the parts strictly from left to right. A port directly behind the first name belongs to
   * `from`, and one behind the second name to `to`.
   */
  private readLink(): WardleyLinkStatement {
    const from = this.readName()
    const fromPort = this.takeIf('LINK_PORT')
    const arrow = this.takeIf('LINK_ARROW') ?? this.takeIf('ARROW')
    const to = this.readName()
    const toPort = this.takeIf('LINK_PORT')
    const label = this.takeIf('LINK_LABEL')?.slice(1).trim()
    // Missing parts are left out instead of being set to undefined, so the result has just the
    // keys that were written. Spreading undefined or an empty text adds nothing.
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
