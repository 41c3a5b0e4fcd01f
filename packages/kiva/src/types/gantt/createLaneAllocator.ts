// Assigns intervals to lanes, so that intervals in the same lane never overlap.

/**
 * Returns a function that assigns an interval to the first free lane, and returns the index of the lane. It uses a
 * binary tree, so that thousands of intervals take little time.
 */
export function createLaneAllocator(maxIntervals: number): (from: number, to: number) => number {
  let leafCount = 1
  while (leafCount < maxIntervals) leafCount *= 2
  /**
   * The binary tree. The second half of the array contains its leaves: the end of the last interval in each lane. Inner
   * nodes contain the earliest end below them.
   */
  const ends = new Float64Array(2 * leafCount).fill(Number.NEGATIVE_INFINITY)
  return (from, to) => {
    let node = 1
    while (node < leafCount) node = ends[2 * node]! <= from ? 2 * node : 2 * node + 1
    const lane = node - leafCount
    ends[node] = to
    for (node >>= 1; node > 0; node >>= 1) ends[node] = Math.min(ends[2 * node]!, ends[2 * node + 1]!)
    return lane
  }
}
