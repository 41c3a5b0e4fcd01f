// Swaps neighboring vertices where that avoids crossings.
import type { LayerGraph } from '../layeredLayoutTypes.ts'

const MAX_ROUNDS = 8

/**
 * The segments above all vertices, or those below them. For each segment, `ends` is the vertex at its other end, and
 * `shift` its distance from the center of that vertex.
 */
export interface EdgeSegmentsToAdjacentRank {
  start: Int32Array
  segments: Int32Array
  ends: Int32Array
  /** As a fraction of the vertex's width. */
  shift: Float64Array
}

/**
 * Swaps neighbors as long as that helps, and updates `pos`. Vertices with different pins or groups are never swapped.
 */
export function swapNeighbors(
  { maxRank, fixed, layerStart, order, pos, GRP }: LayerGraph,
  pins: Int8Array,
  above: EdgeSegmentsToAdjacentRank,
  below: EdgeSegmentsToAdjacentRank,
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

/** Returns how often the segments of two vertices cross on one side if `left` is to the left of `right`. */
function countCrossingsOnSide(
  { start, segments, ends, shift }: EdgeSegmentsToAdjacentRank,
  pos: Int32Array,
  left: number,
  right: number,
) {
  let crossings = 0
  for (let at = start[left]!; at < start[left + 1]!; at++) {
    const position = pos[ends[segments[at]!]!]! + shift[segments[at]!]!
    for (let other = start[right]!; other < start[right + 1]!; other++) {
      if (position > pos[ends[segments[other]!]!]! + shift[segments[other]!]!) crossings++
    }
  }
  return crossings
}
