// Puts spans beside each other in as few lanes as the first free one gives.

/**
 * Each call takes the first lane that is free from `from` on, occupies it up to `to` and returns its number. `maxIntervals` is
 * how many spans there can be. A tree over the ends of the lanes finds the lane, so that thousands of them cost little.
 */
export function createIntervalLaneAllocator(maxIntervals: number): (from: number, to: number) => number {
  let leafCount = 1
  while (leafCount < maxIntervals) leafCount *= 2
  /** The earliest end below each vertex, the lanes last. */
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
