// Computes the cells, the curve and the end marker of a sparkline.

import { Curve } from './chartCurve'
import { CELL, cells, center, inked } from './ditherCells'

export const SPARKLINE_HEIGHT = 56
const TOP_MARGIN = 6
/** Share of the height that lies below the lowest point of the curve. */
const BOTTOM_SHARE = 0.3
/** How densely the area below the curve is filled, in bands of 7 pixels. The last value also applies further down. */
const DENSITY_BANDS = [0.625, 0.375, 0.1875, 0.0625]

interface SparklineLayout {
  cells: Map<string, string>
  path: string
  end: { x: number; y: number }
}

/** Returns null for fewer than two values. */
export function layoutSparkline(
  values: readonly number[],
  width: number,
  tint: string,
): SparklineLayout | null {
  if (values.length < 2) return null
  const columns = Math.floor(width / CELL)
  const rows = Math.floor(SPARKLINE_HEIGHT / CELL)
  const right = columns * CELL
  const height = rows * CELL
  const low = values.reduce((a, b) => Math.min(a, b))
  const high = values.reduce((a, b) => Math.max(a, b))
  const curve = new Curve(
    values.map((value, i) => [
      (i / (values.length - 1)) * right,
      TOP_MARGIN + (1 - (value - low) / (high - low || 1)) * (height - TOP_MARGIN - BOTTOM_SHARE * height),
    ]),
  )
  const heights = Array.from({ length: columns }, (_, col) => curve.at(center(col, 0)[0]))
  const filled = cells(columns, rows, (col, row) => {
    const below = (row + 0.5) * CELL - heights[col]!
    if (below < 0) return null
    return inked(col, row, DENSITY_BANDS[Math.min(Math.floor(below / 7), 3)]!) ? tint : null
  })
  return { cells: filled, path: curve.path(), end: { x: right - CELL, y: curve.at(right) } }
}
