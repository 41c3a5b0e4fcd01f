// Converts horizontal and vertical lines to routes for `buildEdgePath`. Their rounded corners stay small, however long
// the lines are.

const CORNER_LENGTH = 20

/**
 * Converts `[x, y, x, y, …]` to `[x, y, axis, x, y, axis, …]`. The axis is 0 if the line reaches the point vertically,
 * and 1 if horizontally.
 */
export function createRoundCornerRoute(polyline: readonly number[]): number[] {
  const route: number[] = []
  let previousX = polyline[2]!
  const add = (x: number, y: number) => {
    route.push(x, y, x === previousX ? 0 : 1)
    previousX = x
  }
  add(polyline[0]!, polyline[1]!)
  for (let at = 2; at < polyline.length; at += 2) {
    const x = polyline[at - 2]!
    const y = polyline[at - 1]!
    const toX = polyline[at]!
    const toY = polyline[at + 1]!
    const length = Math.abs(toX - x) + Math.abs(toY - y)
    const before = at > 2 ? CORNER_LENGTH : 0
    const after = at < polyline.length - 2 ? CORNER_LENGTH : 0
    const addBetween = (share: number) => add(x + (toX - x) * share, y + (toY - y) * share)
    // Additional points next to the corners keep the curves there short.
    if (length > before + after + 1) {
      if (before > 0) addBetween(before / length)
      if (after > 0) addBetween(1 - after / length)
    }
    add(toX, toY)
  }
  return route
}
