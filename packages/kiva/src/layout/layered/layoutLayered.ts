// Lays out one flat graph in ranks from top to bottom.
import { notYet } from '../../contract/notYet.ts'
import type { LayeredResult, LayoutEdge, LayoutOptions, LayoutVertex } from './records.ts'

/** Writes places and routes into `vertices` and `edges`. */
export const layoutLayered: (
  vertices: LayoutVertex[],
  edges: LayoutEdge[],
  options: LayoutOptions,
) => LayeredResult = notYet('layoutLayered')
