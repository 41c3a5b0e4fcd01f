// Messages between two participants, and those to oneself.
import { path } from '../../../shapes/outlines.ts'
import { ACTIVATION_STEP, LOOP_HEIGHT, LOOP_LABEL_GAP, LOOP_WIDTH } from '../layout/measures.ts'
import { type MessageRow, type ParticipantColumn, widenBounds } from '../layout/scene.ts'
import { ARROW_STYLES, BOTH_CENTRAL, MessageType } from '../messageTypes.ts'
import { FIGURE_KINDS } from '../participantKinds.ts'
import type { SequenceMessage } from '../records.ts'
import { CENTRAL_RADIUS, drawArrowHead, drawCentralDot, drawNumberBadge, headGap } from './heads.ts'
import { writeMaskedLabel } from './labels.ts'
import { inkBehind, type Stage } from './stage.ts'

const FIGURE_REACH = 18
const LABEL_ABOVE_LINE = 4
const LOOP_RADIUS = 6

/** The side of a participant's open activations that faces `direction`; without one its lifeline. */
export function barEdge({ x }: ParticipantColumn, open: number, direction: number): number {
  if (open === 0) return x
  return direction > 0 ? x + 5 + ACTIVATION_STEP * (open - 1) : x - 5
}

function centralMarks({ centralConnection }: SequenceMessage): { atSender: boolean; atReceiver: boolean } {
  const isBoth = centralConnection === BOTH_CENTRAL
  return {
    atSender: isBoth || centralConnection === MessageType.centralConnectionReverse,
    atReceiver: isBoth || centralConnection === MessageType.centralConnection,
  }
}

const dashes = (dotted: boolean) => (dotted ? ' stroke-dasharray="4 4"' : '')

function writeMessage({ id }: SequenceMessage, ink: string | undefined, content: string): string {
  const stroke = ink ? ` stroke="${ink}"` : ''
  return `<g class="kiva-edge kiva-message" data-id="i${id}"${stroke}>${content}</g>`
}

function writeMessageLabel({ id }: SequenceMessage, text: string): string {
  return `<g class="kiva-edge-label" data-id="i${id}">${text}</g>`
}

/** `starting` activations of the receiver begin with this message: its line ends at the last of them. */
export function drawMessage(stage: Stage, row: MessageRow, at: number, y: number, starting: number): void {
  const { scene, layers } = stage
  const { columns, measures, badges, bounds } = scene
  const message = scene.messages[at]!
  const badge = badges[at]
  const [from, to] = [columns[row.a]!, columns[row.b]!]
  const { dotted, head, atStart, atEnd, bottom } = ARROW_STYLES.get(message.type)!
  const direction = to.x > from.x ? 1 : -1
  const ink = inkBehind(stage, Math.min(from.x, to.x), Math.max(from.x, to.x))
  const fill = ink ?? 'var(--_l)'
  const { atSender, atReceiver } = centralMarks(message)

  let start = barEdge(from, from.activations.length, direction)
  let end = barEdge(to, to.activations.length + starting, -direction)
  if (to.createAt === at) end = to.x - direction * (FIGURE_KINDS.has(to.kind) ? FIGURE_REACH : to.w / 2 + 1)
  if (atSender) start = from.x + CENTRAL_RADIUS * direction
  if (atReceiver) end = to.x - CENTRAL_RADIUS * direction

  let number = ''
  if (badge) {
    const aside = (hasDot: boolean) => (hasDot ? badge.w / 2 + 2 : 0)
    const isAtEnd = atStart && !atEnd
    const center = isAtEnd ? end - direction * aside(atReceiver) : start + direction * aside(atSender)
    number = drawNumberBadge(badge, center, y, measures.smallSize)
    if (isAtEnd) end = center - (direction * badge.w) / 2
    else start = center + (direction * badge.w) / 2
  }

  const side = direction * (bottom ? 1 : -1)
  const gap = headGap(head)
  const line = path`M${start + (atStart ? direction * gap : 0)},${y}H${end - (atEnd ? direction * gap : 0)}`
  layers.edges += writeMessage(
    message,
    ink,
    [
      `<path d="${line}"${dashes(dotted)}/>`,
      atStart ? drawArrowHead(head, start, y, -direction, side, fill) : '',
      atEnd ? drawArrowHead(head, end, y, direction, side, fill) : '',
      atSender ? drawCentralDot(from.x, y, fill) : '',
      atReceiver ? drawCentralDot(to.x, y, fill) : '',
      number,
    ].join(''),
  )

  const { width, height } = row.label
  if (width === 0) return
  const [low, high] = [Math.min(start, end), Math.max(start, end)]
  const places = [
    low + measures.labelInset + width / 2,
    (low + high) / 2,
    high - measures.labelInset - width / 2,
  ]
  const x = places[measures.align + 1]!
  widenBounds(bounds, x - width / 2, x + width / 2)
  const text = writeMaskedLabel(stage, row.label, x, y - LABEL_ABOVE_LINE - height / 2, false)
  layers.edgeLabels += writeMessageLabel(message, text)
}

/** It leaves at `y` and comes back below. */
export function drawSelfMessage(
  stage: Stage,
  row: MessageRow,
  at: number,
  y: number,
  starting: number,
): void {
  const { scene, layers } = stage
  const { columns, measures, badges, bounds } = scene
  const message = scene.messages[at]!
  const badge = badges[at]
  const column = columns[row.a]!
  const { dotted, head, atStart, atEnd, bottom } = ARROW_STYLES.get(message.type)!
  const { atSender, atReceiver } = centralMarks(message)
  const open = column.activations.length
  const below = y + LOOP_HEIGHT
  let start = atSender ? column.x + CENTRAL_RADIUS : barEdge(column, open, 1)
  let end = atReceiver ? column.x + CENTRAL_RADIUS : barEdge(column, open + starting, 1)
  const far = Math.max(start, end) + LOOP_WIDTH + (badge?.w ?? 0) / 2
  const ink = inkBehind(stage, column.x, far)
  const fill = ink ?? 'var(--_l)'

  let number = ''
  if (badge) {
    const isAtEnd = atStart && !atEnd
    number = drawNumberBadge(badge, isAtEnd ? end : start, isAtEnd ? below : y, measures.smallSize)
    if (isAtEnd) end += badge.w / 2
    else start += badge.w / 2
  }

  const side = bottom ? 1 : -1
  const gap = headGap(head)
  const [left, back] = [start + (atStart ? gap : 0), end + (atEnd ? gap : 0)]
  const r = LOOP_RADIUS
  const line = measures.rightAngles
    ? path`M${left},${y}H${far}V${below}H${back}`
    : path`M${left},${y}H${far - r}A${r},${r} 0 0 1 ${far},${y + r}V${below - r}A${r},${r} 0 0 1 ${far - r},${below}H${back}`
  layers.edges += writeMessage(
    message,
    ink,
    [
      `<path d="${line}"${dashes(dotted)}/>`,
      atStart ? drawArrowHead(head, start, y, -1, side, fill) : '',
      atEnd ? drawArrowHead(head, end, below, -1, -side, fill) : '',
      atSender ? drawCentralDot(column.x, y, fill) : '',
      atReceiver ? drawCentralDot(column.x, below, fill) : '',
      number,
    ].join(''),
  )

  const { width } = row.label
  const labelStart = far + LOOP_LABEL_GAP
  widenBounds(bounds, column.x, labelStart + width)
  if (width === 0) return
  const text = writeMaskedLabel(stage, row.label, labelStart + width / 2, (y + below) / 2, false)
  layers.edgeLabels += writeMessageLabel(message, text)
}
