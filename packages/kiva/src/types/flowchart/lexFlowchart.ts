// Splits flowcharts and swimlane diagrams into tokens.
import { type FlowDialect, type FlowTokens, groupKeywordsByFirstLetter, lexFlow } from './flowLexer.ts'

/**
 * Describes the link strokes and keywords of flowcharts as data, and leaves the scanning to
 * `lexFlow`. The patterns are sticky, so each matches only at the current position. The three
 * patterns here serve both as complete links and as the ends of links that carry a text.
 */
const LINK_PATTERNS = {
  normalEdge: /[xo<]?--+[-xo>]\s*/y,
  thickEdge: /[xo<]?==+[=xo>]\s*/y,
  dottedEdge: /[xo<]?-?\.+-[xo>]?\s*/y,
}

/**
 * A complete link is listed before the opening of one with a text, because `-->` also begins with
 * `--`. In `-- text` the complete pattern fails at the space, which leaves the opening.
 */
const FLOWCHART_DIALECT: FlowDialect = {
  keywords: groupKeywordsByFirstLetter(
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
      [
        [LINK_PATTERNS.normalEdge],
        [/[xo<]?--\s*/y, 'normalEdge'],
        [LINK_PATTERNS.dottedEdge],
        [/[xo<]?-\.\s*/y, 'dottedEdge'],
      ],
    ],
    ['=', [[LINK_PATTERNS.thickEdge], [/[xo<]?==\s*/y, 'thickEdge']]],
    ['.', [[LINK_PATTERNS.dottedEdge]]],
  ]),
  linkEnds: LINK_PATTERNS,
  linkMarks: 'xo<',
  invisibleLink: /~~~+\s*/y,
  blanks: /[^\S\n\r]+/y,
  hasComments: false,
}

export function lexFlowchart(text: string): FlowTokens {
  return lexFlow(text, FLOWCHART_DIALECT)
}
