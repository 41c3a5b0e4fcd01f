// The order of vertices within their ranks: how to change it, and how to measure its quality.

import { sortByKey } from '../compactLists.ts'
import type { LayerGraph, LayoutVertex } from '../layeredLayoutTypes.ts'
import { EdgeCrossingCounter, maxVerticesPerRank } from './edgeCrossingCounter.ts'
import { GroupAwareVertexSorter } from './groupAwareVertexSorter.ts'
import { countInversions, createInversionCountingTree } from './inversions.ts'
import { type EdgeSegmentsToAdjacentRank, swapNeighbors } from './swapNeighbors.ts'

/** Larger graphs skip steps that avoid only a few more crossings, because these steps would take too long. */
export const MAX_SMALL_GRAPH_VERTICES = 600
const MAX_SWEEPS = 24
/**
 * A sweep reorders all ranks once. A pass ends when this many sweeps in a row haven't improved the order any further.
 * The sweep that brought the last improvement counts as the first of them.
 */
const MAX_IDLE_SWEEPS = 4
const PIN_KEY = 1e9

/** An order, its number of crossings, and how many pairs of the caller's vertices it reverses. */
interface PassResult {
  order: Int32Array
  crossings: number
  inversions: number
}

/** Changes and measures the order of a graph. Always keeps `pos` in line with `order`. */
export class VertexOrderOptimizer {
  private readonly graph: LayerGraph
  private readonly counter: EdgeCrossingCounter
  private readonly groups: GroupAwareVertexSorter | undefined
  private readonly pins: Int8Array
  private readonly above: EdgeSegmentsToAdjacentRank
  private readonly below: EdgeSegmentsToAdjacentRank
  private readonly keys: Float64Array
  private readonly sortedVertices: Int32Array
  private readonly freeSlots: Int32Array

  constructor(graph: LayerGraph, vertices: readonly LayoutVertex[]) {
    this.graph = graph
    this.counter = new EdgeCrossingCounter(graph)
    this.groups =
      graph.GRP && new GroupAwareVertexSorter(graph, graph.GRP, graph.groupParent ?? new Int32Array(0))
    this.pins = new Int8Array(graph.n)
    for (let at = 0; at < vertices.length; at++) this.pins[at] = vertices[at]!.pin
    const { EF, EFD, ET, ETD } = graph
    this.above = {
      start: graph.predStart,
      segments: graph.predE,
      ends: EF,
      shift: relativeOffsets(graph, EF, EFD),
    }
    this.below = {
      start: graph.succStart,
      segments: graph.succE,
      ends: ET,
      shift: relativeOffsets(graph, ET, ETD),
    }
    this.keys = new Float64Array(graph.n)
    const maxVertices = maxVerticesPerRank(graph)
    this.sortedVertices = new Int32Array(maxVertices)
    this.freeSlots = new Int32Array(maxVertices)
  }

  setVertexOrder(order: Int32Array): void {
    this.graph.order.set(order)
    for (let rank = 0; rank <= this.graph.maxRank; rank++) this.updateVertexPositions(rank)
  }

  private updateVertexPositions(rank: number): void {
    const { order, pos, layerStart } = this.graph
    const from = layerStart[rank]!
    for (let at = from; at < layerStart[rank + 1]!; at++) pos[order[at]!] = at - from
  }

  countCrossings(): number {
    return this.counter.countCrossings()
  }

  /** Counts the pairs of the caller's vertices that are in a different order than in the input. */
  countOrderInversions(): number {
    const { real, maxRank, layerStart, order } = this.graph
    const realVertices = new Int32Array(maxVerticesPerRank(this.graph))
    const tree = createInversionCountingTree(real)
    let inversions = 0
    for (let rank = 0; rank <= maxRank; rank++) {
      let count = 0
      for (let at = layerStart[rank]!; at < layerStart[rank + 1]!; at++) {
        if (order[at]! < real) realVertices[count++] = order[at]!
      }
      if (count > 1) inversions += countInversions(realVertices, count, real, tree)
    }
    return inversions
  }

  /** Moves the members of each group next to each other. Returns false if there are no groups. */
  tryMoveGroupMembersTogether(): boolean {
    if (!this.groups) return false
    const { maxRank, fixed, pos } = this.graph
    this.keys.set(pos)
    for (let rank = 0; rank <= maxRank; rank++) {
      if (!fixed[rank]) this.groups.sortRankByGroups(rank, this.keys)
    }
    return true
  }

