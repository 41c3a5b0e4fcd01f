// Parses a flowchart or swimlane diagram into its model.
import type { ParseLimits } from '../../contract/diagramDefinition.ts'
import type { DiagramConfig } from '../../contract/options.ts'
import { readConfigSection, readConfigValue } from '../../reading/config.ts'
import { type EditLog, mapOffsetThroughEdits, replaceAndRecord } from '../../reading/edits.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { FlowchartModel } from './flowchartModel.ts'
import type { LabelText, LinkSpec, SubgraphMembersOrDirection } from './flowDiagramModel.ts'
import type { FlowToken } from './flowLexer.ts'
import { FlowParser, type ParsedVertex, type VertexMetadataBlock } from './flowParser.ts'
import { lexFlowchart } from './lexFlowchart.ts'
import { destructLink } from './parseFlowchartLink.ts'

/**
 * Parses a text into a `FlowchartModel`: the text is normalized, split into tokens, and walked by
 * `FlowchartParser`, whose hooks write to the model. Nesting is kept on a stack. Opening a
 * subgraph saves the current list of members and starts an empty one. Its "end" hands the finished
 * list to the model, restores the saved list and adds the new id to it. Inner subgraphs therefore
 * reach the model before the ones around them.
 */
export function parseFlowchart(
  text: string,
  config: DiagramConfig,
  title: string | undefined,
  { maxEdges }: ParseLimits,
): FlowchartModel {
  // Only the boolean `true` turns this on. A string such as "true" doesn't.
  const inheritDir = readConfigValue(readConfigSection(config, 'flowchart'), 'inheritDir') === true
  const model = new FlowchartModel({ inheritDir, maxEdges })
  if (title) model.title = title
  const edits: EditLog = []
  // Remove spaces after the closing brace of node data. Record these edits, so that errors can refer to the original
  // text.
  const normalizedText = replaceAndRecord(text, /\}(\s*)\n/g, edits, () => '}\n')
  // The tokens come from the normalized text, but the cursor holds the original. The mapping links
  // the two and needs `edits[0]`, so the replacement has to run first.
  const cursor = new TokenCursor<FlowToken>('flowchart', text, lexFlowchart(normalizedText), {
    toSourceOffset: start => mapOffsetThroughEdits(edits[0]!, start),
  })
  new FlowchartParser(cursor, model).parseDocument()
  return model
}

/** A subgraph whose "end" hasn't been parsed yet. */
interface OpenSubgraph {
  id?: LabelText
  title?: LabelText
  /** Content of the enclosing subgraph so far, or null if there is none. */
  outerItems: SubgraphMembersOrDirection[] | null
}

class FlowchartParser extends FlowParser<FlowchartModel> {
  /**
   * The innermost open subgraph is last, which is the one that the next "end" closes.
   */
  private readonly openSubgraphs: OpenSubgraph[] = []

  protected readonly expected = {
    header: "'GRAPH', 'SPACE', 'NEWLINE'",
    afterDirection: "'SEMI', 'NEWLINE', 'SPACE'",
    statement:
      "'SEMI', 'NEWLINE', 'SPACE', 'EOF', 'subgraph', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'STYLE', 'LINKSTYLE', 'CLASSDEF', 'CLASS', 'CLICK', 'NODE_STRING'",
    statementEnd: "'SEMI', 'NEWLINE', 'EOF'",
  }

  protected hasOpenGroup(): boolean {
    return this.openSubgraphs.length > 0
  }

  protected tryParseOwnStatement(): boolean {
    const { cursor } = this
    if (!cursor.accept('subgraph')) return false
    // Saved before `items` is replaced below. Otherwise the members of the enclosing subgraph
    // would be lost.
    const header: OpenSubgraph = { outerItems: this.items }
    // A bare "subgraph" has neither id nor title, and the model receives undefined for both.
    if (this.isAtStatementEnd()) cursor.take()
    else {
      cursor.expect('SPACE', "'SPACE', 'SEMI', 'NEWLINE', 'EOF'")
      header.id = this.parseSubgraphName()
      // Without a title of its own, `subgraph one` is titled "one".
      header.title = this.parseSubgraphTitle() ?? header.id
      this.expectStatementEnd(`${this.expected.statementEnd}, 'SQS'`)
    }
    this.openSubgraphs.push(header)
    this.items = []
    return true
  }

  protected tryCloseGroup(): boolean {
    // If nothing is open, the token isn't consumed and the caller gets to decide about it.
    const closed = this.openSubgraphs.pop()
    if (!closed) return false
    this.cursor.take()
    const id = this.model.addSubGraph(closed.id, this.items ?? [], closed.title)
    // The list is restored before the id is added, so that the id lands in the enclosing subgraph
    // and not in its own members. At the top level the list is null and nothing is added.
    this.items = closed.outerItems
    this.items?.push(id)
    return true
  }

  protected addVertex({ id, label, shape }: ParsedVertex): void {
    this.model.addVertex(id, label, shape)
  }

  protected addVertexMetadataBlock(id: string, { text }: VertexMetadataBlock): void {
    // Passing undefined for the styles selects the empty default, so a data block adds no styles.
    this.model.addVertex(id, undefined, undefined, undefined, text)
  }

  protected addLink(startIds: string[], endIds: string[], spec: LinkSpec): void {
    this.model.addLink(startIds, endIds, spec)
  }

  protected destructLink(linkToParse: string, partBeforeLabel?: string) {
    return destructLink(linkToParse, partBeforeLabel)
  }

  /** Inside a subgraph, accessible titles and descriptions also count as members. */
  protected override onAccessibilityText(text: string): void {
    this.items?.push(text)
  }
}
