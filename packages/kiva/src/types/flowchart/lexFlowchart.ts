// The words and links of flowcharts.
import { type FlowDialect, type FlowTokens, keywordsOf, lexFlow } from './flowLexer.ts'

const LINK = {
  normalEdge: /[xo<]?--+[-xo>]\s*/y,
  thickEdge: /[xo<]?==+[=xo>]\s*/y,
  dottedEdge: /[xo<]?-?\.+-[xo>]?\s*/y,
}

const FLOWCHART: FlowDialect = {
  keywords: keywordsOf(
    ['swimlane-beta', 'GRAPH'],
    ['flowchart-elk', 'GRAPH'],
    ['flowchart', 'GRAPH'],
    ['graph', 'GRAPH'],
    ['subgraph', 'subgraph'],
    ['end', 'end', /\s*/y],
  ),
  links: new Map([
    [
      '-',
      [[LINK.normalEdge], [/[xo<]?--\s*/y, 'normalEdge'], [LINK.dottedEdge], [/[xo<]?-\.\s*/y, 'dottedEdge']],
    ],
    ['=', [[LINK.thickEdge], [/[xo<]?==\s*/y, 'thickEdge']]],
    ['.', [[LINK.dottedEdge]]],
  ]),
  linkEnds: LINK,
  linkMarks: 'xo<',
  invisibleLink: /~~~+\s*/y,
  blanks: /[^\S\n\r]+/y,
  hasComments: false,
}

export function lexFlowchart(text: string): FlowTokens {
  return lexFlow(text, FLOWCHART)
}