  /**
   * Reorders all ranks again and again, until that no longer reduces the crossings, and returns the best order. Pass 0
   * begins with a sweep downward, pass 1 with a sweep upward.
   */
  reduceCrossings(passIndex: number, initialCrossings: number): PassResult {
    const { n, order } = this.graph
    const best = order.slice()
    let crossings = initialCrossings
    let idleSweeps = 0
    for (let sweep = 0; sweep < MAX_SWEEPS; sweep++) {
      this.sweepRanks(sweep, (sweep + passIndex) % 2 === 0)
      const count = this.countCrossings()
      if (count < crossings) {
        crossings = count
        best.set(order)
        idleSweeps = 0
      }
      if (count === 0 || ++idleSweeps === MAX_IDLE_SWEEPS) break
    }
    this.setVertexOrder(best)
    if (n > MAX_SMALL_GRAPH_VERTICES) return { order: best, crossings, inversions: 0 }
    if (crossings > 0) {
      swapNeighbors(this.graph, this.pins, this.above, this.below)
      const count = this.countCrossings()
      if (count < crossings) {
        crossings = count
        best.set(order)
      }
    }
    return { order: best, crossings, inversions: this.countOrderInversions() }
  }

  private sweepRanks(sweepIndex: number, isDownward: boolean): void {
    const { maxRank, fixed, layerStart } = this.graph
    for (let step = 1; step <= maxRank; step++) {
      const rank = isDownward ? step : maxRank - step
      if (fixed[rank] || layerStart[rank + 1]! - layerStart[rank]! < 2) continue
      this.computeSortKeys(rank, isDownward)
      if (this.groups) this.groups.sortRankByGroups(rank, this.keys)
      else this.sortRank(rank, sweepIndex % 4 >= 2)
    }
  }

  /**
   * Calculates sort keys: the mean position of a vertex's neighbors in the rank above or below. A vertex without
   * neighbors gets NaN and keeps its position, unless there are groups.
   */
  private computeSortKeys(rank: number, useRankAbove: boolean): void {
    const { order, pos, layerStart, GRP } = this.graph
    const { start, segments, ends, shift } = useRankAbove ? this.above : this.below
    const { keys, pins } = this
    const from = layerStart[rank]!
    const to = layerStart[rank + 1]!
    const neighbor = useRankAbove ? rank - 1 : rank + 1
    const scale = (layerStart[neighbor + 1]! - layerStart[neighbor]!) / (to - from)
    for (let at = from; at < to; at++) {
      const vertex = order[at]!
      const first = start[vertex]!
      const last = start[vertex + 1]!
      if (pins[vertex] !== 0) keys[vertex] = pins[vertex]! * PIN_KEY
      else if (first === last) keys[vertex] = GRP ? (at - from) * scale : Number.NaN
      else {
        let sum = 0
        for (let next = first; next < last; next++) {
          const segment = segments[next]!
          sum += pos[ends[segment]!]! + shift[segment]!
        }
        keys[vertex] = sum / (last - first)
      }
    }
  }

  /**
   * Sorts the vertices that have a key. All other vertices keep their positions. Vertices with equal keys keep their
   * order, or reverse it with `reverseTies`.
   */
  private sortRank(rank: number, reverseTies: boolean): void {
    const { order, layerStart } = this.graph
    const { keys, sortedVertices, freeSlots } = this
    let count = 0
    for (let at = layerStart[rank]!; at < layerStart[rank + 1]!; at++) {
      if (Number.isNaN(keys[order[at]!]!)) continue
      freeSlots[count] = at
      sortedVertices[count++] = order[at]!
    }
    if (reverseTies) sortedVertices.subarray(0, count).reverse()
    sortByKey(sortedVertices, keys, 0, count)
    for (let at = 0; at < count; at++) order[freeSlots[at]!] = sortedVertices[at]!
    this.updateVertexPositions(rank)
  }

  /**
   * Whether the vertices of all ranks can be put in reverse order. This usually leaves the number of crossings the
   * same, and may be closer to what the user wrote.
   */
  canReverseVertexOrder(): boolean {
    const { n, maxRank, fixed } = this.graph
    return n <= MAX_SMALL_GRAPH_VERTICES && !fixed[0] && !fixed[maxRank] && this.pins.every(pin => pin === 0)
  }

  reverseVertexOrder(): void {
    const { order, maxRank, layerStart } = this.graph
    for (let rank = 0; rank <= maxRank; rank++) {
      order.subarray(layerStart[rank], layerStart[rank + 1]).reverse()
      this.updateVertexPositions(rank)
    }
  }
}

function relativeOffsets({ offsets, W }: LayerGraph, ends: Int32Array, offset: Float64Array): Float64Array {
  const shift = new Float64Array(ends.length)
  if (!offsets) return shift
  for (let segment = 0; segment < ends.length; segment++) {
    const width = W[ends[segment]!]!
    if (width > 0) shift[segment] = offset[segment]! / width
  }
  return shift
}
