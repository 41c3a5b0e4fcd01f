// The words and links of flowcharts.
import { FLOW_KEYWORDS, type FlowDialect, type FlowTokens, lexFlow } from './flowLexer.ts'

const LINK = {
  normalEdge: /[xo<]?--+[-xo>]\s*/y,
  thickEdge: /[xo<]?==+[=xo>]\s*/y,
  dottedEdge: /[xo<]?-?\.+-[xo>]?\s*/y,
}

const FLOWCHART: FlowDialect = {
  headers: ['swimlane-beta', 'flowchart-elk', 'flowchart', 'graph'],
  keywords: [...FLOW_KEYWORDS, ['subgraph', 'subgraph'], ['end', 'end', /\s*/y]],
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
