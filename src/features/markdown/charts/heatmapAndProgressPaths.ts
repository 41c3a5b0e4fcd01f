// Computes which cells are filled in heatmaps and progress bars.
import { CELL, cells, inked, step } from './ditherCells'

/** Side of a block, in cells: 4 dots and a gap of one cell. */
const CELLS_PER_BLOCK = 5
export const HEATMAP_BLOCK_SIZE_PX = CELLS_PER_BLOCK * CELL

function maxBlocks(width: number): number {
  return Math.max(1, Math.floor((Math.floor(width / CELL) + 1) / CELLS_PER_BLOCK))
}

/** Returns how many columns at the start don't fit. Only the latest columns are shown. */
export function hiddenHeatmapColumnCount(values: readonly (readonly number[])[], width: number): number {
  return Math.max(0, (values[0]?.length ?? 0) - maxBlocks(width))
}

export function heatmapPathsByColor(
  values: readonly (readonly number[])[],
  width: number,
  tint: string,
  empty: string,
): Map<string, string> {
  const skipped = hiddenHeatmapColumnCount(values, width)
  const columns = Math.min(maxBlocks(width) * CELLS_PER_BLOCK, Math.floor(width / CELL))
  const maxValue = values.flat().reduce((max, value) => Math.max(max, value), 1e-9)
  return cells(columns, values.length * CELLS_PER_BLOCK, (col, row) => {
    const x = col % CELLS_PER_BLOCK
    const y = row % CELLS_PER_BLOCK
    if (x === CELLS_PER_BLOCK - 1 || y === CELLS_PER_BLOCK - 1) return null
    const value = values[Math.floor(row / CELLS_PER_BLOCK)]?.[Math.floor(col / CELLS_PER_BLOCK) + skipped]
    if (value === undefined) return null
    return value > 0 && inked(x, y, step(0.25 + (0.75 * value) / maxValue)) ? tint : empty
  })
}

export const PROGRESS_BAR_HEIGHT = 3 * CELL

export function progressBarPathsByColor(
  filled: number,
  width: number,
  tint: string,
  track: string,
): Map<string, string> {
  const columns = Math.floor(width / CELL)
  const filledColumns = Math.round(columns * filled)
  return cells(columns, 3, (col, row) => {
    if (col >= filledColumns) return track
    if (col >= filledColumns - 3) return tint
    return inked(col, row, 0.3 + 0.7 * (col / filledColumns) ** 1.5) ? tint : track
  })
}
