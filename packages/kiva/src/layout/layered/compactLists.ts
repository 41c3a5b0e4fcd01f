// Lists without an array for each: graphs of thousands of places are walked on the thread that scrolls.

export interface ItemsByOwner {
  /** The list of `owner` is `items` from `start[owner]` up to `start[owner + 1]`. */
  start: Int32Array
  items: Int32Array
}

/** Tells for each of `ownerCount` owners which entries of `owners` name it, in their order. One below 0 has no owner. */
export function groupByOwner(ownerCount: number, owners: ArrayLike<number>): ItemsByOwner {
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
 * Sorts `items` from `from` up to `to` by `keys[item]`, the least first; equal ones keep their order. `keys` may
 * hold infinities, and never NaN.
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
