// The input of the swimlane layout. Positions are measured across and along the lanes, so that most of the layout works
// for both columns and rows.
import type { LayoutDirection, LayoutLink, LayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { type LayoutEdge, makeLayoutEdge, newGraphNode } from '../../layout/layered/layeredLayoutTypes.ts'
import { assignRanks, breakCycles } from '../../layout/layered/ranks.ts'

/**
 * Maximum number of parents to visit while searching for the lane of a node. Without this limit, the search would never
 * end if two groups contain each other.
 */
const LANE_ANCESTOR_WALK_LIMIT = 10_000

export const LANE_PADDING_PX = 24
/** Free space on both sides of an edge's label, if the edge connects groups. */
const EDGE_LABEL_MARGIN = 32

/** A node with its own position: everything except lanes and groups with members. */
export interface SwimlaneNode {
  node: number
  lane: number
  rank: number
  sizeAcross: number
  sizeAlong: number
}

export interface SwimlaneEdge extends LayoutEdge {
  link: number
}

export interface SwimlaneGraph {
  nodes: LayoutNode[]
  links: LayoutLink[]
  direction: LayoutDirection
  /** Whether edges run horizontally, so that lanes are rows. */
  isHorizontal: boolean
  /**
   * Index of each lane's node in `nodes`, or an empty list if the diagram has no lanes. If the groups of a lane are
   * placed side by side, the lane is listed once for each part.
   */
  lanes: number[]
  laneCount: number
  /** Lanes and groups whose child groups are placed next to each other. */
  splitGroups: ReadonlySet<number>
  minLaneWidths: number[]
  /** For each lane, the space between its borders and its items. */
  paddings: number[]
  maxPadding: number
  items: SwimlaneNode[]
  edges: SwimlaneEdge[]
  /** Links that start or end at the title of a lane. */
  titleLinks: LayoutLink[]
  /** Nodes that have a link to themselves. Such loops are at the right of the node, or below it if lanes are rows. */
  nodesWithLoops: ReadonlySet<number>
  /** 1, or 2 if every second rank stays empty as space for labels and parallel edges. */
  rankStep: 1 | 2
}

export function createSwimlaneGraph(
  nodes: LayoutNode[],
  links: LayoutLink[],
  direction: LayoutDirection,
  basePadding: number,
  splitGroups: ReadonlySet<number>,
): SwimlaneGraph {
  const isHorizontal = direction === 'LR' || direction === 'RL'
  const isLane = (node: LayoutNode) => node.isGroup && node.parent < 0
  const hasMembers = new Set(nodes.map(({ parent }) => parent))
  const isGroupWithMembers = (index: number) => nodes[index]!.isGroup && hasMembers.has(index)
  const laneNodes = nodes.flatMap((node, index) => (isLane(node) ? [index] : [])).reverse()
  const strips = splitLanes(nodes, laneNodes, splitGroups, isGroupWithMembers)
  const lanes = strips.map(({ lane }) => lane)
  const laneOf = new Map(strips.map(({ group }, lane) => [group, lane]))

  const minLaneWidths = lanes.map((lane, at) => (lane === lanes[at - 1] ? 0 : nodes[lane]!.minW))
  const paddings = Array.from({ length: Math.max(1, lanes.length) }, () => basePadding)
  const itemOf = new Map<number, number>()
  const items: SwimlaneNode[] = []
  nodes.forEach((node, index) => {
    if (isLane(node) || isGroupWithMembers(index)) return
    let padding = basePadding
    /** Minimum width of the lane, so that the titles of all groups around the node fit. */
    let widthForTitles = 2 * basePadding
    let ancestor = index
    let laneIndex: number | undefined
    for (let step = 0; nodes[ancestor]!.parent >= 0 && step < LANE_ANCESTOR_WALK_LIMIT; step++) {
      ancestor = nodes[ancestor]!.parent
      const { padX, padTop, padBottom, minW } = nodes[ancestor]!
      if (!isLane(nodes[ancestor]!)) {
        padding += Math.max(padX, padTop, padBottom)
        widthForTitles = Math.max(
          widthForTitles + 2 * padX,
          laneIndex === undefined ? minW + 2 * basePadding : 0,
        )
      }
      laneIndex ??= laneOf.get(ancestor)
    }
    const lane = laneIndex ?? 0
    paddings[lane] = Math.max(paddings[lane]!, padding)
    // The titles of groups are always horizontal, so they don't affect the height of lanes that are rows.
    if (!isHorizontal) minLaneWidths[lane] = Math.max(minLaneWidths[lane] ?? 0, widthForTitles)
    itemOf.set(index, items.length)
    const [sizeAcross, sizeAlong] = isHorizontal ? [node.h, node.w] : [node.w, node.h]
    items.push({ node: index, lane, rank: 0, sizeAcross, sizeAlong })
  })

  const edges = links.flatMap(({ src, dst, minlen, labelW, labelH }, link): SwimlaneEdge[] => {
    const [tail, head] = [itemOf.get(src), itemOf.get(dst)]
    if (tail === undefined || head === undefined || tail === head) return []
    const [w, h] = isHorizontal ? [labelH, labelW] : [labelW, labelH]
    return [{ ...makeLayoutEdge(tail, head, minlen ?? 1), labelW: w, labelH: h, link }]
  })
  // If lanes are rows, the title of a group may be longer than its content and then needs extra space.
  const titlePaddings = nodes.flatMap(node =>
    isHorizontal && node.isGroup && !isLane(node) ? [node.minW / 2] : [],
  )
  const maxPadding = Math.max(...paddings, ...titlePaddings)
  for (const { src, dst, labelW, labelH } of links) {
    const { parent } = nodes[src]!
    if (parent < 0 || parent !== nodes[dst]!.parent) continue
    const endLanes = [src, dst].flatMap(end => laneOf.get(end) ?? [])
    const label = (isHorizontal ? labelH : labelW) / endLanes.length
    for (const endLane of endLanes)
      paddings[endLane] = Math.max(paddings[endLane]!, label + EDGE_LABEL_MARGIN)
  }
  const pairs = new Set(edges.map(({ tail, head }) => `${Math.min(tail, head)} ${Math.max(tail, head)}`))
  const rankStep = pairs.size < edges.length || edges.some(({ labelW }) => labelW > 0) ? 2 : 1
  const vertices = items.map(({ sizeAcross, sizeAlong }) => newGraphNode(sizeAcross, sizeAlong))
  breakCycles(vertices, edges)
  assignRanks(vertices, edges, rankStep)
  items.forEach((item, index) => {
    item.rank = vertices[index]!.rank
  })
  return {
    nodes,
    links,
    direction,
    isHorizontal,
    lanes,
    laneCount: paddings.length,
    splitGroups,
    minLaneWidths,
    paddings,
    maxPadding,
    items,
    edges,
    titleLinks: links.filter(({ src, dst }) => src !== dst && [src, dst].some(end => isLane(nodes[end]!))),
    nodesWithLoops: new Set(links.flatMap(({ src, dst }) => (src === dst ? [src] : []))),
    rankStep,
  }
}

/**
 * Splits the lanes in `splitGroups` into their child groups, and these groups in the same way. Members that aren't in a
 * child group share one additional part.
 */
function splitLanes(
  nodes: readonly LayoutNode[],
  lanes: readonly number[],
  splitGroups: ReadonlySet<number>,
  isGroupWithMembers: (index: number) => boolean,
): { group: number; lane: number }[] {
  /**
   * The child groups of each lane and group, in reverse order. `~group`, a negative number, stands for the members of
   * `group` that aren't in a child group.
   */
  const childGroups = new Map<number, number[]>()
  const firstNodeIn = new Map<number, number>()
  const firstDirectNodeIn = new Map<number, number>()
  nodes.forEach(({ parent }, index) => {
    if (isGroupWithMembers(index)) {
      if (childGroups.has(parent)) childGroups.get(parent)!.push(index)
      else childGroups.set(parent, [index])
      return
    }
    if (!firstDirectNodeIn.has(parent)) firstDirectNodeIn.set(parent, index)
    for (let at = parent; at >= 0 && !firstNodeIn.has(at); at = nodes[at]!.parent) firstNodeIn.set(at, index)
  })
  for (const [group, firstDirectNode] of firstDirectNodeIn) {
    const groupsHere = childGroups.get(group)
    groupsHere?.splice(
      groupsHere.findLastIndex(each => firstNodeIn.get(each)! > firstDirectNode) + 1,
      0,
      ~group,
    )
  }
  return lanes.flatMap(lane => {
    const strips: { group: number; lane: number }[] = []
    const pending = [lane]
    for (let current = pending.pop(); current !== undefined; current = pending.pop()) {
      const groupsHere = splitGroups.has(current) && childGroups.get(current)
      if (groupsHere) pending.push(...groupsHere)
      else strips.push({ group: current < 0 ? ~current : current, lane })
    }
    return strips
  })
}

/** Returns the end of an edge that is on the earlier rank. For a reversed edge, this is its head. */
export const edgeEndOnEarlierRank = ({ reversed, head, tail }: LayoutEdge) => (reversed ? head : tail)
export const edgeEndOnLaterRank = ({ reversed, head, tail }: LayoutEdge) => (reversed ? tail : head)
