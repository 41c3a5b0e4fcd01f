// What the signs around a label and the signs of a link say.
import type { BlockEdge } from './records.ts'

/**
 * Each key is the opening signs joined directly to the closing signs, without the label between
 * them.
 */
const TYPES = new Map([
  ['[]', 'square'],
  ['()', 'round'],
  ['(())', 'circle'],
  ['>]', 'rect_left_inv_arrow'],
  ['{}', 'diamond'],
  ['{{}}', 'hexagon'],
  ['([])', 'stadium'],
  ['[[]]', 'subroutine'],
  ['[()]', 'cylinder'],
  ['((()))', 'doublecircle'],
  ['[//]', 'lean_right'],
  ['[\\\\]', 'lean_left'],
  ['[/\\]', 'trapezoid'],
  ['[\\/]', 'inv_trapezoid'],
  ['<[]>', 'block_arrow'],
])

/** The signs before and after the label. */
export function typeStr2Type(signs: string): string {
  return TYPES.get(signs) ?? 'na'
}

/**
 * Only the last character after trimming counts: `--x` gives `arrow_cross`, while `---` has no
 * head and gives an empty text.
 */
export function edgeStrToEdgeData(link: string): string {
  return headOf(link.trim().at(-1), '>') ?? ''
}

/**
 * Unlike at the end, a missing head gives `arrow_open` here, also for an empty link.
 */
export function edgeStrToEdgeStartData(link: string): string {
  return headOf(link.trim()[0], '<') ?? 'arrow_open'
}

/**
 * `x` and `o` count at both ends, but a point only if it faces outwards.
 */
function headOf(sign: string | undefined, point: '<' | '>'): string | undefined {
  if (sign === 'x') return 'arrow_cross'
  if (sign === 'o') return 'arrow_circle'
  return sign === point ? 'arrow_point' : undefined
}

export function edgeStrToThickness(link: string): BlockEdge['thickness'] {
  return link.includes('==') ? 'thick' : 'normal'
}

/**
 * A dot directly before a dash is enough, as in `-.->`.
 */
export function edgeStrToPattern(link: string): BlockEdge['pattern'] {
  return link.includes('.-') ? 'dotted' : 'solid'
}
