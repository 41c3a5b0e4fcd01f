// Puts the names of nodes beside them, and moves those that would lie on others.
import { clampToRange } from '../../reading/config.ts'
import type { FlowNode } from './layoutSankey.ts'

export interface NodeLabel {
  node: FlowNode
  name: string
  /** Empty where values aren't shown. */
  value: string
  /** Of both. */
  width: number
  /** It stands right of its node. */
  isRight: boolean
  /** Its middle. */
  y: number
}

export interface Bounds {
  left: number
  right: number
  top: number
  bottom: number
}

interface Spot {
  isRight: boolean
  y: number
}

/** Between a node and its label, and between labels side by side. */
const GAP = 6
const MOST_MOVED = 300
/** Above and below its middle, in letters. */
const REACH = 0.75

export function anchorOf({ node }: NodeLabel, isRight: boolean, nodeWidth: number): number {
  return isRight ? node.x + nodeWidth + GAP : node.x - GAP
}

function spanOf(label: NodeLabel, isRight: boolean, nodeWidth: number): [left: number, right: number] {
  const anchor = anchorOf(label, isRight, nodeWidth)
  return isRight ? [anchor, anchor + label.width] : [anchor - label.width, anchor]
}

/** How many labels lie on others or on the nodes of others, wherever they were moved. */
export function countOverlaps(labels: readonly NodeLabel[], nodeWidth: number, size: number): number {
  if (labels.length > MOST_MOVED) return 0
  const spans = labels.map(label => spanOf(label, label.isRight, nodeWidth))
  const hitsNode = nodeFinder(labels, nodeWidth, size)
  let count = 0
  for (let index = 0; index < labels.length; index++) {
    const label = labels[index]!
    let isCovered = hitsNode(label, label)
    for (let other = 0; other < index && !isCovered; other++)
      isCovered =
        Math.abs(labels[other]!.y - label.y) < size &&
        spans[index]![0] < spans[other]![1] &&
        spans[index]![1] > spans[other]![0]
    if (isCovered) count++
  }
  return count
}

/** Tells whether a label would lie on the node of another, or nearer to it than `gap`. */
export function nodeFinder(
  labels: readonly NodeLabel[],
  nodeWidth: number,
  size: number,
): (label: NodeLabel, spot: Spot, gap?: number) => boolean {
  /** By their left sides: most columns are out of a label's reach. */
  const columns = new Map<number, FlowNode[]>()
  for (const { node } of labels) {
    const column = columns.get(node.x)
    if (column) column.push(node)
    else columns.set(node.x, [node])
  }
  const all = [...columns.values()]
  return (label, { isRight, y }, gap = 0) => {
    const [left, right] = spanOf(label, isRight, nodeWidth)
    const top = y - REACH * size
    const bottom = y + REACH * size
    for (let place = 0; place < all.length; place++) {
      const column = all[place]!
      const { x } = column[0]!
      if (left >= x + nodeWidth + gap || right <= x - gap) continue
      for (let index = 0; index < column.length; index++) {
        const node = column[index]!
        if (top < node.y + node.height && bottom > node.y && node !== label.node) return true
      }
    }
    return false
  }
}

/** Widens `bounds` by the labels where they stand at first; none is moved beyond. */
export function placeLabels(
  labels: readonly NodeLabel[],
  bounds: Bounds,
  nodeWidth: number,
  size: number,
): void {
  const reach = REACH * size
  const band = 1.5 * size
  for (const label of labels) {
    const [left, right] = spanOf(label, label.isRight, nodeWidth)
    bounds.left = Math.min(bounds.left, left)
    bounds.right = Math.max(bounds.right, right)
    bounds.top = Math.min(bounds.top, label.y - reach)
    bounds.bottom = Math.max(bounds.bottom, label.y + reach)
  }
  if (labels.length > MOST_MOVED) return

  // Labels move by one band at most, so each is found from all places that it may come near.
  const near = new Map<number, NodeLabel[]>()
  for (const label of labels) {
    const own = Math.floor(label.y / band)
    for (let at = own - 2; at <= own + 2; at++) {
      const others = near.get(at)
      if (others) others.push(label)
      else near.set(at, [label])
    }
  }
  const clashes = (label: NodeLabel, { isRight, y }: Spot) => {
    const [left, right] = spanOf(label, isRight, nodeWidth)
    const others = near.get(Math.floor(y / band))
    if (!others) return false
    for (let index = 0; index < others.length; index++) {
      const other = others[index]!
      if (other === label || Math.abs(other.y - y) >= band) continue
      const [otherLeft, otherRight] = spanOf(other, other.isRight, nodeWidth)
      if (left < otherRight + GAP && right > otherLeft - GAP) return true
    }
    return false
  }
  const isWithin = (label: NodeLabel, { isRight, y }: Spot) => {
    const [left, right] = spanOf(label, isRight, nodeWidth)
    const { top, bottom } = bounds
    return left >= bounds.left && right <= bounds.right && y - reach >= top && y + reach <= bottom
  }
  const hitsNode = nodeFinder(labels, nodeWidth, size)
  /** Nobody would take it for the label of a neighbour. */
  const isNearest = ({ node }: NodeLabel, y: number) => {
    const own = distanceTo(node, y)
    return labels.every(
      other => other.node === node || other.node.x !== node.x || distanceTo(other.node, y) > own,
    )
  }
  for (const label of labels) {
    const { isRight, y } = label
    if (!clashes(label, label) && !hitsNode(label, label)) continue
    const spots: Spot[] = [
      { isRight: !isRight, y },
      ...[y - band, y + band].flatMap(moved => [
        { isRight, y: moved },
        { isRight: !isRight, y: moved },
      ]),
    ]
    const free = spots.find(
      spot =>
        !clashes(label, spot) &&
        isWithin(label, spot) &&
        !hitsNode(label, spot, GAP) &&
        isNearest(label, spot.y),
    )
    if (free) Object.assign(label, free)
  }
}

function distanceTo({ y: top, height }: FlowNode, y: number): number {
  return Math.abs(y - clampToRange(y, top, top + height))
}
