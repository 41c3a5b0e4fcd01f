// Draws messages between two participants, and messages from a participant to itself.
import { formatSvgNumbers } from '../../../shapes/shapeSvgElements.ts'
import { PAGE_BACKGROUND_COLOR, writeCasings, writeEdgeStroke } from '../../../svg/edgeAndTitleContrast.ts'
import type { LabelBlock } from '../../../text/measuredLabel.ts'
import {
  expandBoundsToInclude,
  type MessageRow,
  type ParticipantColumn,
} from '../layout/sequenceDiagramLayout.ts'
import {
  NESTED_ACTIVATION_OFFSET,
  SELF_MESSAGE_HEIGHT,
  SELF_MESSAGE_LABEL_GAP,
  SELF_MESSAGE_WIDTH,
} from '../layout/sequenceDiagramSettings.ts'
import { FIGURE_KINDS } from '../participantKinds.ts'
import { ARROW_STYLES, DOTS_ON_BOTH_LIFELINES_CODE, MessageType } from '../sequenceMessageTypes.ts'
import type { SequenceMessage } from '../sequenceModelTypes.ts'
import { crossesColoredBoxEdge, readableInkBetween, type SequenceDrawingContext } from './drawingContext.ts'
import {
  CENTRAL_CONNECTION_DOT_RADIUS,
  drawArrowHead,
  drawCentralDot,
  drawNumberBadge,
  gapBeforeArrowTip,
} from './drawMessageMarkers.ts'
import { writeMaskedLabel } from './writeMaskedLabel.ts'

const FIGURE_HALF_WIDTH = 18
const LABEL_TO_LINE_GAP = 4
const LOOP_RADIUS = 6

/**
 * Returns the x coordinate at which a message meets a participant. This is the right (`direction` 1) or left (-1) edge
 * of the open activations, or the lifeline if none is open.
 */
export function activationEdgeX(
  { x }: ParticipantColumn,
  openActivations: number,
  direction: number,
): number {
  if (openActivations === 0) return x
  return direction > 0 ? x + 5 + NESTED_ACTIVATION_OFFSET * (openActivations - 1) : x - 5
}

/**
 * Start and end of a message. `startDirection` and `endDirection` are 1 if the line is on the right of that end, and -1
 * if it is on the left.
 */
interface MessageEnds {
  start: number
  startY: number
  startDirection: number
  end: number
  endY: number
  endDirection: number
}

function centralConnectionsOf({ centralConnection }: SequenceMessage) {
  const isBoth = centralConnection === DOTS_ON_BOTH_LIFELINES_CODE
  return {
    isFromCentral: isBoth || centralConnection === MessageType.centralConnectionReverse,
    isToCentral: isBoth || centralConnection === MessageType.centralConnection,
  }
}

/** Shortens the line so that it doesn't cover the dots on the lifelines. */
function stopAtCentralDots(
  { layout }: SequenceDrawingContext,
  row: MessageRow,
  messageIndex: number,
  ends: MessageEnds,
): void {
  const { isFromCentral, isToCentral } = centralConnectionsOf(layout.messages[messageIndex]!)
  if (isFromCentral)
    ends.start = layout.columns[row.a]!.x + CENTRAL_CONNECTION_DOT_RADIUS * ends.startDirection
  if (isToCentral) ends.end = layout.columns[row.b]!.x + CENTRAL_CONNECTION_DOT_RADIUS * ends.endDirection
}

/**
 * Writes a message between the x coordinates `left` and `right`. `pathBetween` returns the path of its line between two
 * x coordinates. If one end has a number, the line begins or ends next to the number, and `ends` is changed accordingly.
 */
function writeMessage(
  context: SequenceDrawingContext,
  row: MessageRow,
  messageIndex: number,
  ends: MessageEnds,
  left: number,
  right: number,
  pathBetween: (from: number, to: number) => string,
): void {
  const { layout, layers } = context
  const { columns, settings, badges } = layout
  const message = layout.messages[messageIndex]!
  const { id, type } = message
  const { dotted, head, atStart, atEnd, bottom } = ARROW_STYLES.get(type)!
  const ink = readableInkBetween(context, left, right)
  const { isFromCentral, isToCentral } = centralConnectionsOf(message)
  const [from, to] = [columns[row.a]!.x, columns[row.b]!.x]
  const { startY, startDirection, endY, endDirection } = ends

  let number = ''
  const badge = badges[messageIndex]
  if (badge) {
    const halfBadgeWidth = badge.w / 2
    const dotOffset = row.kind === 'self' ? 0 : halfBadgeWidth + 2
    if (atStart && !atEnd) {
      const x = ends.end + (isToCentral ? dotOffset * endDirection : 0)
      number = drawNumberBadge(badge, x, endY, settings.smallSize)
      ends.end = x + halfBadgeWidth * endDirection
    } else {
      const x = ends.start + (isFromCentral ? dotOffset * startDirection : 0)
      number = drawNumberBadge(badge, x, startY, settings.smallSize)
      ends.start = x + halfBadgeWidth * startDirection
    }
  }

  const { start, end } = ends
  const side = bottom ? 1 : -1
  const gap = gapBeforeArrowTip(head)
  const line = pathBetween(
    start + (atStart ? gap * startDirection : 0),
    end + (atEnd ? gap * endDirection : 0),
  )
  // No single color is visible on two different boxes, so draw a wider line in the page color behind the message.
  const needsCasing = crossesColoredBoxEdge(context, left, right)
  const writeMarkers = (color: string, stroke?: string) =>
    [
      atStart
        ? drawArrowHead(head, start, startY, -startDirection, side * startDirection, color, stroke)
        : '',
      atEnd ? drawArrowHead(head, end, endY, -endDirection, -side * endDirection, color, stroke) : '',
      isFromCentral ? drawCentralDot(from, startY, color, stroke) : '',
      isToCentral ? drawCentralDot(to, endY, color, stroke) : '',
    ].join('')
  const content = [
    needsCasing
      ? writeCasings(
          writeEdgeStroke(
            pathBetween(start, end),
            writeMarkers(PAGE_BACKGROUND_COLOR, PAGE_BACKGROUND_COLOR),
          ),
        )
      : '',
    `<path d="${line}"${dotted ? ' stroke-dasharray="4 4"' : ''}/>`,
    writeMarkers(ink ?? 'var(--_l)'),
    number,
  ]
  const stroke = ink ? ` stroke="${ink}"` : ''
  layers.edges += `<g class="kiva-edge kiva-message" data-id="i${id}"${stroke}>${content.join('')}</g>`
}

