// What the labels of links keep off: boxes, and the lines of others.
import type { Area } from '../layout/ways.ts'
import { runsThrough } from '../svg/polyline.ts'

/** x and y in turn. */
export type Line = readonly number[]
export type Axis = 0 | 1

/** So many obstacles are known by square cells, no smaller than this, so that only those near a place are looked at. */
const MANY = 60
const CELL = 48

export const meet = (a: Area, b: Area) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3]

/** A box, or a stretch of a line. */
interface Obstacle {
  left: number
  top: number
  right: number
  bottom: number
  line: Line | undefined
  /** Where it begins in its line if it leans, else -1. */
  slantAt: number
  /** The last question for which it was found: large ones lie in several cells. */
  foundFor: number
}

export class LabelGround {
  readonly boxes: readonly Area[]
  /** Stretches that are neither level nor upright. */
  readonly slants: { line: Line; at: number }[] = []
  private readonly obstacles: Obstacle[]
  /** Made once somebody asks. */
  private cells: Cells | undefined

  constructor(boxes: readonly Area[], lines: readonly Line[]) {
    this.boxes = boxes
    this.obstacles = boxes.map(box => {
      return {
        left: box[0],
        top: box[1],
        right: box[2],
        bottom: box[3],
        line: undefined,
        slantAt: -1,
        foundFor: 0,
      }
    })
    for (const line of lines)
      for (let at = 0; at + 3 < line.length; at += 2) {
        const x = line[at]!
        const y = line[at + 1]!
        const toX = line[at + 2]!
        const toY = line[at + 3]!
        const isSlant = x !== toX && y !== toY
        if (isSlant) this.slants.push({ line, at })
        this.obstacles.push({
          left: Math.min(x, toX),
          top: Math.min(y, toY),
          right: Math.max(x, toX),
          bottom: Math.max(y, toY),
          line,
          slantAt: isSlant ? at : -1,
          foundFor: 0,
        })
      }
  }

  /**
   * Those that reach into an area, as far as their sides tell: boxes, and if lines matter all but its own. `isFilled` asks
   * no further once one fills its sides.
   */
  private near(
    left: number,
    top: number,
    right: number,
    bottom: number,
    own?: Line,
    isFilled = false,
  ): Obstacle[] {
    const { obstacles } = this
    const found: Obstacle[] = []
    if (obstacles.length >= MANY) {
      this.cells ??= new Cells(obstacles)
      this.cells.near(found, left, top, right, bottom, own, isFilled)
    } else addNear(found, obstacles, 0, left, top, right, bottom, own, isFilled)
    return found
  }

  boxesIn(left: number, top: number, right: number, bottom: number): Area[] {
    return this.near(left, top, right, bottom).map(each => [each.left, each.top, each.right, each.bottom])
  }

  /** Whether there is neither a box, nor a line but its own, if lines matter. To touch isn't enough. */
  isFree([left, top, right, bottom]: Area, own?: Line): boolean {
    const near = this.near(left, top, right, bottom, own, true)
    for (let index = near.length - 1; index >= 0; index--) {
      const { line, slantAt } = near[index]!
      if (!line || slantAt < 0) return false
      const x = line[slantAt]!
      const y = line[slantAt + 1]!
      if (runsThrough(x, y, line[slantAt + 2]! - x, line[slantAt + 3]! - y, left, top, right, bottom))
        return false
    }
    return true
  }

