// Detects curves between two ranks that are so close to each other that they look like one line.
import type { EdgeRuns } from './edgeRunsBetweenRanks.ts'

const CURVE_PIECES = 16
const NEAR_DISTANCE_WIDE = 8
const NEAR_DISTANCE = 4

/** The points of a curve from top to bottom, as `[x, y, x, y, …]`. Each coordinate only increases or only decreases. */
export type FlatXyPoints = Float64Array

/**
 * Returns a function that checks whether two runs come too close. Curves are cached, because each run of a gap may be
 * compared with many others.
 */
export function createCurveProximityCheck(runs: EdgeRuns, height: number): (a: number, b: number) => boolean {
  const curves = new Map<number, FlatXyPoints>()
  const curveOf = (run: number) => {
    const cached = curves.get(run)
    if (cached) return cached
    const curve = computeCurvedEdgePoints(runs.from[run]!, runs.to[run]!, 0, heightWithoutMarkers(height))
    curves.set(run, curve)
    return curve
  }
  return function curvesNear(a, b) {
    const maxDistance = runs.wide[a] || runs.wide[b] ? NEAR_DISTANCE_WIDE : NEAR_DISTANCE
    return (
      isCurveNear(curveOf(a), curveOf(b), maxDistance) || isCurveNear(curveOf(b), curveOf(a), maxDistance)
    )
  }
}

export function computeCurvedEdgePoints(
  fromX: number,
  toX: number,
  top: number,
  height: number,
): FlatXyPoints {
  const depthAt = createCurveDepth(toX - fromX, height)
  const curve = new Float64Array(2 * CURVE_PIECES + 2)
  for (let at = 0; at <= CURVE_PIECES; at++) {
    const t = at / CURVE_PIECES
    curve[2 * at] = fromX + (toX - fromX) * t * t * (3 - 2 * t)
    curve[2 * at + 1] = top + depthAt(t)
  }
  return curve
}

export function computeStraightEdgePoints(
  fromX: number,
  toX: number,
  top: number,
  height: number,
): FlatXyPoints {
  return Float64Array.from({ length: 2 * CURVE_PIECES + 2 }, (_, at) => {
    const part = (at >> 1) / CURVE_PIECES
    return at % 2 === 0 ? fromX + (toX - fromX) * part : top + height * part
  })
}

/** The height that remains for a curve if it has markers at both ends, or at as many ends as given. */
const heightWithoutMarkers = (height: number, markers = 2) => Math.max(height / 2, height - 12 * markers)

/**
 * Returns a function for a curve that travels `distance` sideways within `height`. It converts the curve parameter,
 * from 0 to 1, to the distance from the top.
 */
function createCurveDepth(distance: number, height: number): (t: number) => number {
  const bend = Math.min(0.5, Math.max(0.25, (4 * height) / (Math.abs(distance) || 1)))
  return t => {
    const rest = 1 - t
    return height * (3 * bend * t * rest * rest + 3 * (1 - bend) * t * t * rest + t * t * t)
  }
}

/** Returns how far below its start a curve is, at least, after the fraction `xRatio` of its width. */
export function graphEdgeCurveYAt(xRatio: number, width: number, height: number, markers = 2): number {
  const depthAt = createCurveDepth(width, heightWithoutMarkers(height, markers))
  return depthAt(0.5 - Math.sin(Math.asin(1 - 2 * xRatio) / 3))
}

/**
 * Whether the first curve comes closer than `maxDistance` to the second, either at one point or over a length of at
 * least `minLength`.
 */
export function isCurveNear(
  curve: FlatXyPoints,
  other: FlatXyPoints,
  maxDistance: number,
  minLength = 0,
): boolean {
  let first = 0
  let start = -1
  for (let at = 0; at < curve.length; at += 2) {
    const x = curve[at]!
    const y = curve[at + 1]!
    // Both curves run down, so pieces above this point are also above all later points.
    while (first < other.length - 4 && other[first + 3]! <= y - maxDistance) first += 2
    let isNear = false
    for (
      let piece = first;
      piece < other.length - 2 && other[piece + 1]! < y + maxDistance && !isNear;
      piece += 2
    ) {
      isNear = distanceToPiece(other, piece, x, y) < maxDistance
    }
    if (!isNear) start = -1
    else if (start < 0) start = at
    if (isNear && Math.hypot(x - curve[start]!, y - curve[start + 1]!) >= minLength) return true
  }
  return false
}

function distanceToPiece(line: FlatXyPoints, piece: number, x: number, y: number): number {
  const dx = line[piece + 2]! - line[piece]!
  const dy = line[piece + 3]! - line[piece + 1]!
  const along = ((x - line[piece]!) * dx + (y - line[piece + 1]!) * dy) / (dx * dx + dy * dy || 1)
  const part = Math.min(1, Math.max(0, along))
  return Math.hypot(line[piece]! + dx * part - x, line[piece + 1]! + dy * part - y)
}
