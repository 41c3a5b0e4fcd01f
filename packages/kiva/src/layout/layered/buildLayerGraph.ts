// Splits edges that cross ranks (rows of the layout) into segments, and fills the typed arrays that all layout steps
// work on.
import { groupIndicesByOwner } from './compactLists.ts'
import type { LayerGraph, LayoutEdge, LayoutOptions, LayoutVertex } from './layeredLayoutTypes.ts'
import { initialOrder } from './order/initialOrder.ts'

/**
 * Maximum number of vertices for the points where long edges cross ranks. Beyond it, the longest edges get none and run
 * straight across everything.
 */
const DUMMY_BUDGET = 20_000

/** The chain of each edge: the segments and dummies of the `LayerGraph` into which the edge is split. */
export interface SegmentsByEdge {
  /** How many ranks each edge spans; 1 for an edge between adjacent ranks. */
  span: Int32Array
  /** The topmost and the bottommost segment of each edge, -1 for an edge that isn't in the graph. */
  firstSegment: Int32Array
  lastSegment: Int32Array
  /**
   * The topmost vertex that was created for each edge, or -1 for none. The edge's other vertices have the indices after
   * it.
   */
  firstDummy: Int32Array
  /** The vertex that reserves room for the edge's label, -1 for none. */
  labelVertex: Int32Array
  /** For each rank: 1 if it contains labels of edges that run down, 2 for edges that run up, 3 for both. */
  labelDirections: Uint8Array
  /** The height of each rank's tallest vertex. */
  rankHeight: Float64Array
  /** The kinds of the ends that can be moved (see `SlidableEdgeEnds`). Undefined if there are none. */
  ports: { upperEnds: Uint8Array; lowerEnds: Uint8Array } | undefined
}

/** Builds the graph. Each vertex must already have its rank. */
export function buildLayerGraph(
  vertices: readonly LayoutVertex[],
  edges: readonly LayoutEdge[],
  options: LayoutOptions,
): { graph: LayerGraph; chains: SegmentsByEdge } {
  const span = new Int32Array(edges.length)
  for (let e = 0; e < edges.length; e++) {
    span[e] = Math.abs(vertices[edges[e]!.head]!.rank - vertices[edges[e]!.tail]!.rank)
  }
  const withinBudget = findEdgesWithinBudget(span)
  const real = vertices.length
  let n = real
  let segments = 0
  let maxRank = 0
  for (const vertex of vertices) maxRank = Math.max(maxRank, vertex.rank)
  for (let e = 0; e < edges.length; e++) {
    if (!withinBudget[e]) continue
    n += span[e]! - 1
    segments += span[e]!
  }

  const W = new Float64Array(n)
  const KIND = new Uint8Array(n)
  const RANK = new Int32Array(n)
  const keys = new Float64Array(n)
  const rankHeight = new Float64Array(maxRank + 1)
  for (let at = 0; at < real; at++) {
    const { w, h, kind, rank, key } = vertices[at]!
    W[at] = w
    KIND[at] = kind
    RANK[at] = rank
    keys[at] = key
    rankHeight[rank] = Math.max(rankHeight[rank]!, h)
  }
  const GRP = options.groups && new Int32Array(n)
  GRP?.set(options.groups!.of)

  const EF = new Int32Array(segments)
  const ET = new Int32Array(segments)
  const EFD = new Float64Array(segments)
  const ETD = new Float64Array(segments)
  const chains: SegmentsByEdge = {
    span,
    firstSegment: new Int32Array(edges.length).fill(-1),
    lastSegment: new Int32Array(edges.length).fill(-1),
    firstDummy: new Int32Array(edges.length).fill(-1),
    labelVertex: new Int32Array(edges.length).fill(-1),
    labelDirections: new Uint8Array(maxRank + 1),
    rankHeight,
    ports: vertices.some(vertex => vertex.kind === 0 && vertex.span > 0)
      ? { upperEnds: new Uint8Array(segments), lowerEnds: new Uint8Array(segments) }
      : undefined,
  }
  let dummy = real
  let segment = 0
  let offsets = false
  for (let e = 0; e < edges.length; e++) {
    if (!withinBudget[e]) continue
    const edge = edges[e]!
    const [upper, lower] = edge.reversed ? [edge.head, edge.tail] : [edge.tail, edge.head]
    const top = RANK[upper]!
    const bottom = RANK[lower]!
    const labelRank = edge.labelW > 0 ? findLabelRank(top, bottom, edge.reversed) : -1
    const group = options.groups ? lowestCommonGroup(options.groups.parent, GRP![upper]!, GRP![lower]!) : -1
    if (bottom - top > 1) chains.firstDummy[e] = dummy
    chains.firstSegment[e] = segment
    chains.lastSegment[e] = segment + bottom - top - 1
    EFD[segment] = edge.reversed ? edge.headDx : edge.tailDx
    let previous = upper
    for (let rank = top + 1; rank < bottom; rank++) {
      KIND[dummy] = 1
      RANK[dummy] = rank
      keys[dummy] = keys[upper]! + ((keys[lower]! - keys[upper]!) * (rank - top)) / (bottom - top)
      if (GRP) GRP[dummy] = group
      if (rank === labelRank) {
        KIND[dummy] = 2
        W[dummy] = edge.labelW
        rankHeight[rank] = Math.max(rankHeight[rank]!, edge.labelH)
        chains.labelVertex[e] = dummy
        chains.labelDirections[rank]! |= edge.reversed ? 2 : 1
      }
      EF[segment] = previous
      ET[segment] = dummy
      segment++
      previous = dummy++
    }
    EF[segment] = previous
    ET[segment] = lower
    ETD[segment] = edge.reversed ? edge.tailDx : edge.headDx
    if (edge.tailDx !== 0 || edge.headDx !== 0) offsets = true
    if (chains.ports) {
      const { upperEnds, lowerEnds } = chains.ports
      const [upperFixed, lowerFixed] = edge.reversed
        ? [edge.headFixed, edge.tailFixed]
        : [edge.tailFixed, edge.headFixed]
      const [tailKind, headKind] = [1 + 2 * edge.tailMarker, 2 + 2 * edge.headMarker]
      if (!upperFixed) upperEnds[chains.firstSegment[e]!] = edge.reversed ? headKind : tailKind
      if (!lowerFixed) lowerEnds[segment] = edge.reversed ? tailKind : headKind
    }
    segment++
  }

  const below = groupIndicesByOwner(n, EF)
  const above = groupIndicesByOwner(n, ET)
  const graph: LayerGraph = {
    n,
    real,
    maxRank,
    W,
    KIND,
    RANK,
    EF,
    ET,
    EFD,
    ETD,
    succStart: below.start,
    succE: below.items,
    predStart: above.start,
    predE: above.items,
    offsets,
    ...initialOrder(vertices, RANK, maxRank, keys, below, ET),
    ...(options.groups && { GRP: GRP!, groupParent: options.groups.parent }),
  }
  return { graph, chains }
}

