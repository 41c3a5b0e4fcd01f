// Edges between a flow and something in it: short straight ones from the node to the flow's border.
import { translateLayout } from '../../layout/cluster/geometry.ts'
import type { LayoutNode, Side } from '../../layout/cluster/records.ts'
import { directionAt } from '../../scene/scene.ts'
import type { DrawnEdge, FlowScene } from '../flowchart/flowScene.ts'

const MOST_PARENTS = 10_000
/** Larger diagrams don't look for a free way. */
const MOST_CHECKS = 2_000_000

/** By the direction of a flow: the side at which edges leave it. */
const EXITS = { TB: 2, RL: 3, BT: 0, LR: 1 } as const

/** Whether one of two nodes is a group around the other. */
export function isHolding(boxes: readonly LayoutNode[], a: number, b: number): boolean {
  return a !== b && (isAround(boxes, a, b) || isAround(boxes, b, a))
}

function isAround(boxes: readonly LayoutNode[], outer: number, inner: number): boolean {
  let at = boxes[inner]!.parent
  for (let steps = 0; at >= 0 && steps < MOST_PARENTS; steps++) {
    if (at === outer) return true
    at = boxes[at]!.parent
  }
  return false
}

/** Writes routes and the places of labels. Everything else has its place already. */
export function routeBorderEdges(edges: readonly DrawnEdge[], scene: FlowScene): void {
  const { nodes, boxes } = scene
  const mayLookAround = edges.length * nodes.length < MOST_CHECKS
  for (const { link } of edges) {
    const isOutward = isAround(boxes, link.dst, link.src)
    const [inner, outer] = isOutward ? [link.src, link.dst] : [link.dst, link.src]
    const exit = EXITS[boxes[outer]!.dir ?? directionAt(scene, outer)]
    const first = isOutward ? exit : opposite(exit)
    const routes = [first, first + 1, first + 3, first + 2].map(side =>
      routeToBorder(boxes[inner]!, boxes[outer]!, (side % 4) as Side),
    )
    const isFree = (route: readonly number[]) =>
      !nodes.some(({ node, box }, index) => index !== inner && !node.isGroup && isCrossing(route, box))
    const route = (mayLookAround && routes.find(isFree)) || routes[0]!
    const [x0, y0, axis, x1, y1] = route as [number, number, number, number, number]
    link.route = isOutward ? route : [x1, y1, axis, x0, y0, axis]
    link.labelX = (x0 + x1) / 2
    link.labelY = (y0 + y1) / 2
  }
}

const opposite = (side: Side) => ((side + 2) % 4) as Side

function routeToBorder(inner: LayoutNode, outer: LayoutNode, side: Side): number[] {
  const sign = side === 0 || side === 3 ? -1 : 1
  if (side % 2 === 0)
    return [inner.x, inner.y + (sign * inner.h) / 2, 0, inner.x, outer.y + (sign * outer.h) / 2, 0]
  return [inner.x + (sign * inner.w) / 2, inner.y, 1, outer.x + (sign * outer.w) / 2, inner.y, 1]
}

function isCrossing(route: readonly number[], { x, y, w, h }: LayoutNode): boolean {
  const [x0, y0, , x1, y1] = route as [number, number, number, number, number]
  return (
    Math.min(x0, x1) - 1 < x + w / 2 &&
    Math.max(x0, x1) + 1 > x - w / 2 &&
    Math.min(y0, y1) - 1 < y + h / 2 &&
    Math.max(y0, y1) + 1 > y - h / 2
  )
}

/** The layout knows nothing of their labels: near the border of the drawing these may stand out of it. */
export function makeRoomForLabels(
  borderEdges: readonly DrawnEdge[],
  { boxes, edges }: FlowScene,
  { width, height }: { width: number; height: number },
): { width: number; height: number } {
  let [left, right, top, bottom] = [0, width, 0, height]
  for (const { label, link } of borderEdges) {
    left = Math.max(left, label.width / 2 - link.labelX)
    right = Math.max(right, link.labelX + label.width / 2)
    top = Math.max(top, label.height / 2 - link.labelY)
    bottom = Math.max(bottom, link.labelY + label.height / 2)
  }
  const links = edges.map(({ link }) => link)
  translateLayout(boxes, links, left, top)
  return { width: left + right, height: top + bottom }
}
