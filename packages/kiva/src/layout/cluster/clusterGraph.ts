// What the steps of the cluster layout share.
import type { LayoutOptions } from '../layered/records.ts'
import type { FlatOrder } from './flatOrder.ts'
import type { FrameCache } from './frameCache.ts'
import type { BorderPort, GroupFrame, Levels } from './frames.ts'
import { portKey } from './links.ts'
import type { LayoutLink, LayoutNode } from './records.ts'

export interface ClusterGraph extends Levels {
  nodes: LayoutNode[]
  links: LayoutLink[]
  options: LayoutOptions
  /** Orders the items of every frame, as long as that helps. */
  flat: FlatOrder | undefined
  /** Only where frames may be laid out more than once. */
  cache: FrameCache | undefined
}

/** The port by which a link crosses the border of the group `item`; none when the link ends there. */
export function portThrough(
  { links, frameOf }: ClusterGraph,
  e: number,
  item: number,
  out: boolean,
): BorderPort | undefined {
  const end = out ? links[e]!.src : links[e]!.dst
  return end === item ? undefined : frameOf.get(item)!.portOf.get(portKey(e, out))!
}

/** Whether the link of a port ends at the border itself. */
export const endsAtBorder = ({ links }: ClusterGraph, frame: GroupFrame, { e, out }: BorderPort) =>
  (out ? links[e]!.dst : links[e]!.src) === frame.id
