// Gives every service a cell of a grid and every group a rectangle of them. The sides that edges name decide: each
// neighbour goes to that side of what stands already, and slides along when the cell is taken.
import type { ArchitectureEdge, ArchitectureGroup, ArchitectureNode, LayoutHint } from './model.ts'
import { type CellBox, Occupancy } from './occupancy.ts'
import { packComponents } from './packComponents.ts'

/** Parallel lists, in the model's order. Parents are -1 at the top level. */
export interface GridPlacement {
  col: number[]
  row: number[]
  nodeParent: number[]
  groupCol: number[]
  groupRow: number[]
  groupCols: number[]
  groupRows: number[]
  groupParent: number[]
  groupEmpty: boolean[]
}

type Axis = readonly [dx: number, dy: number]

const [LEFT, RIGHT, TOP, BOTTOM] = [0, 1, 2, 3]
export const SIDE_STEPS: readonly Axis[] = [
  [-1, 0],
  [1, 0],
  [0, -1],
  [0, 1],
]

export function sideIndex(letter: string): number {
  const side = 'LRT'.indexOf(letter)
  return side < 0 ? BOTTOM : side
}

/** A node or a group. Its place counts from the corner of its parent's content. */
interface Item extends CellBox {
  /** Nothing for the root, which holds everything. */
  parent: Item | undefined
  depth: number
  children: Item[]
  isPlaced: boolean
  alignments: Link[]
  edges: Link[]
}

interface LinkEnd {
  node: Item
  side: number
  /** The node or the group around it that stands beside the link's other end. */
  top: Item
}

type Link = readonly [LinkEnd, LinkEnd]
type LinkFamily = 'alignments' | 'edges'

export function placeArchitectureGrid(
  nodes: readonly ArchitectureNode[],
  groups: readonly ArchitectureGroup[],
  edges: readonly ArchitectureEdge[],
  hints: readonly LayoutHint[],
): GridPlacement {
  const root = newItem(undefined)
  const groupItems = new Map<string, Item>()
  const parentOf = (id: string | undefined) => (id === undefined ? undefined : groupItems.get(id)) ?? root
  for (const group of groups) groupItems.set(group.id, newItem(parentOf(group.in)))
  const nodeItems = new Map(nodes.map(node => [node.id, newItem(parentOf(node.in))]))
  for (const item of [...nodeItems.values(), ...groupItems.values()]) item.parent!.children.push(item)

  const join = (family: LinkFamily, from: string, side: number, to: string, toSide: number) => {
    const [a, b] = [nodeItems.get(from), nodeItems.get(to)]
    if (a && b && a !== b) joinItems(family, a, side, b, toSide)
  }
  for (const { direction, members } of hints) {
    const sides = direction === 'row' ? ([RIGHT, LEFT] as const) : ([BOTTOM, TOP] as const)
    for (let at = 1; at < members.length; at++)
      join('alignments', members[at - 1]!, sides[0]!, members[at]!, sides[1]!)
  }
  // Edges that leave and enter on one side say the least about places.
  for (const isSameSide of [false, true])
    for (const { lhsId, lhsDir, rhsId, rhsDir } of edges)
      if ((lhsDir === rhsDir) === isSameSide)
        join('edges', lhsId, sideIndex(lhsDir), rhsId, sideIndex(rhsDir))

  const allGroups = [...groupItems.values()]
  for (const group of allGroups.toReversed()) layoutGroup(group)
  layoutGroup(root)
  return placementOf([...nodeItems.values()], allGroups)
}

function newItem(parent: Item | undefined): Item {
  const depth = parent ? parent.depth + 1 : 0
  const links = { alignments: [], edges: [] }
  return { x: 0, y: 0, w: 1, h: 1, parent, depth, children: [], isPlaced: false, ...links }
}

function joinItems(family: LinkFamily, a: Item, side: number, b: Item, toSide: number): void {
  let [top, toTop] = [a, b]
  while (top.parent !== toTop.parent) {
    if (top.parent!.depth >= toTop.parent!.depth) top = top.parent!
    else toTop = toTop.parent!
  }
  const link: Link = [
    { node: a, side, top },
    { node: b, side: toSide, top: toTop },
  ]
  top[family].push(link)
  toTop[family].push(link)
}

function layoutGroup(group: Item): void {
  if (group.children.length === 0) return
  const parts = group.children.flatMap(child => (child.isPlaced ? [] : [growComponent(child)]))
  const { w, h } = packComponents(parts)
  group.w = w
  group.h = h
}

