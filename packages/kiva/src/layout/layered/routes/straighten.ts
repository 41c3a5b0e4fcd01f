// Straightens long edges on ranks where nothing is in their way.
import type { SegmentsByEdge } from '../buildLayerGraph.ts'
import { edgeSegmentBottomX, edgeSegmentTopX } from '../edgeSegments.ts'
import type { LayerGraph } from '../layeredLayoutTypes.ts'

/** Edges whose ends are closer than this form a bundle, and run side by side. */
const SAME_END_TOLERANCE = 1

/**
 * Straightens edges on ranks that they only pass through. The edges of a bundle run side by side, `spread` apart. An
 * edge outside of all bundles is marked in `straightened`, because it needs no points on these ranks.
 */
export function straightenPassThroughBundles(
  graph: LayerGraph,
  xs: Float64Array,
  passRanks: Uint8Array,
  chains: SegmentsByEdge,
  spread: number,
  straightened: Uint8Array,
): void {
  const { n, maxRank, RANK, layerStart, order, pos } = graph
  const starts = new Float64Array(n)
  const ends = new Float64Array(n)
  const straight = new Float64Array(n)
  for (let e = 0; e < chains.firstDummy.length; e++) {
    const firstDummy = chains.firstDummy[e]!
    const lastDummy = firstDummy + chains.span[e]! - 2
    for (let first = firstDummy; first >= 0 && first <= lastDummy; first++) {
      if (!passRanks[RANK[first]!]) continue
      let last = first
      while (last < lastDummy && passRanks[RANK[last + 1]!]) last++
      const entering = chains.firstSegment[e]! + first - firstDummy
      const start = edgeSegmentTopX(graph, xs, entering)
      const end = edgeSegmentBottomX(graph, xs, entering + last - first + 1)
      for (let at = first; at <= last; at++) {
        starts[at] = start
        ends[at] = end
        straight[at] = start + ((end - start) * (at - first + 1)) / (last - first + 2)
      }
      first = last
    }
  }

  for (let rank = 1; rank < maxRank; rank++) {
    if (!passRanks[rank]) continue
    const row = Array.from(order.subarray(layerStart[rank], layerStart[rank + 1]))
    row.sort((a, b) => starts[a]! - starts[b]! || ends[a]! - ends[b]! || a - b)
    let first = 0
    for (let at = 1; at <= row.length; at++) {
      const leader = row[first]!
      const next = row[at]
      const joins =
        next !== undefined &&
        Math.abs(starts[next]! - starts[leader]!) < SAME_END_TOLERANCE &&
        Math.abs(ends[next]! - ends[leader]!) < SAME_END_TOLERANCE
      if (joins) continue
      const bundle = row.slice(first, at).sort((a, b) => pos[a]! - pos[b]!)
      for (const [index, dummy] of bundle.entries()) {
        xs[dummy] = straight[dummy]! + (index - (bundle.length - 1) / 2) * spread
        if (bundle.length === 1 || spread === 0) straightened[dummy] = 1
      }
      first = at
    }
  }
}

/** Straightens edges across ranks of labels, if the labels leave enough room. Returns the indices of these edges. */
export function straightenAcrossLabelRanks(
  graph: LayerGraph,
  xs: Float64Array,
  chains: SegmentsByEdge,
  edgeSep: number,
  straightened: Uint8Array,
): number[] {
  const { W, KIND, RANK } = graph
  const labels = findLabelsByRank(graph)
  const edges: number[] = []
  for (let e = 0; e < chains.firstDummy.length; e++) {
    const firstDummy = chains.firstDummy[e]!
    const lastDummy = firstDummy + chains.span[e]! - 2
    for (let dummy = firstDummy; dummy >= 0 && dummy <= lastDummy; dummy++) {
      const rankLabels = labels[RANK[dummy]!]
      if (KIND[dummy] !== 1 || !rankLabels) continue
      let first = dummy
      while (first > firstDummy && straightened[first - 1]) first--
      let last = dummy
      while (last < lastDummy && straightened[last + 1]) last++
      const entering = chains.firstSegment[e]! + first - firstDummy
      const start = edgeSegmentTopX(graph, xs, entering)
      const end = edgeSegmentBottomX(graph, xs, entering + last - first + 1)
      const left = Math.min(start, end) - edgeSep
      const right = Math.max(start, end) + edgeSep
      if (rankLabels.some(label => xs[label]! + W[label]! / 2 > left && xs[label]! - W[label]! / 2 < right))
        continue
      straightened[dummy] = 1
      if (edges.at(-1) !== e) edges.push(e)
      for (let at = first; at <= last; at++) {
        xs[at] = start + ((end - start) * (at - first + 1)) / (last - first + 2)
      }
    }
  }
  return edges
}

/** Returns the labels of each inner rank that contains nothing but labels and passing edges. */
function findLabelsByRank({ maxRank, KIND, layerStart, order }: LayerGraph): (number[] | undefined)[] {
  return Array.from({ length: maxRank + 1 }, (_, rank) => {
    const row = order.subarray(layerStart[rank], layerStart[rank + 1])
    if (rank === 0 || rank === maxRank || row.some(vertex => KIND[vertex] !== 1 && KIND[vertex] !== 2))
      return undefined
    const labels = Array.from(row).filter(vertex => KIND[vertex] === 2)
    return labels.length > 0 ? labels : undefined
  })
}
