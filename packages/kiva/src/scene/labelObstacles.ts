// What the labels of links have to avoid: boxes, and the lines of other links.
import type { Rect } from '../layout/routes.ts'
import { segmentCrossesBox } from '../svg/polyline.ts'

/** The x and y coordinates of all points in turn. */
export type FlatXyPolyline = readonly number[]
export type AxisIndex = 0 | 1

/**
 * From this many obstacles on, a grid of square cells is used, so that only obstacles near an area are checked. The
 * second number is the minimum size of a cell.
 */
const MIN_OBSTACLES_FOR_GRID = 60
const MIN_CELL_SIZE = 48

export const areasOverlap = (a: Rect, b: Rect) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3]

/** The bounds of a box, or of one segment of a line. */
interface Obstacle {
  left: number
  top: number
  right: number
  bottom: number
  line: FlatXyPolyline | undefined
  /** For a diagonal segment, the index of its first coordinate in `line`; otherwise -1. */
  diagonalIndex: number
  /**
   * Number of the last query that found this obstacle. A large obstacle is in several cells, but a query must return it
   * only once.
   */
  lastQuery: number
}

export class LabelObstacles {
  readonly boxes: readonly Rect[]
  /** Segments that are neither horizontal nor vertical. */
  readonly diagonals: { line: FlatXyPolyline; at: number }[] = []
  private readonly obstacles: Obstacle[]
  /** Created when it is first needed. */
  private grid: ObstacleGrid | undefined

  constructor(boxes: readonly Rect[], lines: readonly FlatXyPolyline[]) {
    this.boxes = boxes
    this.obstacles = boxes.map(box => {
      return {
        left: box[0],
        top: box[1],
        right: box[2],
        bottom: box[3],
        line: undefined,
        diagonalIndex: -1,
        lastQuery: 0,
      }
    })
    for (const line of lines)
      for (let at = 0; at + 3 < line.length; at += 2) {
        const x = line[at]!
        const y = line[at + 1]!
        const toX = line[at + 2]!
        const toY = line[at + 3]!
        const isDiagonal = x !== toX && y !== toY
        if (isDiagonal) this.diagonals.push({ line, at })
        this.obstacles.push({
          left: Math.min(x, toX),
          top: Math.min(y, toY),
          right: Math.max(x, toX),
          bottom: Math.max(y, toY),
          line,
          diagonalIndex: isDiagonal ? at : -1,
          lastQuery: 0,
        })
      }
  }

  /**
   * Returns the obstacles whose bounds overlap the area. Lines count only if `ownLine` is given, which itself never
   * counts. `stopWhenBlocked` ends the search as soon as the area can't be free.
   */
  private findIn(
    left: number,
    top: number,
    right: number,
    bottom: number,
    ownLine?: FlatXyPolyline,
    stopWhenBlocked = false,
  ): Obstacle[] {
    const { obstacles } = this
    const found: Obstacle[] = []
    if (obstacles.length >= MIN_OBSTACLES_FOR_GRID) {
      this.grid ??= new ObstacleGrid(obstacles)
      this.grid.findIn(found, left, top, right, bottom, ownLine, stopWhenBlocked)
    } else collectObstacles(found, obstacles, 0, left, top, right, bottom, ownLine, stopWhenBlocked)
    return found
  }

  boxesOverlapping(left: number, top: number, right: number, bottom: number): Rect[] {
    return this.findIn(left, top, right, bottom).map(each => [each.left, each.top, each.right, each.bottom])
  }

  /** Whether the area is free of boxes and, if `ownLine` is given, of all other lines. Obstacles may touch the area. */
  isAreaFree([left, top, right, bottom]: Rect, ownLine?: FlatXyPolyline): boolean {
    const obstacles = this.findIn(left, top, right, bottom, ownLine, true)
    for (let index = obstacles.length - 1; index >= 0; index--) {
      const { line, diagonalIndex } = obstacles[index]!
      if (!line || diagonalIndex < 0) return false
      const x = line[diagonalIndex]!
      const y = line[diagonalIndex + 1]!
      if (
        segmentCrossesBox(
          x,
          y,
          line[diagonalIndex + 2]! - x,
          line[diagonalIndex + 3]! - y,
          left,
          top,
          right,
          bottom,
        )
      )
        return false
    }
    return true
  }

  /**
   * Returns the free gaps between `from` and `to` on an axis, as `[start, end, start, end, …]`. On the other axis, they
   * are free from `low` to `high`. If `ownLine` is given, all other lines are obstacles, too. Those that cross the middle
   * between `low` and `high` are at least `crossingDistance` away from the gaps.
   */
  freeGapsAlong(
    axis: AxisIndex,
    from: number,
    to: number,
    low: number,
    high: number,
    ownLine?: FlatXyPolyline,
    crossingDistance = 0,
  ): number[] {
    const searchFrom = from - crossingDistance
    const searchTo = to + crossingDistance
    const obstacles =
      axis === 0
        ? this.findIn(searchFrom, low, searchTo, high, ownLine)
        : this.findIn(low, searchFrom, high, searchTo, ownLine)
    const middle = (low + high) / 2
    const gaps: number[] = []
    if (obstacles.length === 0) {
      if (from < to) gaps.push(from, to)
      return gaps
    }
    /** The obstacles as `[start, end, start, end, …]`, sorted by start. */
    const occupied: number[] = []
    for (let index = 0; index < obstacles.length; index++) {
      const each = obstacles[index]!
      let first = axis === 0 ? each.left : each.top
      let last = axis === 0 ? each.right : each.bottom
      if (each.diagonalIndex >= 0) {
        const { line, diagonalIndex } = each
        first = diagonalPositionInBand(line!, diagonalIndex, axis, low, high, false)
        last = diagonalPositionInBand(line!, diagonalIndex, axis, low, high, true)
      }
      if (crossingDistance > 0) {
        const isCrossing =
          each.line &&
          (axis === 0 ? each.top < middle && each.bottom > middle : each.left < middle && each.right > middle)
        if (isCrossing) {
          first -= crossingDistance
          last += crossingDistance
        }
        if (first >= to || last <= from) continue
      }
      if (first <= from && last >= to) return gaps
      // Insert each obstacle in the right position. There are so few that sorting them afterwards would take longer.
      let insertAt = occupied.length
      for (; insertAt > 0 && occupied[insertAt - 2]! > first; insertAt -= 2) {
        occupied[insertAt] = occupied[insertAt - 2]!
        occupied[insertAt + 1] = occupied[insertAt - 1]!
      }
      occupied[insertAt] = first
      occupied[insertAt + 1] = last
    }
    let start = from
    for (let index = 0; index < occupied.length; index += 2) {
      const first = occupied[index]!
      const last = occupied[index + 1]!
      if (first > start) gaps.push(start, Math.min(first, to))
      if (last > start) start = last
    }
    if (start < to) gaps.push(start, to)
    return gaps
  }
}

