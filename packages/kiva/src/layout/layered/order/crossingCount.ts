// Counts how many segments cross between neighbouring ranks.

import { sortByKey } from '../lists.ts'
import type { LayerGraph } from '../records.ts'
import { countInversions, inversionTree } from './inversions.ts'

/** Longer lists of keys are faster in the engine's own sort. */
const SHORT_LIST = 12

/** Where segments end beside the centres of their vertices. */
interface Ports {
  /** Each different place at which segments reach a vertex from above is a slot, from the left. */
  slot: Int32Array
  slotCount: Int32Array
  /** The segments below each vertex from left to right, as `succE` lists them. */
  exits: Int32Array
  /** 1 for a vertex whose segments leave it at several places. */
  spread: Uint8Array
}

export class CrossingCounter {
  private readonly graph: LayerGraph
  private readonly ports: Ports | undefined
  private readonly lowerKeys: Int32Array
  private readonly keys: Int32Array
  private readonly tree: Int32Array
  /** The order that was counted last, and the crossings below each of its ranks: a sweep leaves most ranks as they are. */
  private readonly counted: Int32Array
  private readonly crossings: Int32Array

  constructor(graph: LayerGraph) {
    this.graph = graph
    this.ports = graph.offsets ? findPorts(graph) : undefined
    this.lowerKeys = new Int32Array(graph.EF.length)
    this.keys = new Int32Array(graph.EF.length)
    this.tree = inversionTree(widestRank(graph) + (this.ports ? graph.EF.length : 0))
    this.counted = new Int32Array(graph.n).fill(-1)
    this.crossings = new Int32Array(graph.maxRank)
  }

  /** All crossings in the present order. `pos` must agree with it. */
  countCrossings(): number {
    let sum = 0
    let isNew = this.takeRank(0)
    for (let rank = 0; rank < this.graph.maxRank; rank++) {
      const isNextNew = this.takeRank(rank + 1)
      if (isNew || isNextNew) this.crossings[rank] = this.countBelow(rank)
      sum += this.crossings[rank]!
      isNew = isNextNew
    }
    return sum
  }

  /** Tells whether a rank stands otherwise than when it was counted last. */
  private takeRank(rank: number): boolean {
    const { layerStart, order } = this.graph
    const { counted } = this
    const end = layerStart[rank + 1]!
    let at = layerStart[rank]!
    while (at < end && counted[at] === order[at]) at++
    if (at === end) return false
    for (; at < end; at++) counted[at] = order[at]!
    return true
  }

  private countBelow(rank: number): number {
    const { layerStart, order, pos, succStart, ET, EFD } = this.graph
    const { ports, keys, lowerKeys } = this
    const range = ports ? this.numberPorts(ports, rank + 1) : layerStart[rank + 2]! - layerStart[rank + 1]!
    if (range < 2) return 0
    const segments = ports?.exits ?? this.graph.succE
    let count = 0
    for (let at = layerStart[rank]!; at < layerStart[rank + 1]!; at++) {
      const vertex = order[at]!
      const end = succStart[vertex + 1]!
      let from = count
      for (let next = succStart[vertex]!; next < end; next++) {
        const segment = segments[next]!
        // Segments of one vertex cross only when they leave it at different places.
        if (ports?.spread[vertex] && next > succStart[vertex]! && EFD[segment] !== EFD[segments[next - 1]!]) {
          sortKeys(keys, from, count)
          from = count
        }
        keys[count++] = ports ? lowerKeys[segment]! : pos[ET[segment]!]!
      }
      sortKeys(keys, from, count)
    }
    return countInversions(keys, count, range, this.tree)
  }

  /** Numbers the places at which segments reach a rank from above, and returns how many there are. */
  private numberPorts({ slot, slotCount }: Ports, rank: number): number {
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

export function widestRank({ maxRank, layerStart }: LayerGraph): number {
  let widest = 0
  for (let rank = 0; rank <= maxRank; rank++) {
    widest = Math.max(widest, layerStart[rank + 1]! - layerStart[rank]!)
  }
  return widest
}

function findPorts({ n, EF, EFD, ETD, succStart, succE, predStart, predE }: LayerGraph): Ports {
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
  return { slot, slotCount, exits, spread }
}

function sortKeys(keys: Int32Array, from: number, to: number): void {
  if (to - from > SHORT_LIST) {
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
