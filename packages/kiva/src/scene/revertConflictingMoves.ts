// Looks after lines that moved with their ends along the sides of nodes: they may have come to lie on
// another line, or to drift over it.
import { lowerBound } from '../layout/boxIndex.ts'
import type { LayoutLink } from '../layout/cluster/records.ts'
import type { MovedLinkEndAtNode } from './ends.ts'

/** Lines that run nearer to each other for longer look like one. */
const MIN_LINE_DISTANCE = 4
const MAX_SHARED_LENGTH = 20
/** A line that changes its place over a longer way looks straight, and like those that it crosses. */
const MAX_DRIFT_LENGTH = 160
/** From a node to the bend that leads back. */
const BEND_DISTANCE = 40

type Axis = 0 | 1

/** Upright, or level. */
interface Segment {
  link: LayoutLink
  position: number
  start: number
  end: number
}

/** Such lines go back to where they ran, with a bend near their end. */
export function revertConflictingMoves(
  moved: readonly MovedLinkEndAtNode[],
  links: readonly LayoutLink[],
): void {
  if (moved.length === 0) return
  for (const each of moved.filter(isDrifting)) restoreRoute(each)
  const segments = [findSegments(links, 0), findSegments(links, 1)] as const
  const positions = segments.map(all => all.map(({ position }) => position))
  const overlapsAnother = (each: MovedLinkEndAtNode) => {
    const { route, at, step, along, across } = locateEnd(each)
    const position = route[at + along]!
    const [a, b] = [route[at + across]!, route[at + each.movedPointCount * step + across]!]
    const [start, end] = [Math.min(a, b), Math.max(a, b)]
    for (
      let index = lowerBound(positions[along]!, position - MIN_LINE_DISTANCE);
      index < segments[along].length;
      index++
    ) {
      const segment = segments[along][index]!
      if (segment.position > position + MIN_LINE_DISTANCE) return false
      const shared = Math.min(end, segment.end) - Math.max(start, segment.start)
      if (segment.link.route !== route && shared > MAX_SHARED_LENGTH) return true
    }
    return false
  }
  for (const each of moved.filter(overlapsAnother)) restoreRoute(each)
}

/** Points may have been added since the end was moved. */
function locateEnd({ end: { link, at, side } }: MovedLinkEndAtNode) {
  const { route } = link
  const along = side & 1 ? 1 : 0
  const across = along === 0 ? 1 : 0
  return at === 0
    ? ({ route, at, step: 3, along, across } as const)
    : ({ route, at: route.length - 3, step: -3, along, across } as const)
}

function isDrifting(each: MovedLinkEndAtNode): boolean {
  const { route, at, step, along, across } = locateEnd(each)
  return (
    each.movedPointCount === 0 &&
    Math.abs(route[at + along]! - each.originalPosition) >= 0.5 &&
    Math.abs(route[at + step + across]! - route[at + across]!) > MAX_DRIFT_LENGTH
  )
}

function findSegments(links: readonly LayoutLink[], along: Axis): Segment[] {
  const segments: Segment[] = []
  for (const link of links) {
    const { route } = link
    for (let at = 0; at + 6 <= route.length; at += 3) {
      const position = route[at + along]!
      if (Math.abs(position - route[at + 3 + along]!) >= 0.5) continue
      const [a, b] = [route[at + 1 - along]!, route[at + 4 - along]!]
      if (Math.abs(a - b) > MAX_SHARED_LENGTH)
        segments.push({ link, position, start: Math.min(a, b), end: Math.max(a, b) })
    }
  }
  return segments.sort((a, b) => a.position - b.position)
}

function restoreRoute(each: MovedLinkEndAtNode): void {
  const { route, at, step, along, across } = locateEnd(each)
  for (let index = 1; index <= each.movedPointCount; index++)
    route[at + index * step + along] = each.originalPosition
  const length = route[at + step + across]! - route[at + across]!
  if (Math.abs(length) <= BEND_DISTANCE) return
  const bend = route.slice(at, at + 3)
  bend[along] = each.originalPosition
  bend[across]! += Math.sign(length) * BEND_DISTANCE
  route.splice(at === 0 ? 3 : at, 0, ...bend)
}
