// Calculates all x coordinates: columns, notes, and the sides of frames. Also wraps labels that have to fit between two
// columns.
import { BOLD_BIT } from '../../../drawing/styleBits.ts'
import type { LabelBlock } from '../../../text/measuredLabel.ts'
import { BLOCK_DIVIDER_MESSAGE_TYPES, BLOCK_END_MESSAGE_TYPES, BLOCK_KINDS } from '../sequenceMessageTypes.ts'
import { NotePlacement, type SequenceMessage } from '../sequenceModelTypes.ts'
import { layoutArrowLabel, layoutText } from './layoutTexts.ts'
import { LIFELINE_TO_NOTE_GAP } from './measureSequenceDiagram.ts'
import {
  type BlockFrame,
  expandBoundsToInclude,
  type MessageRow,
  type SequenceDiagramLayout,
  setColumnPositionsFromGaps,
  spanExtent,
} from './sequenceDiagramLayout.ts'
import { ACTIVATION_WIDTH, SELF_MESSAGE_LABEL_GAP, SELF_MESSAGE_WIDTH } from './sequenceDiagramSettings.ts'

export const BLOCK_TITLE_LEFT_GAP = 8
const TAB_PADDING = 14
/** Space on the left and right of a title inside its frame. */
const TITLE_PADDING = 8
/** Titles of frames don't wrap below this width, even if the frame is narrower. */
const MIN_TITLE_WRAP_WIDTH = 240

export const EMPTY_LABEL: LabelBlock = { lines: [], widths: [], width: 0, height: 0, size: 0, lineHeight: 0 }

/** Calculates all x coordinates. Call this again after the gaps have changed, to replace all previous results. */
export function placeHorizontally(layout: SequenceDiagramLayout): void {
  const { columns, messages, rows, spans, settings } = layout
  setColumnPositionsFromGaps(layout)
  layout.bounds = { minX: Number.POSITIVE_INFINITY, maxX: Number.NEGATIVE_INFINITY }
  for (const { x, w } of columns) expandBoundsToInclude(layout.bounds, x - w / 2, x + w / 2)
  for (const span of spans) expandBoundsToInclude(layout.bounds, ...spanExtent(layout, span))

  layout.frameByMessage = new Map()
  const openFrames: BlockFrame[] = []
  messages.forEach((message, at) => {
    const kind = BLOCK_KINDS.get(message.type)
    const row = rows[at]
    if (kind !== undefined) {
      const frame = createFrame(kind, message, at)
      layout.frameByMessage.set(at, frame)
      openFrames.push(frame)
    } else if (BLOCK_DIVIDER_MESSAGE_TYPES.has(message.type)) openFrames.at(-1)?.dividers.push(at)
    else if (BLOCK_END_MESSAGE_TYPES.has(message.type)) {
      const frame = openFrames.pop()
      if (!frame) return
      layout.frameByMessage.set(at, frame)
      closeFrame(frame, layout)
      widenFrame(openFrames.at(-1), frame.x0, frame.x1, settings.nestedFramePadding)
    } else if (row) {
      const [left, right] = placeRow(row, message, at, layout)
      expandBoundsToInclude(layout.bounds, left, right)
      widenFrame(openFrames.at(-1), left, right, settings.framePadding)
    }
  })
}

function createFrame(kind: string, { message }: SequenceMessage, messageIndex: number): BlockFrame {
  return {
    kind,
    x0: Number.POSITIVE_INFINITY,
    x1: Number.NEGATIVE_INFINITY,
    top: 0,
    title: EMPTY_LABEL,
    tabW: 0,
    fill: kind === 'rect' ? (message as string) : '',
    dividers: [messageIndex],
    dividerLabels: [],
    dividerY: [],
  }
}

function widenFrame(frame: BlockFrame | undefined, left: number, right: number, margin: number): void {
  if (!frame) return
  frame.x0 = Math.min(frame.x0, left - margin)
  frame.x1 = Math.max(frame.x1, right + margin)
}