/**
 * Returns 1 for each edge that gets vertices on the ranks that it crosses, 0 for the longest edges beyond
 * `DUMMY_BUDGET`.
 */
function findEdgesWithinBudget(span: Int32Array): Uint8Array {
  const withinBudget = new Uint8Array(span.length).fill(1)
  let dummies = 0
  for (const ranks of span) dummies += ranks - 1
  if (dummies <= DUMMY_BUDGET) return withinBudget
  const longestFirst = Array.from(span.keys()).sort((a, b) => span[b]! - span[a]! || a - b)
  for (const e of longestFirst) {
    if (dummies <= DUMMY_BUDGET) break
    withinBudget[e] = 0
    dummies -= span[e]! - 1
  }
  return withinBudget
}

/**
 * Returns the middle rank of an edge, for its label. If the edge spans more than two ranks, the label must be on an
 * even rank, where the caller's vertices are. An odd rank is then replaced by the next one towards the tail.
 */
function findLabelRank(top: number, bottom: number, reversed: boolean): number {
  const middle = (top + bottom) / 2
  if (bottom - top === 2 || middle % 2 === 0) return middle
  return reversed ? middle + 1 : middle - 1
}

function lowestCommonGroup(parent: Int32Array, a: number, b: number): number {
  const countAround = (group: number) => {
    let count = 0
    for (let outer = group; outer >= 0; outer = parent[outer]!) count++
    return count
  }
  let outerA = a
  let outerB = b
  let surplus = countAround(a) - countAround(b)
  for (; surplus > 0; surplus--) outerA = parent[outerA]!
  for (; surplus < 0; surplus++) outerB = parent[outerB]!
  while (outerA !== outerB) {
    outerA = parent[outerA]!
    outerB = parent[outerB]!
  }
  return outerA
}
