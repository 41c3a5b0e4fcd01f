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
    const at = (distance: number): Point => [
      from[0] + ((to[0] - from[0]) * distance) / length,
      from[1] + ((to[1] - from[1]) * distance) / length,
    ]
    if (length > before + after + 1) {
      if (before > 0) eased.push(at(before))
      if (after > 0) eased.push(at(length - after))
    }
    eased.push(to)
  }
  return eased
}

/** `way` has x and y in turn, the route also how the line flows into each point. */
export function routeAlong(way: readonly number[]): number[] {
  const corners = Array.from({ length: way.length / 2 }, (_, at): Point => [way[2 * at]!, way[2 * at + 1]!])
  const points = easeCorners(corners)
  return points.flatMap(([x, y], at) => [x, y, x === points[at === 0 ? 1 : at - 1]![0] ? 0 : 1])
}
