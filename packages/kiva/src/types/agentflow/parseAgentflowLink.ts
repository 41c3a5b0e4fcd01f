// Parses the links of agent flows: "-->" leads to the next step, "--x" leads to the step after a failure, and "-.-" is
// a reference.
import type { FlowEdgeAttributes } from '../flowchart/flowDiagramModel.ts'

const ARROW_TYPE_BY_CHAR = new Map([
  ['x', 'arrow_cross'],
  ['>', 'arrow_point'],
])

const EDGE_SEMANTICS = new Map<string, FlowEdgeAttributes['edgeSemantic']>([
  ['arrow_point normal', 'sequence'],
  ['arrow_cross normal', 'failure'],
  ['arrow_open dotted', 'reference'],
])

/** For a link with a label, such as "-- text -->", `partBeforeLabel` is "--" and `arrowText` is "-->". */
export function parseAgentflowLink(arrowText: string, partBeforeLabel?: string): FlowEdgeAttributes {
  const text = arrowText.trim()
  const type = ARROW_TYPE_BY_CHAR.get(text.at(-1) ?? '') ?? 'arrow_open'
  const hasNoArrow = text.endsWith('-') || text.endsWith('.')
  const line = hasNoArrow ? text : text.slice(0, -1)
  const dots = line.split('.').length - 1
  const stroke = dots > 0 ? 'dotted' : 'normal'
  if (partBeforeLabel !== undefined && partBeforeLabel.includes('.') !== dots > 0)
    return { type: 'INVALID', stroke: 'INVALID' }
  const edgeSemantic = EDGE_SEMANTICS.get(`${type} ${stroke}`)
  return { type, stroke, length: dots || line.length - 1, ...(edgeSemantic && { edgeSemantic }) }
}
