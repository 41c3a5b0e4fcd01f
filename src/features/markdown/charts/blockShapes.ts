// The cells of the two square charts: a heatmap of blocks and a progress bar.
import { CELL, cells, inked, step } from './cells'

/** A block of 4 by 4 dots and the gap after it. */
const BLOCK = 5
export const BLOCK_SIZE = BLOCK * CELL

function fittingBlocks(width: number): number {
  return Math.max(1, Math.floor((Math.floor(width / CELL) + 1) / BLOCK))
}

/** How many of the first columns have no room: the latest ones show. */
export function skippedColumns(values: readonly (readonly number[])[], width: number): number {
  return Math.max(0, (values[0]?.length ?? 0) - fittingBlocks(width))
}

export function heatmapCells(
  values: readonly (readonly number[])[],
  width: number,
  tint: string,
  empty: string,
): Map<string, string> {
  const skipped = skippedColumns(values, width)
  const columns = Math.min(fittingBlocks(width) * BLOCK, Math.floor(width / CELL))
  const peak = values.flat().reduce((most, value) => Math.max(most, value), 1e-9)
  return cells(columns, values.length * BLOCK, (col, row) => {
    const x = col % BLOCK
    const y = row % BLOCK
    if (x === BLOCK - 1 || y === BLOCK - 1) return null
    const value = values[Math.floor(row / BLOCK)]?.[Math.floor(col / BLOCK) + skipped]
    if (value === undefined) return null
    return value > 0 && inked(x, y, step(0.25 + (0.75 * value) / peak)) ? tint : empty
  })
}

export const BAR_HEIGHT = 3 * CELL

export function progressCells(
  filled: number,
  width: number,
  tint: string,
  track: string,
): Map<string, string> {
  const columns = Math.floor(width / CELL)
  const lit = Math.round(columns * filled)
  return cells(columns, 3, (col, row) => {
    if (col >= lit) return track
    if (col >= lit - 3) return tint
    return inked(col, row, 0.3 + 0.7 * (col / lit) ** 1.5) ? tint : track
  })
}
