// Sorts ranks so that the members of a group stand side by side, and those of groups within it too.
import type { LayerGraph } from '../records.ts'

/** Vertices and groups are numbered as one: group g comes as `n + g`. */
export class GroupSorter {
  private readonly graph: LayerGraph
  /** The group directly around each, -1 for none, and how many there are around it. */
  private readonly groupAround: Int32Array
  private readonly depth: Int32Array
  /** What each is sorted by, and its place in the rank, or that of its first member. */
  private readonly key: Float64Array
  private readonly position: Int32Array
  /** How many vertices of the rank a group's key is the sum of; 0 once it is their mean. */
  private readonly memberCount: Int32Array

  constructor(graph: LayerGraph, group: Int32Array, parent: Int32Array) {
    const { n } = graph
    const size = n + parent.length
    this.graph = graph
    this.groupAround = new Int32Array(size)
    this.depth = new Int32Array(size)
    for (let item = 0; item < size; item++) {
      const outer = item < n ? group[item]! : parent[item - n]!
      this.groupAround[item] = outer < 0 ? -1 : n + outer
    }
    for (let item = 0; item < size; item++) {
      for (let outer = this.groupAround[item]!; outer >= 0; outer = this.groupAround[outer]!)
        this.depth[item]!++
    }
    this.key = new Float64Array(size)
    this.position = new Int32Array(size)
    this.memberCount = new Int32Array(size)
  }

  /** Groups go by the mean key of their members in this rank, equal ones as they stood. `pos` follows. */
  sortRankByGroups(rank: number, keys: Float64Array): void {
    const { order, pos, layerStart } = this.graph
    const { groupAround, key, position, memberCount } = this
    const from = layerStart[rank]!
    const to = layerStart[rank + 1]!
    for (let at = from; at < to; at++) {
      const vertex = order[at]!
      key[vertex] = keys[vertex]!
      position[vertex] = at
      for (let group = groupAround[vertex]!; group >= 0; group = groupAround[group]!) {
        if (memberCount[group] === 0) {
          key[group] = 0
          position[group] = at
        }
        key[group]! += keys[vertex]!
        memberCount[group]!++
      }
    }
    for (let at = from; at < to; at++) {
      for (
        let group = groupAround[order[at]!]!;
        group >= 0 && memberCount[group]! > 0;
        group = groupAround[group]!
      ) {
        key[group]! /= memberCount[group]!
        memberCount[group] = 0
      }
    }
    order.subarray(from, to).sort(this.compare)
    for (let at = from; at < to; at++) pos[order[at]!] = at - from
  }

  private readonly compare = (left: number, right: number): number => {
    const { groupAround, depth } = this
    let a = left
    let b = right
    while (depth[a]! > depth[b]!) a = groupAround[a]!
    while (depth[b]! > depth[a]!) b = groupAround[b]!
    while (groupAround[a] !== groupAround[b]) {
      a = groupAround[a]!
      b = groupAround[b]!
    }
    return this.key[a]! - this.key[b]! || this.position[a]! - this.position[b]!
  }
}
