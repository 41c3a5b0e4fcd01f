// Tells which edges run beside another one for so long that the two look like one.
import { Cells } from '../../layout/cells.ts'
import { type Area, type Ends, isReturn, mayJoin } from '../../layout/ways.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'

export interface Line extends Ends {
  /** As it is drawn, x and y in turn. */
  points: readonly number[]
  /** It runs elsewhere than when lines were looked at last. */
  isNew: boolean
}

/** Lines so close to each other look like one, */
const NEAR = 4
/** if they run together for so long. */
const LONG = 20
/** Where one begins at the node at which the other ends, both are seen to do so. */
const LONG_AT_NODE = 44
const STEP = 4

interface Stretch {
  line: Line
  x: number
  y: number
  w: number
  h: number
  length: number
  /** The last line that came near it, and between which shares of its length. */
  beside: Line | undefined
  enter: number
  leave: number
}

export class SeenLines {
  private readonly cells: Cells
  /** Those of one line follow each other. */
  private readonly stretches: Stretch[] = []

  constructor(field: Area) {
    this.cells = new Cells(field)
  }

  add(line: Line): void {
    const { points } = line
    for (let at = 0; at + 3 < points.length; at += 2) {
      const x = points[at]!
      const y = points[at + 1]!
      const w = points[at + 2]! - x
      const h = points[at + 3]! - y
      const length = Math.sqrt(w * w + h * h)
      const stretch = { line, x, y, w, h, length, beside: undefined, enter: 0, leave: 0 }
      const item = this.stretches.push(stretch) - 1
      this.cells.add(item, Math.min(x, x + w), Math.min(y, y + h), Math.max(x, x + w), Math.max(y, y + h))
    }
  }

  /** Whether one of them can be mistaken for this line. Two that stand as before were held against each other then. */
  hide(line: Line): boolean {
    let together = 0
    let before = -1
    for (const item of this.stretchesNear(line)) {
      const stretch = this.stretches[item]!
      const { line: other, x, y, w, h, length, enter, leave } = stretch
      const long = other.from === line.to || other.to === line.from ? LONG_AT_NODE : LONG
      const steps = Math.ceil(length / STEP)
      const first = Math.floor(enter * steps)
      const last = Math.min(steps - 1, Math.ceil(leave * steps))
      if (first > 0 || item !== before + 1 || other !== this.stretches[before]?.line) together = 0
      before = item
      // Most lines only cross here.
      const isCrossing = last < steps - 1 && together + ((last - first + 1) * length) / steps < long
      for (let step = first; step <= last && !isCrossing; step++) {
        const px = x + (w * step) / steps
        const py = y + (h * step) / steps
        const isNear = polylineCrossesBox(line.points, px - NEAR, py - NEAR, px + NEAR, py + NEAR)
        together = isNear ? together + length / steps : 0
        if (together > long) return true
      }
      if (last < steps - 1) together = 0
    }
    return false
  }

  /** In order. Those of lines that may run beside this one are left out. */
  private stretchesNear(line: Line): number[] {
    const { points, isNew } = line
    const near: number[] = []
    for (let at = 0; at + 3 < points.length; at += 2) {
      const x = points[at]!
      const y = points[at + 1]!
      const dx = points[at + 2]! - x
      const dy = points[at + 3]! - y
      const room = NEAR * (Math.abs(dx) + Math.abs(dy))
      const left = Math.min(x, x + dx) - NEAR
      const top = Math.min(y, y + dy) - NEAR
      const right = Math.max(x, x + dx) + NEAR
      const bottom = Math.max(y, y + dy) + NEAR
      for (const item of this.cells.near(left, top, right, bottom)) {
        const stretch = this.stretches[item]!
        const { line: other, x: otherX, y: otherY, w, h } = stretch
        if (!isNew && !other.isNew) continue
        if (Math.max(otherX, otherX + w) < left || Math.min(otherX, otherX + w) > right) continue
        if (Math.max(otherY, otherY + h) < top || Math.min(otherY, otherY + h) > bottom) continue
        if (mayJoin(other, line) || isReturn(other, line)) continue
        const away = (otherX - x) * dy - (otherY - y) * dx
        const change = w * dy - h * dx
        // All of it where they run side by side.
        const middle = change === 0 ? 0 : -away / change
        const reach = change === 0 ? 1 : room / Math.abs(change)
        const enter = Math.max(0, middle - reach)
        const leave = Math.min(1, middle + reach)
        if (enter > leave || (change === 0 && Math.abs(away) > room)) continue
        if (stretch.beside === line) {
          stretch.enter = Math.min(stretch.enter, enter)
          stretch.leave = Math.max(stretch.leave, leave)
        } else {
          stretch.beside = line
          stretch.enter = enter
          stretch.leave = leave
          near.push(item)
        }
      }
    }
    return near.sort((a, b) => a - b)
  }
}
