// A slow but simple search for the routes of relations, to which tests compare the fast one. It checks every element
// and every track for each possible route.
import type { C4Box } from '../types/c4/boxes.ts'
import { polylineHitsBox } from '../types/c4/boxIntersections.ts'
import { C4EdgeTracks } from '../types/c4/occupiedRoutes.ts'
import type { RouteSearchStrategy } from '../types/c4/routeAllRelations.ts'

interface Stretch {
  isUpright: boolean
  at: number
  low: number
  high: number
  gap: number
}

class ReferenceTracks extends C4EdgeTracks {
  private readonly stretches: Stretch[] = []

  override frame(box: C4Box): void {
    super.frame(box)
    const { x, y, w, h } = box
    for (const at of [x, x + w]) this.stretches.push({ isUpright: true, at, low: y, high: y + h, gap: 3 })
    for (const at of [y, y + h]) this.stretches.push({ isUpright: false, at, low: x, high: x + w, gap: 3 })
  }

  override take(points: readonly number[]): void {
    super.take(points)
    for (let at = 0; at + 4 <= points.length; at += 2) {
      const [x0, y0, x1, y1] = points.slice(at, at + 4) as [number, number, number, number]
      const isUpright = x0 === x1
      const [low, high] = (isUpright ? [y0, y1] : [x0, x1]).sort((a, b) => a - b) as [number, number]
      if (isUpright || y0 === y1)
        this.stretches.push({ isUpright, at: isUpright ? x0 : y0, low, high, gap: 6 })
    }
  }

  override free(isUpright: boolean, at: number, from: number, to: number): boolean {
    const [low, high] = [Math.min(from, to), Math.max(from, to)]
    return !this.stretches.some(
      other =>
        other.isUpright === isUpright &&
        Math.abs(other.at - at) < other.gap &&
        other.low < high &&
        other.high > low,
    )
  }
}

export const referenceSearch: RouteSearchStrategy = {
  createTracks: () => new ReferenceTracks(),
  createRouteObstacles: boxes => ({
    boxes,
    routeClearOfShapes: (points, a, b) =>
      !boxes.some(
        box => box !== a && box !== b && polylineHitsBox(points, box.x, box.y, box.x + box.w, box.y + box.h),
      ),
  }),
}
