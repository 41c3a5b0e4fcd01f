// The elements that relations walk around.
import type { C4Box } from './boxes.ts'
import { segmentBoxHit } from './outline.ts'

export interface Obstacles {
  readonly boxes: readonly C4Box[]
  /** Whether a line meets no element but the two that it joins. */
  routeClearOfShapes(points: readonly number[], a: C4Box, b: C4Box): boolean
}

/** A line may end a rounding error before the box that it touches. */
const ROUNDING = 1e-6

interface Row {
  top: number
  bottom: number
  boxes: C4Box[]
}

/**
 * Asked for each of the hundreds of ways that a relation might take. What was in the way of the last one is mostly in
 * that of the next, too; after it, only the rows that the line touches are looked at.
 */
export class ObstacleRows implements Obstacles {
  readonly boxes: readonly C4Box[]
  private readonly rows: Row[]
  /** How far down the rows up to each one reach. */
  private readonly reach: number[]
  private last: C4Box | undefined

  constructor(boxes: readonly C4Box[]) {
    this.boxes = boxes
    const rows = new Map<string, Row>()
    for (const box of boxes) {
      const key = `${box.y} ${box.h}`
      const row = rows.get(key)
      if (row) row.boxes.push(box)
      else rows.set(key, { top: box.y, bottom: box.y + box.h, boxes: [box] })
    }
    this.rows = [...rows.values()].sort((a, b) => a.top - b.top)
    let lowest = Number.NEGATIVE_INFINITY
    this.reach = this.rows.map(({ bottom }) => {
      lowest = Math.max(lowest, bottom)
      return lowest
    })
  }

  routeClearOfShapes(points: readonly number[], a: C4Box, b: C4Box): boolean {
    const { last } = this
    for (let at = 0; last && last !== a && last !== b && at + 4 <= points.length; at += 2)
      if (meets(points, at, last)) return false
    for (let at = 0; at + 4 <= points.length; at += 2) {
      const blocker = this.blocker(points, at, a, b)
      if (!blocker) continue
      this.last = blocker
      return false
    }
    return true
  }

  private blocker(points: readonly number[], at: number, a: C4Box, b: C4Box): C4Box | undefined {
    const [x0, y0, x1, y1] = [points[at]!, points[at + 1]!, points[at + 2]!, points[at + 3]!]
    const [left, right] = [Math.min(x0, x1) - ROUNDING, Math.max(x0, x1) + ROUNDING]
    const [top, bottom] = [Math.min(y0, y1) - ROUNDING, Math.max(y0, y1) + ROUNDING]
    for (let index = this.firstRowAt(top); index < this.rows.length; index++) {
      const row = this.rows[index]!
      if (row.top > bottom) break
      if (row.bottom < top) continue
      for (const box of row.boxes)
        if (box.x <= right && box.x + box.w >= left && box !== a && box !== b && meets(points, at, box))
          return box
    }
    return undefined
  }

  private firstRowAt(top: number): number {
    let [low, high] = [0, this.rows.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (this.reach[middle]! < top) low = middle + 1
      else high = middle
    }
    return low
  }
}

function meets(points: readonly number[], at: number, { x, y, w, h }: C4Box): boolean {
  const [x0, y0] = [points[at]!, points[at + 1]!]
  return segmentBoxHit(x, y, x + w, y + h, x0, y0, points[at + 2]! - x0, points[at + 3]! - y0) <= 1
}
