// Places the nodes of a mind map, either around the root or as a list, and creates the lines between them.
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { shapeInset } from '../../shapes/shapes.ts'
import { MINDMAP_AS_LIST_INDENT, type MindmapBox } from './measureMindmap.ts'

const CHILD_GAP = 8
/** Minimum distance between two siblings if at least one of them has children. */
const BRANCHING_GAP = 18
const ROOT_CHILD_GAP = 28
const ROOT_DISTANCE = 52
const LEVEL_DISTANCE = 36

const ROW_GAP = 10
const LINE_INSET = 12
const MAX_LINE_INSET = 20
const CORNER_RADIUS = 8

/** The layout of a node with all its descendants. */
interface Subtree {
  height: number
  /** Distances from the top of the subtree to its node (`nodeTop`) and to the first child's subtree (`childrenTop`). */
  nodeTop: number
  childrenTop: number
  /** Distance from the top of the first sibling's subtree to the top of this one. */
  offset: number
  /** Final y coordinate of the subtree's top. */
  top: number
}

export interface MindmapLayout {
  boxes: readonly MindmapBox[]
  /** SVG path of the line from its parent to each node. */
  edges: ReadonlyMap<MindmapBox, string>
}

/** Places the children of the root on its left and right. All descendants are on the same side as their branch. */
export function layoutMindmapAsTree(boxes: readonly MindmapBox[]): MindmapLayout {
  const edges = new Map<MindmapBox, string>()
  const root = boxes[0]
  if (!root) return { boxes, edges }
  const subtrees = new Map<MindmapBox, Subtree>()
  const getSubtree = (box: MindmapBox) => subtrees.get(box)!
  for (const box of boxes.slice(1).reverse()) subtrees.set(box, measureSubtree(box, getSubtree))

  const rightCount = countRightChildren(root.children, getSubtree)
  const sides = [
    { children: root.children.slice(0, rightCount), side: 1 as const },
    { children: root.children.slice(rightCount), side: -1 as const },
  ]
  root.top = -root.h / 2
  const sideOf = new Map<MindmapBox, 1 | -1>()
  for (const { children, side } of sides) {
    const { middle } = stackSubtrees(children, ROOT_CHILD_GAP, getSubtree)
    for (const child of children) {
      sideOf.set(child, side)
      getSubtree(child).top = getSubtree(child).offset - middle
    }
  }
  for (const box of boxes.slice(1)) {
    const parent = box.parent!
    const tree = getSubtree(box)
    const side = sideOf.get(box)!
    box.top = tree.top + tree.nodeTop
    box.x = parent.x + side * (parent.w / 2 + (parent === root ? ROOT_DISTANCE : LEVEL_DISTANCE) + box.w / 2)
    edges.set(box, edgeCurve(box, parent, side))
    for (const child of box.children) {
      sideOf.set(child, side)
      getSubtree(child).top = tree.top + tree.childrenTop + getSubtree(child).offset
    }
  }
  return { boxes, edges }
}

/**
 * Places the subtrees below each other, and returns their total height. `middle` is the position halfway between the
 * centers of the first and the last child.
 */
function stackSubtrees(
  children: readonly MindmapBox[],
  gap: number,
  getSubtree: (box: MindmapBox) => Subtree,
): { height: number; middle: number } {
  let y = 0
  let lastGap = 0
  for (const [index, child] of children.entries()) {
    getSubtree(child).offset = y
    const isBranching = child.children.length > 0 || (children[index + 1]?.children.length ?? 0) > 0
    lastGap = isBranching ? Math.max(gap, BRANCHING_GAP) : gap
    y += getSubtree(child).height + lastGap
  }
  const nodeCenterOf = (child: MindmapBox | undefined) =>
    child ? getSubtree(child).offset + getSubtree(child).nodeTop + child.h / 2 : 0
  return { height: y - lastGap, middle: (nodeCenterOf(children[0]) + nodeCenterOf(children.at(-1))) / 2 }
}

