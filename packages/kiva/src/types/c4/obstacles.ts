// The elements that relations walk around.
import { BoxRows } from '../../layout/boxRows.ts'
import type { C4Box } from './boxes.ts'
import { segmentBoxHit } from './outline.ts'

export interface Obstacles {
  readonly boxes: readonly C4Box[]
  /** Whether a line meets no element but the two that it joins. */
  routeClearOfShapes(points: readonly number[], a: C4Box, b: C4Box): boolean
}

/** A line may end a rounding error before the box that it touches. */
const ROUNDING = 1e-6

/**
 * Asked for each of the hundreds of ways that a relation might take. What was in the way of the last one is mostly in
 * that of the next, too; after it, only what stands near the line is looked at.
 */
export class ObstacleRows implements Obstacles {
  readonly boxes: readonly C4Box[]
  private readonly rows: BoxRows<C4Box>
  private last: C4Box | undefined

  constructor(boxes: readonly C4Box[]) {
    this.boxes = boxes
    this.rows = new BoxRows(boxes, ({ x, y, w, h }) => [x, y, x + w, y + h])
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
    return this.rows
      .near(left, top, right, bottom)
      .find(box => box !== a && box !== b && meets(points, at, box))
  }
}

function meets(points: readonly number[], at: number, { x, y, w, h }: C4Box): boolean {
  const [x0, y0] = [points[at]!, points[at + 1]!]
  return segmentBoxHit(x, y, x + w, y + h, x0, y0, points[at + 2]! - x0, points[at + 3]! - y0) <= 1
}
