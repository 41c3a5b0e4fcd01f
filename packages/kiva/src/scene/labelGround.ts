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

export class LabelGround {
  readonly boxes: readonly Area[]
  /** Stretches that are neither level nor upright. */
  readonly slants: { line: Line; at: number }[] = []
  /** Of each obstacle its four sides, its line, and where it begins there if it leans, else -1. Boxes have no line. */
  private readonly sides: number[] = []
  private readonly lines: (Line | undefined)[] = []
  private readonly slantsAt: number[] = []
  /** Made once somebody asks. */
  private cells: Cells | undefined
  /** The last question for which each obstacle was looked at: large ones lie in several cells. */
  private readonly askedOf: number[] = []
  private asked = 0

  constructor(boxes: readonly Area[], lines: readonly Line[]) {
    this.boxes = boxes
    for (const [left, top, right, bottom] of boxes) {
      this.sides.push(left, top, right, bottom)
      this.lines.push(undefined)
      this.slantsAt.push(-1)
      this.askedOf.push(0)
    }
    for (const line of lines)
      for (let at = 0; at + 3 < line.length; at += 2) {
        const x = line[at]!
        const y = line[at + 1]!
        const toX = line[at + 2]!
        const toY = line[at + 3]!
        const isSlant = x !== toX && y !== toY
        if (isSlant) this.slants.push({ line, at })
        this.sides.push(Math.min(x, toX), Math.min(y, toY), Math.max(x, toX), Math.max(y, toY))
        this.lines.push(line)
        this.slantsAt.push(isSlant ? at : -1)
        this.askedOf.push(0)
      }
  }

  /** Whether there is neither a box, nor a line but its own, if lines matter. To touch isn't enough. */
  isFree(area: Area, own?: Line): boolean {
    const { sides } = this
    const [left, top, right, bottom] = area
    this.cells ??= new Cells(sides)
    for (const near of this.cells.near(left, top, right, bottom))
      for (const index of near) {
        const at = 4 * index
        if (sides[at]! >= right || sides[at + 2]! <= left) continue
        if (sides[at + 1]! >= bottom || sides[at + 3]! <= top) continue
        const line = this.lines[index]
        if (line && (!own || line === own)) continue
        const slantAt = this.slantsAt[index]!
        if (!line || slantAt < 0) return false
        const [x, y] = [line[slantAt]!, line[slantAt + 1]!]
        if (runsThrough(x, y, line[slantAt + 2]! - x, line[slantAt + 3]! - y, ...area)) return false
      }
    return true
  }

  /** What is free in that way along an axis, in a band that reaches from `low` to `high` across it. */
  gapsAlong(axis: Axis, from: number, to: number, low: number, high: number, own?: Line): Gap[] {
    const { sides } = this
    const across = axis === 0 ? 1 : 0
    const taken: Gap[] = []
    const { askedOf } = this
    const question = ++this.asked
    this.cells ??= new Cells(sides)
    const cells = axis === 0 ? this.cells.near(from, low, to, high) : this.cells.near(low, from, high, to)
    for (const near of cells)
      for (const index of near) {
        if (askedOf[index] === question) continue
        askedOf[index] = question
        const at = 4 * index
        const first = sides[at + axis]!
        const end = sides[at + axis + 2]!
        if (first >= to || end <= from) continue
        if (sides[at + across]! >= high || sides[at + across + 2]! <= low) continue
        const line = this.lines[index]
        if (line && (!own || line === own)) continue
        const slantAt = this.slantsAt[index]!
        taken.push(slantAt < 0 ? [first, end] : partWithin(line!, slantAt, axis, low, high))
      }
    if (taken.length > 1) taken.sort((a, b) => a[0] - b[0])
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

/** Which obstacles reach into each part of the drawing. Their four sides come in turn. */
class Cells {
  private readonly left: number = Number.POSITIVE_INFINITY
  private readonly top: number = Number.POSITIVE_INFINITY
  private readonly size: number = Number.POSITIVE_INFINITY
  private readonly columns: number = 1
  private readonly rows: number = 1
  private readonly cells: number[][]

  constructor(sides: readonly number[]) {
    const count = sides.length / 4
    if (count < MANY) {
      this.cells = [Array.from({ length: count }, (_, index) => index)]
      return
    }
    let [right, bottom] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY]
    for (let at = 0; at < sides.length; at += 4) {
      this.left = Math.min(this.left, sides[at]!)
      this.top = Math.min(this.top, sides[at + 1]!)
      right = Math.max(right, sides[at + 2]!)
      bottom = Math.max(bottom, sides[at + 3]!)
    }
    const [width, height] = [right - this.left, bottom - this.top]
    this.size = Math.max(CELL, Math.sqrt((width * height) / count), width / count, height / count)
    this.columns = 1 + Math.floor(width / this.size)
    this.rows = 1 + Math.floor(height / this.size)
    this.cells = Array.from({ length: this.columns * this.rows }, () => [])
    for (let index = 0; index < count; index++) {
      const at = 4 * index
      for (const cell of this.near(sides[at]!, sides[at + 1]!, sides[at + 2]!, sides[at + 3]!))
        cell.push(index)
    }
  }

  near(left: number, top: number, right: number, bottom: number): readonly number[][] {
    const { cells, columns, rows, size } = this
    if (cells.length === 1) return cells
    const firstX = Math.max(0, Math.floor((left - this.left) / size))
    const lastX = Math.min(columns - 1, Math.floor((right - this.left) / size))
    const firstY = Math.max(0, Math.floor((top - this.top) / size))
    const lastY = Math.min(rows - 1, Math.floor((bottom - this.top) / size))
    const found: number[][] = []
    for (let y = firstY; y <= lastY; y++)
      for (let x = firstX; x <= lastX; x++) found.push(cells[y * columns + x]!)
    return found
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
