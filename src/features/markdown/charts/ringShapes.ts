// The cells of the two round charts: a gauge of 36 segments and a donut of slices.
import { CELL, cells, center, inked } from './cells'

const SEGMENTS = 36
const SEGMENT = 270 / SEGMENTS

export const GAUGE_SIZE = 220

interface GaugeRing {
  size: number
  /** The middle of the ring and its thickness. */
  radius: number
  thickness: number
}

export function gaugeRing(width: number): GaugeRing {
  const size = Math.min(GAUGE_SIZE, width)
  const outer = size / 2 - 1 - CELL
  const thickness = Math.max(2, Math.round((0.12 * size) / CELL)) * CELL
  return { size, radius: outer - thickness / 2, thickness }
}

/** `filled` is the share of the ring that is lit. It runs clockwise from the lower left. */
export function gaugeCells(ring: GaugeRing, height: number, filled: number, tint: string, track: string) {
  const { size, radius, thickness } = ring
  const inner = radius - thickness / 2
  const outer = radius + thickness / 2
  const gap = ((2 / radius) * 180) / Math.PI / 2
  const lit = SEGMENTS * filled
  const tip = Math.max(0, Math.ceil(lit - 0.000001)) - 1
  // The tip is never so short that it can't be seen.
  const tipEnd = gap + (SEGMENT - 2 * gap) * Math.max(Math.min(Math.max(lit - tip, 0), 1), 0.15)
  return cells(Math.floor(size / CELL), Math.floor(height / CELL), (col, row) => {
    const [x, y] = center(col, row)
    const dx = x - size / 2
    const dy = y - size / 2
    const distance = Math.hypot(dx, dy)
    if (distance < inner || distance > outer + CELL) return null
    const angle = (Math.atan2(dx, -dy) * 180) / Math.PI + 135
    if (angle < 0 || angle >= 270) return null
    const segment = Math.floor(angle / SEGMENT)
    const offset = angle - SEGMENT * segment
    if (offset < gap || offset > SEGMENT - gap) return null
    // The tip stands one cell proud of the ring.
    const proud = distance > outer
    if (segment === tip) return offset <= tipEnd ? tint : proud ? null : track
    if (proud) return null
    if (segment > tip) return track
    return inked(col, row, Math.max(1 - (tip - segment) / 16, 0.5625)) ? tint : null
  })
}

export const DONUT_SIZE = 184
const DONUT_CELLS = Math.floor(DONUT_SIZE / CELL)
export const DONUT_CENTER = (DONUT_CELLS * CELL) / 2
const DONUT_OUTER = DONUT_CENTER - 2 * CELL
export const DONUT_INNER = DONUT_OUTER - Math.round(31.28 / CELL) * CELL

export function donutCells(values: readonly number[], colors: readonly string[]): Map<string, string> {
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
  const drawn = starts.filter((_, i) => shares[i]! > 0)
  const edges = drawn.length > 1 ? drawn : []
  return cells(DONUT_CELLS, DONUT_CELLS, (col, row) => {
    const [x, y] = center(col, row)
    const dx = x - DONUT_CENTER
    const dy = y - DONUT_CENTER
    const distance = Math.hypot(dx, dy)
    if (distance < DONUT_INNER || distance > DONUT_OUTER) return null
    const angle = (Math.atan2(dx, -dy) + 2 * Math.PI) % (2 * Math.PI)
    const slice = starts.findLastIndex(start => start <= angle)
    const color = colors[slice]
    if (color === undefined) return null
    const fromEdge = edges.reduce((least, edge) => Math.min(least, cellsToRay(distance, angle - edge)), 9)
    if (fromEdge < 0.75) return null
    if (fromEdge < 1.75 || distance > DONUT_OUTER - CELL || distance < DONUT_INNER + CELL) return color
    const outward = 1 - (DONUT_OUTER - distance) / (DONUT_OUTER - DONUT_INNER)
    return inked(col, row, 3 / 16 + (13 / 16) * outward ** 1.4) ? color : null
  })
}

/** How many cells lie between a point and the ray at `turn` from it; far away on the other side. */
function cellsToRay(distance: number, turn: number): number {
  return Math.cos(turn) < 0 ? Number.POSITIVE_INFINITY : (distance * Math.abs(Math.sin(turn))) / CELL
}
