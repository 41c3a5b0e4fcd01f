// Splits agent flows into tokens. Unlike in flowcharts, dotted links have no arrowhead, and "=" and "~" don't form
// links.
import {
  type FlowDialect,
  type FlowTokens,
  groupKeywordsByFirstLetter,
  lexFlow,
} from '../flowchart/flowLexer.ts'

const AGENTFLOW_DIALECT: FlowDialect = {
  keywords: groupKeywordsByFirstLetter(
    ['agentflow-beta', 'GRAPH'],
    ['flow', 'flow'],
    ['connector', 'connector'],
    ['global', 'global', /[ \t]*/y],
    ['end', 'end', /[ \t]*/y],
  ),
  links: new Map([['-', [[/-\.+-\s*/y], [/--+[x>]\s*/y], [/--\s*/y, 'normalEdge']]]]),
  linkEnds: { normalEdge: /--+[x>]\s*/y },
  linkMarks: '',
  blanks: /\s/y,
  hasComments: true,
}

export function lexAgentflow(text: string): FlowTokens {
  return lexFlow(text, AGENTFLOW_DIALECT)
}
