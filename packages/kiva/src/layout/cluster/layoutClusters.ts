// The layout that every diagram of nodes and links calls: groups within groups, each in its own direction.
import { notYet } from '../../contract/notYet.ts'
import type { LayoutOptions } from '../layered/records.ts'
import type { Direction, LayoutLink, LayoutNode } from './records.ts'

/** Writes places, sizes and routes into `nodes` and `links` and returns the size of it all, without padding. */
export const layoutClusters: (
  nodes: LayoutNode[],
  links: LayoutLink[],
  direction: Direction,
  options: LayoutOptions,
) => { width: number; height: number } = notYet('layoutClusters')

/**
 * To be called before the layout: a group that links leave or enter takes the direction around it. A pair holds
 * the indices of a link's ends, -1 for one that is no node.
 */
export const clearCrossingGroupDirections: (
  nodes: LayoutNode[],
  pairs: readonly (readonly [src: number, dst: number])[],
) => void = notYet('clearCrossingGroupDirections')
