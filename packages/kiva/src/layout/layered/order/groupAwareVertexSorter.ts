// Sorts ranks so that the members of a group, and those of nested groups, stand next to each other.
import type { LayerGraph } from '../layeredLayoutTypes.ts'

/** Vertices and groups share one numbering: group g has the number `n + g`. */
export class GroupAwareVertexSorter {
  private readonly graph: LayerGraph
  /**
   * For each vertex or group, `groupAround` is the innermost group around it, or -1, and `depth` is the number of
   * groups around it.
   */
  private readonly groupAround: Int32Array
  private readonly depth: Int32Array
  /**
   * For each vertex or group, `key` is its sort key, and `position` is its position in `order`. A group has the
   * position of its first member.
   */
  private readonly key: Float64Array
  private readonly position: Int32Array
  /**
   * Number of members whose keys have been added to the group's `key` so far. 0 as soon as `key` contains their mean.
   */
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

  /**
   * Sorts a rank by `keys`, but keeps the members of each group together. Groups are sorted by the mean key of their
   * members in this rank.
   */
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
