// Measures everything that stands in a row, and moves the columns far enough apart for it.
import type { DiagramConfig, RenderOptions } from '../../../contract/options.ts'
import { BLOCK_END_TYPES, BLOCK_KINDS, isArrowMessage, MessageType } from '../messageTypes.ts'
import type { SequenceModel } from '../model.ts'
import { NotePlacement, type SequenceMessage } from '../records.ts'
import { measureColumns } from './columns.ts'
import { messageLabel, plainLabel } from './labels.ts'
import { ACTIVATION_WIDTH, LOOP_LABEL_GAP, LOOP_WIDTH, type Measures, readMeasures } from './measures.ts'
import { measureBadges } from './numbering.ts'
import {
  type Badge,
  type BoxSpan,
  type MessageRow,
  type ParticipantColumn,
  placeColumns,
  type SequenceScene,
} from './scene.ts'

/** Between a lifeline and a note beside it. */
export const NOTE_GAP = 10
/** Between the side of a frame and the next lifeline: closer together the two look like an activation. */
const FRAME_CLEARANCE = 12

/** Asks for a least distance between the lifelines of two columns. */
type Require = (a: number, b: number, distance: number) => void

/**
 * The strongest demand for one pair of columns. `a` is left of `b`, because callers either order
 * the two or pass neighbours.
 */
interface Pair {
  a: number
  b: number
  distance: number
}

/**
 * Columns are measured first because arrows need their widths and `createAt`. The rows then
 * collect demands for distance, and the gaps follow once the last row has been seen. Box titles
 * come last, as they depend on the finished gaps.
 */
export function measureScene(
  model: SequenceModel,
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
): SequenceScene {
  const { messages } = model
  const measures = readMeasures(config, options, compact, model.actors.size)
  const columns = measureColumns(model, measures)
  const columnOf = new Map(columns.map(({ id }, index) => [id, index]))
  const badges = measureBadges(messages, measures)

  const pairs = new Map<number, Pair>()
  const require: Require = (a, b, distance) => {
    // A note left of the first column asks for the pair (-1, 0), and a message to oneself on the
    // last column for a pair past the end. Neither has a gap that could widen. The check also
    // keeps the keys below unique, as `b` stays under the column count: with 3 columns, (0, 2)
    // becomes 2 and (1, 2) becomes 5.
    if (a < 0 || b >= columns.length) return
    const key = a * columns.length + b
    const known = pairs.get(key)
    if (!known) pairs.set(key, { a, b, distance })
    else if (distance > known.distance) known.distance = distance
  }
  let depth = 0
  const rows = messages.map((message, at) => {
    // Counted before the check for participants, so that a block statement without them still
    // changes the depth of the rows after it.
    if (BLOCK_KINDS.has(message.type)) depth++
    else if (BLOCK_END_TYPES.has(message.type)) depth--
    const a = columnOf.get(message.from!)
    const b = columnOf.get(message.to!)
    // The undefined entry keeps rows at the same indexes as messages and badges.
    if (a === undefined || b === undefined) return undefined
    // Outside of blocks this is 0. With a `frameInset` of 20 and a `nesting` of 10, a row two
    // blocks deep gets 20 + 10 + 12 = 42.
    const frames = depth && measures.frameInset + measures.nesting * (depth - 1) + FRAME_CLEARANCE
    if (message.type === MessageType.note) return measureNote(message, a, b, frames, measures, require)
    if (!isArrowMessage(message.type)) return undefined
    return measureArrow(message, at, a, b, columns, badges[at], frames, measures, require)
  })

  const spans = findBoxSpans(columns, measures)
  const gaps = spreadColumns(columns, [...pairs.values()], measures)
  const scene: SequenceScene = {
    ...{ measures, messages, columns, columnOf, rows, badges, spans, gaps },
    frames: new Map(),
    bounds: { minX: 0, maxX: 0 },
  }
  makeRoomForBoxTitles(scene)
  return scene
}

/** `frames` is the room that the blocks around a row need beside it. */
function measureNote(
  message: SequenceMessage,
  a: number,
  b: number,
  frames: number,
  measures: Measures,
  require: Require,
): MessageRow {
  const { textSize, notePadding, noteSpread } = measures
  const label = plainLabel(measures, message.message as string, textSize, message.wrap)
  const w = label.width + 2 * notePadding
  const { placement } = message
  const beside = NOTE_GAP + w + Math.max(20, frames)
  // A note beside a lifeline needs its full width there. One that spans columns reaches past both
  // lifelines, so it needs less than its width: 200 wide with a `noteSpread` of 16 asks for 168.
  if (placement === NotePlacement.leftOf) require(a - 1, a, beside)
  else if (placement === NotePlacement.rightOf) require(a, a + 1, beside)
  else if (a === b) {
    const half = w / 2 + Math.max(10, frames)
    require(a - 1, a, half)
    require(a, a + 1, half)
  } else require(Math.min(a, b), Math.max(a, b), w - 2 * noteSpread)
  return { kind: 'note', a, b, label, wrapped: new Map(), x: 0, w }
}

