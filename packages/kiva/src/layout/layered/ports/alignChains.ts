// Straightens long edges, which have a vertex on each rank that they cross. These vertices move straight below the
// start of the edge, or above its end.

import { edgeSegmentBottomX, edgeSegmentTopX, skipPassThroughDummies } from '../edgeSegments.ts'
import { isChainKind, type LayerGraph, type LayoutOptions, type VertexKind } from '../layeredLayoutTypes.ts'
import type { EdgeEndCountsByVertexSide } from './portGaps.ts'

/**
 * One end of a long edge, with whose `x` the edge's vertices can be aligned. `weight` is the number of ends on the same
 * side of the box. The end with the lower weight is preferred, because it can't be moved as easily.
 */
interface Candidate {
  x: number
  weight: number
}

/** Moves all vertices of an edge to the same `x`, if each has room there. Otherwise aligns each vertex by itself. */
export function alignChainsToPorts(
  graph: LayerGraph,
  xs: Float64Array,
  counts: EdgeEndCountsByVertexSide,
  options: LayoutOptions,
  passRanks: Uint8Array | undefined,
): void {
  const { maxRank, KIND, RANK, EF, ET, layerStart, order, predStart, predE, succStart, succE } = graph
  const isChain = (vertex: number) => isChainKind(KIND[vertex] as VertexKind)
  // Vertices on ranks that contain nothing but passing edges are straightened later.
  const isMember = (vertex: number) =>
    KIND[vertex] === 2 || (KIND[vertex] === 1 && !passRanks?.[RANK[vertex]!])
  const entering = (dummy: number) => predE[predStart[dummy]!]!
  const leaving = (dummy: number) => succE[succStart[dummy]!]!
  const above = (segment: number): Candidate => ({
    x: edgeSegmentTopX(graph, xs, segment),
    weight: KIND[EF[segment]!] === 0 ? counts.leaving[EF[segment]!]! : 0,
  })
  const below = (segment: number): Candidate => ({
    x: edgeSegmentBottomX(graph, xs, segment),
    weight: KIND[ET[segment]!] === 0 ? counts.arriving[ET[segment]!]! : 0,
  })

  const visited = new Uint8Array(graph.n)
  for (let at = layerStart[1]!; at < layerStart[maxRank]!; at++) {
    if (visited[order[at]!] || !isMember(order[at]!)) continue
    let top = order[at]!
    while (isChain(EF[entering(top)]!)) top = EF[entering(top)]!
    const members: number[] = []
    let bottom = top
    let lo = Number.NEGATIVE_INFINITY
    let hi = Number.POSITIVE_INFINITY
    for (let dummy = top; isChain(dummy); dummy = ET[leaving(dummy)]!) {
      bottom = dummy
      if (!isMember(dummy)) continue
      visited[dummy] = 1
      members.push(dummy)
      const room = findFreeRange(graph, xs, dummy, options)
      lo = Math.max(lo, room.lo)
      hi = Math.min(hi, room.hi)
    }
    if (lo <= hi) {
      const x = choosePortX(xs[members[0]!]!, above(entering(top)), below(leaving(bottom)), lo, hi)
      for (const member of members) xs[member] = x
      continue
    }
    for (const member of members) {
      const room = findFreeRange(graph, xs, member, options)
      if (room.lo > room.hi) continue
      const upper = above(skipPassThroughDummies(graph, passRanks, entering(member), false))
      const lower = below(skipPassThroughDummies(graph, passRanks, leaving(member), true))
      xs[member] = choosePortX(xs[member]!, upper, lower, room.lo, room.hi)
    }
  }
}

/** Returns the range in which a vertex may move between its neighbors. */
function findFreeRange(
  { KIND, RANK, W, layerStart, order, pos }: LayerGraph,
  xs: Float64Array,
  vertex: number,
  { nodeSep, edgeSep }: LayoutOptions,
): { lo: number; hi: number } {
  const rank = RANK[vertex]!
  const at = layerStart[rank]! + pos[vertex]!
  const distance = (neighbor: number) => {
    const other = KIND[neighbor]
    const sep = other === 0 ? (nodeSep + edgeSep) / 2 : other === KIND[vertex] ? edgeSep : edgeSep / 2
    return W[neighbor]! / 2 + W[vertex]! / 2 + sep
  }
  const left = at > layerStart[rank]! ? order[at - 1]! : -1
  const right = at + 1 < layerStart[rank + 1]! ? order[at + 1]! : -1
  return {
    lo: left < 0 ? Number.NEGATIVE_INFINITY : xs[left]! + distance(left),
    hi: right < 0 ? Number.POSITIVE_INFINITY : xs[right]! - distance(right),
  }
}

function choosePortX(current: number, upper: Candidate, lower: Candidate, lo: number, hi: number): number {
  const preference = upper.weight - lower.weight || Math.abs(upper.x - current) - Math.abs(lower.x - current)
  const [first, second] = preference <= 0 ? [upper.x, lower.x] : [lower.x, upper.x]
  if (first >= lo && first <= hi) return first
  if (second >= lo && second <= hi) return second
  return Math.min(hi, Math.max(lo, first))
}