function writeMessageLabel(
  context: SequenceDrawingContext,
  label: LabelBlock,
  messageIndex: number,
  x: number,
  y: number,
): void {
  const { id } = context.layout.messages[messageIndex]!
  const text = writeMaskedLabel(context, label, x, y, false)
  if (text) context.layers.edgeLabels += `<g class="kiva-edge-label" data-id="i${id}">${text}</g>`
}

/**
 * Draws a message between two participants. It ends at the last of the `startedActivations`, the receiver's activations
 * that begin with this message.
 */
export function drawMessage(
  context: SequenceDrawingContext,
  row: MessageRow,
  messageIndex: number,
  y: number,
  startedActivations: number,
): void {
  const { columns, settings, bounds } = context.layout
  const [from, to] = [columns[row.a]!, columns[row.b]!]
  const direction = to.x > from.x ? 1 : -1
  const ends: MessageEnds = {
    start: activationEdgeX(from, from.activations.length, direction),
    startY: y,
    startDirection: direction,
    end: activationEdgeX(to, to.activations.length + startedActivations, -direction),
    endY: y,
    endDirection: -direction,
  }
  if (to.createAt === messageIndex)
    ends.end = to.x - direction * (FIGURE_KINDS.has(to.kind) ? FIGURE_HALF_WIDTH : to.w / 2 + 1)
  stopAtCentralDots(context, row, messageIndex, ends)
  writeMessage(
    context,
    row,
    messageIndex,
    ends,
    Math.min(from.x, to.x),
    Math.max(from.x, to.x),
    (x1, x2) => formatSvgNumbers`M${x1},${y}H${x2}`,
  )

  const { width, height } = row.label
  if (width === 0) return
  const inset = settings.labelInset + width / 2
  const [left, right] = [Math.min(ends.start, ends.end), Math.max(ends.start, ends.end)]
  let x = (left + right) / 2
  if (settings.messageAlignment < 0) x = left + inset
  if (settings.messageAlignment > 0) x = right - inset
  expandBoundsToInclude(bounds, x - width / 2, x + width / 2)
  writeMessageLabel(context, row.label, messageIndex, x, y - LABEL_TO_LINE_GAP - height / 2)
}

/** The message leaves the lifeline at `y` and returns to it further down. */
export function drawSelfMessage(
  context: SequenceDrawingContext,
  row: MessageRow,
  messageIndex: number,
  y: number,
  startedActivations: number,
): void {
  const { columns, settings, badges, bounds } = context.layout
  const column = columns[row.a]!
  const openActivations = column.activations.length
  const returnY = y + SELF_MESSAGE_HEIGHT
  const ends: MessageEnds = {
    start: activationEdgeX(column, openActivations, 1),
    startY: y,
    startDirection: 1,
    end: activationEdgeX(column, openActivations + startedActivations, 1),
    endY: returnY,
    endDirection: 1,
  }
  stopAtCentralDots(context, row, messageIndex, ends)
  const loopRight = Math.max(ends.start, ends.end) + SELF_MESSAGE_WIDTH + (badges[messageIndex]?.w ?? 0) / 2
  const r = LOOP_RADIUS
  writeMessage(context, row, messageIndex, ends, column.x, loopRight, (x1, x2) =>
    settings.rightAngles
      ? formatSvgNumbers`M${x1},${y}H${loopRight}V${returnY}H${x2}`
      : formatSvgNumbers`M${x1},${y}H${loopRight - r}A${r},${r} 0 0 1 ${loopRight},${y + r}V${returnY - r}A${r},${r} 0 0 1 ${loopRight - r},${returnY}H${x2}`,
  )
  const labelStart = loopRight + SELF_MESSAGE_LABEL_GAP
  expandBoundsToInclude(bounds, column.x, labelStart + row.label.width)
  writeMessageLabel(context, row.label, messageIndex, labelStart + row.label.width / 2, (y + returnY) / 2)
}
