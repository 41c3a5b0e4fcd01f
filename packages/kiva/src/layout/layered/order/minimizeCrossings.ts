// Finds an order of the vertices within their ranks in which few edges cross.

import type { LayerGraph, LayoutVertex } from '../records.ts'
import { widestRank } from './crossingCount.ts'
import { RankOrder, SMALL_GRAPH } from './rankOrder.ts'

/** Writes `order`, and returns how many edges cross in it and how many did in the order to begin with. */
export function minimizeCrossings(
  graph: LayerGraph,
  vertices: readonly LayoutVertex[],
): [final: number, declared: number] {
  if (widestRank(graph) < 2) return [0, 0]
  const ranks = new RankOrder(graph, vertices)
  const declared = ranks.countCrossings()
  const grouped = ranks.gatherGroups() ? ranks.countCrossings() : declared
  if (grouped === 0) return [0, declared]

  const start = graph.order.slice()
  let best = ranks.runPass(0, Math.min(grouped, declared))
  const isPerfect = best.crossings === 0 && best.inversions === 0
  if (graph.n <= SMALL_GRAPH && !isPerfect) {
    ranks.use(start)
    const second = ranks.runPass(1, Math.min(grouped, declared))
    const fewer = second.crossings - best.crossings || second.inversions - best.inversions
    if (fewer < 0) best = second
  }
  ranks.use(best.order)
  let crossings = graph.GRP ? ranks.countCrossings() : best.crossings
  if (best.inversions > 0 && ranks.canMirror()) {
    ranks.mirror()
    const mirrored = ranks.countCrossings()
    if (mirrored <= crossings && ranks.countOrderInversions() < best.inversions) crossings = mirrored
    else ranks.use(best.order)
  }
  return [crossings, declared]
}
