// Computes which cells are filled in the two round charts: a gauge with 36 segments, and a donut.
import { CELL, cells, center, inked } from './ditherCells'

const SEGMENTS = 36
const SEGMENT_DEGREES = 270 / SEGMENTS

export const MAX_GAUGE_SIZE = 220

interface GaugeRing {
  size: number
  /** Radius of the center line of the ring, halfway between its inner and outer edge. */
  radius: number
  thickness: number
}

export function computeGaugeRing(width: number): GaugeRing {
  const size = Math.min(MAX_GAUGE_SIZE, width)
  const outer = size / 2 - 1 - CELL
  const thickness = Math.max(2, Math.round((0.12 * size) / CELL)) * CELL
  return { size, radius: outer - thickness / 2, thickness }
}

/** `filledShare` is a number from 0 to 1. The ring starts at the lower left and runs clockwise. */
export function gaugePathsByColor(
  ring: GaugeRing,
  height: number,
  filledShare: number,
  filledColor: string,
  trackColor: string,
) {
  const { size, radius, thickness } = ring
  const inner = radius - thickness / 2
  const outer = radius + thickness / 2
  const halfGapDegrees = ((2 / radius) * 180) / Math.PI / 2
  const filledSegments = SEGMENTS * filledShare
  const lastSegment = Math.max(0, Math.ceil(filledSegments - 0.000001)) - 1
  // Keep the filled part of the last segment long enough to be visible.
  const lastSegmentEnd =
    halfGapDegrees +
    (SEGMENT_DEGREES - 2 * halfGapDegrees) *
      Math.max(Math.min(Math.max(filledSegments - lastSegment, 0), 1), 0.15)
  return cells(Math.floor(size / CELL), Math.floor(height / CELL), (col, row) => {
    const [x, y] = center(col, row)
    const dx = x - size / 2
    const dy = y - size / 2
    const distance = Math.hypot(dx, dy)
    if (distance < inner || distance > outer + CELL) return null
    const angle = (Math.atan2(dx, -dy) * 180) / Math.PI + 135
    if (angle < 0 || angle >= 270) return null
    const segment = Math.floor(angle / SEGMENT_DEGREES)
    const offset = angle - SEGMENT_DEGREES * segment
    if (offset < halfGapDegrees || offset > SEGMENT_DEGREES - halfGapDegrees) return null
    // The last filled segment extends one cell beyond the ring.
    const isBeyondRing = distance > outer
    if (segment === lastSegment)
      return offset <= lastSegmentEnd ? filledColor : isBeyondRing ? null : trackColor
    if (isBeyondRing) return null
    if (segment > lastSegment) return trackColor
    return inked(col, row, Math.max(1 - (lastSegment - segment) / 16, 0.5625)) ? filledColor : null
  })
}

export const DONUT_SIZE = 184
const DONUT_CELLS = Math.floor(DONUT_SIZE / CELL)
export const DONUT_CENTER = (DONUT_CELLS * CELL) / 2
const DONUT_OUTER_RADIUS = DONUT_CENTER - 2 * CELL
export const DONUT_INNER_RADIUS = DONUT_OUTER_RADIUS - Math.round(31.28 / CELL) * CELL

export function donutPathsByColor(values: readonly number[], colors: readonly string[]): Map<string, string> {
  const shares = values.map(value => Math.max(value, 0))
  const total = Math.max(
    shares.reduce((sum, share) => sum + share, 0),
    1e-9,
  )
  let before = 0
  const starts = shares.map(share => {
    const start = (before / total) * 2 * Math.PI
    before += share
    return start
  })
  const visibleStarts = starts.filter((_, i) => shares[i]! > 0)
  const edges = visibleStarts.length > 1 ? visibleStarts : []
  return cells(DONUT_CELLS, DONUT_CELLS, (col, row) => {
    const [x, y] = center(col, row)
    const dx = x - DONUT_CENTER
    const dy = y - DONUT_CENTER
    const distance = Math.hypot(dx, dy)
    if (distance < DONUT_INNER_RADIUS || distance > DONUT_OUTER_RADIUS) return null
    const angle = (Math.atan2(dx, -dy) + 2 * Math.PI) % (2 * Math.PI)
    const slice = starts.findLastIndex((start, i) => start <= angle && shares[i]! > 0)
    const color = colors[slice]
    if (color === undefined) return null
    const fromEdge = edges.reduce((nearest, edge) => Math.min(nearest, cellsToRay(distance, angle - edge)), 9)
    if (fromEdge < 0.75) return null
    if (fromEdge < 1.75 || distance > DONUT_OUTER_RADIUS - CELL || distance < DONUT_INNER_RADIUS + CELL)
      return color
    const outward = 1 - (DONUT_OUTER_RADIUS - distance) / (DONUT_OUTER_RADIUS - DONUT_INNER_RADIUS)
    return inked(col, row, 3 / 16 + (13 / 16) * outward ** 1.4) ? color : null
  })
}

/**
 * Returns the distance, in cells, between a point and a ray from the center. The point is `distance` away from the
 * center, and `angle` is the angle to the ray. Infinite on the opposite side of the center.
 */
function cellsToRay(distance: number, angle: number): number {
  return Math.cos(angle) < 0 ? Number.POSITIVE_INFINITY : (distance * Math.abs(Math.sin(angle))) / CELL
}
