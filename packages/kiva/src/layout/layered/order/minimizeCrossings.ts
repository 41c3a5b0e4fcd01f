// Finds an order of the vertices within their ranks in which few edges cross.

import type { LayerGraph, LayoutVertex } from '../layeredLayoutTypes.ts'
import { maxVerticesPerRank } from './edgeCrossingCounter.ts'
import { MAX_SMALL_GRAPH_VERTICES, VertexOrderOptimizer } from './vertexOrderOptimizer.ts'

/** Larger graphs aren't sorted again from random initial orders, because this would take too long. */
const MAX_VERTICES_FOR_SHUFFLING = 80
const MAX_SHUFFLES = 4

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
  // The sweeps reverse either all vertices with equal keys or none, so they may miss an order without crossings. If edges
  // leave the group that is being laid out, a different order could add crossings outside.
  const canShuffle =
    graph.n <= MAX_VERTICES_FOR_SHUFFLING &&
    !graph.GRP &&
    vertices.every(({ kind, pin }) => kind === 0 && pin === 0)
  for (let seed = 1; canShuffle && seed <= MAX_SHUFFLES && best.crossings > 0; seed++) {
    ranks.setVertexOrder(shuffleRanks(graph, start, seed))
    const shuffled = ranks.reduceCrossings(seed % 2, ranks.countCrossings())
    if (shuffled.crossings < best.crossings) best = shuffled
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

/** Returns the order with the vertices of each rank shuffled. Equal seeds give equal results. */
function shuffleRanks({ maxRank, layerStart }: LayerGraph, start: Int32Array, seed: number): Int32Array {
  const order = start.slice()
  let random = seed * 1009
  for (let rank = 0; rank <= maxRank; rank++) {
    const first = layerStart[rank]!
    for (let at = layerStart[rank + 1]! - 1; at > first; at--) {
      random = (random * 48271) % 2147483647
      const other = first + (random % (at - first + 1))
      ;[order[at], order[other]] = [order[other]!, order[at]!]
    }
  }
  return order
}
