// The records of one drawing. Columns and rows are measured first; `placeHorizontally` finds every x, and the walk over
// the rows every y.
import type { LabelBlock } from '../../../text/label.ts'
import type { SequenceActor, SequenceBox, SequenceMessage } from '../records.ts'
import type { SequenceMetrics } from './sequenceMetrics.ts'

export interface ParticipantColumn {
  id: string
  actor: SequenceActor
  /** One of `PARTICIPANT_KINDS`. */
  kind: string
  label: LabelBlock
  w: number
  h: number
  /** Of its lifeline, in the middle of the column. */
  x: number
  /** The messages that create and destroy the participant, or -1. */
  createAt: number
  destroyAt: number
  top: number
  lifeStart: number
  /** -1 until the participant is destroyed. */
  lifeEnd: number
  /** Where the open activations began, innermost last. */
  activations: number[]
}

export interface MessageRow {
  kind: 'arrow' | 'self' | 'note'
  /** The columns of its ends. */
  a: number
  b: number
  label: LabelBlock
  /** The label of an arrow for each width that it was wrapped at. */
  labelsByWidth: Map<number, LabelBlock>
  /** Only notes: their left edge and their width. */
  x: number
  w: number
}

/** Neighbouring participants of one box. A box whose participants stand apart has several. */
export interface BoxSpan {
  box: SequenceBox
  first: number
  last: number
  title: LabelBlock
  /** What the title needs beyond the columns, on each side. */
  grow: number
}

export interface BlockFrame {
  /** One of `BLOCK_KINDS`. */
  kind: string
  x0: number
  x1: number
  top: number
  title: LabelBlock
  tabW: number
  /** The colour of a rect block, as written. */
  fill: string
  /** The message that opens each section, the first one's own among them. */
  dividers: number[]
  dividerLabels: LabelBlock[]
  dividerY: number[]
}

/** The number on a message. */
export interface MessageNumberBadge {
  text: string
  w: number
}

export interface HorizontalBounds {
  minX: number
  maxX: number
}

export interface SequenceScene {
  measures: SequenceMetrics
  messages: readonly SequenceMessage[]
  columns: ParticipantColumn[]
  columnOf: ReadonlyMap<string, number>
  /** By message; those that take no row have none. */
  rows: readonly (MessageRow | undefined)[]
  badges: readonly (MessageNumberBadge | undefined)[]
  spans: BoxSpan[]
  /** Between the lifelines of neighbouring columns. */
  gaps: number[]
  /** By the messages that begin and end them. */
  frameByMessage: Map<number, BlockFrame>
  /** Of everything that is drawn. */
  bounds: HorizontalBounds
}

export function expandHorizontalBounds(bounds: HorizontalBounds, left: number, right: number): void {
  bounds.minX = Math.min(bounds.minX, left)
  bounds.maxX = Math.max(bounds.maxX, right)
}

export function setColumnPositionsFromGaps({ columns, gaps }: Pick<SequenceScene, 'columns' | 'gaps'>): void {
  for (let at = 1; at < columns.length; at++) columns[at]!.x = columns[at - 1]!.x + gaps[at - 1]!
}

export function spanExtent(
  { columns, measures }: SequenceScene,
  { first, last, grow }: BoxSpan,
): [left: number, right: number] {
  const [from, to] = [columns[first]!, columns[last]!]
  const margin = measures.boxMargin + grow
  return [from.x - from.w / 2 - margin, to.x + to.w / 2 + margin]
}

/** The number of entries up to `value` in a list that ascends. */
export function countValuesUpTo(sortedValues: readonly number[], value: number): number {
  let [low, high] = [0, sortedValues.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (sortedValues[middle]! <= value) low = middle + 1
    else high = middle
  }
  return low
}
