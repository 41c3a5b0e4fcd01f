// From the text of an agent flow to its model.
import type { ParseLimits } from '../../contract/definition.ts'
import type { DiagramConfig } from '../../contract/options.ts'
import { configSection, configValue } from '../../reading/config.ts'
import { type EditCollector, mapOffsetThroughEdits, replaceRecorded } from '../../reading/edits.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import type { FlowToken, FlowTokens } from '../flowchart/flowLexer.ts'
import type { LabelText, LinkSpec, SubgraphItem } from '../flowchart/flowModel.ts'
import { FlowParser, type ShapeData, type WrittenVertex } from '../flowchart/flowParser.ts'
import { agentflowGraphOf } from './agentflowGraph.ts'
import { lexAgentflow } from './lexAgentflow.ts'
import { destructAgentflowLink } from './links.ts'
import { AgentflowModel } from './model.ts'
import type { TextRange } from './sourceMap.ts'

export function parseAgentflow(
  text: string,
  config: DiagramConfig,
  title: string | undefined,
  lineOffset: number,
  { maxEdges }: ParseLimits,
): AgentflowModel {
  const direction = configValue(config, 'direction')
  const model = new AgentflowModel({
    inheritDir: configValue(configSection(config, 'flowchart'), 'inheritDir') === true,
    ...(typeof direction === 'string' && { direction }),
    maxEdges,
    source: text,
    lineOffset,
  })
  if (title) model.title = title
  const edits: EditCollector = []
  // Node data may end its line with blanks.
  const normalised = replaceRecorded(text, /\}([^\S\n]+)\n/g, edits, () => '}\n')
  const tokens = lexAgentflow(normalised)
  const placeOf = (offset: number) => mapOffsetThroughEdits(edits[0]!, offset)
  const cursor: TokenCursor<FlowToken> = new TokenCursor<FlowToken>('agentflow', text, tokens, {
    placeOf: () => placeOf(faultAt(normalised, tokens, cursor.index)),
  })
  new AgentflowParser(cursor, model, (first, last) => ({
    start: placeOf(tokens.starts[first]!),
    end: placeOf(tokens.ends[last]!),
  })).document()
  // Whoever only reads the text learns of its odd shapes too.
  agentflowGraphOf(model, config)
  return model
}

const FILLERS: ReadonlySet<FlowToken> = new Set<FlowToken>(['COMMENT', 'NEWLINE', 'SPACE', 'EOF'])

/** A text that ends too early is short of something right after its last word, not after the comments below. */
function faultAt(text: string, { kinds, starts }: FlowTokens, index: number): number {
  if (kinds[index] !== 'EOF' && kinds[index] !== '$end') return starts[index]!
  let at = index
  while (at > 0 && FILLERS.has(kinds[at - 1]!)) at--
  return text.slice(0, starts[at]).trimEnd().length
}

/** A flow, or a list of global nodes, whose "end" is still to come. */
interface OpenBlock extends BlockHeader {
  isGlobal: boolean
  /** Its first word, by its place among the tokens. */
  keyword: number
  around: SubgraphItem[] | null
}

interface BlockHeader {
  id?: LabelText
  title?: LabelText
  data?: ShapeData
}

class AgentflowParser extends FlowParser<AgentflowModel> {
  private readonly open: OpenBlock[] = []
  private readonly rangeOf: (first: number, last: number) => TextRange

  protected readonly expected = {
    header: "'GRAPH', 'SPACE', 'NEWLINE', 'COMMENT'",
    afterDirection: "'COMMENT', 'SEMI', 'NEWLINE', 'SPACE'",
    statement:
      "'COMMENT', 'SEMI', 'NEWLINE', 'SPACE', 'EOF', 'flow', 'global', 'connector', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'STYLE', 'LINKSTYLE', 'CLASSDEF', 'CLASS', 'CLICK', 'NODE_STRING'",
    statementEnd: "'COMMENT', 'SEMI', 'NEWLINE', 'EOF'",
  }

  /** `rangeOf` gives the place in the user's text of a run of tokens. */
  constructor(
    cursor: TokenCursor<FlowToken>,
    model: AgentflowModel,
    rangeOf: (first: number, last: number) => TextRange,
  ) {
    super(cursor, model)
    this.rangeOf = rangeOf
  }

  protected hasOpenGroup(): boolean {
    return this.open.length > 0
  }

  protected ownStatement(): boolean {
    if (this.kind === 'connector') this.connector()
    else if (this.kind === 'flow' || this.kind === 'global') this.openBlock()
    else return false
    return true
  }

  private openBlock(): void {
    const { cursor } = this
    const keyword = cursor.index
    const isGlobal = cursor.take().startsWith('global')
    const header =
      isGlobal || this.endsStatement() ? {} : this.blockHeader(`'SPACE', ${this.expected.statementEnd}`)
    this.endStatement()
    this.open.push({ ...header, isGlobal, keyword, around: this.items })
    this.items = []
  }

  /** Up to the end of its statement. */
  private blockHeader(expected: string): BlockHeader {
    this.cursor.expect('SPACE', expected)
    const id = this.groupName()
    const title = this.groupTitle() ?? { text: '', type: 'text' }
    const data = this.shapeData()
    if (!this.endsStatement()) this.cursor.fail(`${this.expected.statementEnd}, 'SHAPE_DATA'`)
    return { id, title, ...(data && { data }) }
  }

  protected closeGroup(): boolean {
    const { cursor, model } = this
    const closed = this.open.pop()
    if (!closed) return false
    const end = cursor.index
    cursor.take()
    const items = this.items ?? []
    this.items = closed.around
    if (closed.isGlobal) {
      model.addGlobal(items)
      return true
    }
    const id = model.addSubGraph(closed.id, items, closed.title)
    this.attach(id, closed.data)
    const { start } = this.rangeOf(closed.keyword, closed.keyword)
    model.source.add(closed.id?.text.trim() ?? '', 'subgraph', { start, end: this.rangeOf(end, end).end })
    this.items?.push(id)
    return true
  }

  private connector(): void {
    const { cursor, model } = this
    const keyword = cursor.index
    cursor.take()
    const { id: given, title, data } = this.blockHeader("'SPACE'")
    const end = cursor.index
    this.endStatement()
    const id = model.addConnector(given!, title)
    this.attach(id, data)
    model.source.add(id, 'connector', this.rangeOf(keyword, end))
    this.items?.push(id)
  }

  private attach(id: string, data: ShapeData | undefined): TextRange | undefined {
    if (!data) return undefined
    const range = this.rangeOf(data.first, data.last)
    this.model.addMetadata(id, data.text, range)
    return range
  }

  protected addVertex({ id, label, shape, props }: WrittenVertex, first: number): void {
    this.model.addVertex(id, label, shape, props)
    this.model.source.addVertex(id, shape, this.rangeOf(first, this.cursor.index - 1))
  }

  protected addShapeData(id: string, data: ShapeData): void {
    const range = this.attach(id, data)
    if (range) this.model.source.extendVertex(id, range)
  }

  protected addLink(starts: string[], ends: string[], spec: LinkSpec, first: number): void {
    this.model.addLink(starts, ends, spec)
    const id = ends.filter(Boolean).join('>') || 'edge'
    this.model.source.add(id, 'edge', this.rangeOf(first, this.cursor.index - 1))
  }

  protected destructLink(written: string, opening?: string) {
    return destructAgentflowLink(written, opening)
  }
}
