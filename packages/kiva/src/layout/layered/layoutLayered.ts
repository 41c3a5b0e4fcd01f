// Lays out one flat graph in ranks, which are rows of vertices, from top to bottom.
import { buildLayerGraph, type SegmentsByEdge } from './buildLayerGraph.ts'
import type {
  LayeredResult,
  LayerGraph,
  LayoutEdge,
  LayoutOptions,
  LayoutVertex,
} from './layeredLayoutTypes.ts'
import { minimizeCrossings } from './order/minimizeCrossings.ts'
import { placeAndRoute } from './placeAndRoute.ts'
import { assignRanks, breakCycles } from './ranks.ts'
import { assignXCoordinates } from './xCoordinates.ts'

/** Writes positions and routes into `vertices` and `edges`, and returns the size of the layout. */
export function layoutLayered(
  vertices: LayoutVertex[],
  edges: LayoutEdge[],
  options: LayoutOptions,
): LayeredResult {
  const [first] = vertices
  if (!first) return { width: 0, height: 0 }
  if (vertices.length === 1 && edges.length === 0 && first.kind === 0) {
    first.rank = 0
    first.x = first.w / 2
    first.y = first.h / 2
    return { width: first.w, height: first.h }
  }
  // With a step of 2, all nodes are on even ranks. The ranks between them have room for labels and parallel edges.
  const rankStep = needsIntermediateRanks(edges) ? 2 : 1
  breakCycles(vertices, edges)
  assignRanks(vertices, edges, rankStep)
  const { graph, chains } = buildLayerGraph(vertices, edges, options)
  const [crossings, declared] = graph.EF.length > 0 ? minimizeCrossings(graph, vertices) : [0, 0]
  if (!options.orderOnly) return placeAndRoute(graph, chains, vertices, edges, rankStep, options)

  const xs = assignXCoordinates(graph, options)
  for (const [at, vertex] of vertices.entries()) vertex.x = xs[at]!
  for (const [e, edge] of edges.entries()) edge.points = listRankPositions(graph, chains, xs, e, edge)
  return { width: 0, height: 0, crossings, declared }
}

/** Whether there are labels or parallel edges. They need additional ranks between those of the nodes. */
function needsIntermediateRanks(edges: readonly LayoutEdge[]): boolean {
  const joined = new Map<number, Set<number>>()
  for (const { tail, head, labelW } of edges) {
    if (labelW > 0) return true
    const low = Math.min(tail, head)
    const high = Math.max(tail, head)
    const partners = joined.get(low)
    if (partners?.has(high)) return true
    if (partners) partners.add(high)
    else joined.set(low, new Set([high]))
  }
  return false
}

/** Returns `[rank, x, rank, x, …]` for all vertices on an edge, from top to bottom. */
function listRankPositions(
  { RANK }: LayerGraph,
  chains: SegmentsByEdge,
  xs: Float64Array,
  e: number,
  { tail, head, reversed }: LayoutEdge,
): number[] {
  const [upper, lower] = reversed ? [head, tail] : [tail, head]
  const places = [RANK[upper]!, xs[upper]!]
  const first = chains.firstDummy[e]!
  for (let dummy = first; dummy >= 0 && dummy < first + chains.span[e]! - 1; dummy++) {
    places.push(RANK[dummy]!, xs[dummy]!)
  }
  places.push(RANK[lower]!, xs[lower]!)
  return places
}
