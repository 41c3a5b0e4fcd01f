// Parses links such as "-->", "-. text .->" or "<==>".
import type { FlowEdgeAttributes } from './flowDiagramModel.ts'

const INVALID_LINK: FlowEdgeAttributes = { type: 'INVALID', stroke: 'INVALID' }

/**
 * For the last character of a link: the type of its arrowhead, and the first character if the link has one at both
 * ends.
 */
const END_MARKS = new Map([
  ['x', ['arrow_cross', 'x']],
  ['>', ['arrow_point', '<']],
  ['o', ['arrow_circle', 'o']],
] as const)

const START_MARKS = new Map([
  ['<', 'arrow_point'],
  ['x', 'arrow_cross'],
  ['o', 'arrow_circle'],
])

/** For a link with a text, such as "-- text -->", `partBeforeLabel` is "--" and `linkToParse` is "-->". */
export function destructLink(linkToParse: string, partBeforeLabel?: string): FlowEdgeAttributes {
  const text = linkToParse.trim()
  let body = text.slice(0, -1)
  let type = 'arrow_open'
  const mark = END_MARKS.get(text.at(-1) as 'x')
  if (mark) {
    type = mark[0]
    if (text.startsWith(mark[1])) {
      type = `double_${type}`
      body = body.slice(1)
    }
  }
  const dots = body.split('.').length - 1
  const stroke =
    dots > 0 ? 'dotted' : body.startsWith('=') ? 'thick' : body.startsWith('~') ? 'invisible' : 'normal'
  // Each additional dot or line character makes the link longer by one rank.
  const closing = { type, stroke, length: dots || body.length - 1 }
  return partBeforeLabel === undefined ? closing : combineParts(partBeforeLabel.trim(), closing)
}

function combineParts(opening: string, closing: FlowEdgeAttributes): FlowEdgeAttributes {
  const type = START_MARKS.get(opening[0] ?? '') ?? 'arrow_open'
  const stroke = opening.includes('=') ? 'thick' : opening.includes('.') ? 'dotted' : 'normal'
  if (stroke !== closing.stroke) return INVALID_LINK
  if (type === 'arrow_open') return closing
  return type === closing.type ? { ...closing, type: `double_${type}` } : INVALID_LINK
}