/** Measures a node with all its descendants. The subtrees of its children have to exist already. */
function measureSubtree({ h, children }: MindmapBox, getSubtree: (box: MindmapBox) => Subtree): Subtree {
  if (children.length === 0) return { height: h, nodeTop: 0, childrenTop: 0, offset: 0, top: 0 }
  const { height, middle } = stackSubtrees(children, CHILD_GAP, getSubtree)
  const nodeTop = middle - h / 2
  const overhang = Math.min(0, nodeTop)
  return {
    height: Math.max(height, nodeTop + h) - overhang,
    nodeTop: nodeTop - overhang,
    childrenTop: -overhang,
    offset: 0,
    top: 0,
  }
}

/** Returns how many children are placed on the right, so that the heights of both sides are similar. */
function countRightChildren(
  children: readonly MindmapBox[],
  getSubtree: (box: MindmapBox) => Subtree,
): number {
  const count = children.length
  if (count < 2) return count
  const total = children.reduce((sum, child) => sum + getSubtree(child).height, 0)
  let best = { split: 0, score: Infinity }
  let rightHeight = 0
  for (let split = 1; split < count; split++) {
    rightHeight += getSubtree(children[split - 1]!).height
    const score = Math.abs(2 * rightHeight - total + (2 * split - count) * ROOT_CHILD_GAP)
    if (score < best.score) best = { split, score }
  }
  return best.split
}

/** `side` is 1 for the right side and 3 for the left side. */
const outlineInset = ({ shape, w, h }: MindmapBox, side: 1 | 3) => (shape ? shapeInset(shape, w, h, side) : 0)
const centerYOf = ({ top, h }: MindmapBox) => top + h / 2

function edgeCurve(box: MindmapBox, parent: MindmapBox, side: 1 | -1): string {
  const [startSide, endSide] = side > 0 ? ([1, 3] as const) : ([3, 1] as const)
  const x = parent.x + side * (parent.w / 2 - outlineInset(parent, startSide))
  const end = box.x - side * (box.w / 2 - outlineInset(box, endSide))
  const middle = (x + end) / 2
  const [y, endY] = [centerYOf(parent), centerYOf(box)]
  return formatSvgNumbers`M${x},${y}C${middle},${y} ${middle},${endY} ${end},${endY}`
}

/** Places each node on a row of its own, for narrow screens. */
export function layoutMindmapAsList(boxes: readonly MindmapBox[]): MindmapLayout {
  const edges = new Map<MindmapBox, string>()
  /** For each node, the y coordinate where the line to its next child starts. */
  const nextLineStarts = new Map<MindmapBox, number>()
  let y = 0
  for (const box of boxes) {
    const { parent } = box
    if (box.depth === 1) y += ROW_GAP
    box.top = y
    box.x = box.depth * MINDMAP_AS_LIST_INDENT + box.w / 2
    y += box.h + ROW_GAP
    nextLineStarts.set(box, box.top + box.h)
    if (!parent) continue
    const inset =
      parent.parent && parent.shape !== 'stadium'
        ? LINE_INSET
        : Math.min(Math.max(LINE_INSET, parent.h / 2), MAX_LINE_INSET)
    const lineX = parent.x - parent.w / 2 + Math.min(inset, parent.w / 2)
    const start = nextLineStarts.get(parent)!
    const end = box.x - box.w / 2 + outlineInset(box, 3)
    const centerY = centerYOf(box)
    const radius = Math.max(0, Math.min(CORNER_RADIUS, end - lineX, centerY - start))
    edges.set(
      box,
      formatSvgNumbers`M${lineX},${start}V${centerY - radius}Q${lineX},${centerY} ${lineX + radius},${centerY}H${end}`,
    )
    nextLineStarts.set(parent, centerY - radius)
  }
  return { boxes, edges }
}
