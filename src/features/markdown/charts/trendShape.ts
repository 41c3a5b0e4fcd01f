// The small line under a figure: where its cells, its curve and its end lie.
import { CELL, cells, center, inked } from './cells'
import { Curve } from './curve'

export const TREND_HEIGHT = 56
const TOP = 6
const BELOW = 0.3
/** From each 7 pixels below the curve to the next. */
const LEVELS = [0.625, 0.375, 0.1875, 0.0625]

interface TrendDrawing {
  cells: Map<string, string>
  path: string
  end: { x: number; y: number }
}

/** Null for less than two values. */
export function drawTrend(values: readonly number[], width: number, tint: string): TrendDrawing | null {
  if (values.length < 2) return null
  const columns = Math.floor(width / CELL)
  const rows = Math.floor(TREND_HEIGHT / CELL)
  const right = columns * CELL
  const height = rows * CELL
  const low = values.reduce((a, b) => Math.min(a, b))
  const high = values.reduce((a, b) => Math.max(a, b))
  const curve = new Curve(
    values.map((value, i) => [
      (i / (values.length - 1)) * right,
      TOP + (1 - (value - low) / (high - low || 1)) * (height - TOP - BELOW * height),
    ]),
  )
  const heights = Array.from({ length: columns }, (_, col) => curve.at(center(col, 0)[0]))
  const filled = cells(columns, rows, (col, row) => {
    const below = (row + 0.5) * CELL - heights[col]!
    if (below < 0) return null
    return inked(col, row, LEVELS[Math.min(Math.floor(below / 7), 3)]!) ? tint : null
  })
  return { cells: filled, path: curve.path(), end: { x: right - CELL, y: curve.at(right) } }
}
