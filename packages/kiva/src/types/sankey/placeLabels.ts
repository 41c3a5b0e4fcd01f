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
  return labels.filter((label, index) => {
    const [left, right] = spans[index]!
    if (isOnNode(labels, label, nodeWidth, size)) return true
    return spans.some(
      ([otherLeft, otherRight], other) =>
        other < index &&
        left < otherRight &&
        right > otherLeft &&
        Math.abs(labels[other]!.y - label.y) < size,
    )
  }).length
}

/** Whether a label lies on the node of another. */
export function isOnNode(
  labels: readonly NodeLabel[],
  label: NodeLabel,
  nodeWidth: number,
  size: number,
): boolean {
  return hitsNode(labels, label, label, nodeWidth, size, 0)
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
    return (near.get(Math.floor(y / band)) ?? []).some(other => {
      if (other === label || Math.abs(other.y - y) >= band) return false
      const [otherLeft, otherRight] = spanOf(other, other.isRight, nodeWidth)
      return left < otherRight + GAP && right > otherLeft - GAP
    })
  }
  const isWithin = (label: NodeLabel, { isRight, y }: Spot) => {
    const [left, right] = spanOf(label, isRight, nodeWidth)
    const { top, bottom } = bounds
    return left >= bounds.left && right <= bounds.right && y - reach >= top && y + reach <= bottom
  }
  /** Nobody would take it for the label of a neighbour. */
  const isNearest = ({ node }: NodeLabel, y: number) => {
    const own = distanceTo(node, y)
    return labels.every(
      other => other.node === node || other.node.x !== node.x || distanceTo(other.node, y) > own,
    )
  }
  for (const label of labels) {
    const { isRight, y } = label
    if (!clashes(label, label) && !isOnNode(labels, label, nodeWidth, size)) continue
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
        !hitsNode(labels, label, spot, nodeWidth, size, GAP) &&
        isNearest(label, spot.y),
    )
    if (free) Object.assign(label, free)
  }
}

/** Whether a label would lie on a node of another, or nearer to it than `gap`. */
function hitsNode(
  labels: readonly NodeLabel[],
  label: NodeLabel,
  { isRight, y }: Spot,
  nodeWidth: number,
  size: number,
  gap: number,
): boolean {
  const [left, right] = spanOf(label, isRight, nodeWidth)
  const reach = REACH * size
  return labels.some(
    ({ node }) =>
      node !== label.node &&
      left < node.x + nodeWidth + gap &&
      right > node.x - gap &&
      y - reach < node.y + node.height &&
      y + reach > node.y,
  )
}

function distanceTo({ y: top, height }: FlowNode, y: number): number {
  return Math.abs(y - clampToRange(y, top, top + height))
}
