// The data that all steps of `layoutClusters` share.
import type { LayoutOptions } from '../layered/layeredLayoutTypes.ts'
import type { LayoutLink, LayoutNode } from './clusterLayoutTypes.ts'
import type { NodeOrderIgnoringGroups } from './flatOrder.ts'
import type { LayoutCacheByGroup } from './frameLayoutCache.ts'
import type { BorderPort, GroupFrame, GroupFrameTree } from './groupFrames.ts'
import { borderPortKey } from './splitLinksAtBorders.ts'

export interface ClusterGraph extends GroupFrameTree {
  nodes: LayoutNode[]
  links: LayoutLink[]
  options: LayoutOptions
  /**
   * If set, the members of every group are laid out in this order. It ignores the borders of groups (see
   * `findFlatOrder`).
   */
  flatOrder: NodeOrderIgnoringGroups | undefined
  /** Caches the layout of each group. Set only if groups may be laid out more than once. */
  cache: LayoutCacheByGroup | undefined
}

/**
 * Returns the port where a link leaves (`out`) or enters `item`, if `item` is a group around the link's end. Undefined
 * if the link ends at `item` itself.
 */
export function crossedBorderPort(
  { links, frameOf }: ClusterGraph,
  link: number,
  item: number,
  out: boolean,
): BorderPort | undefined {
  const end = out ? links[link]!.src : links[link]!.dst
  return end === item ? undefined : frameOf.get(item)!.portOf.get(borderPortKey(link, out))!
}

/** Whether the port's link ends at the group's border, because it connects the group itself with one of its members. */
export const doesLinkEndAtGroupBorder = (
  { links }: ClusterGraph,
  frame: GroupFrame,
  { e, out }: BorderPort,
) => (out ? links[e]!.dst : links[e]!.src) === frame.id
