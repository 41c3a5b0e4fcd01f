// Level and upright ways as routes for `buildEdgePath`, whose corners stay small however long the legs are.

const CORNER_EASE = 20

type Point = readonly [number, number]

/** Points beside the corners keep the curves there short. */
export function easeCorners(points: readonly Point[]): Point[] {
  const eased = [points[0]!]
  for (let i = 1; i < points.length; i++) {
    const [from, to] = [points[i - 1]!, points[i]!]
    const length = Math.abs(to[0] - from[0]) + Math.abs(to[1] - from[1])
    const before = i > 1 ? CORNER_EASE : 0
    const after = i < points.length - 1 ? CORNER_EASE : 0
    if (length > before + after + 1) {
      if (before > 0) eased.push(between(from, to, before / length))
      if (after > 0) eased.push(between(from, to, 1 - after / length))
    }
    eased.push(to)
  }
  return eased
}

const between = (from: Point, to: Point, share: number): Point => [
  from[0] + (to[0] - from[0]) * share,
  from[1] + (to[1] - from[1]) * share,
]

/** `way` has x and y in turn, the route also how the line flows into each point. */
export function routeAlong(way: readonly number[]): number[] {
  const corners: Point[] = []
  for (let at = 0; at < way.length; at += 2) corners.push([way[at]!, way[at + 1]!])
  const route: number[] = []
  let beside = way[2]!
  for (const [x, y] of easeCorners(corners)) {
    route.push(x, y, x === beside ? 0 : 1)
    beside = x
  }
  return route
}
