// What the labels of links keep off: boxes, and the lines of others.
import type { Area } from '../layout/ways.ts'
import { runsThrough } from '../svg/polyline.ts'

/** x and y in turn. */
export type Line = readonly number[]
export type Axis = 0 | 1
export type Gap = readonly [from: number, to: number]

/** A box, or a stretch of a line. */
interface Obstacle {
  area: Area
  line: Line | undefined
  /** Where a stretch begins in its line that is neither level nor upright, else -1. */
  slantAt: number
}

/** Of the strips in which obstacles are kept, so that only those near a place are looked at. */
const STRIP = 48

export const meet = (a: Area, b: Area) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3]

export class LabelGround {
  readonly boxes: readonly Area[]
  /** Those that are neither level nor upright. */
  readonly slants: { line: Line; at: number }[] = []
  /** By x, and by y. */
  private readonly strips = [new Map<number, Obstacle[]>(), new Map<number, Obstacle[]>()] as const

  constructor(boxes: readonly Area[], lines: readonly Line[]) {
    this.boxes = boxes
    for (const area of boxes) this.add({ area, line: undefined, slantAt: -1 })
    for (const line of lines)
      for (let at = 0; at + 3 < line.length; at += 2) {
        const x = line[at]!
        const y = line[at + 1]!
        const toX = line[at + 2]!
        const toY = line[at + 3]!
        const isSlant = x !== toX && y !== toY
        if (isSlant) this.slants.push({ line, at })
        const area = [Math.min(x, toX), Math.min(y, toY), Math.max(x, toX), Math.max(y, toY)] as const
        this.add({ area, line, slantAt: isSlant ? at : -1 })
      }
  }

  private add(obstacle: Obstacle): void {
    for (let axis = 0; axis <= 1; axis++) {
      const strips = this.strips[axis]!
      const last = Math.floor(obstacle.area[axis + 2]! / STRIP)
      for (let strip = Math.floor(obstacle.area[axis]! / STRIP); strip <= last; strip++) {
        const known = strips.get(strip)
        if (known) known.push(obstacle)
        else strips.set(strip, [obstacle])
      }
    }
  }

  /** Whether there is a box, or a line but its own. To touch isn't enough. */
  isFree(area: Area, own: Line): boolean {
    const last = Math.floor(area[3] / STRIP)
    for (let strip = Math.floor(area[1] / STRIP); strip <= last; strip++) {
      const near = this.strips[1].get(strip)
      if (!near) continue
      for (let index = 0; index < near.length; index++) {
        const { area: other, line, slantAt: at } = near[index]!
        if (!meet(other, area) || line === own) continue
        if (!line || at < 0) return false
        const [x, y] = [line[at]!, line[at + 1]!]
        if (runsThrough(x, y, line[at + 2]! - x, line[at + 3]! - y, ...area)) return false
      }
    }
    return true
  }

  /** What is free along an axis, in a band that reaches from `low` to `high` across it. */
  gapsAlong(axis: Axis, from: number, to: number, low: number, high: number, own: Line): Gap[] {
    const across = axis === 0 ? 1 : 0
    const taken: Gap[] = []
    const last = Math.floor(high / STRIP)
    for (let strip = Math.floor(low / STRIP); strip <= last; strip++) {
      const near = this.strips[across].get(strip)
      if (!near) continue
      for (let index = 0; index < near.length; index++) {
        const { area, line, slantAt } = near[index]!
        const first = area[axis]!
        const end = area[axis + 2]!
        if (first >= to || end <= from || area[across]! >= high || area[across + 2]! <= low) continue
        if (line === own) continue
        taken.push(slantAt < 0 ? [first, end] : partWithin(line!, slantAt, axis, low, high))
      }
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
