// Where the nodes of a map stand, and how near a line may come to them.
import { BOLD } from '../../drawing/styleBits.ts'
import type { LabelBlock } from '../../text/label.ts'
import type { MapCanvas } from './mapCanvas.ts'
import type { Point, WardleyModel, WardleyNode } from './model.ts'

export const NODE_RADIUS = 6
export const STRATEGY_RADIUS = 12
export const PARENT_SIDE = 10

export interface PlacedNode extends Point {
  node: WardleyNode
  /** Only of anchors: their name is what is seen of them. */
  name?: LabelBlock
  /** Where links leave, one bit for each quadrant. */
  taken: number
}

export function placeNodes({ nodes }: WardleyModel, canvas: MapCanvas): Map<string, PlacedNode> {
  const { width, labelSize, compact } = canvas
  const limit = compact ? Math.max(64, width / 2) : 4000
  return new Map(
    nodes.map(node => {
      const name = node.className === 'anchor' && canvas.layout(node.label, labelSize, limit, BOLD)
      return [node.id, { ...canvas.at(node), node, ...(name && { name }), taken: 0 }]
    }),
  )
}

/** The distance from a node's middle to its rim, in a direction of length 1. */
export function rimDistance({ node, name }: PlacedNode, dx: number, dy: number, labelSize: number): number {
  if (name) return 1 / Math.hypot(dx / (name.width / 2 + 5), dy / (0.8 * labelSize))
  if (node.isPipelineParent) return PARENT_SIDE / Math.SQRT2
  return node.sourceStrategy ? STRATEGY_RADIUS : NODE_RADIUS
}
