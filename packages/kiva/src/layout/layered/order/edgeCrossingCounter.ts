// Counts how often edges cross between adjacent ranks. A segment is the part of an edge between two ranks.

import { sortByKey } from '../compactLists.ts'
import type { LayerGraph } from '../layeredLayoutTypes.ts'
import { countInversions, createInversionCountingTree } from './inversions.ts'

/**
 * Maximum length of lists that are sorted by insertion. For longer lists, the JavaScript engine's own `sort` is faster.
 */
const MAX_INSERTION_SORT = 12

/**
 * The order in which segments end at each vertex. Only needed if some segments end away from the centers of their
 * vertices.
 */
interface PortSlots {
  /**
   * `slot` numbers the points where segments reach a vertex from above, from left to right. Segments that end at the
   * same point share a slot.
   */
  slot: Int32Array
  slotCount: Int32Array
  /** The segments below each vertex from left to right, in the format of `succE`. */
  exits: Int32Array
  /** 1 for a vertex whose segments leave it at different offsets. */
  hasSeveralExits: Uint8Array
}

export class EdgeCrossingCounter {
  private readonly graph: LayerGraph
  private readonly ports: PortSlots | undefined
  private readonly lowerKeys: Int32Array
  private readonly keys: Int32Array
  private readonly tree: Int32Array
  /**
   * The order at the last count, and the number of crossings below each rank. Ranks that haven't changed since aren't
   * counted again.
   */
  private readonly countedOrder: Int32Array
  private readonly crossings: Int32Array

  constructor(graph: LayerGraph) {
    this.graph = graph
    this.ports = graph.offsets ? findPortSlots(graph) : undefined
    this.lowerKeys = new Int32Array(graph.EF.length)
    this.keys = new Int32Array(graph.EF.length)
    this.tree = createInversionCountingTree(maxVerticesPerRank(graph) + (this.ports ? graph.EF.length : 0))
    this.countedOrder = new Int32Array(graph.n).fill(-1)
    this.crossings = new Int32Array(graph.maxRank)
  }

  /** Counts all crossings in the current order. `pos` must match `order`. */
  countCrossings(): number {
    let sum = 0
    let isNew = this.saveOrderIfChanged(0)
    for (let rank = 0; rank < this.graph.maxRank; rank++) {
      const isNextNew = this.saveOrderIfChanged(rank + 1)
      if (isNew || isNextNew) this.crossings[rank] = this.countCrossingsBelow(rank)
      sum += this.crossings[rank]!
      isNew = isNextNew
    }
    return sum
  }

  /** Saves the current order of a rank, and returns whether it has changed since the last count. */
  private saveOrderIfChanged(rank: number): boolean {
    const { layerStart, order } = this.graph
    const { countedOrder } = this
    const end = layerStart[rank + 1]!
    let at = layerStart[rank]!
    while (at < end && countedOrder[at] === order[at]) at++
    if (at === end) return false
    for (; at < end; at++) countedOrder[at] = order[at]!
    return true
  }

  private countCrossingsBelow(rank: number): number {
    const { layerStart, order, pos, succStart, ET, EFD } = this.graph
    const { ports, keys, lowerKeys } = this
    const range = ports
      ? this.indexAndCountPortSlots(ports, rank + 1)
      : layerStart[rank + 2]! - layerStart[rank + 1]!
    if (range < 2) return 0
    const segments = ports?.exits ?? this.graph.succE
    let count = 0
    for (let at = layerStart[rank]!; at < layerStart[rank + 1]!; at++) {
      const vertex = order[at]!
      const end = succStart[vertex + 1]!
      let from = count
      for (let next = succStart[vertex]!; next < end; next++) {
        const segment = segments[next]!
        // Segments of the same vertex only cross if they leave it at different offsets.
        if (
          ports?.hasSeveralExits[vertex] &&
          next > succStart[vertex]! &&
          EFD[segment] !== EFD[segments[next - 1]!]
        ) {
          sortKeys(keys, from, count)
          from = count
        }
        keys[count++] = ports ? lowerKeys[segment]! : pos[ET[segment]!]!
      }
      sortKeys(keys, from, count)
    }
    return countInversions(keys, count, range, this.tree)
  }

  /** Numbers the slots at which segments reach a rank from above, and returns how many there are. */
  private indexAndCountPortSlots({ slot, slotCount }: PortSlots, rank: number): number {
    const { layerStart, order, predStart, predE } = this.graph
    let base = 0
    for (let at = layerStart[rank]!; at < layerStart[rank + 1]!; at++) {
      const vertex = order[at]!
      for (let next = predStart[vertex]!; next < predStart[vertex + 1]!; next++) {
        const segment = predE[next]!
        this.lowerKeys[segment] = base + slot[segment]!
      }
      base += slotCount[vertex]!
    }
    return base
  }
}

export function maxVerticesPerRank({ maxRank, layerStart }: LayerGraph): number {
  let max = 0
  for (let rank = 0; rank <= maxRank; rank++) {
    max = Math.max(max, layerStart[rank + 1]! - layerStart[rank]!)
  }
  return max
}

function findPortSlots({ n, EF, EFD, ETD, succStart, succE, predStart, predE }: LayerGraph): PortSlots {
  const slot = new Int32Array(EF.length)
  const slotCount = new Int32Array(n).fill(1)
  const exits = succE.slice()
  const spread = new Uint8Array(n)
  const entries = predE.slice()
  for (let vertex = 0; vertex < n; vertex++) {
    sortByKey(entries, ETD, predStart[vertex], predStart[vertex + 1])
    for (let at = predStart[vertex]! + 1; at < predStart[vertex + 1]!; at++) {
      if (ETD[entries[at]!] !== ETD[entries[at - 1]!]) slotCount[vertex]!++
      slot[entries[at]!] = slotCount[vertex]! - 1
    }
    sortByKey(exits, EFD, succStart[vertex], succStart[vertex + 1])
    const first = exits[succStart[vertex]!]
    const last = exits[succStart[vertex + 1]! - 1]
    if (succStart[vertex]! < succStart[vertex + 1]! && EFD[first!] !== EFD[last!]) spread[vertex] = 1
  }
  return { slot, slotCount, exits, hasSeveralExits: spread }
}

function sortKeys(keys: Int32Array, from: number, to: number): void {
  if (to - from > MAX_INSERTION_SORT) {
    keys.subarray(from, to).sort()
    return
  }
  for (let at = from + 1; at < to; at++) {
    const key = keys[at]!
    let free = at
    for (; free > from && keys[free - 1]! > key; free--) keys[free] = keys[free - 1]!
    keys[free] = key
  }
}
