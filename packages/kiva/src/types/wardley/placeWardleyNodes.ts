// Positions the nodes of a Wardley map, and computes where links end at their outlines.
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { WardleyMapCanvas } from './mapCanvas.ts'
import type { MapPoint, WardleyModel, WardleyNode } from './wardleyModel.ts'

export const WARDLEY_NODE_RADIUS = 6
export const SOURCING_STRATEGY_CIRCLE_RADIUS = 12
export const PIPELINE_PARENT_SQUARE_SIZE = 10
/** Height of the box around the components of a pipeline. */
export const PIPELINE_BOX_HEIGHT = 24

export interface PlacedWardleyNode extends MapPoint {
  node: WardleyNode
  name: LabelBlock
  /** An anchor has no symbol, only a name. */
  isAnchor: boolean
  /** Bit mask of the quadrants around the node that links use. */
  usedQuadrants: number
}

export function placeWardleyNodes(
  { nodes }: WardleyModel,
  canvas: WardleyMapCanvas,
): Map<string, PlacedWardleyNode> {
  const { width, labelSize, compact } = canvas
  const maxWidth = compact ? Math.max(64, width / 2) : 4000
  return new Map(
    nodes.map(node => {
      const isAnchor = node.className === 'anchor'
      const name = isAnchor
        ? canvas.layoutText(node.label, labelSize, maxWidth, BOLD_BIT)
        : canvas.layoutText(node.label, labelSize)
      return [node.id, { ...canvas.toPixels(node), node, name, isAnchor, usedQuadrants: 0 }]
    }),
  )
}

export const nodeRadius = ({ node }: PlacedWardleyNode) =>
  node.sourceStrategy ? SOURCING_STRATEGY_CIRCLE_RADIUS : WARDLEY_NODE_RADIUS

export const inertiaBarX = ({ node, x }: PlacedWardleyNode) =>
  x +
  (node.isPipelineParent ? PIPELINE_PARENT_SQUARE_SIZE / 2 : WARDLEY_NODE_RADIUS) +
  10 +
  (node.sourceStrategy ? 10 : 0)

/**
 * Returns the distance from the center of a node to its outline in the direction (`directionX`, `directionY`), which
 * must have length 1.
 */
export function centerToOutlineDistance(
  placedNode: PlacedWardleyNode,
  directionX: number,
  directionY: number,
  labelSize: number,
): number {
  const { node, name, isAnchor } = placedNode
  if (isAnchor) return 1 / Math.hypot(directionX / (name.width / 2 + 5), directionY / (0.8 * labelSize))
  if (node.isPipelineParent) return PIPELINE_PARENT_SQUARE_SIZE / Math.SQRT2
  return nodeRadius(placedNode)
}
