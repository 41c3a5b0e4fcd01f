// From the text of a flowchart or a swimlane diagram to its model.
import type { ParseLimits } from '../../contract/definition.ts'
import type { DiagramConfig } from '../../contract/options.ts'
import { configSection, configValue } from '../../reading/config.ts'
import { type EditCollector, mapOffsetThroughEdits, replaceRecorded } from '../../reading/edits.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import type { FlowToken } from './flowLexer.ts'
import type { LabelText, LinkSpec, SubgraphItem } from './flowModel.ts'
import { FlowParser, type ShapeData, type WrittenVertex } from './flowParser.ts'
import { lexFlowchart } from './lexFlowchart.ts'
import { destructLink } from './links.ts'
import { FlowchartModel } from './model.ts'

export function parseFlowchart(
  text: string,
  config: DiagramConfig,
  title: string | undefined,
  { maxEdges }: ParseLimits,
): FlowchartModel {
  const inheritDir = configValue(configSection(config, 'flowchart'), 'inheritDir') === true
  const model = new FlowchartModel({ inheritDir, maxEdges })
  if (title) model.title = title
  const edits: EditCollector = []
  // Node data may end its line with blanks.
  const normalised = replaceRecorded(text, /\}(\s*)\n/g, edits, () => '}\n')
  const cursor = new TokenCursor<FlowToken>('flowchart', text, lexFlowchart(normalised), {
    placeOf: start => mapOffsetThroughEdits(edits[0]!, start),
  })
  new FlowchartParser(cursor, model).document()
  return model
}

/** A body whose "end" is still to come. */
interface OpenSubgraph {
  id?: LabelText
  title?: LabelText
  /** What the body around it holds so far; null outside of all subgraphs. */
  around: SubgraphItem[] | null
}

class FlowchartParser extends FlowParser<FlowchartModel> {
  private readonly open: OpenSubgraph[] = []

  protected readonly expected = {
    header: "'GRAPH', 'SPACE', 'NEWLINE'",
    afterDirection: "'SEMI', 'NEWLINE', 'SPACE'",
    statement:
      "'SEMI', 'NEWLINE', 'SPACE', 'EOF', 'subgraph', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'STYLE', 'LINKSTYLE', 'CLASSDEF', 'CLASS', 'CLICK', 'NODE_STRING'",
    statementEnd: "'SEMI', 'NEWLINE', 'EOF'",
  }

  protected hasOpenGroup(): boolean {
    return this.open.length > 0
  }

  protected ownStatement(): boolean {
    const { cursor } = this
    if (!cursor.accept('subgraph')) return false
    const header: OpenSubgraph = { around: this.items }
    if (this.endsStatement()) cursor.take()
    else {
      cursor.expect('SPACE', "'SPACE', 'SEMI', 'NEWLINE', 'EOF'")
      header.id = this.groupName()
      header.title = this.groupTitle() ?? header.id
      this.endStatement(`${this.expected.statementEnd}, 'SQS'`)
    }
    this.open.push(header)
    this.items = []
    return true
  }

  protected closeGroup(): boolean {
    const closed = this.open.pop()
    if (!closed) return false
    this.cursor.take()
    const id = this.model.addSubGraph(closed.id, this.items ?? [], closed.title)
    this.items = closed.around
    this.items?.push(id)
    return true
  }

  protected addVertex({ id, label, shape }: WrittenVertex): void {
    this.model.addVertex(id, label, shape)
  }

  protected addShapeData(id: string, { text }: ShapeData): void {
    this.model.addVertex(id, undefined, undefined, undefined, text)
  }

  protected addLink(starts: string[], ends: string[], spec: LinkSpec): void {
    this.model.addLink(starts, ends, spec)
  }

  protected destructLink(written: string, opening?: string) {
    return destructLink(written, opening)
  }

  /** Words for those who hear the diagram count as members where they stand in a subgraph. */
  protected override addAccessibleText(text: string): void {
    this.items?.push(text)
  }
}
