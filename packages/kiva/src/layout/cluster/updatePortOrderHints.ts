// Finds links that leave a group in another order than the one in which they turn to their ends: they cross for no
// reason.
import type { ClusterGraph } from './clusterGraph.ts'
import type { BorderPort, GroupFrame } from './frames.ts'
import { entrySide, isHorizontalDirection, oppositeSide, POINT_TOLERANCE } from './geometry.ts'

/** A route that drifts less than this across the flow hasn't turned yet. */
const MIN_TURN = 0.5

/** Writes where links turn outside their groups into the ports' hints. Returns whether another order would be better. */
export function updatePortOrderHints({ links, frames }: ClusterGraph): boolean {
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

/** Where, across the flow, a route first leaves the line on which it crosses the border. */
function findTurn(route: readonly number[], frame: GroupFrame, port: BorderPort, sideways: boolean) {
  const x = frame.x + port.px
  const y = frame.y + port.py
  const isBorder = (at: number) =>
    Math.abs(route[at]! - x) < POINT_TOLERANCE && Math.abs(route[at + 1]! - y) < POINT_TOLERANCE
  const step = port.out ? 3 : -3
  // The search begins outside, at the far end, and so finds the point that is nearest to it.
  let at = port.out ? route.length - 3 : 0
  while (at >= 0 && at < route.length && !isBorder(at)) at -= step
  const line = sideways ? y : x
  for (; at >= 0 && at < route.length; at += step) {
    const across = route[sideways ? at + 1 : at]!
    if (Math.abs(across - line) >= MIN_TURN) return across
  }
  return undefined
}
