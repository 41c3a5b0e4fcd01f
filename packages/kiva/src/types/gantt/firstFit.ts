// Puts spans beside each other in as few lanes as the first free one gives.

/**
 * Each call takes the first lane that is free from `from` on, occupies it up to `to` and returns its number. `most` is
 * how many spans there can be. A tree over the ends of the lanes finds the lane, so that thousands of them cost little.
 */
export function createLanes(most: number): (from: number, to: number) => number {
  let width = 1
  while (width < most) width *= 2
  /** The earliest end below each vertex, the lanes last. */
  const ends = new Float64Array(2 * width).fill(Number.NEGATIVE_INFINITY)
  return (from, to) => {
    let at = 1
    while (at < width) at = ends[2 * at]! <= from ? 2 * at : 2 * at + 1
    const lane = at - width
    ends[at] = to
    for (at >>= 1; at > 0; at >>= 1) ends[at] = Math.min(ends[2 * at]!, ends[2 * at + 1]!)
    return lane
  }
}
