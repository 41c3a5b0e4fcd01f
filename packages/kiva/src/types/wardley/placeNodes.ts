// Where the nodes of a map stand, and how near a line may come to them.
import { BOLD } from '../../drawing/styleBits.ts'
import type { LabelBlock } from '../../text/label.ts'
import type { MapCanvas } from './mapCanvas.ts'
import type { Point, WardleyModel, WardleyNode } from './model.ts'

export const NODE_RADIUS = 6
export const STRATEGY_RADIUS = 12
export const PARENT_SIDE = 10
/** Of the box around the parts of a pipeline. */
export const PIPELINE_HEIGHT = 24

export interface PlacedNode extends Point {
  node: WardleyNode
  name: LabelBlock
  /** Its name is all that is seen of it. */
  isAnchor: boolean
  /** Where links leave, one bit for each quadrant. */
  taken: number
}

export function placeNodes({ nodes }: WardleyModel, canvas: MapCanvas): Map<string, PlacedNode> {
  const { width, labelSize, compact } = canvas
  const limit = compact ? Math.max(64, width / 2) : 4000
  return new Map(
    nodes.map(node => {
      const isAnchor = node.className === 'anchor'
      const name = isAnchor
        ? canvas.layout(node.label, labelSize, limit, BOLD)
        : canvas.layout(node.label, labelSize)
      return [node.id, { ...canvas.at(node), node, name, isAnchor, taken: 0 }]
    }),
  )
}

export const markRadius = ({ node }: PlacedNode) => (node.sourceStrategy ? STRATEGY_RADIUS : NODE_RADIUS)

export const inertiaLeft = ({ node, x }: PlacedNode) =>
  x + (node.isPipelineParent ? PARENT_SIDE / 2 : NODE_RADIUS) + 10 + (node.sourceStrategy ? 10 : 0)

/** The distance from a node's middle to its rim, in a direction of length 1. */
export function rimDistance(placed: PlacedNode, dx: number, dy: number, labelSize: number): number {
  const { node, name, isAnchor } = placed
  if (isAnchor) return 1 / Math.hypot(dx / (name.width / 2 + 5), dy / (0.8 * labelSize))
  if (node.isPipelineParent) return PARENT_SIDE / Math.SQRT2
  return markRadius(placed)
}
