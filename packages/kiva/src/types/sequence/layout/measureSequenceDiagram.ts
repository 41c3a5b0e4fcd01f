// Measures the contents of all rows, and moves the columns far enough apart for them.
import type { DiagramConfig, RenderOptions } from '../../../contract/options.ts'
import { BLOCK_END_MESSAGE_TYPES, BLOCK_KINDS, isArrowMessage, MessageType } from '../sequenceMessageTypes.ts'
import type { SequenceModel } from '../sequenceModel.ts'
import { NotePlacement, type SequenceMessage } from '../sequenceModelTypes.ts'
import { layoutArrowLabel, layoutText } from './layoutTexts.ts'
import { measureParticipantColumns } from './measureParticipantColumns.ts'
import { measureBadges } from './numbering.ts'
import {
  type BoxSpan,
  type MessageRow,
  type ParticipantColumn,
  type SequenceDiagramLayout,
  type SequenceNumberBadge,
  setColumnPositionsFromGaps,
} from './sequenceDiagramLayout.ts'
import {
  ACTIVATION_WIDTH,
  readSequenceDiagramSettings,
  SELF_MESSAGE_LABEL_GAP,
  SELF_MESSAGE_WIDTH,
  type SequenceDiagramSettings,
} from './sequenceDiagramSettings.ts'

/** Distance between a lifeline and a note next to it. */
export const LIFELINE_TO_NOTE_GAP = 10
/**
 * Minimum distance between the side of a frame and the next lifeline. If the two lines were closer, they would look
 * like an activation.
 */
const FRAME_CLEARANCE = 12

/** Sets a minimum distance between the lifelines of two columns. */
type RequireDistance = (a: number, b: number, distance: number) => void

/**
 * The minimum distance known so far for two columns, given by their indexes with `a` < `b`.
 */
interface ColumnDistance {
  a: number
  b: number
  distance: number
}

/**
 * Runs in a fixed order: columns, badges, rows, gaps, box titles. Each step reads the results of
 * earlier ones. The rows don't move anything themselves. They only register distances, which
 * `spreadColumns` resolves together, so the order of the messages has no influence on which demand
 * for a pair wins.
 */
export function measureSequenceDiagram(
  model: SequenceModel,
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
): SequenceDiagramLayout {
  const { messages } = model
  const settings = readSequenceDiagramSettings(config, options, compact, model.actors.size)
  const columns = measureParticipantColumns(model, settings)
  // Indexes count the measured columns, not the actors of the model. The two differ if unused
  // participants were skipped.
  const columnOf = new Map(columns.map(({ id }, index) => [id, index]))
  // Measured before the rows, because the width of a number adds to the distance that its arrow
  // needs.
  const badges = measureBadges(messages, settings)

  const requiredDistances = new Map<number, ColumnDistance>()
  const requireDistance: RequireDistance = (a, b, distance) => {
    // Requests that reach beyond the first or last column are dropped, since no lifeline stands
    // there to keep away from. Callers can therefore pass `a - 1` and `a + 1` without checking.
    if (a < 0 || b >= columns.length) return
    // Unique because `b` is smaller than the number of columns: with 4 columns, (1, 2) becomes 6
    // and (2, 3) becomes 11.
    const key = a * columns.length + b
    const existing = requiredDistances.get(key)
    if (!existing) requiredDistances.set(key, { a, b, distance })
    else if (distance > existing.distance) existing.distance = distance
  }
  let depth = 0
  const rows = messages.map((message, messageIndex) => {
    // Must happen before the early returns below. Otherwise a block statement without participants
    // wouldn't count, and the rows inside the block would get no space for its frame.
    if (BLOCK_KINDS.has(message.type)) depth++
    else if (BLOCK_END_MESSAGE_TYPES.has(message.type)) depth--
    const a = columnOf.get(message.from!)
    const b = columnOf.get(message.to!)
    if (a === undefined || b === undefined) return undefined
    // The outermost frame needs `framePadding`, and each further level adds `nestedFramePadding`.
    // At depth 3 that is one `framePadding`, two `nestedFramePadding` and the clearance. At depth
    // 0 the result is 0, so the minimums of the callers apply.
    const frameSpace =
      depth && settings.framePadding + settings.nestedFramePadding * (depth - 1) + FRAME_CLEARANCE
    if (message.type === MessageType.note)
      return measureNote(message, a, b, frameSpace, settings, requireDistance)
    if (!isArrowMessage(message.type)) return undefined
    return measureArrow(
      message,
      messageIndex,
      a,
      b,
      columns,
      badges[messageIndex],
      frameSpace,
      settings,
      requireDistance,
    )
  })

  const spans = findBoxSpans(columns, settings)
  const gaps = spreadColumns(columns, [...requiredDistances.values()], settings)
  // Frames and bounds start out empty and the x of each row is 0, because this function settles
  // distances, not final positions.
  const layout: SequenceDiagramLayout = {
    ...{ settings, messages, columns, columnOf, rows, badges, spans, gaps },
    frameByMessage: new Map(),
    bounds: { minX: 0, maxX: 0 },
  }
  widenGapsForBoxTitles(layout)
  return layout
}

