// Judges a finished layout by how often its edges cross as they will be drawn.
import { notYet } from '../../contract/notYet.ts'
import type { RouteStyle } from '../layered/records.ts'
import type { LayoutLink, LayoutNode } from './records.ts'

export const countRouteCrossings: (
  nodes: readonly LayoutNode[],
  links: readonly LayoutLink[],
  style: RouteStyle,
) => number = notYet('countRouteCrossings')
