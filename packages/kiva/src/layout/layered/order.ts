// Finds an order of the vertices within their ranks in which few edges cross.
import { notYet } from '../../contract/notYet.ts'
import type { LayerGraph, LayoutVertex } from './records.ts'

/** Writes `order`, and returns how many edges cross in it and how many did in the order to begin with. */
export const minimizeCrossings: (
  graph: LayerGraph,
  vertices: readonly LayoutVertex[],
) => [final: number, declared: number] = notYet('minimizeCrossings')
