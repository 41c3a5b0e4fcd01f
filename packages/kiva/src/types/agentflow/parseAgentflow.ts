// Parses agent flows with the flowchart parser, extended by flow blocks, global nodes and connectors.
import type { ParseLimits } from '../../contract/diagramDefinition.ts'
import type { DiagramConfig } from '../../contract/options.ts'
import { readConfigSection, readConfigValue } from '../../reading/config.ts'
import { type EditLog, mapOffsetThroughEdits, replaceAndRecord } from '../../reading/edits.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import type { LabelText, LinkSpec, SubgraphMembersOrDirection } from '../flowchart/flowDiagramModel.ts'
import type { FlowToken, FlowTokens } from '../flowchart/flowLexer.ts'
import { FlowParser, type ParsedVertex, type VertexMetadataBlock } from '../flowchart/flowParser.ts'
import { agentflowGraphOf } from './agentflowGraph.ts'
import type { SourceOffsetRange } from './elementSourcePositions.ts'
import { lexAgentflow } from './lexAgentflow.ts'
import { AgentflowModel } from './model.ts'
import { parseAgentflowLink } from './parseAgentflowLink.ts'

export function parseAgentflow(
  text: string,
  config: DiagramConfig,
  title: string | undefined,
  lineOffset: number,
  { maxEdges }: ParseLimits,
): AgentflowModel {
  const direction = readConfigValue(config, 'direction')
  const model = new AgentflowModel({
    inheritDir: readConfigValue(readConfigSection(config, 'flowchart'), 'inheritDir') === true,
    ...(typeof direction === 'string' && { direction }),
    maxEdges,
    source: text,
    lineOffset,
  })
  if (title) model.title = title
  const edits: EditLog = []
  // Remove spaces after the closing brace of metadata. Record these edits, so that errors can refer to the original
  // text.
  const normalized = replaceAndRecord(text, /\}([^\S\n]+)\n/g, edits, () => '}\n')
  const tokens = lexAgentflow(normalized)
  const toSourceOffset = (offset: number) => mapOffsetThroughEdits(edits[0]!, offset)
  const cursor: TokenCursor<FlowToken> = new TokenCursor<FlowToken>('agentflow', text, tokens, {
    toSourceOffset: () => toSourceOffset(errorOffset(normalized, tokens, cursor.index)),
  })
  new AgentflowParser(cursor, model, (first, last) => ({
    start: toSourceOffset(tokens.starts[first]!),
    end: toSourceOffset(tokens.ends[last]!),
  })).parseDocument()
  // Create the graph now, so that callers that only parse the text also get the diagnostics about shapes.
  agentflowGraphOf(model, config)
  return model
}

const FILLER_TOKENS: ReadonlySet<FlowToken> = new Set<FlowToken>(['COMMENT', 'NEWLINE', 'SPACE', 'EOF'])

/**
 * Returns the offset for a syntax error at this token. If the text ended too early, this is the end of its last
 * statement.
 */
function errorOffset(text: string, { kinds, starts }: FlowTokens, index: number): number {
  if (kinds[index] !== 'EOF' && kinds[index] !== '$end') return starts[index]!
  let at = index
  while (at > 0 && FILLER_TOKENS.has(kinds[at - 1]!)) at--
  return text.slice(0, starts[at]).trimEnd().length
}

/** A flow or a list of global nodes whose "end" hasn't been parsed yet. */
interface OpenBlock extends BlockHeader {
  isGlobal: boolean
  /** Index of the block's first token. */
  keywordIndex: number
  outerItems: SubgraphMembersOrDirection[] | null
}

interface BlockHeader {
  id?: LabelText
  title?: LabelText
  data?: VertexMetadataBlock
}

class AgentflowParser extends FlowParser<AgentflowModel> {
  private readonly openBlocks: OpenBlock[] = []
  private readonly rangeOf: (first: number, last: number) => SourceOffsetRange

  protected readonly expected = {
    header: "'GRAPH', 'SPACE', 'NEWLINE', 'COMMENT'",
    afterDirection: "'COMMENT', 'SEMI', 'NEWLINE', 'SPACE'",
    statement:
      "'COMMENT', 'SEMI', 'NEWLINE', 'SPACE', 'EOF', 'flow', 'global', 'connector', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'STYLE', 'LINKSTYLE', 'CLASSDEF', 'CLASS', 'CLICK', 'NODE_STRING'",
    statementEnd: "'COMMENT', 'SEMI', 'NEWLINE', 'EOF'",
  }