function closeFrame(frame: BlockFrame, layout: SequenceDiagramLayout): void {
  const { columns, settings, messages } = layout
  const { measurer, smallSize, textSize, compact, wrapWidth, framePadding } = settings
  if (frame.x0 > frame.x1) {
    const [first, last] = [columns[0], columns.at(-1)]
    frame.x0 = first ? first.x - framePadding : 0
    frame.x1 = last ? last.x + framePadding : 120
  }
  if (frame.kind !== 'rect') {
    frame.tabW = measurer.width(frame.kind, smallSize, BOLD_BIT) + TAB_PADDING
    const minWidth = compact ? Math.min(MIN_TITLE_WRAP_WIDTH, wrapWidth) : MIN_TITLE_WRAP_WIDTH
    const labels = frame.dividers.map((at, section) => {
      const text = messages[at]!.message as string
      if (!text) return EMPTY_LABEL
      const availableWidth =
        frame.x1 - frame.x0 - 2 * TITLE_PADDING - (section === 0 ? frame.tabW + BLOCK_TITLE_LEFT_GAP : 0)
      const label = layoutText(settings, `[${text}]`, textSize, true, Math.max(availableWidth, minWidth))
      frame.x1 += Math.max(0, label.width - availableWidth)
      return label
    })
    ;[frame.title = EMPTY_LABEL, ...frame.dividerLabels] = labels
  }
  expandBoundsToInclude(layout.bounds, frame.x0, frame.x1)
}

/** Sets the values of a row that depend on the positions of the columns. Returns the horizontal extent of the row. */
function placeRow(
  row: MessageRow,
  message: SequenceMessage,
  messageIndex: number,
  layout: SequenceDiagramLayout,
): [left: number, right: number] {
  const { columns, settings, badges } = layout
  const [from, to] = [columns[row.a]!, columns[row.b]!]
  if (row.kind === 'note') {
    placeNote(row, message, layout)
    return [row.x, row.x + row.w]
  }
  if (row.kind === 'self') {
    const loop = ACTIVATION_WIDTH + SELF_MESSAGE_WIDTH + SELF_MESSAGE_LABEL_GAP
    return [from.x, from.x + loop + row.label.width + (badges[messageIndex]?.w ?? 0)]
  }
  let [left, right] = [Math.min(from.x, to.x), Math.max(from.x, to.x)]
  if (settings.compact || message.wrap) {
    const availableWidth = right - left - 2 * settings.labelInset - ACTIVATION_WIDTH
    const width = Math.max(settings.wrapWidth, availableWidth)
    row.label = row.labelsByWidth.get(width) ?? layoutArrowLabel(settings, message, width)
    row.labelsByWidth.set(width, row.label)
  }
  if (to.createAt === messageIndex) {
    if (to.x > from.x) right += to.w / 2
    else left -= to.w / 2
  }
  return [left, right]
}

function placeNote(
  row: MessageRow,
  message: SequenceMessage,
  { columns, settings }: SequenceDiagramLayout,
): void {
  const [from, to] = [columns[row.a]!, columns[row.b]!]
  if (message.placement === NotePlacement.leftOf) row.x = from.x - LIFELINE_TO_NOTE_GAP - row.w
  else if (message.placement === NotePlacement.rightOf) row.x = from.x + LIFELINE_TO_NOTE_GAP
  else if (row.a === row.b) row.x = from.x - row.w / 2
  else {
    const { compact, textSize, wrapWidth, notePadding, noteSpread } = settings
    const left = Math.min(from.x, to.x) - noteSpread
    const right = Math.max(from.x, to.x) + noteSpread
    if (compact || message.wrap) {
      const width = Math.max(wrapWidth, right - left - 2 * notePadding)
      row.label = layoutText(settings, message.message as string, textSize, true, width)
    }
    row.w = Math.max(right - left, row.label.width + 2 * notePadding)
    row.x = (left + right - row.w) / 2
  }
}
