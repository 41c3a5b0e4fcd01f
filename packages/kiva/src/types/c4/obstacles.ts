// Finds the elements in the way of relations.
import { SpatialBoxIndex } from '../../layout/spatialBoxIndex.ts'
import type { C4Box } from './boxes.ts'
import { segmentBoxHit } from './boxIntersections.ts'

export interface C4RouteObstacles {
  readonly boxes: readonly C4Box[]
  /** Whether a line crosses no elements except the two that it connects. */
  routeClearOfShapes(candidateRoute: readonly number[], fromBox: C4Box, toBox: C4Box): boolean
}

/** Because of rounding errors, a line may end slightly before the box that it touches. */
const ROUNDING_TOLERANCE = 1e-6

/**
 * Checks hundreds of possible routes for each relation. The element that blocked the last route often blocks the next
 * one as well, so it's checked first.
 */
export class C4ObstacleIndex implements C4RouteObstacles {
  readonly boxes: readonly C4Box[]
  private readonly boxIndex: SpatialBoxIndex<C4Box>
  private lastBlocker: C4Box | undefined

  constructor(boxes: readonly C4Box[]) {
    this.boxes = boxes
    this.boxIndex = new SpatialBoxIndex(boxes, ({ x, y, w, h }) => [x, y, x + w, y + h])
  }

  routeClearOfShapes(candidateRoute: readonly number[], fromBox: C4Box, toBox: C4Box): boolean {
    const { lastBlocker } = this
    for (
      let at = 0;
      lastBlocker && lastBlocker !== fromBox && lastBlocker !== toBox && at + 4 <= candidateRoute.length;
      at += 2
    )
      if (segmentMeetsBox(candidateRoute, at, lastBlocker)) return false
    for (let at = 0; at + 4 <= candidateRoute.length; at += 2) {
      const blocker = this.findBlockingBox(candidateRoute, at, fromBox, toBox)
      if (!blocker) continue
      this.lastBlocker = blocker
      return false
    }
    return true
  }

  private findBlockingBox(
    points: readonly number[],
    segmentStart: number,
    fromBox: C4Box,
    toBox: C4Box,
  ): C4Box | undefined {
    const [x0, y0, x1, y1] = [
      points[segmentStart]!,
      points[segmentStart + 1]!,
      points[segmentStart + 2]!,
      points[segmentStart + 3]!,
    ]
    const [left, right] = [Math.min(x0, x1) - ROUNDING_TOLERANCE, Math.max(x0, x1) + ROUNDING_TOLERANCE]
    const [top, bottom] = [Math.min(y0, y1) - ROUNDING_TOLERANCE, Math.max(y0, y1) + ROUNDING_TOLERANCE]
    return this.boxIndex
      .boxesTouching(left, top, right, bottom)
      .find(box => box !== fromBox && box !== toBox && segmentMeetsBox(points, segmentStart, box))
  }
}

function segmentMeetsBox(points: readonly number[], at: number, { x, y, w, h }: C4Box): boolean {
  const [x0, y0] = [points[at]!, points[at + 1]!]
  return segmentBoxHit(x, y, x + w, y + h, x0, y0, points[at + 2]! - x0, points[at + 3]! - y0) <= 1
}
