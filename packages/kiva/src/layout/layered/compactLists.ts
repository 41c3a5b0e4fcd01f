// Stores many lists in two typed arrays, which is faster than one array for each list. The layout has to be fast,
// because it blocks scrolling.

export interface CompactIntLists {
  /** The list of `owner` is the part of `items` from `start[owner]` up to `start[owner + 1]`. */
  start: Int32Array
  items: Int32Array
}

/**
 * Lists, for each owner, the indices at which it occurs in `owners`: [1, 0, 1] gives [1] for owner 0, and [0, 2] for
 * owner 1. Negative owners are skipped.
 */
export function groupIndicesByOwner(ownerCount: number, owners: ArrayLike<number>): CompactIntLists {
  const start = new Int32Array(ownerCount + 1)
  for (let at = 0; at < owners.length; at++) if (owners[at]! >= 0) start[owners[at]! + 1]!++
  for (let owner = 0; owner < ownerCount; owner++) start[owner + 1]! += start[owner]!
  const items = new Int32Array(start[ownerCount]!)
  const next = start.slice(0, ownerCount)
  for (let at = 0; at < owners.length; at++) if (owners[at]! >= 0) items[next[owners[at]!]!++] = at
  return { start, items }
}

const BLOCK_SIZE = 8

/**
 * Sorts the part of `items` from `from` up to `to` by `keys[item]`, in ascending order. Items with equal keys keep
 * their order. `keys` may contain infinities, but not NaN.
 */
export function sortByKey(items: Int32Array, keys: ArrayLike<number>, from = 0, to = items.length): void {
  for (let start = from; start < to; start += BLOCK_SIZE) {
    const end = Math.min(start + BLOCK_SIZE, to)
    for (let at = start + 1; at < end; at++) {
      const item = items[at]!
      const key = keys[item]!
      let free = at
      for (; free > start && keys[items[free - 1]!]! > key; free--) items[free] = items[free - 1]!
      items[free] = item
    }
  }
  for (let width = BLOCK_SIZE; width < to - from; width *= 2) {
    for (let start = from; start + width < to; start += 2 * width) {
      merge(items, keys, start, start + width, Math.min(start + 2 * width, to))
    }
  }
}

function merge(items: Int32Array, keys: ArrayLike<number>, from: number, middle: number, to: number): void {
  if (keys[items[middle - 1]!]! <= keys[items[middle]!]!) return
  const left = items.slice(from, middle)
  let next = 0
  let right = middle
  for (let at = from; next < left.length; at++) {
    const takeRight = right < to && keys[items[right]!]! < keys[left[next]!]!
    items[at] = takeRight ? items[right++]! : left[next++]!
  }
}