/**
 * Adds the obstacles of a cell that overlap the area, each of them once per query. `query` can be 0 if only one cell is
 * searched. Returns false if the search can stop.
 */
function collectObstacles(
  found: Obstacle[],
  cell: readonly Obstacle[],
  query: number,
  left: number,
  top: number,
  right: number,
  bottom: number,
  ownLine: FlatXyPolyline | undefined,
  stopWhenBlocked: boolean,
): boolean {
  for (let index = 0; index < cell.length; index++) {
    const each = cell[index]!
    if (each.left >= right || each.right <= left || each.top >= bottom || each.bottom <= top) continue
    const { line } = each
    if (line && (!ownLine || line === ownLine)) continue
    if (query > 0) {
      if (each.lastQuery === query) continue
      each.lastQuery = query
    }
    found.push(each)
    if (stopWhenBlocked && each.diagonalIndex < 0) return false
  }
  return true
}

/** Divides the drawing into cells, and stores which obstacles overlap each cell. */
class ObstacleGrid {
  private readonly left: number
  private readonly top: number
  private readonly cellSize: number
  private readonly columns: number
  private readonly rows: number
  /** Undefined for empty cells. */
  private readonly cells: (Obstacle[] | undefined)[]
  private query = 0

  constructor(obstacles: readonly Obstacle[]) {
    const count = obstacles.length
    let { left, top, right, bottom } = obstacles[0]!
    for (let index = 1; index < count; index++) {
      const each = obstacles[index]!
      if (each.left < left) left = each.left
      if (each.top < top) top = each.top
      if (each.right > right) right = each.right
      if (each.bottom > bottom) bottom = each.bottom
    }
    const width = right - left
    const height = bottom - top
    this.left = left
    this.top = top
    this.cellSize = Math.max(
      MIN_CELL_SIZE,
      Math.sqrt((width * height) / count),
      width / count,
      height / count,
    )
    this.columns = 1 + Math.floor(width / this.cellSize)
    this.rows = 1 + Math.floor(height / this.cellSize)
    this.cells = new Array(this.columns * this.rows)
    for (let index = 0; index < count; index++) {
      const each = obstacles[index]!
      const firstX = this.columnAt(each.left)
      const lastX = this.columnAt(each.right)
      const lastY = this.rowAt(each.bottom)
      for (let y = this.rowAt(each.top); y <= lastY; y++)
        for (let x = firstX; x <= lastX; x++) {
          const at = y * this.columns + x
          const cell = this.cells[at]
          if (cell) cell.push(each)
          else this.cells[at] = [each]
        }
    }
  }

  private columnAt(x: number): number {
    return Math.max(0, Math.min(this.columns - 1, Math.floor((x - this.left) / this.cellSize)))
  }

  private rowAt(y: number): number {
    return Math.max(0, Math.min(this.rows - 1, Math.floor((y - this.top) / this.cellSize)))
  }

  findIn(
    found: Obstacle[],
    left: number,
    top: number,
    right: number,
    bottom: number,
    ownLine: FlatXyPolyline | undefined,
    stopWhenBlocked: boolean,
  ): void {
    const firstX = this.columnAt(left)
    const lastX = this.columnAt(right)
    const firstY = this.rowAt(top)
    const lastY = this.rowAt(bottom)
    const queryId = firstX === lastX && firstY === lastY ? 0 : ++this.query
    for (let y = firstY; y <= lastY; y++)
      for (let x = firstX; x <= lastX; x++) {
        const cell = this.cells[y * this.columns + x]
        if (
          cell &&
          !collectObstacles(found, cell, queryId, left, top, right, bottom, ownLine, stopWhenBlocked)
        )
          return
      }
  }
}

/**
 * Returns the first position on the axis at which a diagonal segment is inside the band from `low` to `high`, or the
 * last one if `isLast` is set.
 */
function diagonalPositionInBand(
  line: FlatXyPolyline,
  at: number,
  axis: AxisIndex,
  low: number,
  high: number,
  isLast: boolean,
): number {
  const start = line[at + axis]!
  const across = line[at + 1 - axis]!
  const length = line[at + 2 + axis]! - start
  const lengthAcross = line[at + 3 - axis]! - across
  const a = (low - across) / lengthAcross
  const b = (high - across) / lengthAcross
  return isLast === length > 0
    ? start + length * Math.min(1, Math.max(a, b))
    : start + length * Math.max(0, Math.min(a, b))
}