  /** `rangeOf` returns where the tokens from `first` to `last` are in the original text. */
  constructor(
    cursor: TokenCursor<FlowToken>,
    model: AgentflowModel,
    rangeOf: (first: number, last: number) => SourceOffsetRange,
  ) {
    super(cursor, model)
    this.rangeOf = rangeOf
  }

  protected hasOpenGroup(): boolean {
    return this.openBlocks.length > 0
  }

  protected tryParseOwnStatement(): boolean {
    if (this.tokenKind === 'connector') this.parseConnector()
    else if (this.tokenKind === 'flow' || this.tokenKind === 'global') this.parseBlockStart()
    else return false
    return true
  }

  private parseBlockStart(): void {
    const { cursor } = this
    const keywordIndex = cursor.index
    const isGlobal = cursor.take().startsWith('global')
    const header =
      isGlobal || this.isAtStatementEnd()
        ? {}
        : this.parseBlockHeader(`'SPACE', ${this.expected.statementEnd}`)
    this.expectStatementEnd()
    this.openBlocks.push({ ...header, isGlobal, keywordIndex, outerItems: this.items })
    this.items = []
  }

  /** Parses the id, title and metadata of a block, up to the end of the statement. */
  private parseBlockHeader(expected: string): BlockHeader {
    this.cursor.expect('SPACE', expected)
    const id = this.parseSubgraphName()
    const title = this.parseSubgraphTitle() ?? { text: '', type: 'text' }
    const data = this.parseVertexMetadataBlock()
    if (!this.isAtStatementEnd()) this.cursor.fail(`${this.expected.statementEnd}, 'SHAPE_DATA'`)
    return { id, title, ...(data && { data }) }
  }

  protected tryCloseGroup(): boolean {
    const { cursor, model } = this
    const closed = this.openBlocks.pop()
    if (!closed) return false
    const end = cursor.index
    cursor.take()
    const items = this.items ?? []
    this.items = closed.outerItems
    if (closed.isGlobal) {
      model.addGlobal(items)
      return true
    }
    const id = model.addSubGraph(closed.id, items, closed.title)
    this.addMetadata(id, closed.data)
    const { start } = this.rangeOf(closed.keywordIndex, closed.keywordIndex)
    model.sourcePositions.addMapping(closed.id?.text.trim() ?? '', 'subgraph', {
      start,
      end: this.rangeOf(end, end).end,
    })
    this.items?.push(id)
    return true
  }

  private parseConnector(): void {
    const { cursor, model } = this
    const keywordIndex = cursor.index
    cursor.take()
    const { id: idText, title, data } = this.parseBlockHeader("'SPACE'")
    const end = cursor.index
    this.expectStatementEnd()
    const id = model.addConnector(idText!, title)
    this.addMetadata(id, data)
    model.sourcePositions.addMapping(id, 'connector', this.rangeOf(keywordIndex, end))
    this.items?.push(id)
  }

  private addMetadata(id: string, data: VertexMetadataBlock | undefined): SourceOffsetRange | undefined {
    if (!data) return undefined
    const range = this.rangeOf(data.first, data.last)
    this.model.addMetadata(id, data.text, range)
    return range
  }

  protected addVertex({ id, label, shape, props }: ParsedVertex, first: number): void {
    this.model.addVertex(id, label, shape, props)
    this.model.sourcePositions.addVertexMapping(id, shape, this.rangeOf(first, this.cursor.index - 1))
  }

  protected addVertexMetadataBlock(id: string, data: VertexMetadataBlock): void {
    const range = this.addMetadata(id, data)
    if (range) this.model.sourcePositions.extendVertexMapping(id, range)
  }

  protected addLink(startIds: string[], endIds: string[], spec: LinkSpec, first: number): void {
    this.model.addLink(startIds, endIds, spec)
    // The mapping of a link has the ids of its targets, not the id of the edge.
    const id = endIds.filter(Boolean).join('>') || 'edge'
    this.model.sourcePositions.addMapping(id, 'edge', this.rangeOf(first, this.cursor.index - 1))
  }

  protected destructLink(linkToParse: string, partBeforeLabel?: string) {
    return parseAgentflowLink(linkToParse, partBeforeLabel)
  }
}
