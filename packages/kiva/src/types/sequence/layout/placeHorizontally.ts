// Finds the x of everything: columns, notes, the sides of frames, and where labels wrap that must fit between columns.
import { BOLD } from '../../../drawing/styleBits.ts'
import type { LabelBlock } from '../../../text/label.ts'
import { BLOCK_END_TYPES, BLOCK_KINDS, SECTION_TYPES } from '../messageTypes.ts'
import { NotePlacement, type SequenceMessage } from '../records.ts'
import { messageLabel, plainLabel } from './labels.ts'
import { NOTE_GAP } from './measureScene.ts'
import { ACTIVATION_WIDTH, LOOP_LABEL_GAP, LOOP_WIDTH } from './measures.ts'
import {
  type BlockFrame,
  type MessageRow,
  placeColumns,
  type SequenceScene,
  spanExtent,
  widenBounds,
} from './scene.ts'

/**
 * Between the tab of a frame and the title that follows it on the same line.
 */
export const TITLE_GAP = 8
const TAB_EXTRA = 14
/** On each side of a title inside its frame. */
const TITLE_ROOM = 8
/** Titles of frames stay on one line up to here, however narrow the frame is. */
const TITLE_WRAP = 240

/**
 * One object stands in for every missing title, so it must not be changed in place.
 */
export const EMPTY_LABEL: LabelBlock = { lines: [], widths: [], width: 0, height: 0, size: 0, lineHeight: 0 }

/** May run again after the gaps have changed: nothing stays of the time before. */
export function placeHorizontally(scene: SequenceScene): void {
  // Columns come first, because rows take their x from them. Frames follow from their rows, so the
  // sides of a frame are known only when its block ends.
  const { columns, messages, rows, spans, measures } = scene
  placeColumns(scene)
  scene.bounds = { minX: Number.POSITIVE_INFINITY, maxX: Number.NEGATIVE_INFINITY }
  for (const { x, w } of columns) widenBounds(scene.bounds, x - w / 2, x + w / 2)
  for (const span of spans) widenBounds(scene.bounds, ...spanExtent(scene, span))

  scene.frames = new Map()
  // The blocks around the current message, innermost last.
  const open: BlockFrame[] = []
  messages.forEach((message, at) => {
    const kind = BLOCK_KINDS.get(message.type)
    const row = rows[at]
    if (kind !== undefined) {
      const frame = newFrame(kind, message, at)
      scene.frames.set(at, frame)
      open.push(frame)
    } else if (SECTION_TYPES.has(message.type)) open.at(-1)?.dividers.push(at)
    else if (BLOCK_END_TYPES.has(message.type)) {
      // An end without an open block is ignored.
      const frame = open.pop()
      if (!frame) return
      // Start and end of a block share one frame object, so either index finds it.
      scene.frames.set(at, frame)
      // Closing must come before the outer frame is widened: a long title can still move `x1`, and
      // the outer frame has to enclose the result.
      closeFrame(frame, scene)
      widenFrame(open.at(-1), frame.x0, frame.x1, measures.nesting)
    } else if (row) {
      const [left, right] = placeRow(row, message, at, scene)
      widenBounds(scene.bounds, left, right)
      widenFrame(open.at(-1), left, right, measures.frameInset)
    }
  })
}

function newFrame(kind: string, { message }: SequenceMessage, at: number): BlockFrame {
  // The sides start out reversed, so the first row sets both, and a frame that is still reversed
  // when it closes had no contents. `dividers` begins with the block's own statement, which makes
  // the first label the title.
  return {
    kind,
    x0: Number.POSITIVE_INFINITY,
    x1: Number.NEGATIVE_INFINITY,
    top: 0,
    title: EMPTY_LABEL,
    tabW: 0,
    fill: kind === 'rect' ? (message as string) : '',
    dividers: [at],
    dividerLabels: [],
    dividerY: [],
  }
}

function widenFrame(frame: BlockFrame | undefined, left: number, right: number, margin: number): void {
  if (!frame) return
  frame.x0 = Math.min(frame.x0, left - margin)
  frame.x1 = Math.max(frame.x1, right + margin)
}

