// Finds an order of the vertices within their ranks in which few edges cross.

import type { LayerGraph, LayoutVertex } from '../layeredLayoutTypes.ts'
import { maxVerticesPerRank } from './edgeCrossingCounter.ts'
import { MAX_SMALL_GRAPH_VERTICES, VertexOrderOptimizer } from './vertexOrderOptimizer.ts'

/** Writes the new order into the graph. Returns the number of crossings in the new order and in the original one. */
export function minimizeCrossings(
  graph: LayerGraph,
  vertices: readonly LayoutVertex[],
): [final: number, declared: number] {
  if (maxVerticesPerRank(graph) < 2) return [0, 0]
  const ranks = new VertexOrderOptimizer(graph, vertices)
  const declared = ranks.countCrossings()
  const grouped = ranks.tryMoveGroupMembersTogether() ? ranks.countCrossings() : declared
  if (grouped === 0) return [0, declared]

  const start = graph.order.slice()
  let best = ranks.reduceCrossings(0, Math.min(grouped, declared))
  const isPerfect = best.crossings === 0 && best.inversions === 0
  if (graph.n <= MAX_SMALL_GRAPH_VERTICES && !isPerfect) {
    ranks.setVertexOrder(start)
    const second = ranks.reduceCrossings(1, Math.min(grouped, declared))
    const fewer = second.crossings - best.crossings || second.inversions - best.inversions
    if (fewer < 0) best = second
  }
  ranks.setVertexOrder(best.order)
  let crossings = graph.GRP ? ranks.countCrossings() : best.crossings
  if (best.inversions > 0 && ranks.canReverseVertexOrder()) {
    ranks.reverseVertexOrder()
    const reversedCrossings = ranks.countCrossings()
    if (reversedCrossings <= crossings && ranks.countOrderInversions() < best.inversions)
      crossings = reversedCrossings
    else ranks.setVertexOrder(best.order)
  }
  return [crossings, declared]
}
