// Links that would run behind a component that they have nothing to do with bow around it: otherwise they seem to join it.
import { clampToRange } from '../../reading/config.ts'
import type { Point } from './model.ts'
import { markRadius, NODE_RADIUS, type PlacedNode } from './placeNodes.ts'

/** How far the middle of a link is moved, the smallest bow first. */
const BOWS = [12, 20, 30, 42, 56, 72, 90]
/** Where along the link it bends most. */
const BENDS = [0.5, 0.25, 0.75]
/** Between a link and a component that it passes. */
const CLEARANCE = 2

/** A component beside a link: how far along it, and how far to its side. */
interface Passed {
  along: number
  beside: number
  room: number
}

/** The point towards which a link bends. Nothing for one that runs straight. */
export function bowAround(
  source: PlacedNode,
  target: PlacedNode,
  nodes: readonly PlacedNode[],
): Point | undefined {
  const [dx, dy] = [target.x - source.x, target.y - source.y]
  const distance = Math.sqrt(dx * dx + dy * dy)
  const [nx, ny] = [-dy / distance, dx / distance]
  const passed: Passed[] = []
  let isHidden = false
  for (const node of nodes) {
    if (node.isAnchor || node === source || node === target) continue
    const [x, y] = [node.x - source.x, node.y - source.y]
    const beside = x * nx + y * ny
    const room = markRadius(node) + CLEARANCE
    if (Math.abs(beside) > BOWS.at(-1)! + room) continue
    const along = (x * dx + y * dy) / distance
    if (along < -room || along > distance + room) continue
    // No way leads past what lies on an end.
    const fromEnd = Math.min(along ** 2, (along - distance) ** 2) + beside ** 2
    if (fromEnd < (room + NODE_RADIUS) ** 2) continue
    passed.push({ along, beside, room })
    isHidden ||= Math.abs(beside) < room - CLEARANCE && along > 0 && along < distance
  }
  if (!isHidden) return undefined

  let best: Point | undefined
  let least = hiddenBy(passed, distance, 0.5, 0)
  for (const bend of BENDS)
    for (const bow of BOWS)
      for (const away of [2 * bow, -2 * bow]) {
        const hidden = hiddenBy(passed, distance, bend, away)
        if (hidden >= least) continue
        best = { x: source.x + dx * bend + away * nx, y: source.y + dy * bend + away * ny }
        if (hidden === 0) return best
        least = hidden
      }
  return best
}

/**
 * How deep a link runs into what it passes. `bend` and `away` say towards which point it bends: the part of the way to
 * it, and how far beside.
 */
function hiddenBy(passed: readonly Passed[], distance: number, bend: number, away: number): number {
  let sum = 0
  for (const { along, beside, room } of passed) {
    const way = clampToRange(along / distance, 0, 1)
    const lean = 1 - 2 * bend
    const part = lean === 0 ? way : (Math.sqrt(bend * bend + lean * way) - bend) / lean
    const slope = ((1 - 2 * part) * away) / ((bend + lean * part) * distance)
    const apart = Math.abs(2 * part * (1 - part) * away - beside) / Math.sqrt(1 + slope * slope)
    sum += Math.max(0, room - apart)
  }
  return sum
}
