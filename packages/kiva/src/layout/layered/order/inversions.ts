// Counts pairs that stand in the wrong order without comparing all of them.

/** Room for the scratch that `countInversions` needs for keys below `range`. */
export function createInversionCountingTree(range: number): Int32Array {
  return new Int32Array(2 * leafCount(range))
}

/**
 * How many pairs among the first `count` of `keys` stand in falling order; equal keys don't. Keys are whole numbers
 * from 0 up to `range`. The tree holds in each node how many keys have come so far in its part of the range.
 */
export function countInversions(keys: Int32Array, count: number, range: number, tree: Int32Array): number {
  // Most ranks have no crossing below them, and need no tree.
  let rising = 1
  while (rising < count && keys[rising]! >= keys[rising - 1]!) rising++
  if (rising >= count) return 0
  const leaves = leafCount(range)
  tree.fill(0, 0, 2 * leaves)
  let inversions = 0
  for (let at = 0; at < count; at++) {
    let node = leaves + keys[at]!
    tree[node]!++
    while (node > 1) {
      if ((node & 1) === 0) inversions += tree[node + 1]!
      node >>= 1
      tree[node]!++
    }
  }
  return inversions
}

function leafCount(range: number): number {
  let leaves = 1
  while (leaves < range) leaves *= 2
  return leaves
}
