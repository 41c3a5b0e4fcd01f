// Calculates the vertical gaps between ranks.
import type { SegmentsByEdge } from './buildLayerGraph.ts'
import { edgeSegmentBottomX, edgeSegmentTopX } from './edgeSegments.ts'
import type { LayerGraph, LayoutOptions } from './layeredLayoutTypes.ts'

/**
 * Minimum height of a gap, as a fraction of the longest distance that an edge runs sideways in it. Never more than
 * `MAX_GAP_FACTOR` times the normal height.
 */
const GAP_PER_TRAVEL = 0.125
const MAX_GAP_FACTOR = 3

/**
 * Returns the gap below each rank except the last. With `hasTracks`, `enlargeRankGapsForTracks` later adds room for
 * edges that run sideways.
 */
export function computeRankGaps(
  graph: LayerGraph,
  chains: SegmentsByEdge,
  xs: Float64Array,
  rankStep: 1 | 2,
  options: LayoutOptions,
  hasTracks: boolean,
): Float64Array {
  const { maxRank, RANK, EF } = graph
  const rankSep = options.rankSep / rankStep
  const gaps = new Float64Array(maxRank).fill(rankSep)
  if (isBorderRank(graph, 0, 3)) gaps.fill(options.portSep / rankStep, 0, rankStep)
  if (isBorderRank(graph, maxRank, 4)) gaps.fill(options.portSep / rankStep, Math.max(0, maxRank - rankStep))
  if (!hasTracks) {
    const travel = new Float64Array(maxRank)
    for (let segment = 0; segment < EF.length; segment++) {
      const rank = RANK[EF[segment]!]!
      const distance = Math.abs(edgeSegmentTopX(graph, xs, segment) - edgeSegmentBottomX(graph, xs, segment))
      travel[rank] = Math.max(travel[rank]!, distance)
    }
    for (let rank = 0; rank < maxRank; rank++) {
      gaps[rank] = Math.max(gaps[rank]!, Math.min(MAX_GAP_FACTOR * rankSep, travel[rank]! * GAP_PER_TRAVEL))
    }
  }
  if (!options.tracks) addHeadRoom(graph, chains, gaps, options.headRoom ?? 0)
  return gaps
}

/** Whether a rank consists of ends of edges on the border of a group. Edges may also pass through it. */
function isBorderRank({ KIND, layerStart, order }: LayerGraph, rank: number, border: 3 | 4): boolean {
  const row = order.subarray(layerStart[rank], layerStart[rank + 1])
  return (
    row.some(vertex => KIND[vertex] === border) &&
    row.every(vertex => KIND[vertex] === border || KIND[vertex] === 1)
  )
}

/** Moves each row of labels away from the arrowheads of its edges, if all of them are on the same side of the row. */
function addHeadRoom(
  { maxRank, real, layerStart, order }: LayerGraph,
  { labelDirections }: SegmentsByEdge,
  gaps: Float64Array,
  headRoom: number,
): void {
  for (let rank = 1; rank < maxRank; rank++) {
    const row = order.subarray(layerStart[rank], layerStart[rank + 1])
    if (row.some(vertex => vertex < real)) continue
    if (labelDirections[rank] === 1) {
      const shift = Math.min(headRoom / 2, gaps[rank - 1]! / 2)
      gaps[rank - 1]! -= shift
      gaps[rank]! += shift
    } else if (labelDirections[rank] === 2) {
      const shift = Math.min(headRoom / 2, gaps[rank]! / 2)
      gaps[rank - 1]! += shift
      gaps[rank]! -= shift
    }
  }
}

/** The top and bottom of each rank. */
export interface RankVerticalBounds {
  top: Float64Array
  bottom: Float64Array
}

export function computeRankVerticalBounds(
  { rankHeight }: SegmentsByEdge,
  gaps: Float64Array,
): RankVerticalBounds {
  const top = new Float64Array(rankHeight.length)
  const bottom = new Float64Array(rankHeight.length)
  let y = 0
  for (let rank = 0; rank < rankHeight.length; rank++) {
    top[rank] = y
    bottom[rank] = y + rankHeight[rank]!
    y = bottom[rank]! + (gaps[rank] ?? 0)
  }
  return { top, bottom }
}
