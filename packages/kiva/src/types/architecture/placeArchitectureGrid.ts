// Assigns a grid cell to each service, and a rectangle of cells to each group. Edges determine the positions: "a:R --
// L:b" places "b" on the right of "a", or in the nearest free cell along that side.
import type { ArchitectureEdge, ArchitectureGroup, ArchitectureNode, RowOrColumnAlignment } from './model.ts'
import { type GridCellRect, OccupiedCells } from './occupiedCells.ts'
import { packComponentsInRows } from './packComponentsInRows.ts'

/** Parallel lists in the order of the model. Parents are indexes of groups, or -1 at the top level. */
export interface GridPlacement {
  col: number[]
  row: number[]
  nodeParent: number[]
  /** First column and first row of each group. */
  groupCol: number[]
  groupRow: number[]
  /** Number of columns and rows of each group. */
  groupCols: number[]
  groupRows: number[]
  groupParent: number[]
  groupEmpty: boolean[]
}

type Step = readonly [dx: number, dy: number]

const [LEFT, RIGHT, TOP, BOTTOM] = [0, 1, 2, 3]
export const SIDE_DIRECTION_VECTORS: readonly Step[] = [
  [-1, 0],
  [1, 0],
  [0, -1],
  [0, 1],
]

export function sideIndex(sideLetter: string): number {
  const side = 'LRT'.indexOf(sideLetter)
  return side < 0 ? BOTTOM : side
}

/** A node or group. Its position is relative to the content of its parent. */
interface GridItem extends GridCellRect {
  /** Undefined for the root, which contains everything. */
  parent: GridItem | undefined
  depth: number
  children: GridItem[]
  isPlaced: boolean
  alignments: Link[]
  edges: Link[]
}

interface LinkEnd {
  node: GridItem
  side: number
  /**
   * The item that is placed for this end of the link. This is the node itself, or the largest group around it that
   * doesn't contain the other end.
   */
  sibling: GridItem
}

type Link = readonly [LinkEnd, LinkEnd]
type LinkFamily = 'alignments' | 'edges'

export function placeArchitectureGrid(
  nodes: readonly ArchitectureNode[],
  groups: readonly ArchitectureGroup[],
  edges: readonly ArchitectureEdge[],
  alignments: readonly RowOrColumnAlignment[],
): GridPlacement {
  const root = createItem(undefined)
  const groupItems = new Map<string, GridItem>()
  const parentOf = (id: string | undefined) => (id === undefined ? undefined : groupItems.get(id)) ?? root
  for (const group of groups) groupItems.set(group.id, createItem(parentOf(group.in)))
  const nodeItems = new Map(nodes.map(node => [node.id, createItem(parentOf(node.in))]))
  for (const item of [...nodeItems.values(), ...groupItems.values()]) item.parent!.children.push(item)

  const joinNodes = (family: LinkFamily, from: string, side: number, to: string, toSide: number) => {
    const [a, b] = [nodeItems.get(from), nodeItems.get(to)]
    if (a && b && a !== b) joinItems(family, a, side, b, toSide)
  }
  for (const { direction, members } of alignments) {
    const sides = direction === 'row' ? ([RIGHT, LEFT] as const) : ([BOTTOM, TOP] as const)
    for (let at = 1; at < members.length; at++)
      joinNodes('alignments', members[at - 1]!, sides[0]!, members[at]!, sides[1]!)
  }
  // Add edges between the same sides of two nodes, such as left to left, last. They are the least useful for finding
  // positions.
  for (const isSameSide of [false, true])
    for (const { lhsId, lhsDir, rhsId, rhsDir } of edges)
      if ((lhsDir === rhsDir) === isSameSide)
        joinNodes('edges', lhsId, sideIndex(lhsDir), rhsId, sideIndex(rhsDir))

  const allGroups = [...groupItems.values()]
  for (const group of allGroups.toReversed()) layoutGroup(group)
  layoutGroup(root)
  return toGridPlacement([...nodeItems.values()], allGroups)
}

function createItem(parent: GridItem | undefined): GridItem {
  const depth = parent ? parent.depth + 1 : 0
  const links = { alignments: [], edges: [] }
  return { x: 0, y: 0, w: 1, h: 1, parent, depth, children: [], isPlaced: false, ...links }
}

function joinItems(family: LinkFamily, a: GridItem, side: number, b: GridItem, toSide: number): void {
  let [sibling, toSibling] = [a, b]
  while (sibling.parent !== toSibling.parent) {
    if (sibling.parent!.depth >= toSibling.parent!.depth) sibling = sibling.parent!
    else toSibling = toSibling.parent!
  }
  const link: Link = [
    { node: a, side, sibling },
    { node: b, side: toSide, sibling: toSibling },
  ]
  sibling[family].push(link)
  toSibling[family].push(link)
}

function layoutGroup(group: GridItem): void {
  if (group.children.length === 0) return
  const parts = group.children.flatMap(child => (child.isPlaced ? [] : [placeComponent(child)]))
  const { w, h } = packComponentsInRows(parts)
  group.w = w
  group.h = h
}

