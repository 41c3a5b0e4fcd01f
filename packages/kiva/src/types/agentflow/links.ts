// What the strokes of an agent flow's link say: "-->" comes next, "--x" when it fails, "-.-" refers to something.
import type { LinkKind } from '../flowchart/flowModel.ts'

const TYPES = new Map([
  ['x', 'arrow_cross'],
  ['>', 'arrow_point'],
])

const MEANINGS = new Map<string, LinkKind['edgeSemantic']>([
  ['arrow_point normal', 'sequence'],
  ['arrow_cross normal', 'failure'],
  ['arrow_open dotted', 'reference'],
])

/** `opening` is the first part of a link whose text stands between two. */
export function destructAgentflowLink(written: string, opening?: string): LinkKind {
  const text = written.trim()
  const type = TYPES.get(text.at(-1) ?? '') ?? 'arrow_open'
  const isOpen = text.endsWith('-') || text.endsWith('.')
  const line = isOpen ? text : text.slice(0, -1)
  const dots = line.split('.').length - 1
  const stroke = dots > 0 ? 'dotted' : 'normal'
  if (opening !== undefined && opening.includes('.') !== dots > 0)
    return { type: 'INVALID', stroke: 'INVALID' }
  const edgeSemantic = MEANINGS.get(`${type} ${stroke}`)
  return { type, stroke, length: dots || line.length - 1, ...(edgeSemantic && { edgeSemantic }) }
}
