// Curves links around components that they aren't connected with. A straight link would run behind such a component and
// seem to end there.
import { clampToRange } from '../../reading/config.ts'
import { nodeRadius, type PlacedWardleyNode, WARDLEY_NODE_RADIUS } from './placeWardleyNodes.ts'
import type { MapPoint } from './wardleyModel.ts'

/** How far the curve is from the straight link, in pixels. Flat curves are tried first. */
const CURVE_HEIGHTS = [12, 20, 30, 42, 56, 72, 90]
/** Position of the control point along the link, from 0 to 1. */
const CURVE_POSITIONS = [0.5, 0.25, 0.75]
/** Distance between a link and a component that it passes. */
const CLEARANCE = 2

/**
 * Position of a component relative to a link: `along` the link from its start, and `sideOffset` to the side. The link
 * has to stay `minDistance` away.
 */
interface NearbyNode {
  along: number
  sideOffset: number
  minDistance: number
}

/** Returns the control point of the curve, or undefined if the link should be straight. */
export function findCurveControlPoint(
  source: PlacedWardleyNode,
  target: PlacedWardleyNode,
  nodes: readonly PlacedWardleyNode[],
): MapPoint | undefined {
  const [dx, dy] = [target.x - source.x, target.y - source.y]
  const distance = Math.sqrt(dx * dx + dy * dy)
  const [nx, ny] = [-dy / distance, dx / distance]
  const nearbyNodes: NearbyNode[] = []
  let isHidden = false
  for (const node of nodes) {
    if (node.isAnchor || node === source || node === target) continue
    const [x, y] = [node.x - source.x, node.y - source.y]
    const sideOffset = x * nx + y * ny
    const minDistance = nodeRadius(node) + CLEARANCE
    if (Math.abs(sideOffset) > CURVE_HEIGHTS.at(-1)! + minDistance) continue
    const along = (x * dx + y * dy) / distance
    if (along < -minDistance || along > distance + minDistance) continue
    // No curve can avoid a component that covers an end of the link.
    const squaredEndDistance = Math.min(along ** 2, (along - distance) ** 2) + sideOffset ** 2
    if (squaredEndDistance < (minDistance + WARDLEY_NODE_RADIUS) ** 2) continue
    nearbyNodes.push({ along, sideOffset, minDistance })
    isHidden ||= Math.abs(sideOffset) < minDistance - CLEARANCE && along > 0 && along < distance
  }
  if (!isHidden) return undefined

  let best: MapPoint | undefined
  let leastHidden = hiddenDepth(nearbyNodes, distance, 0.5, 0)
  for (const controlFraction of CURVE_POSITIONS)
    for (const curveHeight of CURVE_HEIGHTS)
      for (const controlOffset of [2 * curveHeight, -2 * curveHeight]) {
        const hidden = hiddenDepth(nearbyNodes, distance, controlFraction, controlOffset)
        if (hidden >= leastHidden) continue
        best = {
          x: source.x + dx * controlFraction + controlOffset * nx,
          y: source.y + dy * controlFraction + controlOffset * ny,
        }
        if (hidden === 0) return best
        leastHidden = hidden
      }
  return best
}

/**
 * Returns how far a link runs into nearby components in total. `controlFraction` is the position of its control point along the
 * link, from 0 to 1, and `controlOffset` its distance to the side.
 */
function hiddenDepth(
  nearbyNodes: readonly NearbyNode[],
  distance: number,
  controlFraction: number,
  controlOffset: number,
): number {
  let sum = 0
  for (const { along, sideOffset, minDistance } of nearbyNodes) {
    // Find the point at which the curve passes the component.
    const share = clampToRange(along / distance, 0, 1)
    const lean = 1 - 2 * controlFraction
    const curveParameter =
      lean === 0
        ? share
        : (Math.sqrt(controlFraction * controlFraction + lean * share) - controlFraction) / lean
    const slope =
      ((1 - 2 * curveParameter) * controlOffset) / ((controlFraction + lean * curveParameter) * distance)
    const distanceToCurve =
      Math.abs(2 * curveParameter * (1 - curveParameter) * controlOffset - sideOffset) /
      Math.sqrt(1 + slope * slope)
    sum += Math.max(0, minDistance - distanceToCurve)
  }
  return sum
}
