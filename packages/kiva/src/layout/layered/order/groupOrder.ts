// Sorts ranks so that the members of a group stand side by side, and those of groups within it too.
import type { LayerGraph } from '../records.ts'

/** Vertices and groups are numbered as one: group g comes as `n + g`. */
export class GroupOrder {
  private readonly graph: LayerGraph
  /** The group directly around each, -1 for none, and how many there are around it. */
  private readonly around: Int32Array
  private readonly depth: Int32Array
  /** What each is sorted by, and its place in the rank, or that of its first member. */
  private readonly key: Float64Array
  private readonly place: Int32Array
  /** How many vertices of the rank a group's key is the sum of; 0 once it is their mean. */
  private readonly members: Int32Array

  constructor(graph: LayerGraph, group: Int32Array, parent: Int32Array) {
    const { n } = graph
    const size = n + parent.length
    this.graph = graph
    this.around = new Int32Array(size)
    this.depth = new Int32Array(size)
    for (let item = 0; item < size; item++) {
      const outer = item < n ? group[item]! : parent[item - n]!
      this.around[item] = outer < 0 ? -1 : n + outer
    }
    for (let item = 0; item < size; item++) {
      for (let outer = this.around[item]!; outer >= 0; outer = this.around[outer]!) this.depth[item]!++
    }
    this.key = new Float64Array(size)
    this.place = new Int32Array(size)
    this.members = new Int32Array(size)
  }

  /** Groups go by the mean key of their members in this rank, equal ones as they stood. `pos` follows. */
  sortRankByGroups(rank: number, keys: Float64Array): void {
    const { order, pos, layerStart } = this.graph
    const { around, key, place, members } = this
    const from = layerStart[rank]!
    const to = layerStart[rank + 1]!
    for (let at = from; at < to; at++) {
      const vertex = order[at]!
      key[vertex] = keys[vertex]!
      place[vertex] = at
      for (let group = around[vertex]!; group >= 0; group = around[group]!) {
        if (members[group] === 0) {
          key[group] = 0
          place[group] = at
        }
        key[group]! += keys[vertex]!
        members[group]!++
      }
    }
    for (let at = from; at < to; at++) {
      for (let group = around[order[at]!]!; group >= 0 && members[group]! > 0; group = around[group]!) {
        key[group]! /= members[group]!
        members[group] = 0
      }
    }
    order.subarray(from, to).sort(this.compare)
    for (let at = from; at < to; at++) pos[order[at]!] = at - from
  }

  private readonly compare = (left: number, right: number): number => {
    const { around, depth } = this
    let a = left
    let b = right
    while (depth[a]! > depth[b]!) a = around[a]!
    while (depth[b]! > depth[a]!) b = around[b]!
    while (around[a] !== around[b]) {
      a = around[a]!
      b = around[b]!
    }
    return this.key[a]! - this.key[b]! || this.place[a]! - this.place[b]!
  }
}
