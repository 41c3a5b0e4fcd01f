// Level and upright ways as routes for `buildEdgePath`, whose corners stay small however long the legs are.

const CORNER_EASE = 20

/** `way` has x and y in turn, the route also how the line flows into each point. */
export function routeAlong(way: readonly number[]): number[] {
  const route: number[] = []
  let beside = way[2]!
  const add = (x: number, y: number) => {
    route.push(x, y, x === beside ? 0 : 1)
    beside = x
  }
  add(way[0]!, way[1]!)
  for (let at = 2; at < way.length; at += 2) {
    const x = way[at - 2]!
    const y = way[at - 1]!
    const toX = way[at]!
    const toY = way[at + 1]!
    const length = Math.abs(toX - x) + Math.abs(toY - y)
    const before = at > 2 ? CORNER_EASE : 0
    const after = at < way.length - 2 ? CORNER_EASE : 0
    const addBetween = (share: number) => add(x + (toX - x) * share, y + (toY - y) * share)
    // Points beside the corners keep the curves there short.
    if (length > before + after + 1) {
      if (before > 0) addBetween(before / length)
      if (after > 0) addBetween(1 - after / length)
    }
    add(toX, toY)
  }
  return route
}
