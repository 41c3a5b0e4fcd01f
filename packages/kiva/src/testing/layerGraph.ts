// Creates graphs with given ranks, for tests of the layout steps that follow ranking.
import { groupIndicesByOwner } from '../layout/layered/compactLists.ts'
import type { LayerGraph, VertexKind } from '../layout/layered/layeredLayoutTypes.ts'

export interface LayerGraphSpec {
  /** The vertices of each rank from left to right. */
  rows: readonly (readonly number[])[]
  /** The upper and the lower vertex of each segment. They may be followed by the horizontal offsets of both ends. */
  segments: readonly (readonly [upper: number, lower: number, upperDx?: number, lowerDx?: number])[]
  /** The kind and the width of each vertex. Default: 0 and 10. */
  kinds?: readonly VertexKind[]
  widths?: readonly number[]
  /** The group of each vertex, and the group around each group. */
  groups?: { of: readonly number[]; parent: readonly number[] }
}

export function createLayerGraph({
  rows,
  segments,
  kinds = [],
  widths = [],
  groups,
}: LayerGraphSpec): LayerGraph {
  const order = Int32Array.from(rows.flat())
  const n = order.length
  const RANK = new Int32Array(n)
  const pos = new Int32Array(n)
  const layerStart = new Int32Array(rows.length + 1)
  for (const [rank, row] of rows.entries()) {
    layerStart[rank + 1] = layerStart[rank]! + row.length
    for (const [position, vertex] of row.entries()) {
      RANK[vertex] = rank
      pos[vertex] = position
    }
  }
  const EF = Int32Array.from(segments, segment => segment[0])
  const ET = Int32Array.from(segments, segment => segment[1])
  const { start: succStart, items: succE } = groupIndicesByOwner(n, EF)
  const { start: predStart, items: predE } = groupIndicesByOwner(n, ET)
  const KIND = Uint8Array.from(order, (_, vertex) => kinds[vertex] ?? 0)
  return {
    n,
    real: KIND.filter(kind => kind !== 1 && kind !== 2).length,
    maxRank: rows.length - 1,
    W: Float64Array.from(order, (_, vertex) => widths[vertex] ?? 10),
    KIND,
    RANK,
    EF,
    ET,
    EFD: Float64Array.from(segments, segment => segment[2] ?? 0),
    ETD: Float64Array.from(segments, segment => segment[3] ?? 0),
    succStart,
    succE,
    predStart,
    predE,
    layerStart,
    order,
    pos,
    offsets: segments.some(segment => segment[2] || segment[3]),
    fixed: new Uint8Array(rows.length),
    ...(groups && { GRP: Int32Array.from(groups.of), groupParent: Int32Array.from(groups.parent) }),
  }
}

/**
 * Creates a random graph with a limited number of vertices in each rank. Between two ranks, there are as many segments
 * as there are vertices in both.
 */
export function randomLayerGraph(
  random: () => number,
  rankCount: number,
  maxRankSize: number,
): LayerGraphSpec {
  const below = (limit: number) => Math.floor(random() * limit)
  let n = 0
  const rows = Array.from({ length: rankCount }, () =>
    Array.from({ length: 1 + below(maxRankSize) }, () => n++),
  )
  const segments = rows.slice(1).flatMap((row, at) => {
    const upper = rows[at]!
    return Array.from(
      { length: upper.length + row.length },
      () => [upper[below(upper.length)]!, row[below(row.length)]!] as const,
    )
  })
  return { rows, segments, widths: rows.flat().map(() => 20 + below(80)) }
}

/** Returns the vertices of each rank in their current order. */
export function verticesByRank({ order, layerStart, maxRank }: LayerGraph): number[][] {
  return Array.from({ length: maxRank + 1 }, (_, rank) => [
    ...order.subarray(layerStart[rank], layerStart[rank + 1]),
  ])
}
