// Divides a rectangle into cells. Their areas are proportional to their values, and their shapes are as close to
// squares as possible.
import { clampToRange } from '../../reading/config.ts'
import type { TreemapNode } from './treemapModel.ts'

export interface TreemapCell {
  node: TreemapNode
  parent?: TreemapCell
  /** Index of the root that contains the cell. Determines the color. */
  series: number
  value: number
  children: TreemapCell[]
  /** Height of the bar with the section's name, or 0 if there is none. */
  header: number
  x: number
  y: number
  w: number
  h: number
}

interface TreemapSpacing {
  /** Space between siblings. */
  gap: number
  /** Padding around the children of a section with a header. */
  side: number
}

export const TREEMAP_SECTION_HEADER_HEIGHT = 28
const SHORT_HEADER_HEIGHT = 18

/**
 * Returns the cells in the order in which they are drawn: sections come before their contents. Cells without a value
 * are left out.
 */
export function squarifyTreemap(
  roots: readonly TreemapNode[],
  width: number,
  height: number,
  { gap, side }: TreemapSpacing,
): TreemapCell[] {
  const cells = createCells(roots)
  const placedCells: TreemapCell[] = []
  placeInBox(
    cells.filter(cell => !cell.parent),
    { x: 0, y: 0, w: width, h: height },
    gap,
    placedCells,
  )
  for (const cell of placedCells) {
    if (cell.children.length === 0) continue
    const { x, y, w, h } = cell
    const header =
      h - TREEMAP_SECTION_HEADER_HEIGHT - side >= 12 ? TREEMAP_SECTION_HEADER_HEIGHT : SHORT_HEADER_HEIGHT
    const hasHeader = w > Math.max(24, 2 * side) && h - header - side >= 8
    if (hasHeader) cell.header = header
    const inner = { x: x + side, y: y + header, w: w - 2 * side, h: h - header - side }
    placeInBox(cell.children, hasHeader ? inner : { x, y, w, h }, gap, placedCells)
  }
  return placedCells
}

export const isPositiveNumber = (value: number | undefined): value is number =>
  value !== undefined && Number.isFinite(value) && value > 0

/** Creates all cells, and adds up the values of sections. Parents come before their children. */
function createCells(roots: readonly TreemapNode[]): TreemapCell[] {
  const createCell = (node: TreemapNode, series: number, parent?: TreemapCell): TreemapCell => ({
    node,
    ...(parent && { parent }),
    series,
    value: isPositiveNumber(node.value) ? node.value : 0,
    children: [],
    header: 0,
    ...{ x: 0, y: 0, w: 0, h: 0 },
  })
  const cells = roots.map((node, series) => createCell(node, series))
  for (const cell of cells)
    for (const child of cell.node.children ?? []) {
      const childCell = createCell(child, cell.series, cell)
      cell.children.push(childCell)
      cells.push(childCell)
    }
  for (const cell of cells.slice().reverse()) if (cell.parent) cell.parent.value += cell.value
  return cells
}

interface Box {
  x: number
  y: number
  w: number
  h: number
}

function placeInBox(cells: readonly TreemapCell[], box: Box, gap: number, placedCells: TreemapCell[]): void {
  const cellsWithValue = cells.filter(cell => cell.value > 0).sort((a, b) => b.value - a.value)
  const total = cellsWithValue.reduce((sum, cell) => sum + cell.value, 0)
  if (cellsWithValue.length === 0 || !Number.isFinite(total)) return
  const w = Math.max(0, box.w)
  const h = Math.max(0, box.h)
  // Each cell will lose half a gap on every side. Enlarge the box by the same amount, so that the outer cells still
  // touch its original edges.
  if (w > 0 && h > 0)
    placeSquarifiedRows(
      cellsWithValue,
      total,
      { x: box.x - gap / 2, y: box.y - gap / 2, w: w + gap, h: h + gap },
      gap,
    )
  for (const cell of cellsWithValue) {
    const x = clampToRange(cell.x, box.x, box.x + w)
    const y = clampToRange(cell.y, box.y, box.y + h)
    cell.w = clampToRange(cell.x + cell.w, x, box.x + w) - x
    cell.h = clampToRange(cell.y + cell.h, y, box.y + h) - y
    cell.x = x
    cell.y = y
    placedCells.push(cell)
  }
}

/** `cells` must be sorted from the largest to the smallest. */
function placeSquarifiedRows(cells: readonly TreemapCell[], total: number, box: Box, gap: number): void {
  let { x, y, w, h } = box
  let remaining = total
  let next = 0
  while (next < cells.length) {
    const first = next
    const scale = (w * h) / remaining
    const shortSide = Math.min(w, h)
    const largest = cells[next]!.value * scale
    let sum = largest
    let worstRatio = Math.max(shortSide ** 2 / largest, largest / shortSide ** 2)
    for (next++; next < cells.length; next++) {
      const area = cells[next]!.value * scale
      const extendedSum = sum + area
      const ratio = Math.max(
        (shortSide ** 2 * largest) / extendedSum ** 2,
        extendedSum ** 2 / (shortSide ** 2 * area),
      )
      if (ratio > worstRatio) break
      worstRatio = ratio
      sum = extendedSum
    }
    const thickness = sum / shortSide
    // If one value is many orders of magnitude greater than the others, the remaining space is too small for a
    // floating-point number. All other cells get no area.
    if (!(thickness > 0 && thickness < Infinity)) {
      for (const cell of cells.slice(first))
        Object.assign(cell, { x: Math.round(x), y: Math.round(y), w: 0, h: 0 })
      return
    }
    const isColumn = w >= h
    let offset = 0
    for (let at = first; at < next; at++) {
      const cell = cells[at]!
      const length = at === next - 1 ? shortSide - offset : (cell.value * scale) / thickness
      const raw = isColumn
        ? { x, y: y + offset, w: thickness, h: length }
        : { x: x + offset, y, w: length, h: thickness }
      ;[cell.x, cell.w] = insetSpan(raw.x, raw.x + raw.w, gap)
      ;[cell.y, cell.h] = insetSpan(raw.y, raw.y + raw.h, gap)
      offset += length
      remaining -= cell.value
    }
    if (isColumn) {
      x += thickness
      w -= thickness
    } else {
      y += thickness
      h -= thickness
    }
  }
}

/** Rounds the span to whole pixels, and removes half a gap at both ends unless nothing would be left. */
function insetSpan(from: number, to: number, gap: number): [start: number, size: number] {
  const inset = Math.round(to - gap / 2) > Math.round(from + gap / 2) ? gap / 2 : 0
  const start = Math.round(from + inset)
  return [start, Math.round(to - inset) - start]
}
