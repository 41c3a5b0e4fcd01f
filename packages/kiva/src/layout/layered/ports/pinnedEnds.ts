// Aligns edges that end on the border of the group that is being laid out. Their ends there move straight above or
// below the edge's other end, but only if all ends on the same border can.

import { edgeSegmentBottomX, edgeSegmentTopX, skipPassThroughDummies } from '../edgeSegments.ts'
import type { LayerGraph } from '../layeredLayoutTypes.ts'

const MIN_DISTANCE = 1

export function alignPinnedEndNodes(
  graph: LayerGraph,
  xs: Float64Array,
  passRanks: Uint8Array | undefined,
): void {
  const { maxRank, KIND, layerStart, order, predStart, predE, succStart, succE } = graph
  for (const down of [true, false]) {
    const rank = down ? 0 : maxRank
    const [start, segments] = down ? [succStart, succE] : [predStart, predE]
    const row = order.subarray(layerStart[rank], layerStart[rank + 1])
    const targets: number[] = []
    for (const vertex of row) {
      if (KIND[vertex] !== (down ? 3 : 4) || start[vertex + 1]! - start[vertex]! !== 1) break
      const last = skipPassThroughDummies(graph, passRanks, segments[start[vertex]!]!, down)
      const target = down ? edgeSegmentBottomX(graph, xs, last) : edgeSegmentTopX(graph, xs, last)
      if (target < (targets[targets.length - 1] ?? Number.NEGATIVE_INFINITY) + MIN_DISTANCE) break
      targets.push(target)
    }
    if (targets.length === row.length) for (const [at, vertex] of row.entries()) xs[vertex] = targets[at]!
  }
}
