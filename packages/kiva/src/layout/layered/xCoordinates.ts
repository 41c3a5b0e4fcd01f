// Finds the x of each vertex once the order within the ranks is settled.
import { notYet } from '../../contract/notYet.ts'
import type { LayerGraph, LayoutOptions } from './records.ts'

/** Returns the centres. Sorts the lists of `succE` and `predE` by the place of the other end. */
export const assignXCoordinates: (
  graph: LayerGraph,
  options: Pick<LayoutOptions, 'nodeSep' | 'edgeSep'>,
) => Float64Array = notYet('assignXCoordinates')
