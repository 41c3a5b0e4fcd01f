// Types for the layout of a sequence diagram. Columns and rows are measured first. Then `placeHorizontally` sets all x
// coordinates, and `layoutMessageRow` sets all y coordinates.
import type { LabelBlock } from '../../../text/measuredLabel.ts'
import type { SequenceActor, SequenceBox, SequenceMessage } from '../sequenceModelTypes.ts'
import type { SequenceDiagramSettings } from './sequenceDiagramSettings.ts'

export interface ParticipantColumn {
  id: string
  actor: SequenceActor
  /** One of `PARTICIPANT_KINDS`. */
  kind: string
  label: LabelBlock
  w: number
  h: number
  /** The x coordinate of the lifeline, which is the center of the column. */
  x: number
  /** Indexes of the messages that create and destroy the participant, or -1. */
  createAt: number
  destroyAt: number
  top: number
  lifeStart: number
  /** The y coordinate where the lifeline ends, or -1 until the participant is destroyed. */
  lifeEnd: number
  /** The y coordinates at which the open activations begin, innermost last. */
  activations: number[]
}

export interface MessageRow {
  kind: 'arrow' | 'self' | 'note'
  /** Indexes of the columns at both ends. */
  a: number
  b: number
  label: LabelBlock
  /**
   * Caches the labels of an arrow by the width at which they were wrapped, so that the same text isn't wrapped again at
   * the same width.
   */
  labelsByWidth: Map<number, LabelBlock>
  /** Left edge and width of a note. Other rows don't use them. */
  x: number
  w: number
}

/** Adjacent participants in the same box. A box has several spans if its participants aren't adjacent. */
export interface BoxSpan {
  box: SequenceBox
  first: number
  last: number
  title: LabelBlock
  /** Additional width that the title needs on each side. */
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
  /** Color of a rect block as written in the diagram. Empty for other blocks. */
  fill: string
  /** Indexes of the messages that begin the sections of the block, including the first section. */
  dividers: number[]
  dividerLabels: LabelBlock[]
  dividerY: number[]
}

/** The number that is shown on a message. */
export interface SequenceNumberBadge {
  text: string
  w: number
}

export interface HorizontalBounds {
  minX: number
  maxX: number
}

export interface SequenceDiagramLayout {
  settings: SequenceDiagramSettings
  messages: readonly SequenceMessage[]
  columns: ParticipantColumn[]
  columnOf: ReadonlyMap<string, number>
  /** One entry for each message. Undefined for messages that don't have their own row. */
  rows: readonly (MessageRow | undefined)[]
  badges: readonly (SequenceNumberBadge | undefined)[]
  spans: BoxSpan[]
  /** Distances between the lifelines of adjacent columns. */
  gaps: number[]
  /** Frames of blocks, by the indexes of the messages that begin and end them. */
  frameByMessage: Map<number, BlockFrame>
  /** Horizontal extent of the complete drawing. */
  bounds: HorizontalBounds
}

export function expandBoundsToInclude(bounds: HorizontalBounds, left: number, right: number): void {
  bounds.minX = Math.min(bounds.minX, left)
  bounds.maxX = Math.max(bounds.maxX, right)
}

export function setColumnPositionsFromGaps({
  columns,
  gaps,
}: Pick<SequenceDiagramLayout, 'columns' | 'gaps'>): void {
  for (let at = 1; at < columns.length; at++) columns[at]!.x = columns[at - 1]!.x + gaps[at - 1]!
}

export function spanExtent(
  { columns, settings }: SequenceDiagramLayout,
  { first, last, grow }: BoxSpan,
): [left: number, right: number] {
  const [from, to] = [columns[first]!, columns[last]!]
  const margin = settings.boxMargin + grow
  return [from.x - from.w / 2 - margin, to.x + to.w / 2 + margin]
}

/** Returns how many entries of a sorted list are at most `maxValue`. */
export function countValuesAtMost(sortedValues: readonly number[], maxValue: number): number {
  let [low, high] = [0, sortedValues.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (sortedValues[middle]! <= maxValue) low = middle + 1
    else high = middle
  }
  return low
}
