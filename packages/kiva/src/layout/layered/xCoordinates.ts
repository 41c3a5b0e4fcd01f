// Calculates the x of each vertex, by the method of Brandes and Köpf. Vertices are aligned in blocks, in four different
// ways, and each vertex gets the middle of the four results.
import { groupIndicesByOwner, sortByKey } from './compactLists.ts'
import { isChainKind, type LayerGraph, type LayoutOptions, type VertexKind } from './layeredLayoutTypes.ts'

/**
 * Returns the x of all centers. Also sorts the segments of each vertex in `succE` and `predE` by the positions of their
 * other ends.
 */
export function assignXCoordinates(
  graph: LayerGraph,
  options: Pick<LayoutOptions, 'nodeSep' | 'edgeSep'>,
): Float64Array {
  const { n, W, KIND, pos, EF, ET, succStart, succE, predStart, predE } = graph
  const lowerPositions = ET.map(vertex => pos[vertex]!)
  const upperPositions = EF.map(vertex => pos[vertex]!)
  for (let vertex = 0; vertex < n; vertex++) {
    if (succStart[vertex + 1]! - succStart[vertex]! > 1)
      sortByKey(succE, lowerPositions, succStart[vertex], succStart[vertex + 1])
    if (predStart[vertex + 1]! - predStart[vertex]! > 1)
      sortByKey(predE, upperPositions, predStart[vertex], predStart[vertex + 1])
  }
  const crossesLongEdge = markChainCrossings(graph)
  const halfWidths = W.map(
    (width, at) => width / 2 + (KIND[at] === 0 ? options.nodeSep : options.edgeSep) / 2,
  )
  const alignments = [0, 1, 2, 3].map(variant => {
    const fromRight = variant % 2 === 1
    return placeBlocks(
      graph,
      alignBlocks(graph, crossesLongEdge, variant < 2, fromRight),
      halfWidths,
      fromRight,
    )
  })
  alignWithNarrowest(alignments, W)
  return medianPositions(alignments)
}

/**
 * Marks segments that cross a long edge between two ranks. They may run diagonally, so that the long edge stays
 * straight.
 */
function markChainCrossings(graph: LayerGraph): Uint8Array {
  const { maxRank, KIND, EF, layerStart, order, pos, predStart, predE } = graph
  const isChain = (vertex: number) => isChainKind(KIND[vertex] as VertexKind)
  const marked = new Uint8Array(EF.length)
  for (let rank = 1; rank <= maxRank; rank++) {
    const end = layerStart[rank + 1]!
    let left = 0
    let unchecked = layerStart[rank]!
    for (let at = unchecked; at < end; at++) {
      const vertex = order[at]!
      const upper = isChain(vertex) ? EF[predE[predStart[vertex]!]!]! : -1
      const isInner = upper >= 0 && isChain(upper)
      if (!isInner && at < end - 1) continue
      const right = isInner ? pos[upper]! : layerStart[rank]! - layerStart[rank - 1]!
      for (; unchecked <= at; unchecked++) {
        const checked = order[unchecked]!
        for (let next = predStart[checked]!; next < predStart[checked + 1]!; next++) {
          const from = EF[predE[next]!]!
          if (pos[from]! >= left && pos[from]! <= right) continue
          if (!isChain(checked) || !isChain(from)) marked[predE[next]!] = 1
        }
      }
      left = right
    }
  }
  return marked
}

interface Blocks {
  /**
   * `root` is the vertex that represents the block of each vertex. `shift` is how far to the right of `root` the vertex
   * itself stands.
   */
  root: Int32Array
  shift: Float64Array
}

/**
 * Aligns each vertex with the middle one of its neighbors above or below, so that the segment between them is
 * vertical.
 */
function alignBlocks(
  graph: LayerGraph,
  crossesLongEdge: Uint8Array,
  usesUpperNeighbors: boolean,
  fromRight: boolean,
): Blocks {
  const { n, maxRank, EFD, ETD, layerStart, order, pos } = graph
  const [start, segments, ends] = usesUpperNeighbors
    ? [graph.predStart, graph.predE, graph.EF]
    : [graph.succStart, graph.succE, graph.ET]
  const root = new Int32Array(n)
  for (let vertex = 0; vertex < n; vertex++) root[vertex] = vertex
  const shift = new Float64Array(n)
  for (let step = 1; step <= maxRank; step++) {
    const rank = usesUpperNeighbors ? step : maxRank - step
    const neighbor = usesUpperNeighbors ? rank - 1 : rank + 1
    const lastPosition = layerStart[neighbor + 1]! - layerStart[neighbor]! - 1
    const from = layerStart[rank]!
    const to = layerStart[rank + 1]!
    let lastUsed = -1
    for (let walked = 0; walked < to - from; walked++) {
      const vertex = order[fromRight ? to - 1 - walked : from + walked]!
      const degree = start[vertex + 1]! - start[vertex]!
      if (degree === 0) continue
      const firstMedian = start[vertex]! + ((degree - 1) >> 1)
      const lastMedian = start[vertex]! + (degree >> 1)
      for (let attempt = 0; attempt <= lastMedian - firstMedian; attempt++) {
        const segment = segments[fromRight ? lastMedian - attempt : firstMedian + attempt]!
        const other = ends[segment]!
        const position = fromRight ? lastPosition - pos[other]! : pos[other]!
        if (position <= lastUsed || crossesLongEdge[segment]) continue
        const drift = usesUpperNeighbors ? EFD[segment]! - ETD[segment]! : ETD[segment]! - EFD[segment]!
        root[vertex] = root[other]!
        shift[vertex] = shift[other]! + drift
        lastUsed = position
        break
      }
    }
  }
  return { root, shift }
}

