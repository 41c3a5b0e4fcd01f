// Goes once through everything that happens, from top to bottom, and draws each row where it comes to stand.
import { isSolid, splitStyle } from '../../svg/style.ts'
import { drawFrame, drawNote, drawRectBlock } from './forms/blocks.ts'
import { drawMessage, drawSelfMessage } from './forms/messages.ts'
import { drawActivation, drawDestroyCross } from './forms/participants.ts'
import type { Stage } from './forms/stage.ts'
import { BADGE_SIZE, LOOP_HEIGHT, TAB_HEIGHT } from './layout/measures.ts'
import type { BlockFrame, MessageRow, ParticipantColumn } from './layout/scene.ts'
import { MessageType, SECTION_TYPES } from './messageTypes.ts'

/**
 * The free height above a frame, above a divider, and between the last row of a block and its
 * lower border.
 */
const BLOCK_GAP = 12
const RECT_GAP = 8
const SHORTEST_ACTIVATION = 14

/** Draws the row of a message that begins at `y`, and gives the `y` where the next one begins. */
export function layoutMessageRow(stage: Stage, at: number, y: number): number {
  const { scene, open } = stage
  const { type, from } = scene.messages[at]!
  const row = scene.rows[at]
  if (type === MessageType.activeStart || type === MessageType.activeEnd) {
    // An unknown participant gives index -1 and so no column, and the event then leaves `y` as it
    // is.
    const column = scene.columns[scene.columnOf.get(from!) ?? -1]
    // Only the start is stored here. The bar is drawn when the activation ends, because its length
    // isn't known before.
    if (type === MessageType.activeStart) column?.activations.push(y)
    else if (column?.activations.length) return Math.max(y, closeActivation(stage, column, y))
    return y
  }
  const frame = scene.frames.get(at)
  // A frame is found at both of its borders, and `dividers[0]` is the index of the event that
  // opens it.
  if (frame) return frame.dividers[0] === at ? openBlock(stage, frame, y) : closeBlock(stage, frame, y)
  if (SECTION_TYPES.has(type)) {
    const around = open.at(-1)?.frame
    if (!around) return y
    // The number of dividers so far is the index of the next label, so it has to be read before
    // the push: the first divider takes label 0.
    const label = around.dividerLabels[around.dividerY.length]
    around.dividerY.push(y + BLOCK_GAP)
    return y + BLOCK_GAP + (label?.height ?? 0)
  }
  if (!row) return y
  if (row.kind === 'note') {
    const top = y + 10
    const height = row.label.height + 2 * Math.max(4, scene.measures.notePadding - 4)
    drawNote(stage, row, scene.messages[at]!, top, height)
    return top + height
  }
  return layoutMessage(stage, row, at, y)
}

function openBlock({ open }: Stage, frame: BlockFrame, y: number): number {
  const around = open.at(-1)
  if (frame.kind === 'rect') {
    const { shape } = splitStyle([`fill:${frame.fill}`])
    // A block inside a solid rect has the fill of the rect as its ground. Other rects pass on the
    // ground around them.
    open.push({ frame, ground: isSolid(shape) ? frame.fill : around?.ground })
    frame.top = y + RECT_GAP
    return frame.top
  }
  open.push({ frame, ground: around?.ground })
  frame.top = y + BLOCK_GAP
  return frame.top + Math.max(TAB_HEIGHT, frame.title.height + 2)
}

function closeBlock(stage: Stage, frame: BlockFrame, y: number): number {
  // Taken off before drawing, so that the last entry of `open` is then the block around this one.
  stage.open.pop()
  const bottom = y + BLOCK_GAP
  if (frame.kind === 'rect') drawRectBlock(stage, frame, bottom)
  else drawFrame(stage, frame, bottom)
  return bottom
}

function layoutMessage(stage: Stage, row: MessageRow, at: number, y: number): number {
  const { columns, measures } = stage.scene
  const { rowGap } = measures
  const { height } = row.label
  const [from, to] = [columns[row.a]!, columns[row.b]!]
  const starting = activationsAfter(stage, at)
  let next: number
  let bottom: number
  if (row.kind === 'self') {
    // A label that is higher than the loop has it in its middle, and its number stands off the one above it.
    const gap = stage.scene.badges[at] ? Math.max(rowGap, BADGE_SIZE + 2) : rowGap
    // If a label is 10 higher than the loop, the loop moves down by 5, and `bottom` is 5 below its
    // lower end. Together they take up exactly the label's height.
    const top = y + gap + Math.max(0, (height - LOOP_HEIGHT) / 2)
    drawSelfMessage(stage, row, at, top, starting)
    bottom = top + (LOOP_HEIGHT + Math.max(LOOP_HEIGHT, height)) / 2
    next = bottom
  } else {
    const isCreated = to.createAt === at
    const above = height > 0 ? height + 2 : 6
    // Keeps the box of a created participant at least 6 below `y`. With a gap of 20, a box height
    // of 60 and no label, `bottom` is `y` + 20 + 16, and the box begins at `y` + 6.
    bottom = y + rowGap + Math.max(above, isCreated ? to.h / 2 - rowGap + 6 : 0)
    next = bottom
    if (isCreated) {
      to.top = bottom - to.h / 2
      to.lifeStart = to.top + to.h
      next = Math.max(bottom, bottom + to.h / 2 - 6)
    }
    drawMessage(stage, row, at, bottom, starting)
  }
  if (from.destroyAt === at) next = Math.max(next, drawDestroyCross(stage, from, bottom))
  // A message to oneself has the same column at both ends, which must not get two crosses.
  if (to.destroyAt === at && to !== from) next = Math.max(next, drawDestroyCross(stage, to, bottom))
  return next
}

/** How many activations of the receiver begin right after a message. */
function activationsAfter({ scene: { messages } }: Stage, at: number): number {
  const { to } = messages[at]!
  let count = 0
  for (let next = at + 1; next < messages.length; next++) {
    const { type, from } = messages[next]!
    // Activations of other participants are passed over without being counted.
    if (type === MessageType.activeStart) count += from === to ? 1 : 0
    else if (!PASSED_OVER.has(type)) break
  }
  return count
}

const PASSED_OVER: ReadonlySet<number> = new Set([
  MessageType.activeEnd,
  MessageType.centralConnection,
  MessageType.centralConnectionReverse,
])

/** Ends the innermost activation, which is never too short to be seen, and gives its lower end. */
export function closeActivation(stage: Stage, column: ParticipantColumn, y: number): number {
  const start = column.activations.pop()!
  // An activation from 100 to 105 is drawn down to 114. Callers need the returned value to place
  // the next row below it.
  const bottom = Math.max(y, start + SHORTEST_ACTIVATION)
  // After the pop, the length is the nesting depth of the ended activation, 0 for the outermost.
  drawActivation(stage, column, column.activations.length, start, bottom)
  return bottom
}
