// Determines the order of the vertices in their ranks before crossings are minimized.
import { type CompactIntLists, groupIndicesByOwner, sortByKey } from '../compactLists.ts'
import type { LayerGraph, LayoutVertex } from '../layeredLayoutTypes.ts'

/**
 * Follows edges downward, so that connected vertices begin next to each other. Then sorts the ranks by `keys`, and by
 * the fields `pin` and `hint` of the vertices.
 */
export function initialOrder(
  vertices: readonly LayoutVertex[],
  ranks: Int32Array,
  maxRank: number,
  keys: Float64Array,
  below: CompactIntLists,
  lowerVertices: Int32Array,
): Pick<LayerGraph, 'layerStart' | 'order' | 'pos' | 'fixed'> {
  // `ranks` is indexed by vertex, so `byRank` lists the vertices rank by rank, and `layerStart`
  // holds where each rank begins.
  const { start: layerStart, items: byRank } = groupIndicesByOwner(maxRank + 1, ranks)
  const order = orderByDepthFirstSearch(byRank, ranks, layerStart, below, lowerVertices)
  const fixed = new Uint8Array(maxRank + 1)
  const sortRank = (rank: number, by: Float64Array) =>
    sortByKey(order, by, layerStart[rank], layerStart[rank + 1])
  const hasAll = (rank: number, by: Float64Array) => {
    const row = order.subarray(layerStart[rank], layerStart[rank + 1])
    // A single NaN key leaves the whole rank as it was, because NaN can't be compared with other
    // keys. Ranks with fewer than two vertices are rejected too, so they never become `fixed`
    // below.
    return row.length > 1 && row.every(vertex => !Number.isNaN(by[vertex]!))
  }

  for (let rank = 0; rank <= maxRank; rank++) if (hasAll(rank, keys)) sortRank(rank, keys)
  // Pins come after `keys` so that they take precedence. Entries of `ranks` beyond `vertices` keep
  // pin 0.
  if (vertices.some(vertex => vertex.pin !== 0)) {
    const pins = new Float64Array(ranks.length)
    for (let at = 0; at < vertices.length; at++) pins[at] = vertices[at]!.pin
    for (let rank = 0; rank <= maxRank; rank++) sortRank(rank, pins)
  }
  // NaN means "no hint". With 0 instead, a rank with only some hinted vertices would pass
  // `hasAll`.
  const hints = new Float64Array(ranks.length).fill(Number.NaN)
  for (let at = 0; at < vertices.length; at++) {
    const { kind, hint } = vertices[at]!
    if (kind === 3 || kind === 4) hints[at] = hint
  }
  for (const rank of [0, maxRank]) {
    if (!hasAll(rank, hints)) continue
    sortRank(rank, hints)
    fixed[rank] = 1
  }
  const pos = new Int32Array(ranks.length)
  // Positions count from the start of the rank: index 7 in a rank that starts at 5 becomes 2.
  for (let at = 0; at < order.length; at++) pos[order[at]!] = at - layerStart[ranks[order[at]!]!]!
  return { layerStart, order, pos, fixed }
}

/** Appends each vertex to its rank when a depth-first search first reaches it. */
function orderByDepthFirstSearch(
  byRank: Int32Array,
  ranks: Int32Array,
  layerStart: Int32Array,
  below: CompactIntLists,
  lowerVertices: Int32Array,
): Int32Array {
  const order = new Int32Array(byRank.length)
  // The next free place in each rank. It must be a copy, because the caller still needs
  // `layerStart` unchanged.
  const free = layerStart.slice()
  const next = below.start.slice()
  const placed = new Uint8Array(byRank.length)
  // An explicit stack. Each vertex enters it at most once, so it can't overflow.
  const path = new Int32Array(byRank.length)
  for (const root of byRank) {
    if (placed[root]) continue
    let length = 0
    const enter = (vertex: number) => {
      placed[vertex] = 1
      order[free[ranks[vertex]!]!++] = vertex
      path[length++] = vertex
    }
    enter(root)
    while (length > 0) {
      const vertex = path[length - 1]!
      if (next[vertex]! === below.start[vertex + 1]!) {
        length--
        continue
      }
      // `next` remembers how far each vertex has got, so the search resumes there once it returns
      // from a lower vertex.
      const lower = lowerVertices[below.items[next[vertex]!++]!]!
      if (!placed[lower]) enter(lower)
    }
  }
  return order
}