/** Places the blocks as close together as their vertices allow, and returns the x of each vertex. */
function placeBlocks(
  graph: LayerGraph,
  { root, shift }: Blocks,
  halfWidths: Float64Array,
  fromRight: boolean,
) {
  const { n, maxRank, layerStart, order } = graph
  // For each pair of neighbors in `order`: the block `next` must be at least `distance` away from the block `before`.
  const before = new Int32Array(n).fill(-1)
  const next = new Int32Array(n)
  const distance = new Float64Array(n)
  const unplacedBefore = new Int32Array(n)
  for (let rank = 0; rank <= maxRank; rank++) {
    for (let at = layerStart[rank]!; at < layerStart[rank + 1]! - 1; at++) {
      const left = order[at]!
      const right = order[at + 1]!
      before[at] = root[fromRight ? right : left]!
      next[at] = root[fromRight ? left : right]!
      distance[at] = halfWidths[left]! + halfWidths[right]! + shift[left]! - shift[right]!
      unplacedBefore[next[at]!]!++
    }
  }
  const gaps = groupIndicesByOwner(n, before)

  const position = new Float64Array(n)
  const queue = new Int32Array(n)
  let queued = 0
  for (let block = 0; block < n; block++)
    if (root[block] === block && !unplacedBefore[block]) queue[queued++] = block
  for (let index = 0; index < queued; index++) {
    const block = queue[index]!
    for (let at = gaps.start[block]!; at < gaps.start[block + 1]!; at++) {
      const gap = gaps.items[at]!
      const nextBlock = next[gap]!
      position[nextBlock] = Math.max(position[nextBlock]!, position[block]! + distance[gap]!)
      if (--unplacedBefore[nextBlock]! === 0) queue[queued++] = nextBlock
    }
  }
  // Each block is now as close to the start as possible. Move it closer to the blocks after it.
  for (let index = queued - 1; index >= 0; index--) {
    const block = queue[index]!
    if (gaps.start[block] === gaps.start[block + 1]) continue
    let nearest = Number.POSITIVE_INFINITY
    for (let at = gaps.start[block]!; at < gaps.start[block + 1]!; at++) {
      const gap = gaps.items[at]!
      nearest = Math.min(nearest, position[next[gap]!]! - distance[gap]!)
    }
    position[block] = Math.max(position[block]!, nearest)
  }
  const xs = new Float64Array(n)
  const sign = fromRight ? -1 : 1
  for (let vertex = 0; vertex < n; vertex++) xs[vertex] = shift[vertex]! + sign * position[root[vertex]!]!
  return xs
}

/**
 * Moves the four results to the position of the narrowest one. Results that were built from the left get its left edge,
 * the others its right edge.
 */
function alignWithNarrowest(alignments: readonly Float64Array[], widths: Float64Array): void {
  const extents = alignments.map(xs => {
    let left = Number.POSITIVE_INFINITY
    let right = Number.NEGATIVE_INFINITY
    for (let vertex = 0; vertex < xs.length; vertex++) {
      left = Math.min(left, xs[vertex]! - widths[vertex]! / 2)
      right = Math.max(right, xs[vertex]! + widths[vertex]! / 2)
    }
    return { left, right }
  })
  const narrowest = extents.reduce((best, extent) =>
    extent.right - extent.left < best.right - best.left ? extent : best,
  )
  for (const [variant, xs] of alignments.entries()) {
    const { left, right } = extents[variant]!
    const move = variant % 2 === 0 ? narrowest.left - left : narrowest.right - right
    for (let vertex = 0; vertex < xs.length; vertex++) xs[vertex]! += move
  }
}

/** Returns the mean of the two middle results for each vertex. */
function medianPositions([a, b, c, d]: readonly Float64Array[]): Float64Array {
  const xs = new Float64Array(a!.length)
  for (let at = 0; at < xs.length; at++) {
    const first = a![at]!
    const second = b![at]!
    const third = c![at]!
    const fourth = d![at]!
    const low = Math.max(Math.min(first, second), Math.min(third, fourth))
    const high = Math.min(Math.max(first, second), Math.max(third, fourth))
    xs[at] = (low + high) / 2
  }
  return xs
}
