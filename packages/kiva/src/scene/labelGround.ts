// What the labels of links keep off: boxes, and the lines of others.
import type { Area } from '../layout/ways.ts'
import { runsThrough } from '../svg/polyline.ts'

/** x and y in turn. */
export type Line = readonly number[]
export type Axis = 0 | 1
export type Gap = readonly [from: number, to: number]

/** Many obstacles are known by strips so wide, so that only those near a place are looked at. */
const STRIP = 48
const MANY = 60

export const meet = (a: Area, b: Area) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3]

export class LabelGround {
  readonly boxes: readonly Area[]
  /** Stretches that are neither level nor upright. */
  readonly slants: { line: Line; at: number }[] = []
  /** Of each obstacle its four sides, its line, and where it begins there if it leans, else -1. Boxes have no line. */
  private readonly sides: number[] = []
  private readonly lines: (Line | undefined)[] = []
  private readonly slantsAt: number[] = []
  /** By x and by y, once somebody asks. */
  private readonly strips: [Map<number, number[]>?, Map<number, number[]>?] = []
  private readonly strip: number

  constructor(boxes: readonly Area[], lines: readonly Line[]) {
    this.boxes = boxes
    for (const [left, top, right, bottom] of boxes) {
      this.sides.push(left, top, right, bottom)
      this.lines.push(undefined)
      this.slantsAt.push(-1)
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
      }
    this.strip = this.lines.length < MANY ? Number.POSITIVE_INFINITY : STRIP
  }

  private stripsOf(axis: Axis): Map<number, number[]> {
    const known = this.strips[axis]
    if (known) return known
    const strips = new Map<number, number[]>()
    this.strips[axis] = strips
    for (let index = 0; index < this.lines.length; index++) {
      const last = Math.floor(this.sides[4 * index + axis + 2]! / this.strip)
      for (let strip = Math.floor(this.sides[4 * index + axis]! / this.strip); strip <= last; strip++) {
        const near = strips.get(strip)
        if (near) near.push(index)
        else strips.set(strip, [index])
      }
    }
    return strips
  }

  /** Whether there is neither a box, nor a line but its own, if lines matter. To touch isn't enough. */
  isFree(area: Area, own?: Line): boolean {
    const { sides } = this
    const [left, top, right, bottom] = area
    const strips = this.stripsOf(1)
    const last = Math.floor(bottom / this.strip)
    for (let strip = Math.floor(top / this.strip); strip <= last; strip++)
      for (const index of strips.get(strip) ?? NONE) {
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
    const strips = this.stripsOf(across)
    const taken: Gap[] = []
    const last = Math.floor(high / this.strip)
    for (let strip = Math.floor(low / this.strip); strip <= last; strip++)
      for (const index of strips.get(strip) ?? NONE) {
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

const NONE: readonly number[] = []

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
