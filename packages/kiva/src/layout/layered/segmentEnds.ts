// Where segments end once vertices have their x.
import type { LayerGraph } from './records.ts'

export function segmentTopX({ EF, EFD }: LayerGraph, xs: Float64Array, segment: number): number {
  return xs[EF[segment]!]! + EFD[segment]!
}

export function segmentBottomX({ ET, ETD }: LayerGraph, xs: Float64Array, segment: number): number {
  return xs[ET[segment]!]! + ETD[segment]!
}

/** Marks the inner ranks through which edges only pass. Nothing when there is none. */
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

/** Follows a segment up or down through ranks that edges only pass, and returns the one that leads out of them. */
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