/** Places `first` and all items that are connected with it, and returns them. Alignments are followed before edges. */
function placeComponent(first: GridItem): GridItem[] {
  const placed: GridItem[] = []
  const occupancy = new OccupiedCells()
  const place = (item: GridItem, x: number, y: number) => {
    item.x = x
    item.y = y
    item.isPlaced = true
    placed.push(item)
    occupancy.add(item)
  }
  const placeFarEnd = (from: GridItem, link: Link) => {
    const [near, far] = link[0].sibling === from ? link : [link[1], link[0]]
    if (far.sibling.isPlaced) return
    const { x, y } = findAdjacentPosition(near, far, occupancy)
    place(far.sibling, x, y)
  }
  place(first, 0, 0)
  let alignedCount = 0
  for (let at = 0; at < placed.length; at++) {
    const item = placed[at]!
    for (let edge = 0; edge <= item.edges.length; edge++) {
      for (; alignedCount < placed.length; alignedCount++)
        for (const link of placed[alignedCount]!.alignments) placeFarEnd(placed[alignedCount]!, link)
      const link = item.edges[edge]
      if (link) placeFarEnd(item, link)
    }
  }
  return placed
}

/**
 * Returns a free position for the item at the `far` end of a link, next to the item that was already placed at the
 * `near` end.
 */
function findAdjacentPosition(
  near: LinkEnd,
  far: LinkEnd,
  occupancy: OccupiedCells,
): { x: number; y: number } {
  const [from, item] = [near.sibling, far.sibling]
  const [sideStep, farStep] = [SIDE_DIRECTION_VECTORS[near.side]!, SIDE_DIRECTION_VECTORS[far.side]!]
  const isOpposite = sideStep[0] + farStep[0] === 0 && sideStep[1] + farStep[1] === 0
  let [dx, dy] = sideStep
  let [shiftX, shiftY] = [0, 0]
  // For the same sides, as in "a:L -- L:b", place the item below, or on the right for "T" and "B". For a corner, as in
  // "a:R -- T:b", place it diagonally: on the right and one row lower.
  if (near.side === far.side) [dx, dy] = dx !== 0 ? [0, 1] : [1, 0]
  else if (!isOpposite) [shiftX, shiftY] = [-farStep[0], -farStep[1]]

  const [nearOffset, farOffset] = [nodeOffset(near), nodeOffset(far)]
  const target = { x: 0, y: 0, w: item.w, h: item.h }
  if (dx !== 0) {
    target.x = dx > 0 ? from.x + from.w : from.x - item.w
    target.y = from.y + nearOffset.y + shiftY - farOffset.y
  } else {
    target.x = from.x + nearOffset.x + shiftX - farOffset.x
    target.y = dy > 0 ? from.y + from.h : from.y - item.h
  }
  const moved = (distance: number, [stepX, stepY]: Step) => ({
    x: target.x + distance * stepX,
    y: target.y + distance * stepY,
  })
  if (!isOpposite) return moved(occupancy.distanceToFreeCells(target, dx, dy), [dx, dy])

  const across = dx !== 0 ? 'y' : 'x'
  target[across] = medianPosition(near.side, far, across) ?? target[across]
  const [forward, backward]: [Step, Step] =
    dx !== 0
      ? [
          [0, 1],
          [0, -1],
        ]
      : [
          [1, 0],
          [-1, 0],
        ]
  const forwardDistance = occupancy.distanceToFreeCells(target, ...forward)
  if (forwardDistance === 0) return target
  const backwardDistance = occupancy.distanceToFreeCells(target, ...backward)
  return forwardDistance <= backwardDistance
    ? moved(forwardDistance, forward)
    : moved(backwardDistance, backward)
}

/** Returns the position of the node relative to `sibling`, which is the node itself or a group around it. */
function nodeOffset({ node, sibling }: LinkEnd): { x: number; y: number } {
  let [x, y] = [0, 0]
  for (let item = node; item !== sibling; item = item.parent!) {
    x += item.x
    y += item.y
  }
  return { x, y }
}

/**
 * Returns the median position of the neighbors that are connected through these two sides, if there are at least two.
 */
function medianPosition(
  side: number,
  { sibling: item, side: itemSide }: LinkEnd,
  axis: 'x' | 'y',
): number | undefined {
  const positions: number[] = []
  for (const link of item.edges) {
    const [near, far] = link[0].sibling === item ? link : [link[1], link[0]]
    if (far.sibling.isPlaced && far.side === side && near.side === itemSide)
      positions.push(far.sibling[axis] + nodeOffset(far)[axis] - nodeOffset(near)[axis])
  }
  return positions.length < 2 ? undefined : positions.sort((a, b) => a - b)[(positions.length - 1) >> 1]
}

function toGridPlacement(nodes: readonly GridItem[], groups: readonly GridItem[]): GridPlacement {
  const indexOf = new Map(groups.map((group, index) => [group, index]))
  const parentOf = ({ parent }: GridItem) => indexOf.get(parent!) ?? -1
  const [groupCol, groupRow]: [number[], number[]] = [[], []]
  for (const group of groups) {
    const parent = parentOf(group)
    groupCol.push(group.x + (groupCol[parent] ?? 0))
    groupRow.push(group.y + (groupRow[parent] ?? 0))
  }
  return {
    col: nodes.map(node => node.x + (groupCol[parentOf(node)] ?? 0)),
    row: nodes.map(node => node.y + (groupRow[parentOf(node)] ?? 0)),
    nodeParent: nodes.map(parentOf),
    groupCol,
    groupRow,
    groupCols: groups.map(({ w }) => w),
    groupRows: groups.map(({ h }) => h),
    groupParent: groups.map(parentOf),
    groupEmpty: groups.map(({ children }) => children.length === 0),
  }
}
