// Counts pairs of numbers that are in descending order, without comparing every pair. [3, 1, 2] has two such pairs.

/** Creates the working memory that `countInversions` needs for keys below `keyRange`. */
export function createInversionCountingTree(keyRange: number): Int32Array {
  return new Int32Array(2 * leafCount(keyRange))
}

/**
 * Counts the pairs in descending order among the first `count` keys, which are integers from 0 up to, but not
 * including, `keyRange`. Equal keys don't count. `tree` is the working memory.
 */
export function countInversions(keys: Int32Array, count: number, keyRange: number, tree: Int32Array): number {
  // Most ranks have no crossings below them. Their keys never descend, so there is nothing to count.
  let rising = 1
  while (rising < count && keys[rising]! >= keys[rising - 1]!) rising++
  if (rising >= count) return 0
  const leaves = leafCount(keyRange)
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

function leafCount(keyRange: number): number {
  let leaves = 1
  while (leaves < keyRange) leaves *= 2
  return leaves
}