function measureArrow(
  message: SequenceMessage,
  at: number,
  a: number,
  b: number,
  columns: readonly ParticipantColumn[],
  badge: Badge | undefined,
  frames: number,
  measures: Measures,
  require: Require,
): MessageRow {
  const { compact, wrapWidth, labelInset } = measures
  const label = messageLabel(measures, message)
  // Labels by the width they were wrapped at. `placeRow` looks here first, so a row with no more
  // room than `wrapWidth` keeps this label.
  const wrapped = new Map([[wrapWidth, label]])
  const room = ACTIVATION_WIDTH + (badge?.w ?? 0)
  if (a === b) {
    require(a, a + 1, label.width + LOOP_WIDTH + LOOP_LABEL_GAP + room + Math.max(16, frames))
    return { kind: 'self', a, b, label, wrapped, x: 0, w: 0 }
  }
  // A long label doesn't push compact columns fully apart: with a `wrapWidth` of 100, a label 95
  // wide asks for 84.
  const wanted = compact ? Math.min(label.width, Math.max(16, wrapWidth - 16)) : label.width
  const to = columns[b]!
  const created = to.createAt === at ? to.w / 2 : 0
  const central = message.centralConnection ? 16 : 0
  require(Math.min(a, b), Math.max(a, b), wanted + 2 * labelInset + room + created + central)
  return { kind: 'arrow', a, b, label, wrapped, x: 0, w: 0 }
}

function findBoxSpans(columns: readonly ParticipantColumn[], measures: Measures): BoxSpan[] {
  const spans: BoxSpan[] = []
  columns.forEach(({ actor: { box } }, index) => {
    const before = spans.at(-1)
    if (!box) return
    // A column without a box also ends the span before it, because the next column no longer
    // follows on `last`. Columns in boxes A, none, A give two spans.
    if (before?.box === box && before.last === index - 1) before.last = index
    else {
      const title = plainLabel(measures, box.name, measures.textSize, box.wrap)
      spans.push({ box, first: index, last: index, title, grow: 0 })
    }
  })
  return spans
}

/** The gaps between neighbouring lifelines. */
function spreadColumns(
  columns: readonly ParticipantColumn[],
  pairs: readonly Pair[],
  { actorGap, boxMargin }: Measures,
): number[] {
  const gaps = columns.slice(1).map((right, index) => {
    const left = columns[index]!
    const [own, next] = [left.actor.box, right.actor.box]
    // Neighbours in the same box, or both outside of boxes, need no margin. Between two different
    // boxes both margins count.
    const edge = own === next ? 0 : (own ? boxMargin : 0) + (next ? boxMargin : 0)
    return (left.w + right.w) / 2 + actorGap + edge
  })
  for (const { a, b, distance } of pairs) if (b - a === 1) gaps[a] = Math.max(gaps[a]!, distance)

  const distant = pairs.filter(({ a, b }) => b - a > 1)
  // Pairs that are closer together go first. What they add to the gaps already counts for the
  // wider pairs around them, which then need less or nothing.
  distant.sort((one, other) => one.b - one.a - (other.b - other.a) || one.a - other.a)
  const places = [0]
  const placeFrom = (first: number) => {
    for (let at = first; at < gaps.length; at++) places[at + 1] = places[at]! + gaps[at]!
  }
  placeFrom(0)
  for (const { a, b, distance } of distant) {
    const missing = distance - (places[b]! - places[a]!)
    if (missing <= 0) continue
    // The missing distance is shared equally. Two gaps of 100 that must span 260 lack 60, so both
    // become 130.
    for (let at = a; at < b; at++) gaps[at]! += missing / (b - a)
    placeFrom(a)
  }
  return gaps
}

function makeRoomForBoxTitles(scene: SequenceScene): void {
  const { columns, gaps, spans } = scene
  placeColumns(scene)
  for (const span of spans) {
    const [first, last] = [columns[span.first]!, columns[span.last]!]
    // Half of what the title lacks goes to each side: a title 200 wide over columns that cover 150
    // gives 25. Widening the gaps outside a span doesn't change its own width, so one placement of
    // the columns serves all spans.
    span.grow = Math.max(0, (span.title.width - (last.x + last.w / 2 - (first.x - first.w / 2))) / 2)
    if (span.first > 0) gaps[span.first - 1]! += span.grow
    if (span.last < gaps.length) gaps[span.last]! += span.grow
  }
}
