// Messages between two participants, and those to oneself.
import { path } from '../../../shapes/outlines.ts'
import type { LabelBlock } from '../../../text/label.ts'
import { ACTIVATION_STEP, LOOP_HEIGHT, LOOP_LABEL_GAP, LOOP_WIDTH } from '../layout/measures.ts'
import { type MessageRow, type ParticipantColumn, widenBounds } from '../layout/scene.ts'
import { ARROW_STYLES, BOTH_CENTRAL, MessageType } from '../messageTypes.ts'
import { FIGURE_KINDS } from '../participantKinds.ts'
import type { SequenceMessage } from '../records.ts'
import { CENTRAL_RADIUS, drawArrowHead, drawCentralDot, drawNumberBadge, headGap } from './heads.ts'
import { writeMaskedLabel } from './labels.ts'
import { crossesBoxEdge, inkBehind, type Stage } from './stage.ts'

/**
 * The arrow that creates a figure stops this far from its centre. Half the column width would not
 * do, as that also covers the label, which may be much wider than the figure.
 */
const FIGURE_REACH = 18
const LABEL_ABOVE_LINE = 4
/**
 * Twice this must fit into LOOP_HEIGHT, or the straight part between the two arcs would run
 * upwards.
 */
const LOOP_RADIUS = 6

/** The side of a participant's open activations that faces `direction`; without one its lifeline. */
export function barEdge({ x }: ParticipantColumn, open: number, direction: number): number {
  // Deeper activations shift to the right, so the right side moves out with `open` while the left
  // side stays at the outermost bar. With 3 open, the right side is x + 5 + 2 * ACTIVATION_STEP
  // and the left side is still x - 5.
  if (open === 0) return x
  return direction > 0 ? x + 5 + ACTIVATION_STEP * (open - 1) : x - 5
}

/** Where a message leaves and arrives. Its line goes on from there to the right at `out` 1, to the left at -1. */
interface MessageEnds {
  /**
   * `start` and `end` are changed on the way: first by keepOffMarks, then by writeMessage for a
   * number. Code that reads them later sees the line as drawn.
   */
  start: number
  startY: number
  startOut: number
  end: number
  endY: number
  endOut: number
}

/**
 * The reverse type marks the sender's lifeline, the plain one the receiver's.
 */
function centralMarks({ centralConnection }: SequenceMessage) {
  const isBoth = centralConnection === BOTH_CENTRAL
  return {
    isFromCentral: isBoth || centralConnection === MessageType.centralConnectionReverse,
    isToCentral: isBoth || centralConnection === MessageType.centralConnection,
  }
}

/** A line keeps off the dots on the lifelines that it joins. */
function keepOffMarks({ scene }: Stage, row: MessageRow, at: number, ends: MessageEnds): void {
  // Counts from the lifeline and replaces the end found before, since the dot is centred on the
  // lifeline and not on the side of an activation.
  const { isFromCentral, isToCentral } = centralMarks(scene.messages[at]!)
  if (isFromCentral) ends.start = scene.columns[row.a]!.x + CENTRAL_RADIUS * ends.startOut
  if (isToCentral) ends.end = scene.columns[row.b]!.x + CENTRAL_RADIUS * ends.endOut
}

/** `draw` makes the line's path between two x. Where a number stands at an end, the end moves past it. */
function writeMessage(
  stage: Stage,
  row: MessageRow,
  at: number,
  ends: MessageEnds,
  ink: string | undefined,
  draw: (from: number, to: number) => string,
): void {
  const { scene, layers } = stage
  const { columns, measures, badges } = scene
  const message = scene.messages[at]!
  const { id, type } = message
  const { dotted, head, atStart, atEnd, bottom } = ARROW_STYLES.get(type)!
  const fill = ink ?? 'var(--_l)'
  const { isFromCentral, isToCentral } = centralMarks(message)
  // The lifelines themselves, not the ends of the line: central dots sit on them, and the test for
  // box edges spans the whole way between them.
  const [from, to] = [columns[row.a]!.x, columns[row.b]!.x]
  const { startY, startOut, endY, endOut } = ends

  let number = ''
  const badge = badges[at]
  if (badge) {
    const half = badge.w / 2
    // Beside a central dot the number moves out by half its width and 2 more, so that it clears
    // the dot. In a self message it stays centred on the end.
    const aside = row.kind === 'self' ? 0 : half + 2
    // The number goes to the start, unless that has the only head. With a start at 100, `startOut`
    // 1 and a badge 20 wide, the badge is centred on 100 and the line begins at 110.
    if (atStart && !atEnd) {
      const x = ends.end + (isToCentral ? aside * endOut : 0)
      number = drawNumberBadge(badge, x, endY, measures.smallSize)
      ends.end = x + half * endOut
    } else {
      const x = ends.start + (isFromCentral ? aside * startOut : 0)
      number = drawNumberBadge(badge, x, startY, measures.smallSize)
      ends.start = x + half * startOut
    }
  }

  const { start, end } = ends
  // In a straight message `startOut` and `endOut` are opposite, so both heads get the same sign
  // here, which flips with the direction. In a self message both are 1, and the heads get opposite
  // signs.
  const side = bottom ? 1 : -1
  const gap = headGap(head)
  // The line stops short by the gap where a head stands. The ground below it runs the full length.
  const line = draw(start + (atStart ? gap * startOut : 0), end + (atEnd ? gap * endOut : 0))
  // No one ink shows on the colours of two boxes, so the line brings its own ground.
  const isLost = crossesBoxEdge(stage, Math.min(from, to), Math.max(from, to))
  // SVG paints in this order: the ground has to come before the line, and the number last.
  const content = [
    isLost ? `<path d="${draw(start, end)}" stroke="var(--_bg)" stroke-width="4"/>` : '',
    `<path d="${line}"${dotted ? ' stroke-dasharray="4 4"' : ''}/>`,
    atStart ? drawArrowHead(head, start, startY, -startOut, side * startOut, fill) : '',
    atEnd ? drawArrowHead(head, end, endY, -endOut, -side * endOut, fill) : '',
    isFromCentral ? drawCentralDot(from, startY, fill) : '',
    isToCentral ? drawCentralDot(to, endY, fill) : '',
    number,
  ]
  // The line inherits this from the group, while heads and dots are handed `fill` directly.
  const stroke = ink ? ` stroke="${ink}"` : ''
  layers.edges += `<g class="kiva-edge kiva-message" data-id="i${id}"${stroke}>${content.join('')}</g>`
}

