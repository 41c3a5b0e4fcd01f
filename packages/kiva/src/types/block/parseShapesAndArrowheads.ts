// Translates the brackets around labels into types of blocks, and the characters of links into line styles and
// arrowheads.
import type { BlockDiagramEdge } from './blockDiagramElements.ts'

const TYPE_BY_BRACKETS = new Map([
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

/** Returns the block type for the brackets before and after a label, such as "[()]". */
export function typeStr2Type(shapeBrackets: string): string {
  return TYPE_BY_BRACKETS.get(shapeBrackets) ?? 'na'
}

/** Returns the type of the arrowhead at the end of a link, or an empty string if there is none. */
export function edgeStrToEdgeData(linkWithOptionalEndArrowhead: string): string {
  return arrowTypeOf(linkWithOptionalEndArrowhead.trim().at(-1), '>') ?? ''
}

/** Returns the type of the arrowhead at the start of a link, or "arrow_open" if there is none. */
export function edgeStrToEdgeStartData(linkWithOptionalStartArrowhead: string): string {
  return arrowTypeOf(linkWithOptionalStartArrowhead.trim()[0], '<') ?? 'arrow_open'
}

function arrowTypeOf(char: string | undefined, point: '<' | '>'): string | undefined {
  if (char === 'x') return 'arrow_cross'
  if (char === 'o') return 'arrow_circle'
  return char === point ? 'arrow_point' : undefined
}

export function edgeStrToThickness(linkText: string): BlockDiagramEdge['thickness'] {
  return linkText.includes('==') ? 'thick' : 'normal'
}

export function edgeStrToPattern(linkText: string): BlockDiagramEdge['pattern'] {
  return linkText.includes('.-') ? 'dotted' : 'solid'
}
