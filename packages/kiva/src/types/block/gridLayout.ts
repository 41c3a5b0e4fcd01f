// Puts blocks into rows and columns, grid within grid: sizes from the inside out, places from the outside in.
import { KivaError } from '../../contract/error.ts'
import { MANY_BOXES } from '../../layout/wayFinder.ts'
import type { BlockItem, Gaps } from './items.ts'

const MOST_COLUMNS = 1000
/** So many times its own height a block grows for a composite in another row. Without a limit, nested ones grow without end, */
const MOST_GROWN = 5
/** and drawings of many blocks are so high in any case that equal rows help nobody. */
const MOST_GROWN_AMONG_MANY = 1
/** Of a block with one line. Rows of spaces keep composites apart where no block says how high rows are. */
const PLAIN_HEIGHT = 40

const sumOf = (numbers: Iterable<number>) => {
  let sum = 0
  for (const number of numbers) sum += number
  return sum
}

/** `items` begins with the root, and has every composite before what it holds. */
export function layoutBlockTree(items: readonly BlockItem[], gap: number): { width: number; height: number } {
  const root = items[0]!
  const insetOf = (item: BlockItem) => (item === root ? 0 : gap)
  const grids = items.filter(({ children }) => children.length > 0)
  const mostGrown = items.length < MANY_BOXES ? MOST_GROWN : MOST_GROWN_AMONG_MANY
  for (const grid of grids.toReversed()) measureBlockGrid(grid, gap, insetOf(grid), mostGrown)
  root.w = root.nw
  root.h = root.nh
  root.x = root.w / 2
  root.y = root.h / 2
  for (const grid of grids) placeBlockGrid(grid, gap, insetOf(grid))
  return { width: root.w, height: root.h }
}

/** The cell at a position that counts columns. */
export function checkBlockColumns(columns: number, position: number): { px: number; py: number } {
  if (columns === 0 || !Number.isInteger(columns))
    throw new KivaError('Columns must be an integer !== 0.', 'semantic', { type: 'block' })
  if (columns < 0) return { px: position, py: 0 }
  return { px: position % columns, py: Math.floor(position / columns) }
}

export function measureBlockGrid(grid: BlockItem, gap: number, inset: number, mostGrown = MOST_GROWN): void {
  const { columns, children } = grid
  const heights: number[] = []
  /** Rows with more than composites in them are all as high as the highest block, as long as it isn't much higher. */
  const hasLeaf: boolean[] = []
  let [position, cols, columnWidth, highest, highestLeaf] = [0, 0, 0, 0, 0]
  for (const child of children) {
    const { px, py } = checkBlockColumns(columns, position)
    const span = Math.min(Math.max(child.span, 1), MOST_COLUMNS)
    child.span = columns > 0 ? Math.min(span, columns - px) : span
    child.col = px
    child.row = py
    position += child.span
    cols = Math.max(cols, px + child.span)
    heights[py] ??= 0
    if (child.children.length === 0) hasLeaf[py] = true
    else heights[py] = Math.max(heights[py], child.nh)
    if (child.kind === 'space') continue
    columnWidth = Math.max(columnWidth, (child.nw - gap * (child.span - 1)) / child.span)
    highest = Math.max(highest, child.nh)
    if (child.children.length === 0) highestLeaf = Math.max(highestLeaf, child.nh)
  }
  const shared = Math.min(highest, mostGrown * (highestLeaf || PLAIN_HEIGHT))
  grid.cols = cols
  grid.heights = heights.map((height, row) => (hasLeaf[row] ? Math.max(shared, height) : height))
  const width = cols * columnWidth + (cols - 1) * gap + sumOf(grid.colGaps.values()) + 2 * inset
  grid.nw = Math.max(grid.nw, width)
  grid.nh =
    sumOf(grid.heights) + (heights.length - 1) * gap + sumOf(grid.rowGaps.values()) + 2 * inset + grid.head
}

/** What a grid has beyond its natural size is shared by its columns and rows. */
export function placeBlockGrid(grid: BlockItem, gap: number, inset: number): void {
  const { x, y, w, h, cols, heights, head, rowGaps, colGaps, children } = grid
  const columnWidth = (w - 2 * inset - (cols - 1) * gap - sumOf(colGaps.values())) / cols
  const room = h - 2 * inset - head - (heights.length - 1) * gap - sumOf(rowGaps.values())
  const natural = sumOf(heights)
  const rowHeight = (row: number) => (natural > 0 ? heights[row]! * (room / natural) : room / heights.length)
  const left = x - w / 2 + inset
  let top = y - h / 2 + inset + head + (rowGaps.get(-1) ?? 0)
  let row = 0
  for (const child of children) {
    for (; row < child.row; row++) top += rowHeight(row) + gap + (rowGaps.get(row) ?? 0)
    const before = gapsBefore(colGaps, child.col)
    const within = gapsBefore(colGaps, child.col + child.span - 1) - before
    child.w = columnWidth * child.span + gap * (child.span - 1) + within
    child.h = rowHeight(row)
    child.x = left + child.col * (columnWidth + gap) + before + child.w / 2
    child.y = top + child.h / 2
  }
}

function gapsBefore(gaps: Gaps, column: number): number {
  let sum = 0
  for (const [behind, gap] of gaps) if (behind < column) sum += gap
  return sum
}
