// What the steps of the cluster layout share.
import type { LayoutOptions } from '../layered/records.ts'
import type { NodeOrderIgnoringGroups } from './flatOrder.ts'
import type { FrameLayoutCache } from './frameLayoutCache.ts'
import type { BorderPort, GroupFrame, GroupFrameTree } from './frames.ts'
import { linkPortKey } from './links.ts'
import type { LayoutLink, LayoutNode } from './records.ts'

export interface ClusterGraph extends GroupFrameTree {
  nodes: LayoutNode[]
  links: LayoutLink[]
  options: LayoutOptions
  /** Orders the items of every frame, as long as that helps. */
  flatOrder: NodeOrderIgnoringGroups | undefined
  /** Only where frames may be laid out more than once. */
  cache: FrameLayoutCache | undefined
}

/** The port by which a link crosses the border of the group `item`; none when the link ends there. */
export function crossedBorderPort(
  { links, frameOf }: ClusterGraph,
  link: number,
  item: number,
  out: boolean,
): BorderPort | undefined {
  const end = out ? links[link]!.src : links[link]!.dst
  return end === item ? undefined : frameOf.get(item)!.portOf.get(linkPortKey(link, out))!
}

/** Whether the link of a port ends at the border itself. */
export const doesLinkEndAtGroupBorder = (
  { links }: ClusterGraph,
  frame: GroupFrame,
  { e, out }: BorderPort,
) => (out ? links[e]!.dst : links[e]!.src) === frame.id
