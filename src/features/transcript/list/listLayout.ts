// Where the drawn rows of a transcript stand, worked out from their heights.
import type { DrawnTurns, TurnPlace } from './openWindow'

export interface DrawnRows {
  /** From the first drawn turn to the last one. */
  turnIds: readonly string[]
  /** Above the first row and below the last one. */
  paddingTop: number
  paddingBottom: number
  /** Content that doesn't fill the screen stands at its bottom. */
  standsAtBottom: boolean
}

export interface ListLayout {
  /** The top edge of each row in the content, in order. */
  tops: ReadonlyMap<string, number>
  /** The height of everything. */
  content: number
  /** Where the last row ends. */
  rowsEnd: number
}

/** Null while a row is not measured. */
export function layOutRows(
  { turnIds, paddingTop, paddingBottom, standsAtBottom }: DrawnRows,
  heights: ReadonlyMap<string, number>,
  viewport: number,
): ListLayout | null {
  if (viewport === 0 || turnIds.length === 0) return null
  let rows = 0
  for (const id of turnIds) {
    const height = heights.get(id)
    if (height === undefined) return null
    rows += height
  }
  const free = standsAtBottom ? Math.max(0, viewport - paddingTop - rows - paddingBottom) : 0
  const tops = new Map<string, number>()
  let y = paddingTop + free
  for (const id of turnIds) {
    tops.set(id, y)
    y += heights.get(id) ?? 0
  }
  return { tops, content: y + paddingBottom, rowsEnd: y }
}

/** The rows that reach between two heights of the content. */
export function rowsBetween({ tops }: ListLayout, top: number, bottom: number): DrawnTurns {
  const ids = [...tops.keys()]
  const first = ids.findLastIndex(id => tops.get(id)! <= top)
  const beyond = ids.findIndex(id => tops.get(id)! > bottom)
  const from = ids[Math.max(0, first)]!
  return beyond < 0 ? { from } : { from, to: ids[beyond]! }
}

/** The row that stands at a line of the screen, and how far it is scrolled. */
export function placeAt({ tops }: ListLayout, offset: number, line: number): TurnPlace | null {
  let place: TurnPlace | null = null
  for (const [turnId, top] of tops) {
    if (place && top > offset + line) break
    place = { turnId, into: offset - top }
  }
  return place
}
