// Swaps vertices that stand side by side where that saves crossings.
import type { LayerGraph } from '../records.ts'

const MAX_ROUNDS = 8

/** The ends of segments above or below the vertices, and how far beside the middle of their vertex they lie. */
export interface NeighbourSegmentEnds {
  start: Int32Array
  segments: Int32Array
  ends: Int32Array
  /** As a part of the vertex's width. */
  shift: Float64Array
}

/** Swaps as long as it helps; vertices with different pins or groups never. `pos` follows. */
export function swapNeighbours(
  { maxRank, fixed, layerStart, order, pos, GRP }: LayerGraph,
  pins: Int8Array,
  above: NeighbourSegmentEnds,
  below: NeighbourSegmentEnds,
): void {
  const pairCrossings = (left: number, right: number) =>
    countCrossingsOnSide(above, pos, left, right) + countCrossingsOnSide(below, pos, left, right)
  for (let round = 0; round < MAX_ROUNDS; round++) {
    let swapped = false
    for (let rank = 0; rank <= maxRank; rank++) {
      if (fixed[rank]) continue
      for (let at = layerStart[rank]! + 1; at < layerStart[rank + 1]!; at++) {
        const left = order[at - 1]!
        const right = order[at]!
        if (pins[left] !== pins[right] || GRP?.[left] !== GRP?.[right]) continue
        const crossings = pairCrossings(left, right)
        if (crossings === 0 || pairCrossings(right, left) >= crossings) continue
        order[at - 1] = right
        order[at] = left
        pos[right]!--
        pos[left]!++
        swapped = true
      }
    }
    if (!swapped) return
  }
}

/** How often segments of two vertices cross on one side when `left` stands left of `right`. */
function countCrossingsOnSide(
  { start, segments, ends, shift }: NeighbourSegmentEnds,
  pos: Int32Array,
  left: number,
  right: number,
) {
  let crossings = 0
  for (let at = start[left]!; at < start[left + 1]!; at++) {
    const place = pos[ends[segments[at]!]!]! + shift[segments[at]!]!
    for (let other = start[right]!; other < start[right + 1]!; other++) {
      if (place > pos[ends[segments[other]!]!]! + shift[segments[other]!]!) crossings++
    }
  }
  return crossings
}
