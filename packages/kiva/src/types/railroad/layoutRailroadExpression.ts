// Calculates the size of each box in a grammar rule, from the innermost to the outermost. The track enters a box at its
// left edge, and leaves it at its right edge at the same height.
import { ITALIC_BIT, MONOSPACE_BIT } from '../../drawing/styleBits.ts'
import { railroadDisplayText, repeatLabel } from './railroadLabels.ts'
import type { RailroadExpression } from './railroadModel.ts'
import { type RailroadMetrics, roundUpToEven } from './railroadSizes.ts'
import { expressionChildren, walkExpressionTree } from './walkExpressionTree.ts'

type LeafKind = 'terminal' | 'nonterminal' | 'special'

export interface RailroadBox {
  /** A "stack" is a sequence that is split into several rows. */
  kind: LeafKind | 'row' | 'choice' | 'optional' | 'loop' | 'stack'
  width: number
  /** Height above the track (`up`) and below it (`down`). */
  up: number
  down: number
  kids: readonly RailroadBox[]
  /** The text of a leaf, or how often a loop may repeat. */
  text: string
  /** Name of the rule that a nonterminal refers to, exactly as in the grammar. */
  id: string
  /**
   * Distance between the track and the second line of a box: the bypass above an optional part, or the way back below a
   * loop.
   */
  reach: number
}

export const REPEAT_LABEL_FONT_SIZE = 12
const COUNT_SPACE = 18
const ARROW_SPACE = 4.5
const MIN_ROW_WIDTH = 40

const EMPTY_BOX = { kids: [], text: '', id: '', reach: 0 }

export function layoutRailroadExpression(
  root: RailroadExpression,
  metrics: RailroadMetrics,
  maxWidth = Infinity,
): RailroadBox {
  const maxWidths = maxWidth === Infinity ? undefined : findMaxWidths(root, maxWidth, metrics.arc)
  return walkExpressionTree<RailroadExpression, RailroadBox>(root, expressionChildren, (node, kids) => {
    switch (node.type) {
      case 'terminal':
        return terminalBox(node.value, metrics)
      case 'nonterminal':
        return leafBox('nonterminal', railroadDisplayText(node.name), 0, metrics, node.name)
      case 'special':
        return leafBox('special', `? ${railroadDisplayText(node.text)} ?`, ITALIC_BIT, metrics)
      case 'sequence':
        return sequenceBox(kids, metrics, maxWidths?.get(node) ?? Infinity)
      case 'choice':
        return choiceBox(kids, metrics)
      case 'optional':
        return optionalBox(kids[0]!, metrics)
      case 'repetition':
        return repetitionBox(kids[0]!, node.min, node.max, metrics)
    }
  })
}

/** Returns how wide each node may be, so that the complete rule fits. */
function findMaxWidths(
  root: RailroadExpression,
  maxWidth: number,
  arc: number,
): Map<RailroadExpression, number> {
  const maxWidths = new Map([[root, maxWidth]])
  // The loop also visits entries that are added to the Map while it runs.
  for (const [node, availableWidth] of maxWidths) {
    const childWidth = Math.max(MIN_ROW_WIDTH, availableWidth - overheadInArcs(node) * arc)
    for (const child of expressionChildren(node)) maxWidths.set(child, childWidth)
  }
  return maxWidths
}

/** Returns the width that the lines around the children need, as a multiple of `arc`. */
function overheadInArcs(node: RailroadExpression): number {
  if (node.type === 'choice' || node.type === 'optional') return 4
  return node.type === 'repetition' && node.min > 0 ? 2 : 6
}

function leafBox(
  kind: LeafKind,
  text: string,
  style: number,
  { measurer, size, padding, height }: RailroadMetrics,
  id = '',
): RailroadBox {
  const width = Math.max(height, roundUpToEven(measurer.width(text, size, style) + 2 * padding))
  return { ...EMPTY_BOX, kind, width, up: height / 2, down: height / 2, text, id }
}

function terminalBox(value: string, metrics: RailroadMetrics): RailroadBox {
  const text = railroadDisplayText(value)
  return leafBox('terminal', /^ +$/.test(text) ? '␣'.repeat(text.length) : text, MONOSPACE_BIT, metrics)
}

