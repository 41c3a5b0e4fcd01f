// Splits edges into runs, which are their parts between two ranks. Ranks that edges only pass through don't count.
import type { SegmentsByEdge } from '../buildLayerGraph.ts'
import { edgeSegmentBottomX, edgeSegmentTopX } from '../edgeSegments.ts'
import type { LayerGraph } from '../layeredLayoutTypes.ts'

/** A run is wide if it travels sideways by more than this many times the height of its gap. */
const WIDE_FACTOR = 2

export interface EdgeRuns {
  /**
   * The runs of edge e from top to bottom: from `start[e]` up to `start[e + 1]`. An edge that keeps its exact line has
   * none.
   */
  start: Int32Array
  /** `from` is the x at which each run leaves its upper rank, and `to` the x at which it reaches the lower one. */
  from: Float64Array
  to: Float64Array
  /** The upper rank of each run. */
  rank: Int32Array
  /** The vertex at the lower end of each run, if the layout created it. -1 if the edge ends there. */
  lower: Int32Array
  wide: Uint8Array
  /**
   * `track` is the level (height) at which each run travels sideways, counted from the top; -1 for none. `levels` is
   * the number of levels in its group of touching runs.
   */
  track: Int32Array
  levels: Int32Array
}

/** The gap below each rank. Ranks that edges only pass through belong to the gap above them. */
export interface RankGapSizes {
  nextRank: Int32Array
  height: Float64Array
  /**
   * The number of levels that the gap must have room for, and its minimum height if it has no levels. 0 means no
   * requirement.
   */
  tracks: Int32Array
  requestedHeight: Float64Array
}

export function collectEdgeRuns(
  graph: LayerGraph,
  chains: SegmentsByEdge,
  xs: Float64Array,
  passRanks: Uint8Array | undefined,
  straightened: Uint8Array,
  gaps: RankGapSizes,
  curved: boolean,
): EdgeRuns {
  const { RANK, EF, ET, real } = graph
  const edges = chains.span.length
  const start = new Int32Array(edges + 1)
  const from: number[] = []
  const to: number[] = []
  const rank: number[] = []
  const lower: number[] = []
  for (let e = 0; e < edges; e++) {
    const first = chains.firstSegment[e]!
    if (first >= 0 && !(curved && keepsExactLine(graph, chains, passRanks, straightened, e))) {
      let x = edgeSegmentTopX(graph, xs, first)
      let upperRank = RANK[EF[first]!]!
      for (let segment = first; segment <= chains.lastSegment[e]!; segment++) {
        const end = ET[segment]!
        if (end >= real && passRanks?.[RANK[end]!]) continue
        const endX = edgeSegmentBottomX(graph, xs, segment)
        from.push(x)
        to.push(endX)
        rank.push(upperRank)
        lower.push(end < real ? -1 : end)
        x = endX
        upperRank = RANK[end]!
      }
    }
    start[e + 1] = from.length
  }
  return {
    start,
    from: Float64Array.from(from),
    to: Float64Array.from(to),
    rank: Int32Array.from(rank),
    lower: Int32Array.from(lower),
    wide: Uint8Array.from(
      from,
      (x, run) => +(Math.abs(x - to[run]!) > WIDE_FACTOR * gaps.height[rank[run]!]!),
    ),
    track: new Int32Array(from.length).fill(-1),
    levels: new Int32Array(from.length),
  }
}

/**
 * Whether an edge keeps exactly the line that it has, because it is part of a bundle or runs straight across labels.
 */
function keepsExactLine(
  { RANK }: LayerGraph,
  { firstDummy, span }: SegmentsByEdge,
  passRanks: Uint8Array | undefined,
  straightened: Uint8Array,
  e: number,
): boolean {
  const first = firstDummy[e]!
  for (let dummy = first; dummy >= 0 && dummy < first + span[e]! - 1; dummy++) {
    if ((passRanks?.[RANK[dummy]!] ?? 0) !== straightened[dummy]) return true
  }
  return false
}

export function joinPassThroughGaps(
  gaps: Float64Array,
  passThroughRanks: Uint8Array | undefined,
): RankGapSizes {
  const next = new Int32Array(gaps.length)
  const height = new Float64Array(gaps.length)
  for (let rank = gaps.length - 1; rank >= 0; rank--) {
    const passes = passThroughRanks?.[rank + 1]
    next[rank] = passes ? next[rank + 1]! : rank + 1
    height[rank] = gaps[rank]! + (passes ? height[rank + 1]! : 0)
  }
  return {
    nextRank: next,
    height,
    tracks: new Int32Array(gaps.length),
    requestedHeight: new Float64Array(gaps.length),
  }
}