  /**
   * What is free in that way along an axis, in a band that reaches from `low` to `high` across it: where each gap begins
   * and ends, in turn.
   */
  gapsAlong(axis: Axis, from: number, to: number, low: number, high: number, own?: Line): number[] {
    const near = axis === 0 ? this.near(from, low, to, high, own) : this.near(low, from, high, to, own)
    const gaps: number[] = []
    if (near.length === 0) {
      if (from < to) gaps.push(from, to)
      return gaps
    }
    /** Beginnings and ends in turn, the first ones first. */
    const taken: number[] = []
    for (let index = 0; index < near.length; index++) {
      const each = near[index]!
      let first = axis === 0 ? each.left : each.top
      let last = axis === 0 ? each.right : each.bottom
      if (each.slantAt >= 0) {
        const { line, slantAt } = each
        first = whereSlantIs(line!, slantAt, axis, low, high, false)
        last = whereSlantIs(line!, slantAt, axis, low, high, true)
      }
      if (first <= from && last >= to) return gaps
      // They are so few that to sort them at last would take longer.
      let place = taken.length
      for (; place > 0 && taken[place - 2]! > first; place -= 2) {
        taken[place] = taken[place - 2]!
        taken[place + 1] = taken[place - 1]!
      }
      taken[place] = first
      taken[place + 1] = last
    }
    let start = from
    for (let index = 0; index < taken.length; index += 2) {
      const first = taken[index]!
      const last = taken[index + 1]!
      if (first > start) gaps.push(start, Math.min(first, to))
      if (last > start) start = last
    }
    if (start < to) gaps.push(start, to)
    return gaps
  }
}

/** Adds those of a cell, each once for a question, and says whether to go on. */
function addNear(
  found: Obstacle[],
  cell: readonly Obstacle[],
  question: number,
  left: number,
  top: number,
  right: number,
  bottom: number,
  own: Line | undefined,
  isFilled: boolean,
): boolean {
  for (let index = 0; index < cell.length; index++) {
    const each = cell[index]!
    if (each.left >= right || each.right <= left || each.top >= bottom || each.bottom <= top) continue
    const { line } = each
    if (line && (!own || line === own)) continue
    if (question > 0) {
      if (each.foundFor === question) continue
      each.foundFor = question
    }
    found.push(each)
    if (isFilled && each.slantAt < 0) return false
  }
  return true
}

/** Which obstacles reach into each part of the drawing. */
class Cells {
  private readonly left: number
  private readonly top: number
  private readonly size: number
  private readonly columns: number
  private readonly rows: number
  /** Nothing where none is. */
  private readonly cells: (Obstacle[] | undefined)[]
  private question = 0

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
    this.size = Math.max(CELL, Math.sqrt((width * height) / count), width / count, height / count)
    this.columns = 1 + Math.floor(width / this.size)
    this.rows = 1 + Math.floor(height / this.size)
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
    return Math.max(0, Math.min(this.columns - 1, Math.floor((x - this.left) / this.size)))
  }

  private rowAt(y: number): number {
    return Math.max(0, Math.min(this.rows - 1, Math.floor((y - this.top) / this.size)))
  }

  near(
    found: Obstacle[],
    left: number,
    top: number,
    right: number,
    bottom: number,
    own: Line | undefined,
    isFilled: boolean,
  ): void {
    const firstX = this.columnAt(left)
    const lastX = this.columnAt(right)
    const firstY = this.rowAt(top)
    const lastY = this.rowAt(bottom)
    const question = firstX === lastX && firstY === lastY ? 0 : ++this.question
    for (let y = firstY; y <= lastY; y++)
      for (let x = firstX; x <= lastX; x++) {
        const cell = this.cells[y * this.columns + x]
        if (cell && !addNear(found, cell, question, left, top, right, bottom, own, isFilled)) return
      }
  }
}

/** The first place along an axis at which a slant runs through a band, or the last one. */
function whereSlantIs(
  line: Line,
  at: number,
  axis: Axis,
  low: number,
  high: number,
  isLast: boolean,
): number {
  const start = line[at + axis]!
  const across = line[at + 1 - axis]!
  const way = line[at + 2 + axis]! - start
  const wayAcross = line[at + 3 - axis]! - across
  const a = (low - across) / wayAcross
  const b = (high - across) / wayAcross
  return isLast === way > 0
    ? start + way * Math.min(1, Math.max(a, b))
    : start + way * Math.max(0, Math.min(a, b))
}
