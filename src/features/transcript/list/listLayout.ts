// Calculates the positions of the rendered rows from their heights.
import type { TurnIdRange, TurnScrollOffset } from './initialTranscriptScroll'

export interface TurnListLayoutInput {
  /** Ids of the rendered turns, in order. */
  turnIds: readonly string[]
  /** Space above the first row (`paddingTop`) and below the last row (`paddingBottom`). */
  paddingTop: number
  paddingBottom: number
  /** Whether content that doesn't fill the screen is aligned to the bottom. */
  isBottomAligned: boolean
}

export interface TurnListLayout {
  /** The top edge of each row by turn id, in order. */
  rowTops: ReadonlyMap<string, number>
  contentHeight: number
  lastRowBottom: number
}

/** Returns null until all rows have been measured. */
export function calculateListLayout(
  { turnIds, paddingTop, paddingBottom, isBottomAligned }: TurnListLayoutInput,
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
  const freeHeight = isBottomAligned ? Math.max(0, viewport - paddingTop - rowsHeight - paddingBottom) : 0
  const rowTops = new Map<string, number>()
  let y = paddingTop + freeHeight
  for (const id of turnIds) {
    rowTops.set(id, y)
    y += heights.get(id) ?? 0
  }
  return { rowTops, contentHeight: y + paddingBottom, lastRowBottom: y }
}

/** Returns the turns between two vertical positions in the content, and the first turn below them. */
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

/**
 * Finds the row that is `distanceBelowTop` points below the top edge of the list. Returns how far the list is scrolled
 * past the top edge of this row.
 */
export function turnOffsetAt(
  { rowTops }: TurnListLayout,
  scrollOffset: number,
  distanceBelowTop: number,
): TurnScrollOffset | null {
  let turnOffset: TurnScrollOffset | null = null
  for (const [turnId, top] of rowTops) {
    if (turnOffset && top > scrollOffset + distanceBelowTop) break
    turnOffset = { turnId, offset: scrollOffset - top }
  }
  return turnOffset
}
