// Places blocks in rows and columns. A composite contains another grid. Sizes are calculated from the innermost grid to
// the outermost, positions in the opposite order.
import { KivaError } from '../../contract/diagramError.ts'
import { MIN_BOXES_FOR_SHARED_CORRIDORS } from '../../layout/findRoutes.ts'
import type { BlockItem, ExtraGapByGridIndex } from './blockDiagramLayout.ts'

const MAX_COLUMNS = 1000
/**
 * Simple blocks may grow to the height of the highest composite, but at most by this factor. Without a limit, nested
 * composites would keep growing.
 */
const MAX_GROWTH = 5
/**
 * Replaces `MAX_GROWTH` in large diagrams, where simple blocks keep their height. These diagrams are so high that rows
 * of equal height don't help.
 */
const MAX_GROWTH_IN_LARGE_DIAGRAMS = 1
/**
 * Height of a block with one line of text. Rows of spaces get this height if a grid contains no simple blocks, so that
 * they still separate the composites.
 */
const ONE_LINE_HEIGHT = 40

const sumOf = (numbers: Iterable<number>) => {
  let sum = 0
  for (const number of numbers) sum += number
  return sum
}

/** `items` starts with the root, and contains each composite before its children. */
export function layoutBlockTree(items: readonly BlockItem[], gap: number): { width: number; height: number } {
  const root = items[0]!
  const insetOf = (item: BlockItem) => (item === root ? 0 : gap)
  const grids = items.filter(({ children }) => children.length > 0)
  const maxGrowth = items.length < MIN_BOXES_FOR_SHARED_CORRIDORS ? MAX_GROWTH : MAX_GROWTH_IN_LARGE_DIAGRAMS
  for (const grid of grids.toReversed()) measureBlockGrid(grid, gap, insetOf(grid), maxGrowth)
  root.w = root.nw
  root.h = root.nh
  root.x = root.w / 2
  root.y = root.h / 2
  for (const grid of grids) placeBlockGrid(grid, gap, insetOf(grid))
  return { width: root.w, height: root.h }
}

/**
 * Returns the column (`px`) and row (`py`) of the next block in a grid. `slotIndex` is the number of columns that the
 * previous blocks occupy.
 */
export function checkBlockColumns(columnsPerRow: number, slotIndex: number): { px: number; py: number } {
  if (columnsPerRow === 0 || !Number.isInteger(columnsPerRow))
    throw new KivaError('Columns must be an integer !== 0.', 'semantic', { type: 'block' })
  if (columnsPerRow < 0) return { px: slotIndex, py: 0 }
  return { px: slotIndex % columnsPerRow, py: Math.floor(slotIndex / columnsPerRow) }
}

export function measureBlockGrid(grid: BlockItem, gap: number, inset: number, maxGrowth = MAX_GROWTH): void {
  const { columns, children } = grid
  const heights: number[] = []
  /**
   * Whether each row contains a block without children. All rows with such a block get the height of the highest block,
   * up to a limit.
   */
  const hasLeaf: boolean[] = []
  let [position, cols, columnWidth, highest, highestLeaf] = [0, 0, 0, 0, 0]
  for (const child of children) {
    const { px, py } = checkBlockColumns(columns, position)
    const span = Math.min(Math.max(child.span, 1), MAX_COLUMNS)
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
  const sharedHeight = Math.min(highest, maxGrowth * (highestLeaf || ONE_LINE_HEIGHT))
  grid.cols = cols
  grid.heights = heights.map((height, row) => (hasLeaf[row] ? Math.max(sharedHeight, height) : height))
  const width = cols * columnWidth + (cols - 1) * gap + sumOf(grid.colGaps.values()) + 2 * inset
  grid.nw = Math.max(grid.nw, width)
  grid.nh =
    sumOf(grid.heights) + (heights.length - 1) * gap + sumOf(grid.rowGaps.values()) + 2 * inset + grid.head
}

/**
 * Places the blocks of a grid. If the grid is larger than its natural size, its columns and rows share the additional
 * space.
 */
export function placeBlockGrid(grid: BlockItem, gap: number, inset: number): void {
  const { x, y, w, h, cols, heights, head, rowGaps, colGaps, children } = grid
  const columnWidth = (w - 2 * inset - (cols - 1) * gap - sumOf(colGaps.values())) / cols
  const availableHeight = h - 2 * inset - head - (heights.length - 1) * gap - sumOf(rowGaps.values())
  const naturalHeight = sumOf(heights)
  const rowHeight = (row: number) =>
    naturalHeight > 0 ? heights[row]! * (availableHeight / naturalHeight) : availableHeight / heights.length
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

function gapsBefore(gaps: ExtraGapByGridIndex, column: number): number {
  let sum = 0
  for (const [index, gap] of gaps) if (index < column) sum += gap
  return sum
}
