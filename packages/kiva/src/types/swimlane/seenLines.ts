// Tells which edges run beside another one for so long that the two look like one.
import { Cells } from '../../layout/cells.ts'
import { type Area, type Ends, mayJoin } from '../../layout/ways.ts'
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
/** But only if no more of a short one lies on the other. */
const MOST_COVERED = 0.5
const STEP = 4

export class SeenLines {
  /** Those that stand as before, and the others. */
  private readonly old: Cells
  private readonly fresh: Cells
  /** Of each stretch, its line and where it begins there. Those of one line follow each other. */
  private readonly lines: Line[] = []
  private readonly starts: Int32Array
  /** Of each one that comes near the line that is asked about: between which shares of its length. */
  private readonly enters: Float64Array
  private readonly leaves: Float64Array

  /** `lines` are all that may be added. */
  constructor(field: Area, lines: readonly Line[]) {
    const most = lines.reduce((sum, { points }) => sum + points.length / 2, 0)
    this.starts = new Int32Array(most)
    this.enters = new Float64Array(most).fill(1)
    this.leaves = new Float64Array(most)
    this.old = new Cells(field)
    this.fresh = new Cells(field)
  }

  add(line: Line): void {
    const { points, isNew } = line
    const cells = isNew ? this.fresh : this.old
    for (let at = 0; at + 3 < points.length; at += 2) {
      const x1 = points[at]!
      const y1 = points[at + 1]!
      const x2 = points[at + 2]!
      const y2 = points[at + 3]!
      const stretch = this.lines.push(line) - 1
      this.starts[stretch] = at
      cells.add(stretch, Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2))
    }
  }

  /** Whether one of them can be mistaken for this line. Two that stand as before were held against each other then. */
  hide(line: Line): boolean {
    const near = this.stretchesNear(line)
    const isHidden = this.runBeside(line, near)
    for (const stretch of near) {
      this.enters[stretch] = 1
      this.leaves[stretch] = 0
    }
    return isHidden
  }

  private runBeside(line: Line, near: readonly number[]): boolean {
    let together = 0
    let before = -1
    for (const stretch of near) {
      const other = this.lines[stretch]!
      const { points } = other
      const at = this.starts[stretch]!
      const x = points[at]!
      const y = points[at + 1]!
      const w = points[at + 2]! - x
      const h = points[at + 3]! - y
      const length = Math.sqrt(w * w + h * h)
      const steps = Math.ceil(length / STEP)
      const first = Math.floor(this.enters[stretch]! * steps)
      const last = Math.min(steps - 1, Math.ceil(this.leaves[stretch]! * steps))
      if (first > 0 || at === 0 || stretch !== before + 1) together = 0
      before = stretch
      const isAtNode = other.from === line.to || other.to === line.from
      const long = isAtNode
        ? Math.min(LONG_AT_NODE, MOST_COVERED * Math.min(lengthOf(points), lengthOf(line.points)))
        : LONG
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
    const near: number[] = []
    this.findNear(line, this.fresh, near)
    if (line.isNew) this.findNear(line, this.old, near)
    return near.sort((a, b) => a - b)
  }

  private findNear(line: Line, cells: Cells, near: number[]): void {
    const { lines, starts, enters, leaves } = this
    for (let at = 0; at + 3 < line.points.length; at += 2) {
      const x = line.points[at]!
      const y = line.points[at + 1]!
      const dx = line.points[at + 2]! - x
      const dy = line.points[at + 3]! - y
      const room = NEAR * (Math.abs(dx) + Math.abs(dy))
      const left = Math.min(x, x + dx) - NEAR
      const top = Math.min(y, y + dy) - NEAR
      const right = Math.max(x, x + dx) + NEAR
      const bottom = Math.max(y, y + dy) + NEAR
      for (const stretch of cells.near(left, top, right, bottom)) {
        const other = lines[stretch]!
        if (mayJoin(other, line)) continue
        const { points } = other
        const start = starts[stretch]!
        const otherX = points[start]!
        const nextX = points[start + 2]!
        if ((otherX < left && nextX < left) || (otherX > right && nextX > right)) continue
        const otherY = points[start + 1]!
        const nextY = points[start + 3]!
        if ((otherY < top && nextY < top) || (otherY > bottom && nextY > bottom)) continue
        const away = (otherX - x) * dy - (otherY - y) * dx
        const change = (nextX - otherX) * dy - (nextY - otherY) * dx
        if (change === 0 && Math.abs(away) > room) continue
        // All of it where they run side by side.
        const middle = change === 0 ? 0 : -away / change
        const reach = change === 0 ? 1 : room / Math.abs(change)
        const enter = Math.max(0, middle - reach)
        const leave = Math.min(1, middle + reach)
        if (enter > leave) continue
        if (enters[stretch]! > leaves[stretch]!) near.push(stretch)
        enters[stretch] = Math.min(enters[stretch]!, enter)
        leaves[stretch] = Math.max(leaves[stretch]!, leave)
      }
    }
  }
}

function lengthOf(points: readonly number[]): number {
  let length = 0
  for (let at = 0; at + 3 < points.length; at += 2)
    length += Math.hypot(points[at + 2]! - points[at]!, points[at + 3]! - points[at + 1]!)
  return length
}
