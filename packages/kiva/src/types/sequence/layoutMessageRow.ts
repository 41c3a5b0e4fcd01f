// Draws the rows of messages, notes and blocks. The caller goes through all rows from top to bottom.
import { isFillSolid, splitStyle } from '../../svg/shapeAndTextStyles.ts'
import { drawBlockFrame, drawNote, drawRectBlock } from './drawing/drawBlocks.ts'
import type { SequenceDrawingContext } from './drawing/drawingContext.ts'
import { drawMessage, drawSelfMessage } from './drawing/drawMessages.ts'
import { drawActivation, drawDestroyCross } from './drawing/drawParticipants.ts'
import type { BlockFrame, MessageRow, ParticipantColumn } from './layout/sequenceDiagramLayout.ts'
import { BLOCK_TAB_HEIGHT, NUMBER_BADGE_SIZE, SELF_MESSAGE_HEIGHT } from './layout/sequenceDiagramSettings.ts'
import { BLOCK_DIVIDER_MESSAGE_TYPES, MessageType } from './sequenceMessageTypes.ts'

const BLOCK_GAP = 12
const RECT_GAP = 8
const MIN_ACTIVATION_HEIGHT = 14

/** Draws the row of a message at `y`. Returns the y coordinate of the next row. */
export function layoutMessageRow(context: SequenceDrawingContext, messageIndex: number, y: number): number {
  const { layout, openFrames } = context
  const { type, from } = layout.messages[messageIndex]!
  const row = layout.rows[messageIndex]
  if (type === MessageType.activeStart || type === MessageType.activeEnd) {
    const column = layout.columns[layout.columnOf.get(from!) ?? -1]
    // After its destruction, a participant can't be active.
    if (!column || column.lifeEnd >= 0) return y
    if (type === MessageType.activeStart) column.activations.push(y)
    else if (column.activations.length > 0) return Math.max(y, closeActivation(context, column, y))
    return y
  }
  const frame = layout.frameByMessage.get(messageIndex)
  if (frame)
    return frame.dividers[0] === messageIndex ? openBlock(context, frame, y) : closeBlock(context, frame, y)
  if (BLOCK_DIVIDER_MESSAGE_TYPES.has(type)) {
    const enclosingFrame = openFrames.at(-1)?.frame
    if (!enclosingFrame) return y
    const label = enclosingFrame.dividerLabels[enclosingFrame.dividerY.length]
    enclosingFrame.dividerY.push(y + BLOCK_GAP)
    return y + BLOCK_GAP + (label?.height ?? 0)
  }
  if (!row) return y
  if (row.kind === 'note') {
    const top = y + 10
    const height = row.label.height + 2 * Math.max(4, layout.settings.notePadding - 4)
    drawNote(context, row, layout.messages[messageIndex]!, top, height)
    return top + height
  }
  return drawArrowRow(context, row, messageIndex, y)
}

function openBlock({ openFrames }: SequenceDrawingContext, frame: BlockFrame, y: number): number {
  const enclosingFrame = openFrames.at(-1)
  if (frame.kind === 'rect') {
    const { shape } = splitStyle([`fill:${frame.fill}`])
    openFrames.push({ frame, background: isFillSolid(shape) ? frame.fill : enclosingFrame?.background })
    frame.top = y + RECT_GAP
    return frame.top
  }
  openFrames.push({ frame, background: enclosingFrame?.background })
  frame.top = y + BLOCK_GAP
  return frame.top + Math.max(BLOCK_TAB_HEIGHT, frame.title.height + 2)
}

function closeBlock(context: SequenceDrawingContext, frame: BlockFrame, y: number): number {
  context.openFrames.pop()
  const bottom = y + BLOCK_GAP
  if (frame.kind === 'rect') drawRectBlock(context, frame, bottom)
  else drawBlockFrame(context, frame, bottom)
  return bottom
}

function drawArrowRow(
  context: SequenceDrawingContext,
  row: MessageRow,
  messageIndex: number,
  y: number,
): number {
  const { columns, settings } = context.layout
  const { rowGap } = settings
  const { height } = row.label
  const [from, to] = [columns[row.a]!, columns[row.b]!]
  const startedActivations = countStartedActivations(context, messageIndex)
  let nextRowY: number
  let bottom: number
  if (row.kind === 'self') {
    // Leave space for a label that is higher than the loop, and for a number below the number of the previous message.
    const gap = context.layout.badges[messageIndex] ? Math.max(rowGap, NUMBER_BADGE_SIZE + 2) : rowGap
    const top = y + gap + Math.max(0, (height - SELF_MESSAGE_HEIGHT) / 2)
    drawSelfMessage(context, row, messageIndex, top, startedActivations)
    bottom = top + (SELF_MESSAGE_HEIGHT + Math.max(SELF_MESSAGE_HEIGHT, height)) / 2
    nextRowY = bottom
  } else {
    const isCreated = to.createAt === messageIndex
    const labelSpace = height > 0 ? height + 2 : 6
    bottom = y + rowGap + Math.max(labelSpace, isCreated ? to.h / 2 - rowGap + 6 : 0)
    nextRowY = bottom
    if (isCreated) {
      to.top = bottom - to.h / 2
      to.lifeStart = to.top + to.h
      nextRowY = Math.max(bottom, bottom + to.h / 2 - 6)
    }
    drawMessage(context, row, messageIndex, bottom, startedActivations)
  }
  for (const column of new Set([from, to])) {
    if (column.destroyAt !== messageIndex) continue
    nextRowY = Math.max(nextRowY, drawDestroyCross(context, column, bottom))
    while (column.activations.length > 0) closeActivation(context, column, column.lifeEnd)
  }
  return nextRowY
}

/** Returns how many activations of the receiver begin directly after a message. */
function countStartedActivations(
  { layout: { messages } }: SequenceDrawingContext,
  messageIndex: number,
): number {
  const { to } = messages[messageIndex]!
  let count = 0
  for (let next = messageIndex + 1; next < messages.length; next++) {
    const { type, from } = messages[next]!
    if (type === MessageType.activeStart) count += from === to ? 1 : 0
    else if (!IGNORED_AFTER_MESSAGE.has(type)) break
  }
  return count
}

const IGNORED_AFTER_MESSAGE: ReadonlySet<number> = new Set([
  MessageType.activeEnd,
  MessageType.centralConnection,
  MessageType.centralConnectionReverse,
])

/**
 * Ends the innermost activation, and returns its bottom. Activations have a minimum height, so that they are always
 * visible.
 */
export function closeActivation(
  context: SequenceDrawingContext,
  column: ParticipantColumn,
  y: number,
): number {
  const start = column.activations.pop()!
  const bottom = Math.max(y, start + MIN_ACTIVATION_HEIGHT)
  drawActivation(context, column, column.activations.length, start, bottom)
  return bottom
}
