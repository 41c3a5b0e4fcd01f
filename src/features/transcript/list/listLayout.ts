// Where the drawn rows of a transcript stand, worked out from their heights.
import type { TurnIdRange, TurnScrollOffset } from './initialScroll'

export interface RenderedTurnRows {
  /** From the first drawn turn to the last one. */
  turnIds: readonly string[]
  /** Above the first row and below the last one. */
  paddingTop: number
  paddingBottom: number
  /** Content that doesn't fill the screen stands at its bottom. */
  standsAtBottom: boolean
}

export interface TurnListLayout {
  /** The top edge of each row in the content, in order. */
  rowTops: ReadonlyMap<string, number>
  /** The height of everything. */
  contentHeight: number
  /** Where the last row ends. */
  lastRowBottom: number
}

/** Null while a row is not measured. */
export function calculateListLayout(
  { turnIds, paddingTop, paddingBottom, standsAtBottom }: RenderedTurnRows,
  heights: ReadonlyMap<string, number>,
  viewport: number,
): TurnListLayout | null {
  if (viewport === 0 || turnIds.length === 0) return null
  let rowsHeight = 0
  for (const id of turnIds) {
    const height = heights.get(id)
    if (height === undefined) return null
    rowsHeight += height
  }
  const freeHeight = standsAtBottom ? Math.max(0, viewport - paddingTop - rowsHeight - paddingBottom) : 0
  const rowTops = new Map<string, number>()
  let y = paddingTop + freeHeight
  for (const id of turnIds) {
    rowTops.set(id, y)
    y += heights.get(id) ?? 0
  }
  return { rowTops, contentHeight: y + paddingBottom, lastRowBottom: y }
}

/** The rows that reach between two heights of the content. */
export function findTurnsBetween(
  { rowTops }: TurnListLayout,
  topEdge: number,
  bottomEdge: number,
): TurnIdRange {
  const ids = [...rowTops.keys()]
  const first = ids.findLastIndex(id => rowTops.get(id)! <= topEdge)
  const firstBelow = ids.findIndex(id => rowTops.get(id)! > bottomEdge)
  const from = ids[Math.max(0, first)]!
  return firstBelow < 0 ? { from } : { from, to: ids[firstBelow]! }
}

/** The row that stands at a line of the screen, and how far it is scrolled. */
export function turnOffsetAt(
  { rowTops }: TurnListLayout,
  offset: number,
  distanceBelowTop: number,
): TurnScrollOffset | null {
  let turnOffset: TurnScrollOffset | null = null
  for (const [turnId, top] of rowTops) {
    if (turnOffset && top > offset + distanceBelowTop) break
    turnOffset = { turnId, offset: offset - top }
  }
  return turnOffset
}
