// Puts the names of nodes beside them, and moves those that would lie on others.
import { clampToRange } from '../../reading/config.ts'
import type { SankeyFlowNode } from './layoutSankey.ts'

export interface SankeyNodeLabel {
  node: SankeyFlowNode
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

export interface SankeyBounds {
  left: number
  right: number
  top: number
  bottom: number
}

interface LabelPosition {
  isRight: boolean
  y: number
}

/** Between a node and its label, and between labels side by side. */
const LABEL_GAP = 6
const MAX_MOVABLE_LABELS = 300
/** Above and below its middle, in letters. */
const HALF_HEIGHT_FACTOR = 0.75

export function labelAnchorX({ node }: SankeyNodeLabel, isOnRightSide: boolean, nodeWidth: number): number {
  return isOnRightSide ? node.x + nodeWidth + LABEL_GAP : node.x - LABEL_GAP
}

function labelExtent(
  label: SankeyNodeLabel,
  isRight: boolean,
  nodeWidth: number,
): [left: number, right: number] {
  const anchor = labelAnchorX(label, isRight, nodeWidth)
  return isRight ? [anchor, anchor + label.width] : [anchor - label.width, anchor]
}

/** How many labels lie on others or on the nodes of others, wherever they were moved. */
export function countLabelOverlaps(
  labels: readonly SankeyNodeLabel[],
  nodeWidth: number,
  fontSize: number,
): number {
  if (labels.length > MAX_MOVABLE_LABELS) return 0
  const spans = labels.map(label => labelExtent(label, label.isRight, nodeWidth))
  const overlapsNode = createNodeOverlapCheck(labels, nodeWidth, fontSize)
  let count = 0
  for (let index = 0; index < labels.length; index++) {
    const label = labels[index]!
    let hasOverlap = overlapsNode(label, label)
    for (let other = 0; other < index && !hasOverlap; other++)
      hasOverlap =
        Math.abs(labels[other]!.y - label.y) < fontSize &&
        spans[index]![0] < spans[other]![1] &&
        spans[index]![1] > spans[other]![0]
    if (hasOverlap) count++
  }
  return count
}

/** Tells whether a label would lie on the node of another, or nearer to it than `gap`. */
export function createNodeOverlapCheck(
  labels: readonly SankeyNodeLabel[],
  nodeWidth: number,
  size: number,
): (label: SankeyNodeLabel, position: LabelPosition, gap?: number) => boolean {
  /** By their left sides: most columns are out of a label's reach. */
  const columns = new Map<number, SankeyFlowNode[]>()
  for (const { node } of labels) {
    const column = columns.get(node.x)
    if (column) column.push(node)
    else columns.set(node.x, [node])
  }
  const allColumns = [...columns.values()]
  return (label, { isRight, y }, gap = 0) => {
    const [left, right] = labelExtent(label, isRight, nodeWidth)
    const top = y - HALF_HEIGHT_FACTOR * size
    const bottom = y + HALF_HEIGHT_FACTOR * size
    for (let columnIndex = 0; columnIndex < allColumns.length; columnIndex++) {
      const column = allColumns[columnIndex]!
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
  labels: readonly SankeyNodeLabel[],
  bounds: SankeyBounds,
  nodeWidth: number,
  size: number,
): void {
  const halfHeight = HALF_HEIGHT_FACTOR * size
  const rowHeight = 1.5 * size
  for (const label of labels) {
    const [left, right] = labelExtent(label, label.isRight, nodeWidth)
    bounds.left = Math.min(bounds.left, left)
    bounds.right = Math.max(bounds.right, right)
    bounds.top = Math.min(bounds.top, label.y - halfHeight)
    bounds.bottom = Math.max(bounds.bottom, label.y + halfHeight)
  }
  if (labels.length > MAX_MOVABLE_LABELS) return

  // Labels move by one band at most, so each is found from all places that it may come near.
  const labelsByRow = new Map<number, SankeyNodeLabel[]>()
  for (const label of labels) {
    const ownRow = Math.floor(label.y / rowHeight)
    for (let row = ownRow - 2; row <= ownRow + 2; row++) {
      const others = labelsByRow.get(row)
      if (others) others.push(label)
      else labelsByRow.set(row, [label])
    }
  }
  const overlapsLabel = (label: SankeyNodeLabel, { isRight, y }: LabelPosition) => {
    const [left, right] = labelExtent(label, isRight, nodeWidth)
    const others = labelsByRow.get(Math.floor(y / rowHeight))
    if (!others) return false
    for (let index = 0; index < others.length; index++) {
      const other = others[index]!
      if (other === label || Math.abs(other.y - y) >= rowHeight) continue
      const [otherLeft, otherRight] = labelExtent(other, other.isRight, nodeWidth)
      if (left < otherRight + LABEL_GAP && right > otherLeft - LABEL_GAP) return true
    }
    return false
  }
  const isWithin = (label: SankeyNodeLabel, { isRight, y }: LabelPosition) => {
    const [left, right] = labelExtent(label, isRight, nodeWidth)
    const { top, bottom } = bounds
    return left >= bounds.left && right <= bounds.right && y - halfHeight >= top && y + halfHeight <= bottom
  }
  const overlapsNode = createNodeOverlapCheck(labels, nodeWidth, size)
  /** Nobody would take it for the label of a neighbour. */
  const isOwnNodeNearest = ({ node }: SankeyNodeLabel, y: number) => {
    const own = distanceToNode(node, y)
    return labels.every(
      other => other.node === node || other.node.x !== node.x || distanceToNode(other.node, y) > own,
    )
  }
  for (const label of labels) {
    const { isRight, y } = label
    if (!overlapsLabel(label, label) && !overlapsNode(label, label)) continue
    const candidates: LabelPosition[] = [
      { isRight: !isRight, y },
      ...[y - rowHeight, y + rowHeight].flatMap(movedY => [
        { isRight, y: movedY },
        { isRight: !isRight, y: movedY },
      ]),
    ]
    const freePosition = candidates.find(
      candidate =>
        !overlapsLabel(label, candidate) &&
        isWithin(label, candidate) &&
        !overlapsNode(label, candidate, LABEL_GAP) &&
        isOwnNodeNearest(label, candidate.y),
    )
    if (freePosition) Object.assign(label, freePosition)
  }
}

function distanceToNode({ y: top, height }: SankeyFlowNode, y: number): number {
  return Math.abs(y - clampToRange(y, top, top + height))
}