/** Measures a note. `frameSpace` is the space next to the note that the frames of the blocks around it need. */
function measureNote(
  message: SequenceMessage,
  a: number,
  b: number,
  frameSpace: number,
  settings: SequenceDiagramSettings,
  requireDistance: RequireDistance,
): MessageRow {
  const { textSize, notePadding, noteSpread } = settings
  const label = layoutText(settings, message.message as string, textSize, message.wrap)
  const w = label.width + 2 * notePadding
  const { placement } = message
  // A note 100 wide outside of blocks asks for 10 + 100 + 20 = 130. Frame space replaces the 20 if
  // it is larger, it isn't added to it.
  const neededDistance = LIFELINE_TO_NOTE_GAP + w + Math.max(20, frameSpace)
  if (placement === NotePlacement.leftOf) requireDistance(a - 1, a, neededDistance)
  else if (placement === NotePlacement.rightOf) requireDistance(a, a + 1, neededDistance)
  else if (a === b) {
    // A note over a single lifeline is centered on it, so both neighbors have to keep half of its
    // width away.
    const halfWidth = w / 2 + Math.max(10, frameSpace)
    requireDistance(a - 1, a, halfWidth)
    requireDistance(a, a + 1, halfWidth)
  } else requireDistance(Math.min(a, b), Math.max(a, b), w - 2 * noteSpread)
  return { kind: 'note', a, b, label, labelsByWidth: new Map(), x: 0, w }
}

function measureArrow(
  message: SequenceMessage,
  messageIndex: number,
  a: number,
  b: number,
  columns: readonly ParticipantColumn[],
  badge: SequenceNumberBadge | undefined,
  frameSpace: number,
  settings: SequenceDiagramSettings,
  requireDistance: RequireDistance,
): MessageRow {
  const { compact, wrapWidth, labelInset } = settings
  const label = layoutArrowLabel(settings, message)
  // Keyed by the width that the label was wrapped to, so that the same width needn't be laid out
  // again.
  const labelsByWidth = new Map([[wrapWidth, label]])
  // The width of an activation is reserved for every arrow, whether or not one is active. A hidden
  // number adds nothing.
  const markerWidth = ACTIVATION_WIDTH + (badge?.w ?? 0)
  if (a === b) {
    // The loop and its label stand to the right of the lifeline, so only the next column has to
    // make space.
    requireDistance(
      a,
      a + 1,
      label.width + SELF_MESSAGE_WIDTH + SELF_MESSAGE_LABEL_GAP + markerWidth + Math.max(16, frameSpace),
    )
    return { kind: 'self', a, b, label, labelsByWidth, x: 0, w: 0 }
  }
  // In compact drawings the request is capped at `wrapWidth - 16`, but the cap itself doesn't fall
  // below 16. With a `wrapWidth` of 80, a label 70 wide requests 64, and one 50 wide requests 50.
  const labelWidth = compact ? Math.min(label.width, Math.max(16, wrapWidth - 16)) : label.width
  const to = columns[b]!
  // If this arrow creates its target, half of the participant's box stands between the two
  // lifelines and takes space from the label.
  const createdHalfWidth = to.createAt === messageIndex ? to.w / 2 : 0
  const centralDotSpace = message.centralConnection ? 16 : 0
  requireDistance(
    Math.min(a, b),
    Math.max(a, b),
    labelWidth + 2 * labelInset + markerWidth + createdHalfWidth + centralDotSpace,
  )
  return { kind: 'arrow', a, b, label, labelsByWidth, x: 0, w: 0 }
}

