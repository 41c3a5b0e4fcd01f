// Finds links that cross right after they have left a group, because they left it in the wrong order.
import type { ClusterGraph } from './clusterGraph.ts'
import type { BorderPort, GroupFrame } from './groupFrames.ts'
import { entrySide, isHorizontalDirection, oppositeSide, POINT_TOLERANCE } from './layoutGeometry.ts'

/** A route that has moved sideways by less than this hasn't turned yet. */
const MIN_TURN = 0.5

/**
 * Stores in each port's `hint` where its link turns outside the group. Returns true if the ports of any group aren't in
 * the order of these hints.
 */
export function tryImprovePortOrder({ links, frames }: ClusterGraph): boolean {
  let isInverted = false
  for (const frame of frames) {
    if (frame.id < 0) continue
    const exit = oppositeSide(entrySide(frame.dir))
    const sideways = isHorizontalDirection(frame.dir)
    const turning: BorderPort[] = []
    for (const port of frame.ports) {
      const turn = port.side === exit ? findTurn(links[port.e]!.route, frame, port, sideways) : undefined
      if (turn === undefined) continue
      port.hint = turn - (sideways ? frame.y : frame.x)
      turning.push(port)
    }
    turning.sort((a, b) => (sideways ? a.py - b.py : a.px - b.px))
    if (turning.some((port, at) => at > 0 && port.hint < turning[at - 1]!.hint)) isInverted = true
  }
  return isInverted
}

/**
 * Returns the sideways position (x in vertical layouts) to which a route turns after it has left the group. Undefined
 * if it doesn't turn.
 */
function findTurn(route: readonly number[], frame: GroupFrame, port: BorderPort, sideways: boolean) {
  const x = frame.x + port.px
  const y = frame.y + port.py
  const isBorder = (at: number) =>
    Math.abs(route[at]! - x) < POINT_TOLERANCE && Math.abs(route[at + 1]! - y) < POINT_TOLERANCE
  const step = port.out ? 3 : -3
  // Start at the end of the route that is outside the group, to find the outermost matching point.
  let at = port.out ? route.length - 3 : 0
  while (at >= 0 && at < route.length && !isBorder(at)) at -= step
  const line = sideways ? y : x
  for (; at >= 0 && at < route.length; at += step) {
    const across = route[sideways ? at + 1 : at]!
    if (Math.abs(across - line) >= MIN_TURN) return across
  }
  return undefined
}
