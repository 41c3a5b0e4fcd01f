// Horizontal positions of segment ends, and ranks that edges only pass through.
import type { LayerGraph } from './layeredLayoutTypes.ts'

export function edgeSegmentTopX({ EF, EFD }: LayerGraph, xs: Float64Array, segmentIndex: number): number {
  return xs[EF[segmentIndex]!]! + EFD[segmentIndex]!
}

export function edgeSegmentBottomX({ ET, ETD }: LayerGraph, xs: Float64Array, segmentIndex: number): number {
  return xs[ET[segmentIndex]!]! + ETD[segmentIndex]!
}

/** Marks the inner ranks that contain nothing but passing edges. Returns undefined if there are none. */
export function findPassThroughRanks({
  maxRank,
  KIND,
  layerStart,
  order,
}: LayerGraph): Uint8Array | undefined {
  const passes = new Uint8Array(maxRank + 1)
  let any = false
  for (let rank = 1; rank < maxRank; rank++) {
    const row = order.subarray(layerStart[rank], layerStart[rank + 1])
    if (row.length === 0 || row.some(vertex => KIND[vertex] !== 1)) continue
    passes[rank] = 1
    any = true
  }
  return any ? passes : undefined
}

/** Follows an edge up or down through ranks that edges only pass through, and returns the segment that leaves them. */
export function skipPassThroughDummies(
  { KIND, RANK, EF, ET, predStart, predE, succStart, succE }: LayerGraph,
  passRanks: Uint8Array | undefined,
  segment: number,
  down: boolean,
): number {
  if (!passRanks) return segment
  let last = segment
  for (;;) {
    const far = down ? ET[last]! : EF[last]!
    if (KIND[far] !== 1 || !passRanks[RANK[far]!]) return last
    last = down ? succE[succStart[far]!]! : predE[predStart[far]!]!
  }
}