/** Everything that links join with `first`. Alignments count before the next edge does. */
function growComponent(first: Item): Item[] {
  const placed: Item[] = []
  const taken = new Occupancy()
  const place = (item: Item, x: number, y: number) => {
    item.x = x
    item.y = y
    item.isPlaced = true
    placed.push(item)
    taken.add(item)
  }
  const placeAcross = (from: Item, link: Link) => {
    const [near, far] = link[0].top === from ? link : [link[1], link[0]]
    if (far.top.isPlaced) return
    const { x, y } = placeBeside(near, far, taken)
    place(far.top, x, y)
  }
  place(first, 0, 0)
  let aligned = 0
  for (let at = 0; at < placed.length; at++) {
    const item = placed[at]!
    for (let edge = 0; edge <= item.edges.length; edge++) {
      for (; aligned < placed.length; aligned++)
        for (const link of placed[aligned]!.alignments) placeAcross(placed[aligned]!, link)
      const link = item.edges[edge]
      if (link) placeAcross(item, link)
    }
  }
  return placed
}

/** Where the far end's item goes. The near end's stands already. */
function placeBeside(near: LinkEnd, far: LinkEnd, taken: Occupancy): { x: number; y: number } {
  const [from, item] = [near.top, far.top]
  const [sideStep, farStep] = [SIDE_STEPS[near.side]!, SIDE_STEPS[far.side]!]
  const isOpposite = sideStep[0] + farStep[0] === 0 && sideStep[1] + farStep[1] === 0
  let [dx, dy] = sideStep
  let [shiftX, shiftY] = [0, 0]
  if (near.side === far.side) [dx, dy] = dx !== 0 ? [0, 1] : [1, 0]
  else if (!isOpposite) [shiftX, shiftY] = [-farStep[0], -farStep[1]]

  const [nearAt, farAt] = [placeWithin(near), placeWithin(far)]
  const target = { x: 0, y: 0, w: item.w, h: item.h }
  if (dx !== 0) {
    target.x = dx > 0 ? from.x + from.w : from.x - item.w
    target.y = from.y + nearAt.y + shiftY - farAt.y
  } else {
    target.x = from.x + nearAt.x + shiftX - farAt.x
    target.y = dy > 0 ? from.y + from.h : from.y - item.h
  }
  const moved = (distance: number, [stepX, stepY]: Axis) => ({
    x: target.x + distance * stepX,
    y: target.y + distance * stepY,
  })
  if (!isOpposite) return moved(taken.freeDistance(target, dx, dy), [dx, dy])

  const across = dx !== 0 ? 'y' : 'x'
  target[across] = medianPlace(near.side, far, across) ?? target[across]
  const [forth, back]: [Axis, Axis] =
    dx !== 0
      ? [
          [0, 1],
          [0, -1],
        ]
      : [
          [1, 0],
          [-1, 0],
        ]
  const ahead = taken.freeDistance(target, ...forth)
  if (ahead === 0) return target
  const behind = taken.freeDistance(target, ...back)
  return ahead <= behind ? moved(ahead, forth) : moved(behind, back)
}

/** The place of an end's node within the item that is placed. */
function placeWithin({ node, top }: LinkEnd): { x: number; y: number } {
  let [x, y] = [0, 0]
  for (let item = node; item !== top; item = item.parent!) {
    x += item.x
    y += item.y
  }
  return { x, y }
}

/** In the middle of all that it is joined with in this way; nothing where that is only one. */
function medianPlace(
  side: number,
  { top: item, side: itemSide }: LinkEnd,
  axis: 'x' | 'y',
): number | undefined {
  const places: number[] = []
  for (const link of item.edges) {
    const [near, far] = link[0].top === item ? link : [link[1], link[0]]
    if (far.top.isPlaced && far.side === side && near.side === itemSide)
      places.push(far.top[axis] + placeWithin(far)[axis] - placeWithin(near)[axis])
  }
  return places.length < 2 ? undefined : places.sort((a, b) => a - b)[(places.length - 1) >> 1]
}

function placementOf(nodes: readonly Item[], groups: readonly Item[]): GridPlacement {
  const indices = new Map(groups.map((group, index) => [group, index]))
  const parentOf = ({ parent }: Item) => indices.get(parent!) ?? -1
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
