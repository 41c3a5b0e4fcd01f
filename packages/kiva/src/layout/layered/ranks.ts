// The first two steps of the layered layout: decide which edges run upward, and assign each vertex to a rank.
import { type CompactIntLists, groupIndicesByOwner } from './compactLists.ts'
import type { LayoutEdge, LayoutVertex } from './layeredLayoutTypes.ts'

const MAX_BALANCE_SWEEPS = 8

/**
 * Finds the edges that run upward, and sets their `reversed`. With these edges turned around, the graph has no cycles.
 */
export function breakCycles(vertices: readonly LayoutVertex[], edges: readonly LayoutEdge[]): void {
  for (const edge of edges) {
    edge.reversed = vertices[edge.head]!.kind === 3 || vertices[edge.tail]!.kind === 4
  }
  const { start, items } = groupIndicesByOwner(
    vertices.length,
    edges.map(edge => (edge.reversed ? -1 : edge.tail)),
  )
  const next = start.slice()
  const visited = new Uint8Array(vertices.length)
  const onPath = new Uint8Array(vertices.length)
  const path = new Int32Array(vertices.length)
  for (let root = 0; root < vertices.length; root++) {
    if (visited[root]) continue
    let length = 0
    const enter = (vertex: number) => {
      visited[vertex] = 1
      onPath[vertex] = 1
      path[length++] = vertex
    }
    enter(root)
    while (length > 0) {
      const vertex = path[length - 1]!
      if (next[vertex]! === start[vertex + 1]!) {
        onPath[vertex] = 0
        length--
        continue
      }
      const edge = edges[items[next[vertex]!++]!]!
      if (onPath[edge.head]) edge.reversed = true
      else if (!visited[edge.head]) enter(edge.head)
    }
  }
}

/** The edges as ranking needs them. All of them point downward. */
interface DownwardEdges {
  upper: Int32Array
  lower: Int32Array
  /** Minimum length in ranks. */
  length: Int32Array
  /** The edges below and above each vertex. */
  below: CompactIntLists
  above: CompactIntLists
}

/**
 * Assigns a `rank` to each vertex, as a multiple of `rankStep`. Edges have at least their minimum length, and ends on
 * the border of a group lie outside everything else.
 */
export function assignRanks(
  vertices: readonly LayoutVertex[],
  edges: readonly LayoutEdge[],
  rankStep: 1 | 2,
): void {
  const downward = toDownwardEdges(vertices.length, edges, rankStep)
  const rank = Int32Array.from(vertices, vertex => (vertex.kind === 3 ? -rankStep : 0))
  const sorted = rankByLongestPath(rank, downward)
  for (let sweep = 0; sweep < MAX_BALANCE_SWEEPS; sweep++) if (!balanceRanks(rank, downward, sorted)) break

  let lo = Number.POSITIVE_INFINITY
  let hi = Number.NEGATIVE_INFINITY
  for (let at = 0; at < vertices.length; at++) {
    if (vertices[at]!.kind === 3 || vertices[at]!.kind === 4) continue
    lo = Math.min(lo, rank[at]!)
    hi = Math.max(hi, rank[at]!)
  }
  if (lo > hi) lo = hi = 0
  const top = vertices.some(vertex => vertex.kind === 3) ? lo - rankStep : lo
  for (let at = 0; at < vertices.length; at++) {
    const vertex = vertices[at]!
    if (vertex.kind === 3) vertex.rank = lo - rankStep - top
    else if (vertex.kind === 4) vertex.rank = hi + rankStep - top
    else vertex.rank = rank[at]! - top
  }
}

function toDownwardEdges(count: number, edges: readonly LayoutEdge[], rankStep: number): DownwardEdges {
  const upper = new Int32Array(edges.length)
  const lower = new Int32Array(edges.length)
  const length = new Int32Array(edges.length)
  for (let e = 0; e < edges.length; e++) {
    const { tail, head, minlen, reversed } = edges[e]!
    upper[e] = reversed ? head : tail
    lower[e] = reversed ? tail : head
    length[e] = Math.max(1, minlen) * rankStep
  }
  return {
    upper,
    lower,
    length,
    below: groupIndicesByOwner(count, upper),
    above: groupIndicesByOwner(count, lower),
  }
}

/** Moves each vertex as far down as the edges above it require, and returns the vertices from top to bottom. */
function rankByLongestPath(rank: Int32Array, { lower, length, below, above }: DownwardEdges): Int32Array {
  const waiting = new Int32Array(rank.length)
  const queue = new Int32Array(rank.length)
  let queued = 0
  for (let vertex = 0; vertex < rank.length; vertex++) {
    waiting[vertex] = above.start[vertex + 1]! - above.start[vertex]!
    if (waiting[vertex] === 0) queue[queued++] = vertex
  }
  for (let index = 0; index < queued; index++) {
    const vertex = queue[index]!
    for (let at = below.start[vertex]!; at < below.start[vertex + 1]!; at++) {
      const edge = below.items[at]!
      const end = lower[edge]!
      rank[end] = Math.max(rank[end]!, rank[vertex]! + length[edge]!)
      if (--waiting[end]! === 0) queue[queued++] = end
    }
  }
  return queue.subarray(0, queued)
}

/**
 * Moves each vertex towards the side with most of its edges, as far as the edges there allow. Returns whether any
 * vertex moved.
 */
function balanceRanks(
  rank: Int32Array,
  { upper, lower, length, below, above }: DownwardEdges,
  sorted: Int32Array,
) {
  let moved = false
  for (let index = sorted.length - 1; index >= 0; index--) {
    const vertex = sorted[index]!
    const belowEnd = below.start[vertex + 1]!
    const aboveEnd = above.start[vertex + 1]!
    const surplus = belowEnd - below.start[vertex]! - (aboveEnd - above.start[vertex]!)
    if (surplus === 0) continue
    let best = surplus > 0 ? Number.POSITIVE_INFINITY : Number.NEGATIVE_INFINITY
    if (surplus > 0) {
      for (let at = below.start[vertex]!; at < belowEnd; at++) {
        const edge = below.items[at]!
        best = Math.min(best, rank[lower[edge]!]! - length[edge]!)
      }
    } else {
      for (let at = above.start[vertex]!; at < aboveEnd; at++) {
        const edge = above.items[at]!
        best = Math.max(best, rank[upper[edge]!]! + length[edge]!)
      }
    }
    if (best === rank[vertex]) continue
    rank[vertex] = best
    moved = true
  }
  return moved
}
