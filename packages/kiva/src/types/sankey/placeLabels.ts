// Places the names of nodes next to them, and moves labels that would overlap others.
import { clampToRange } from '../../reading/config.ts'
import type { SankeyFlowNode } from './layoutSankey.ts'

export interface SankeyNodeLabel {
  node: SankeyFlowNode
  name: string
  /** Empty if the diagram hides values. */
  value: string
  /** Width of name and value together. */
  width: number
  /** Whether the label is on the right of its node. */
  isRight: boolean
  /** Vertical center of the label. */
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

/** Distance between a node and its label, and between adjacent labels. */
const LABEL_GAP = 6
/** With more labels, overlaps are neither avoided nor counted, because that would take too long. */
const MAX_MOVABLE_LABELS = 300
/** Half of a label's height, as a multiple of its font size. */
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

/** Counts the labels that still overlap other labels, or the nodes of other labels. */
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

/**
 * Returns a function that checks whether a label would overlap the node of another label, or would be less than `gap`
 * to the left or right of it.
 */
export function createNodeOverlapCheck(
  labels: readonly SankeyNodeLabel[],
  nodeWidth: number,
  fontSize: number,
): (label: SankeyNodeLabel, position: LabelPosition, gap?: number) => boolean {
  /** Nodes by their left edge. Most columns are too far away from a label, so they can be skipped as a whole. */
  const columns = new Map<number, SankeyFlowNode[]>()
  for (const { node } of labels) {
    const column = columns.get(node.x)
    if (column) column.push(node)
    else columns.set(node.x, [node])
  }
  const allColumns = [...columns.values()]
  return (label, { isRight, y }, gap = 0) => {
    const [left, right] = labelExtent(label, isRight, nodeWidth)
    const top = y - HALF_HEIGHT_FACTOR * fontSize
    const bottom = y + HALF_HEIGHT_FACTOR * fontSize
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

/**
 * Extends `bounds` to include all labels at their initial positions. Then moves labels that overlap others, but not
 * beyond these bounds.
 */
export function placeLabels(
  labels: readonly SankeyNodeLabel[],
  bounds: SankeyBounds,
  nodeWidth: number,
  fontSize: number,
): void {
  const halfHeight = HALF_HEIGHT_FACTOR * fontSize
  const rowHeight = 1.5 * fontSize
  for (const label of labels) {
    const [left, right] = labelExtent(label, label.isRight, nodeWidth)
    bounds.left = Math.min(bounds.left, left)
    bounds.right = Math.max(bounds.right, right)
    bounds.top = Math.min(bounds.top, label.y - halfHeight)
    bounds.bottom = Math.max(bounds.bottom, label.y + halfHeight)
  }
  if (labels.length > MAX_MOVABLE_LABELS) return

  // Group the labels by rows, so that each is only compared with labels near it. Labels can move up or down, so each is
  // also added to the rows around its own.
  const labelsByRow = new Map<number, SankeyNodeLabel[]>()
  for (const label of labels) {
    const ownRow = Math.floor(label.y / rowHeight)
    for (let row = ownRow - 2; row <= ownRow + 2; row++) {
      const rowLabels = labelsByRow.get(row)
      if (rowLabels) rowLabels.push(label)
      else labelsByRow.set(row, [label])
    }
  }
  const overlapsLabel = (label: SankeyNodeLabel, { isRight, y }: LabelPosition) => {
    const [left, right] = labelExtent(label, isRight, nodeWidth)
    const rowLabels = labelsByRow.get(Math.floor(y / rowHeight))
    if (!rowLabels) return false
    for (let index = 0; index < rowLabels.length; index++) {
      const other = rowLabels[index]!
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
  const overlapsNode = createNodeOverlapCheck(labels, nodeWidth, fontSize)
  /**
   * Whether the label's own node is the closest one in the column. Otherwise, the label would seem to belong to another
   * node.
   */
  const isOwnNodeNearest = ({ node }: SankeyNodeLabel, y: number) => {
    const ownDistance = distanceToNode(node, y)
    return labels.every(
      other => other.node === node || other.node.x !== node.x || distanceToNode(other.node, y) > ownDistance,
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