function closeFrame(frame: BlockFrame, scene: SequenceScene): void {
  const { columns, measures, messages } = scene
  const { measurer, smallSize, textSize, compact, wrapWidth, frameInset } = measures
  // A block without rows spans all columns, or 120 if there are none.
  if (frame.x0 > frame.x1) {
    const [first, last] = [columns[0], columns.at(-1)]
    frame.x0 = first ? first.x - frameInset : 0
    frame.x1 = last ? last.x + frameInset : 120
  }
  if (frame.kind !== 'rect') {
    frame.tabW = measurer.width(frame.kind, smallSize, BOLD) + TAB_EXTRA
    // Compact drawings let titles wrap earlier, at `wrapWidth` if that is below 240.
    const least = compact ? Math.min(TITLE_WRAP, wrapWidth) : TITLE_WRAP
    const labels = frame.dividers.map((at, section) => {
      const text = messages[at]!.message as string
      if (!text) return EMPTY_LABEL
      // Only the first section shares its line with the tab. In a frame 200 wide with a tab of 50,
      // it has 200 - 16 - 50 - 8 = 126, while later sections have 184.
      const room = frame.x1 - frame.x0 - 2 * TITLE_ROOM - (section === 0 ? frame.tabW + TITLE_GAP : 0)
      const label = plainLabel(measures, `[${text}]`, textSize, true, Math.max(room, least))
      // A title may be wider than its room, because it wraps no earlier than at `least`. The frame
      // then grows to the right: a label of 180 in a room of 126 adds 54. Sections after it
      // already see the wider frame.
      frame.x1 += Math.max(0, label.width - room)
      return label
    })
    ;[frame.title = EMPTY_LABEL, ...frame.dividerLabels] = labels
  }
  widenBounds(scene.bounds, frame.x0, frame.x1)
}

/** Sets what depends on the columns, and gives the row's extent. */
function placeRow(
  row: MessageRow,
  message: SequenceMessage,
  at: number,
  scene: SequenceScene,
): [left: number, right: number] {
  const { columns, measures, badges } = scene
  const [from, to] = [columns[row.a]!, columns[row.b]!]
  if (row.kind === 'note') {
    placeNote(row, message, scene)
    return [row.x, row.x + row.w]
  }
  if (row.kind === 'self') {
    const loop = ACTIVATION_WIDTH + LOOP_WIDTH + LOOP_LABEL_GAP
    // Reaches only to the right of the lifeline, by the loop, its label and the number.
    return [from.x, from.x + loop + row.label.width + (badges[at]?.w ?? 0)]
  }
  let [left, right] = [Math.min(from.x, to.x), Math.max(from.x, to.x)]
  if (measures.compact || message.wrap) {
    // Lifelines 300 apart with a `labelInset` of 12 leave 300 - 24 - 10 = 266. Less than
    // `wrapWidth` is never used, so a label can be wider than this room.
    const room = right - left - 2 * measures.labelInset - ACTIVATION_WIDTH
    const width = Math.max(measures.wrapWidth, room)
    // The labels kept here remain valid when the gaps change, because they are found by width
    // alone.
    row.label = row.wrapped.get(width) ?? messageLabel(measures, message, width)
    row.wrapped.set(width, row.label)
  }
  // The box of a participant created by this arrow reaches past its lifeline, and frames around
  // the row have to enclose it.
  if (to.createAt === at) {
    if (to.x > from.x) right += to.w / 2
    else left -= to.w / 2
  }
  return [left, right]
}

function placeNote(row: MessageRow, message: SequenceMessage, { columns, measures }: SequenceScene): void {
  const [from, to] = [columns[row.a]!, columns[row.b]!]
  if (message.placement === NotePlacement.leftOf) row.x = from.x - NOTE_GAP - row.w
  else if (message.placement === NotePlacement.rightOf) row.x = from.x + NOTE_GAP
  else if (row.a === row.b) row.x = from.x - row.w / 2
  else {
    const { compact, textSize, wrapWidth, notePadding, noteSpread } = measures
    // Between lifelines at 100 and 300 with a `noteSpread` of 16, the note covers 84 to 316 and is
    // 232 wide. If its text needs 260, it grows equally on both sides and starts at 70.
    const left = Math.min(from.x, to.x) - noteSpread
    const right = Math.max(from.x, to.x) + noteSpread
    if (compact || message.wrap) {
      // The final distance can exceed what was asked for, so the text is wrapped again to use the
      // whole note.
      const width = Math.max(wrapWidth, right - left - 2 * notePadding)
      row.label = plainLabel(measures, message.message as string, textSize, true, width)
    }
    row.w = Math.max(right - left, row.label.width + 2 * notePadding)
    row.x = (left + right - row.w) / 2
  }
}
