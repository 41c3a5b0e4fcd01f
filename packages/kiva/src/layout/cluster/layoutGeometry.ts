// Directions of layouts, sides of nodes, and points of routes.
import type { ClockwiseSideIndex, LayoutDirection, LayoutLink, LayoutNode } from './clusterLayoutTypes.ts'

/** "TD", which some diagrams use, and all unknown directions mean top to bottom. */
export function normalizeDirection(direction: string | undefined): LayoutDirection {
  return direction === 'BT' || direction === 'LR' || direction === 'RL' ? direction : 'TB'
}

/** The side at which edges of this direction enter a node. */
export function entrySide(edgeDirection: LayoutDirection): ClockwiseSideIndex {
  if (edgeDirection === 'TB') return 0
  if (edgeDirection === 'BT') return 2
  return edgeDirection === 'LR' ? 3 : 1
}

/**
 * Whether a layout with this direction is horizontal. `layoutLayered` only knows vertical layouts, so callers have to
 * swap the axes.
 */
export function isHorizontalDirection(direction: LayoutDirection): boolean {
  return direction === 'LR' || direction === 'RL'
}

export function oppositeSide(side: ClockwiseSideIndex): ClockwiseSideIndex {
  return ((side + 2) % 4) as ClockwiseSideIndex
}

/** Returns the side of the node on which a point of a route lies, or -1 for none. A corner counts as top or bottom. */
export function nodeSideOfPoint(
  route: readonly number[],
  xIndex: number,
  node: { x: number; y: number; w: number; h: number },
): ClockwiseSideIndex | -1 {
  const dx = route[xIndex]! - node.x
  const dy = route[xIndex + 1]! - node.y
  if (Math.abs(Math.abs(dy) - node.h / 2) < 0.5) return dy < 0 ? 0 : 2
  if (Math.abs(Math.abs(dx) - node.w / 2) < 0.5) return dx < 0 ? 3 : 1
  return -1
}

/** Moves a complete layout, for instance to make room for padding and a title. */
export function translateLayout(nodes: LayoutNode[], links: LayoutLink[], dx: number, dy: number): void {
  for (const node of nodes) {
    node.x += dx
    node.y += dy
  }
  for (const link of links) {
    for (let i = 0; i < link.route.length; i += 3) {
      link.route[i]! += dx
      link.route[i + 1]! += dy
    }
    link.labelX += dx
    link.labelY += dy
  }
}

/** Adds the points of a route to `xsByRoundedY`, which contains the x coordinates of all points at each rounded y. */
export function indexPointsByRow(xsByRoundedY: Map<number, number[]>, route: readonly number[]): void {
  for (let i = 0; i < route.length; i += 3) {
    const row = Math.round(route[i + 1]!)
    const points = xsByRoundedY.get(row)
    if (points) points.push(route[i]!)
    else xsByRoundedY.set(row, [route[i]!])
  }
}

/**
 * Whether an edge enters the group from above through its title. `xsByRoundedY` must contain the routes of all edges.
 */
export function titleBlockedByEdge(
  group: { x: number; y: number; w: number; h: number },
  titleWidth: number,
  titleX: number,
  xsByRoundedY: ReadonlyMap<number, readonly number[]>,
): boolean {
  if (titleWidth <= 0) return false
  const points = xsByRoundedY.get(Math.round(group.y - group.h / 2)) ?? []
  const left = group.x - group.w / 2
  const right = group.x + group.w / 2
  return points.some(x => x > left && x < right && Math.abs(x - titleX) < titleWidth / 2 + 4)
}

/** Tolerance in pixels, for whether two points are the same, and whether a line is vertical or horizontal. */
export const POINT_TOLERANCE = 0.01

/** Whether the route is vertical or horizontal between this point and the one before it. */
export function isSegmentAxisAligned(route: readonly number[], endPointIndex: number): boolean {
  const at = 3 * endPointIndex
  return (
    Math.abs(route[at]! - route[at - 3]!) < POINT_TOLERANCE ||
    Math.abs(route[at + 1]! - route[at - 2]!) < POINT_TOLERANCE
  )
}

/** Whether the route turns from vertical to horizontal, or the other way round, at one of its points. */
export function isRouteCorner(route: readonly number[], pointIndex: number): boolean {
  const at = 3 * pointIndex
  if (pointIndex < 1 || at + 3 >= route.length) return false
  if (!isSegmentAxisAligned(route, pointIndex) || !isSegmentAxisAligned(route, pointIndex + 1)) return false
  const dx = Math.abs(route[at]! - route[at - 3]!)
  const dy = Math.abs(route[at + 1]! - route[at - 2]!)
  const nextDx = Math.abs(route[at + 3]! - route[at]!)
  const nextDy = Math.abs(route[at + 4]! - route[at + 1]!)
  if (dx + dy < POINT_TOLERANCE || nextDx + nextDy < POINT_TOLERANCE) return false
  return dx < POINT_TOLERANCE !== nextDx < POINT_TOLERANCE
}
