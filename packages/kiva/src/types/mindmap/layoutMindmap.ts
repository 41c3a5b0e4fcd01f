// Places the nodes of a mind map, around the root or as a list, and draws the lines between them.
import { path } from '../../shapes/outlines.ts'
import { shapeInset } from '../../shapes/shapes.ts'
import { INDENT, type MindmapBox } from './measureMindmap.ts'

const CHILD_GAP = 8
/** Beside a node that has children. */
const BRANCHING_GAP = 18
const ROOT_CHILD_GAP = 28
const ROOT_DISTANCE = 52
const DISTANCE = 36

const ROW_GAP = 10
const RAIL = 12
const WIDEST_RAIL = 20
const ELBOW = 8

/** A node with everything below it, as high as it needs to be. */
interface Subtree {
  height: number
  /** From its top to that of the node, and to that of the first child's subtree. */
  nodeTop: number
  childrenTop: number
  /** From the top of the subtrees beside it to its own. */
  offset: number
  /** In the drawing. */
  top: number
}

export interface PlacedMindmap {
  boxes: readonly MindmapBox[]
  /** The line to each node from its parent, as path data. */
  edges: ReadonlyMap<MindmapBox, string>
}

/** Children stand right and left of the root, and every branch goes on to its side. */
export function layoutTree(boxes: readonly MindmapBox[]): PlacedMindmap {
  const edges = new Map<MindmapBox, string>()
  const root = boxes[0]
  if (!root) return { boxes, edges }
  const subtrees = new Map<MindmapBox, Subtree>()
  const treeOf = (box: MindmapBox) => subtrees.get(box)!
  for (const box of boxes.slice(1).reverse()) subtrees.set(box, subtreeOf(box, treeOf))

  const onTheRight = splitSides(root.children, treeOf)
  const sides = [
    { children: root.children.slice(0, onTheRight), side: 1 as const },
    { children: root.children.slice(onTheRight), side: -1 as const },
  ]
  root.top = -root.h / 2
  const sideOf = new Map<MindmapBox, 1 | -1>()
  for (const { children, side } of sides) {
    const { middle } = stackSubtrees(children, ROOT_CHILD_GAP, treeOf)
    for (const child of children) {
      sideOf.set(child, side)
      treeOf(child).top = treeOf(child).offset - middle
    }
  }
  for (const box of boxes.slice(1)) {
    const parent = box.parent!
    const tree = treeOf(box)
    const side = sideOf.get(box)!
    box.top = tree.top + tree.nodeTop
    box.x = parent.x + side * (parent.w / 2 + (parent === root ? ROOT_DISTANCE : DISTANCE) + box.w / 2)
    edges.set(box, curveTo(box, parent, side))
    for (const child of box.children) {
      sideOf.set(child, side)
      treeOf(child).top = tree.top + tree.childrenTop + treeOf(child).offset
    }
  }
  return { boxes, edges }
}

/** One below the other. `middle` lies halfway between the first and the last node. */
function stackSubtrees(
  children: readonly MindmapBox[],
  gap: number,
  treeOf: (box: MindmapBox) => Subtree,
): { height: number; middle: number } {
  let y = 0
  let lastGap = 0
  for (const [index, child] of children.entries()) {
    treeOf(child).offset = y
    const isBranching = child.children.length > 0 || (children[index + 1]?.children.length ?? 0) > 0
    lastGap = isBranching ? Math.max(gap, BRANCHING_GAP) : gap
    y += treeOf(child).height + lastGap
  }
  const middleOf = (child: MindmapBox | undefined) =>
    child ? treeOf(child).offset + treeOf(child).nodeTop + child.h / 2 : 0
  return { height: y - lastGap, middle: (middleOf(children[0]) + middleOf(children.at(-1))) / 2 }
}

/** Its children have theirs. */
function subtreeOf({ h, children }: MindmapBox, treeOf: (box: MindmapBox) => Subtree): Subtree {
  if (children.length === 0) return { height: h, nodeTop: 0, childrenTop: 0, offset: 0, top: 0 }
  const { height, middle } = stackSubtrees(children, CHILD_GAP, treeOf)
  const nodeTop = middle - h / 2
  const above = Math.min(0, nodeTop)
  return {
    height: Math.max(height, nodeTop + h) - above,
    nodeTop: nodeTop - above,
    childrenTop: -above,
    offset: 0,
    top: 0,
  }
}

/** How many children stand on the right, so that both sides are about as high. */
function splitSides(children: readonly MindmapBox[], treeOf: (box: MindmapBox) => Subtree): number {
  const count = children.length
  if (count < 2) return count
  const total = children.reduce((sum, child) => sum + treeOf(child).height, 0)
  let best = { split: 0, score: Infinity }
  let before = 0
  for (let split = 1; split < count; split++) {
    before += treeOf(children[split - 1]!).height
    const score = Math.abs(2 * before - total + (2 * split - count) * ROOT_CHILD_GAP)
    if (score < best.score) best = { split, score }
  }
  return best.split
}

const insetOf = ({ shape, w, h }: MindmapBox, side: 1 | 3) => (shape ? shapeInset(shape, w, h, side) : 0)
const middleOf = ({ top, h }: MindmapBox) => top + h / 2

function curveTo(box: MindmapBox, parent: MindmapBox, side: 1 | -1): string {
  const [leaving, entering] = side > 0 ? ([1, 3] as const) : ([3, 1] as const)
  const x = parent.x + side * (parent.w / 2 - insetOf(parent, leaving))
  const end = box.x - side * (box.w / 2 - insetOf(box, entering))
  const middle = (x + end) / 2
  const [y, endY] = [middleOf(parent), middleOf(box)]
  return path`M${x},${y}C${middle},${y} ${middle},${endY} ${end},${endY}`
}

/** Every node on a row of its own, for narrow screens. */
export function layoutList(boxes: readonly MindmapBox[]): PlacedMindmap {
  const edges = new Map<MindmapBox, string>()
  /** Where the line down from a node goes on. */
  const railEnds = new Map<MindmapBox, number>()
  let y = 0
  for (const box of boxes) {
    const { parent } = box
    if (box.depth === 1) y += ROW_GAP
    box.top = y
    box.x = box.depth * INDENT + box.w / 2
    y += box.h + ROW_GAP
    railEnds.set(box, box.top + box.h)
    if (!parent) continue
    const inset = parent.parent ? RAIL : Math.min(Math.max(RAIL, parent.h / 2), WIDEST_RAIL)
    const rail = parent.x - parent.w / 2 + Math.min(inset, parent.w / 2)
    const start = railEnds.get(parent)!
    const end = box.x - box.w / 2 + insetOf(box, 3)
    const middle = middleOf(box)
    const radius = Math.max(0, Math.min(ELBOW, end - rail, middle - start))
    edges.set(
      box,
      path`M${rail},${start}V${middle - radius}Q${rail},${middle} ${rail + radius},${middle}H${end}`,
    )
    railEnds.set(parent, middle - radius)
  }
  return { boxes, edges }
}
