// What the labels of links keep off: boxes, and the lines of others.
import type { Area } from '../layout/ways.ts'
import { runsThrough } from '../svg/polyline.ts'

/** x and y in turn. */
export type Line = readonly number[]
export type Axis = 0 | 1
export type Gap = readonly [from: number, to: number]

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
    return this.near(left, top, right, bottom, own, true).every(({ line, slantAt }) => {
      if (!line || slantAt < 0) return false
      const x = line[slantAt]!
      const y = line[slantAt + 1]!
      return !runsThrough(x, y, line[slantAt + 2]! - x, line[slantAt + 3]! - y, left, top, right, bottom)
    })
  }

  /** What is free in that way along an axis, in a band that reaches from `low` to `high` across it. */
  gapsAlong(axis: Axis, from: number, to: number, low: number, high: number, own?: Line): Gap[] {
    const near = axis === 0 ? this.near(from, low, to, high, own) : this.near(low, from, high, to, own)
    const taken: Gap[] = []
    for (const each of near) {
      const part =
        each.slantAt < 0 ? sidesOf(each, axis) : partWithin(each.line!, each.slantAt, axis, low, high)
      if (part[0] <= from && part[1] >= to) return []
      // They are so few that to sort them at last would take longer.
      let place = taken.length
      for (; place > 0 && taken[place - 1]![0] > part[0]; place--) taken[place] = taken[place - 1]!
      taken[place] = part
    }
    const gaps: Gap[] = []
    let start = from
    for (const [first, end] of taken) {
      if (first > start) gaps.push([start, Math.min(first, to)])
      start = Math.max(start, end)
    }
    if (start < to) gaps.push([start, to])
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

const sidesOf = ({ left, top, right, bottom }: Obstacle, axis: Axis): Gap =>
  axis === 0 ? [left, right] : [top, bottom]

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
    let [left, top] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY]
    let [right, bottom] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY]
    for (const each of obstacles) {
      left = Math.min(left, each.left)
      top = Math.min(top, each.top)
      right = Math.max(right, each.right)
      bottom = Math.max(bottom, each.bottom)
    }
    const [width, height] = [right - left, bottom - top]
    this.left = left
    this.top = top
    this.size = Math.max(CELL, Math.sqrt((width * height) / count), width / count, height / count)
    this.columns = 1 + Math.floor(width / this.size)
    this.rows = 1 + Math.floor(height / this.size)
    this.cells = new Array(this.columns * this.rows)
    for (const each of obstacles) {
      const [firstX, lastX] = [this.columnAt(each.left), this.columnAt(each.right)]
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

/** From where to where a slant runs through a band. */
function partWithin(line: Line, at: number, axis: Axis, low: number, high: number): Gap {
  const start = line[at + axis]!
  const across = line[at + 1 - axis]!
  const way = line[at + 2 + axis]! - start
  const wayAcross = line[at + 3 - axis]! - across
  const [a, b] = [(low - across) / wayAcross, (high - across) / wayAcross]
  const first = start + way * Math.max(0, Math.min(a, b))
  const last = start + way * Math.min(1, Math.max(a, b))
  return [Math.min(first, last), Math.max(first, last)]
}
