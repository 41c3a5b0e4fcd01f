// A swimlane diagram as its layout sees it. One axis runs across the lanes, the other along them, from rank to rank;
// which of the two is upright on the screen matters only at the edges of this folder.
import type { Direction, LayoutLink, LayoutNode } from '../../layout/cluster/records.ts'
import { assignRanks, breakCycles } from '../../layout/layered/ranks.ts'
import { type LayoutEdge, makeLayoutEdge, newGraphNode } from '../../layout/layered/records.ts'

/** Chains of parents may run in a circle. */
const LANE_ANCESTOR_WALK_LIMIT = 10_000

export const LANE_PADDING_PX = 24
/** On both sides of what an edge of a group says. */
const EDGE_ROOM = 32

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
  /**
   * The nodes of the lanes, in their order. Empty when all items share one that isn't drawn. A lane whose groups stand
   * beside each other comes once for each.
   */
  lanes: number[]
  laneCount: number
  /** Lanes and groups whose groups stand beside each other. */
  parted: ReadonlySet<number>
  leastWidths: number[]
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
  parted: ReadonlySet<number>,
): LaneGraph {
  const isLevel = direction === 'LR' || direction === 'RL'
  const isLane = (node: LayoutNode) => node.isGroup && node.parent < 0
  const hasMembers = new Set(nodes.map(({ parent }) => parent))
  const isFilledGroup = (index: number) => nodes[index]!.isGroup && hasMembers.has(index)
  const whole = nodes.flatMap((node, index) => (isLane(node) ? [index] : [])).reverse()
  const strips = partLanes(nodes, whole, parted, isFilledGroup)
  const lanes = strips.map(({ lane }) => lane)
  const laneOf = new Map(strips.map(({ group }, lane) => [group, lane]))

  const leastWidths = lanes.map((lane, at) => (lane === lanes[at - 1] ? 0 : nodes[lane]!.minW))
  const paddings = Array.from({ length: Math.max(1, lanes.length) }, () => basePadding)
  const itemOf = new Map<number, number>()
  const items: Item[] = []
  nodes.forEach((node, index) => {
    if (isLane(node) || isFilledGroup(index)) return
    let padding = basePadding
    /** For the titles of all groups around it. */
    let titled = 2 * basePadding
    let top = index
    let found: number | undefined
    for (let step = 0; nodes[top]!.parent >= 0 && step < LANE_ANCESTOR_WALK_LIMIT; step++) {
      top = nodes[top]!.parent
      const { padX, padTop, padBottom, minW } = nodes[top]!
      if (!isLane(nodes[top]!)) {
        padding += Math.max(padX, padTop, padBottom)
        titled = Math.max(titled + 2 * padX, found === undefined ? minW + 2 * basePadding : 0)
      }
      found ??= laneOf.get(top)
    }
    const lane = found ?? 0
    paddings[lane] = Math.max(paddings[lane]!, padding)
    // Titles of groups are level in all lanes.
    if (!isLevel) leastWidths[lane] = Math.max(leastWidths[lane] ?? 0, titled)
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
  // Where lanes are rows, a title may be longer than what its group holds.
  const longTitles = nodes.flatMap(node => (isLevel && node.isGroup && !isLane(node) ? [node.minW / 2] : []))
  const mostPadding = Math.max(...paddings, ...longTitles)
  for (const { src, dst, labelW, labelH } of links) {
    const { parent } = nodes[src]!
    if (parent < 0 || parent !== nodes[dst]!.parent) continue
    const parts = [src, dst].flatMap(end => laneOf.get(end) ?? [])
    const label = (isLevel ? labelH : labelW) / parts.length
    for (const part of parts) paddings[part] = Math.max(paddings[part]!, label + EDGE_ROOM)
  }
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
    parted,
    leastWidths,
    paddings,
    mostPadding,
    items,
    edges,
    titleLinks: links.filter(({ src, dst }) => src !== dst && [src, dst].some(end => isLane(nodes[end]!))),
    looped: new Set(links.flatMap(({ src, dst }) => (src === dst ? [src] : []))),
    step,
  }
}

/** Each lane, or if it is parted its groups, parted as well or not, and what else it holds where that was written. */
function partLanes(
  nodes: readonly LayoutNode[],
  lanes: readonly number[],
  parted: ReadonlySet<number>,
  isFilledGroup: (index: number) => boolean,
): { group: number; lane: number }[] {
  /** Of each lane and group, the last ones first. `~group` stands for what else that one holds. */
  const groups = new Map<number, number[]>()
  const firstNode = new Map<number, number>()
  const firstOther = new Map<number, number>()
  nodes.forEach(({ parent }, index) => {
    if (isFilledGroup(index)) {
      if (groups.has(parent)) groups.get(parent)!.push(index)
      else groups.set(parent, [index])
      return
    }
    if (!firstOther.has(parent)) firstOther.set(parent, index)
    for (let at = parent; at >= 0 && !firstNode.has(at); at = nodes[at]!.parent) firstNode.set(at, index)
  })
  for (const [group, other] of firstOther) {
    const own = groups.get(group)
    own?.splice(own.findLastIndex(each => firstNode.get(each)! > other) + 1, 0, ~group)
  }
  return lanes.flatMap(lane => {
    const strips: { group: number; lane: number }[] = []
    const left = [lane]
    for (let part = left.pop(); part !== undefined; part = left.pop()) {
      const own = parted.has(part) && groups.get(part)
      if (own) left.push(...own)
      else strips.push({ group: part < 0 ? ~part : part, lane })
    }
    return strips
  })
}

/** Ranks of a reversed edge run against its direction. */
export const upperEnd = ({ reversed, head, tail }: LayoutEdge) => (reversed ? head : tail)
export const lowerEnd = ({ reversed, head, tail }: LayoutEdge) => (reversed ? tail : head)
