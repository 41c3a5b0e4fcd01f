// A swimlane diagram as its layout sees it. One axis runs across the lanes, the other along them, from rank to rank;
// which of the two is upright on the screen matters only at the edges of this folder.
import type { Direction, LayoutLink, LayoutNode } from '../../layout/cluster/records.ts'
import { assignRanks, breakCycles } from '../../layout/layered/ranks.ts'
import { type LayoutEdge, makeLayoutEdge, newGraphNode } from '../../layout/layered/records.ts'

/** Chains of parents may run in a circle. */
const LANE_ANCESTOR_WALK_LIMIT = 10_000

export const LANE_PADDING_PX = 24

/** A node that is placed by itself: everything but lanes and groups with members. */
export interface Item {
  node: number
  lane: number
  rank: number
  /** Across the lanes, and along them. */
  across: number
  along: number
}

export interface LaneEdge extends LayoutEdge {
  link: number
}

export interface LaneGraph {
  nodes: LayoutNode[]
  links: LayoutLink[]
  direction: Direction
  /** Ranks run from side to side. */
  isLevel: boolean
  /** The nodes of the lanes, in their order. Empty when all items share one that isn't drawn. */
  lanes: number[]
  laneCount: number
  paddings: number[]
  mostPadding: number
  items: Item[]
  edges: LaneEdge[]
  /** They begin or end at the title of a lane. */
  titleLinks: LayoutLink[]
  /** Nodes that an edge joins to themselves: its room is on the far side, seen across the lanes. */
  looped: ReadonlySet<number>
  /** 2 leaves a rank between nodes for labels and second edges. */
  step: 1 | 2
}

export function laneGraphOf(
  nodes: LayoutNode[],
  links: LayoutLink[],
  direction: Direction,
  basePadding: number,
): LaneGraph {
  const isLevel = direction === 'LR' || direction === 'RL'
  const isLane = (node: LayoutNode) => node.isGroup && node.parent < 0
  const lanes = nodes.flatMap((node, index) => (isLane(node) ? [index] : [])).reverse()
  const hasMembers = new Set(nodes.map(({ parent }) => parent))
  const laneOf = new Map(lanes.map((node, lane) => [node, lane]))

  const paddings = Array.from({ length: Math.max(1, lanes.length) }, () => basePadding)
  const itemOf = new Map<number, number>()
  const items: Item[] = []
  nodes.forEach((node, index) => {
    if (isLane(node) || (node.isGroup && hasMembers.has(index))) return
    let padding = basePadding
    let top = index
    for (let step = 0; nodes[top]!.parent >= 0 && step < LANE_ANCESTOR_WALK_LIMIT; step++) {
      top = nodes[top]!.parent
      const { padX, padTop, padBottom } = nodes[top]!
      if (!laneOf.has(top)) padding += Math.max(padX, padTop, padBottom)
    }
    const lane = laneOf.get(top) ?? 0
    paddings[lane] = Math.max(paddings[lane]!, padding)
    itemOf.set(index, items.length)
    const [across, along] = isLevel ? [node.h, node.w] : [node.w, node.h]
    items.push({ node: index, lane, rank: 0, across, along })
  })

  const edges = links.flatMap(({ src, dst, minlen, labelW, labelH }, link): LaneEdge[] => {
    const [tail, head] = [itemOf.get(src), itemOf.get(dst)]
    if (tail === undefined || head === undefined || tail === head) return []
    const [w, h] = isLevel ? [labelH, labelW] : [labelW, labelH]
    return [{ ...makeLayoutEdge(tail, head, minlen ?? 1), labelW: w, labelH: h, link }]
  })
  const pairs = new Set(edges.map(({ tail, head }) => `${Math.min(tail, head)} ${Math.max(tail, head)}`))
  const step = pairs.size < edges.length || edges.some(({ labelW }) => labelW > 0) ? 2 : 1
  const vertices = items.map(({ across, along }) => newGraphNode(across, along))
  breakCycles(vertices, edges)
  assignRanks(vertices, edges, step)
  items.forEach((item, index) => {
    item.rank = vertices[index]!.rank
  })
  return {
    nodes,
    links,
    direction,
    isLevel,
    lanes,
    laneCount: paddings.length,
    paddings,
    mostPadding: Math.max(...paddings),
    items,
    edges,
    titleLinks: links.filter(({ src, dst }) => src !== dst && (laneOf.has(src) || laneOf.has(dst))),
    looped: new Set(links.flatMap(({ src, dst }) => (src === dst ? [src] : []))),
    step,
  }
}

/** Ranks of a reversed edge run against its direction. */
export const upperEnd = ({ reversed, head, tail }: LayoutEdge) => (reversed ? head : tail)
export const lowerEnd = ({ reversed, head, tail }: LayoutEdge) => (reversed ? tail : head)