function findBoxSpans(columns: readonly ParticipantColumn[], settings: SequenceDiagramSettings): BoxSpan[] {
  const spans: BoxSpan[] = []
  columns.forEach(({ actor: { box } }, index) => {
    const previousSpan = spans.at(-1)
    if (!box) return
    // Boxes are compared by identity, so two boxes with the same name stay separate. The index
    // check prevents a span from including a column outside the box that stands between two of its
    // columns.
    if (previousSpan?.box === box && previousSpan.last === index - 1) previousSpan.last = index
    else {
      const title = layoutText(settings, box.name, settings.textSize, box.wrap)
      spans.push({ box, first: index, last: index, title, grow: 0 })
    }
  })
  return spans
}

/** Returns the distances between the lifelines of adjacent columns. */
function spreadColumns(
  columns: readonly ParticipantColumn[],
  pairs: readonly ColumnDistance[],
  { actorGap, boxMargin }: SequenceDiagramSettings,
): number[] {
  // `slice(1)` shifts the list, so `index` is the left neighbor of `right`, and gap `i` lies
  // between columns `i` and `i + 1`. Participants 64 and 100 wide with an `actorGap` of 40 get 82
  // + 40 = 122. With fewer than two columns the list is empty.
  const gaps = columns.slice(1).map((right, index) => {
    const left = columns[index]!
    const [leftBox, rightBox] = [left.actor.box, right.actor.box]
    const boxMargins = leftBox === rightBox ? 0 : (leftBox ? boxMargin : 0) + (rightBox ? boxMargin : 0)
    return (left.w + right.w) / 2 + actorGap + boxMargins
  })
  // Adjacent pairs affect exactly one gap and can be applied in any order. They come before the
  // distant pairs, which then only add what is still missing.
  for (const { a, b, distance } of pairs) if (b - a === 1) gaps[a] = Math.max(gaps[a]!, distance)

  const distantPairs = pairs.filter(({ a, b }) => b - a > 1)
  // Shorter distances first, then from left to right. If a wide pair came first, a narrow pair
  // inside it could widen the same gaps again, and the diagram would get wider than necessary.
  distantPairs.sort((one, other) => one.b - one.a - (other.b - other.a) || one.a - other.a)
  const positions = [0]
  const updatePositionsFrom = (first: number) => {
    for (let at = first; at < gaps.length; at++) positions[at + 1] = positions[at]! + gaps[at]!
  }
  updatePositionsFrom(0)
  for (const { a, b, distance } of distantPairs) {
    const missing = distance - (positions[b]! - positions[a]!)
    // Gaps only grow, so a distance that was met earlier stays met.
    if (missing <= 0) continue
    for (let at = a; at < b; at++) gaps[at]! += missing / (b - a)
    // Positions up to `a` are still correct. Those after it have to be updated before the next
    // pair is compared.
    updatePositionsFrom(a)
  }
  return gaps
}

function widenGapsForBoxTitles(layout: SequenceDiagramLayout): void {
  const { columns, gaps, spans } = layout
  setColumnPositionsFromGaps(layout)
  for (const span of spans) {
    const [first, last] = [columns[span.first]!, columns[span.last]!]
    // Column positions give the outer edges of the first and last participant. If a title is 180
    // wide and the edges are 120 apart, the span grows by 30 on each side.
    span.grow = Math.max(0, (span.title.width - (last.x + last.w / 2 - (first.x - first.w / 2))) / 2)
    // A span at the edge of the diagram has no gap on that side, so `grow` is the only record of
    // the additional space there.
    if (span.first > 0) gaps[span.first - 1]! += span.grow
    if (span.last < gaps.length) gaps[span.last]! += span.grow
  }
}