function writeMessageLabel(stage: Stage, label: LabelBlock, at: number, x: number, y: number): void {
  const { id } = stage.scene.messages[at]!
  // Empty for a label without width, which spares drawSelfMessage a check of its own.
  const text = writeMaskedLabel(stage, label, x, y, false)
  if (text) stage.layers.edgeLabels += `<g class="kiva-edge-label" data-id="i${id}">${text}</g>`
}

/** `starting` activations of the receiver begin with this message: its line ends at the last of them. */
export function drawMessage(stage: Stage, row: MessageRow, at: number, y: number, starting: number): void {
  const { columns, measures, bounds } = stage.scene
  const [from, to] = [columns[row.a]!, columns[row.b]!]
  const direction = to.x > from.x ? 1 : -1
  const ends: MessageEnds = {
    start: barEdge(from, from.activations.length, direction),
    startY: y,
    startOut: direction,
    end: barEdge(to, to.activations.length + starting, -direction),
    endY: y,
    endOut: -direction,
  }
  // The new participant's box stands in the row, so the arrow ends 1 before its border: at x 300
  // and w 100, an arrow to the right ends at 249. This has to precede keepOffMarks, whose end at a
  // central dot takes precedence.
  if (to.createAt === at)
    ends.end = to.x - direction * (FIGURE_KINDS.has(to.kind) ? FIGURE_REACH : to.w / 2 + 1)
  keepOffMarks(stage, row, at, ends)
  const ink = inkBehind(stage, Math.min(from.x, to.x), Math.max(from.x, to.x))
  writeMessage(stage, row, at, ends, ink, (x1, x2) => path`M${x1},${y}H${x2}`)

  const { width, height } = row.label
  if (width === 0) return
  const inset = measures.labelInset + width / 2
  // Read after writeMessage, so the label is placed along what the number left of the line.
  const [left, right] = [Math.min(ends.start, ends.end), Math.max(ends.start, ends.end)]
  let x = (left + right) / 2
  if (measures.align < 0) x = left + inset
  if (measures.align > 0) x = right - inset
  widenBounds(bounds, x - width / 2, x + width / 2)
  writeMessageLabel(stage, row.label, at, x, y - LABEL_ABOVE_LINE - height / 2)
}

/** It leaves at `y` and comes back below. */
export function drawSelfMessage(
  stage: Stage,
  row: MessageRow,
  at: number,
  y: number,
  starting: number,
): void {
  const { columns, measures, badges, bounds } = stage.scene
  const column = columns[row.a]!
  const open = column.activations.length
  const below = y + LOOP_HEIGHT
  const ends: MessageEnds = {
    start: barEdge(column, open, 1),
    startY: y,
    startOut: 1,
    end: barEdge(column, open + starting, 1),
    endY: below,
    endOut: 1,
  }
  keepOffMarks(stage, row, at, ends)
  // A number moves one end out by half its width, so the loop grows by as much and keeps its reach
  // beyond it.
  const far = Math.max(ends.start, ends.end) + LOOP_WIDTH + (badges[at]?.w ?? 0) / 2
  const r = LOOP_RADIUS
  writeMessage(stage, row, at, ends, inkBehind(stage, column.x, far), (x1, x2) =>
    measures.rightAngles
      ? path`M${x1},${y}H${far}V${below}H${x2}`
      : path`M${x1},${y}H${far - r}A${r},${r} 0 0 1 ${far},${y + r}V${below - r}A${r},${r} 0 0 1 ${far - r},${below}H${x2}`,
  )
  const labelStart = far + LOOP_LABEL_GAP
  // Runs without a label too, because the loop itself needs the room.
  widenBounds(bounds, column.x, labelStart + row.label.width)
  writeMessageLabel(stage, row.label, at, labelStart + row.label.width / 2, (y + below) / 2)
}
