// Charts are drawn as a grid of small squares. Where the intensity is higher, more squares are filled (ordered
// dithering).

/** The side of a cell in pixels. */
export const CELL = 3

/** The order in which the cells of a 4 by 4 tile are filled as the density increases. */
const BAYER_MATRIX = [
  [0, 8, 2, 10],
  [12, 4, 14, 6],
  [3, 11, 1, 9],
  [15, 7, 13, 5],
]

/** Whether the cell is filled if its region has the density `density`, from 0 to 1. */
export function inked(cellColumn: number, cellRow: number, density: number): boolean {
  return density > (BAYER_MATRIX[cellRow & 3]![cellColumn & 3]! + 0.5) / 16
}

/** Rounds a density to the nearest sixteenth. */
export function step(densityToRound: number): number {
  return Math.round(densityToRound * 16) / 16
}

export function center(cellColumn: number, cellRow: number): [x: number, y: number] {
  return [(cellColumn + 0.5) * CELL, (cellRow + 0.5) * CELL]
}

/**
 * Returns the SVG path data of the cells for each color. Neighboring cells in a row are merged into one rectangle.
 */
export function cells<Color extends string>(
  cols: number,
  rows: number,
  colorOf: (col: number, row: number) => Color | null,
  size = CELL,
): Map<Color, string> {
  const runs = new Map<Color, string[]>()
  for (let row = 0; row < rows; row++) {
    let start = 0
    let color: Color | null = null
    for (let col = 0; col <= cols; col++) {
      const next = col < cols ? colorOf(col, row) : null
      if (next === color) continue
      if (color !== null) {
        const width = (col - start) * size
        const run = `M${start * size} ${row * size}h${width}v${size}h${-width}z`
        const existing = runs.get(color)
        if (existing) existing.push(run)
        else runs.set(color, [run])
      }
      start = col
      color = next
    }
  }
  return new Map(Array.from(runs, ([color, data]) => [color, data.join('')]))
}