function rowBox(kids: readonly RailroadBox[], { gap }: RailroadMetrics): RailroadBox {
  const row = { ...EMPTY_BOX, kind: 'row' as const, width: gap * (kids.length - 1), up: 0, down: 0, kids }
  for (const { width, up, down } of kids) {
    row.width += width
    row.up = Math.max(row.up, up)
    row.down = Math.max(row.down, down)
  }
  return row
}

function sequenceBox(kids: readonly RailroadBox[], metrics: RailroadMetrics, maxWidth: number): RailroadBox {
  const singleRow = rowBox(kids, metrics)
  if (singleRow.width <= maxWidth || kids.length < 2) return singleRow
  const rows = splitIntoRows(kids, metrics.gap, Math.max(MIN_ROW_WIDTH, maxWidth - 6 * metrics.arc))
  if (rows.length < 2) return singleRow
  const boxes = rows.map(row => rowBox(row, metrics))
  const { offsets, down } = placeRows(boxes, metrics)
  const width = boxes.reduce((widest, row) => Math.max(widest, row.width), 0) + 6 * metrics.arc
  return { ...EMPTY_BOX, kind: 'stack', width, up: boxes[0]!.up, down: offsets.at(-1)! + down, kids: boxes }
}

function splitIntoRows(kids: readonly RailroadBox[], gap: number, maxWidth: number): RailroadBox[][] {
  const rows: RailroadBox[][] = []
  let rowWidth = Infinity
  for (const kid of kids) {
    if (rowWidth + gap + kid.width > maxWidth) {
      rows.push([kid])
      rowWidth = kid.width
    } else {
      rows.at(-1)!.push(kid)
      rowWidth += gap + kid.width
    }
  }
  return rows
}

/** Vertical space between two rows of a stack. The track runs back to the left in this space. */
export const gapBetweenStackedRows = ({ sep, arc }: RailroadMetrics) => Math.max(sep, 2 * arc)

/**
 * Returns how far the track of each row is below that of the first row (`offsets`), and how far the last row extends
 * below its own track (`down`).
 */
export function placeRows(
  rows: readonly RailroadBox[],
  metrics: RailroadMetrics,
): { offsets: number[]; down: number } {
  const offsets: number[] = []
  let offset = 0
  let down = 0
  for (const row of rows) {
    if (offsets.length > 0) offset += down + gapBetweenStackedRows(metrics) + row.up
    offsets.push(offset)
    down = row.down
  }
  return { offsets, down }
}

/** Like `placeRows`, but for the alternatives of a choice. */
export function placeAlternatives(
  kids: readonly RailroadBox[],
  { sep, arc }: RailroadMetrics,
): { offsets: number[]; down: number } {
  const offsets: number[] = []
  let offset = 0
  let down = 0
  for (const kid of kids) {
    if (offsets.length > 0) offset = Math.max(2 * arc, offset + down + sep + kid.up)
    offsets.push(offset)
    down = kid.down
  }
  return { offsets, down }
}

function choiceBox(kids: readonly RailroadBox[], metrics: RailroadMetrics): RailroadBox {
  const { offsets, down } = placeAlternatives(kids, metrics)
  const width = kids.reduce((widest, kid) => Math.max(widest, kid.width), 0) + 4 * metrics.arc
  return { ...EMPTY_BOX, kind: 'choice', width, up: kids[0]!.up, down: offsets.at(-1)! + down, kids }
}

function optionalBox(kid: RailroadBox, { sep, arc }: RailroadMetrics): RailroadBox {
  const reach = Math.max(kid.up + sep, 2 * arc)
  const width = kid.width + 4 * arc
  return { ...EMPTY_BOX, kind: 'optional', width, up: reach, down: kid.down, kids: [kid], reach }
}

function repetitionBox(kid: RailroadBox, min: number, max: number, metrics: RailroadMetrics): RailroadBox {
  if (min === 1 && max === 1) return kid
  const { measurer, sep, arc } = metrics
  const text = repeatLabel(min, max)
  const labelWidth = text ? roundUpToEven(measurer.width(text, REPEAT_LABEL_FONT_SIZE, 0)) : 0
  const reach = Math.max(kid.down + sep, 2 * arc)
  const loop: RailroadBox = {
    ...EMPTY_BOX,
    kind: 'loop',
    width: Math.max(kid.width, labelWidth) + 2 * arc,
    up: kid.up,
    down: reach + (text ? COUNT_SPACE : ARROW_SPACE),
    kids: [kid],
    text,
    reach,
  }
  return min === 0 ? optionalBox(loop, metrics) : loop
}
