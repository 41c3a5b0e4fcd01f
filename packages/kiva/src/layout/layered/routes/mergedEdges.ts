// Detects edges that run so close to each other, over such a length, that they look like one line.
import type { LayoutEdge } from '../layeredLayoutTypes.ts'
import {
  computeCurvedEdgePoints,
  computeStraightEdgePoints,
  type FlatXyPoints,
  isCurveNear,
} from './edgeCurves.ts'

const MERGED_DISTANCE = 3
const MIN_MERGED_LENGTH = 40
/** Edges of larger graphs aren't compared, to save time. */
const MAX_COMPARED_EDGES = 400

/**
 * Whether any edge in `suspects` (a list of indices) looks like one line with another edge. Only diagonal parts are
 * compared. `markerRoom` is the length of the straight part next to arrowheads.
 */
export function hasMergedEdges(
  edges: readonly LayoutEdge[],
  suspects: readonly number[],
  markerRoom: number,
  isStraight = false,
): boolean {
  if (suspects.length === 0 || edges.length > MAX_COMPARED_EDGES) return false
  const sideOf = (vertex: number, isBelow: boolean) => 2 * vertex + Number(isBelow)
  const sidesWithArrowheads = new Set(edges.map(({ head, reversed }) => sideOf(head, reversed)))
  const slants = edges.map(({ tail, head, reversed, points }) => {
    const tailRoom = sidesWithArrowheads.has(sideOf(tail, !reversed)) ? markerRoom : 0
    const headRoom = sidesWithArrowheads.has(sideOf(head, reversed)) ? markerRoom : 0
    return diagonalStretches(
      points,
      reversed ? -1 : 1,
      tailRoom,
      headRoom,
      isStraight ? computeStraightEdgePoints : computeCurvedEdgePoints,
    )
  })
  return suspects.some(suspect =>
    slants.some(
      (otherSlants, edge) =>
        edge !== suspect && slants[suspect]!.some(a => otherSlants.some(b => areMerged(a, b))),
    ),
  )
}

function areMerged(a: FlatXyPoints, b: FlatXyPoints): boolean {
  const last = a.length - 1
  if (a[1]! > b[last]! || b[1]! > a[last]!) return false
  const shared =
    Math.min(Math.max(a[0]!, a[last - 1]!), Math.max(b[0]!, b[last - 1]!)) -
    Math.max(Math.min(a[0]!, a[last - 1]!), Math.min(b[0]!, b[last - 1]!))
  return (
    shared > 0 &&
    (isCurveNear(a, b, MERGED_DISTANCE, MIN_MERGED_LENGTH) ||
      isCurveNear(b, a, MERGED_DISTANCE, MIN_MERGED_LENGTH))
  )
}

/** Returns the diagonal parts of a line, each from top to bottom. */
function diagonalStretches(
  points: readonly number[],
  direction: 1 | -1,
  tailRoom: number,
  headRoom: number,
  computePoints: typeof computeCurvedEdgePoints,
): FlatXyPoints[] {
  const slants: FlatXyPoints[] = []
  for (let at = 0; at + 4 <= points.length; at += 2) {
    const [x, nextX] = [points[at]!, points[at + 2]!]
    if (Math.abs(nextX - x) <= MERGED_DISTANCE) continue
    const y = points[at + 1]! + (at === 0 ? direction * tailRoom : 0)
    const nextY = points[at + 3]! - (at + 4 === points.length ? direction * headRoom : 0)
    slants.push(
      direction > 0 ? computePoints(x, nextX, y, nextY - y) : computePoints(nextX, x, nextY, y - nextY),
    )
  }
  return slants
}
