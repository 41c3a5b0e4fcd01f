// Corrects lines whose ends were moved along the sides of nodes, if they now overlap another line or a long part of
// them is slightly slanted.

import type { LayoutLink } from '../layout/cluster/clusterLayoutTypes.ts'
import { lowerBound } from '../layout/spatialBoxIndex.ts'
import type { MovedLinkEnd } from './linkEnds.ts'

/** Two lines look like one if they are closer than `MIN_LINE_DISTANCE` for longer than `MAX_SHARED_LENGTH`. */
const MIN_LINE_DISTANCE = 4
const MAX_SHARED_LENGTH = 20
/**
 * Maximum length of a slightly slanted part. A longer one looks straight, and is hard to tell apart from the lines that
 * it crosses.
 */
const MAX_DRIFT_LENGTH = 160
/** Distance from a node to the bend that leads back to the original route. */
const BEND_DISTANCE = 40

type Axis = 0 | 1

/** A vertical or horizontal stretch of a line. */
interface Segment {
  link: LayoutLink
  position: number
  start: number
  end: number
}

/**
 * Moves lines back to their original routes if they now overlap another line, or if a long part of them is slightly
 * slanted. Only the end keeps its new position, followed by a bend.
 */
export function revertConflictingMoves(moved: readonly MovedLinkEnd[], links: readonly LayoutLink[]): void {
  if (moved.length === 0) return
  for (const each of moved.filter(isDrifting)) restoreRoute(each)
  const segments = [findSegments(links, 0), findSegments(links, 1)] as const
  const positions = segments.map(all => all.map(({ position }) => position))
  const overlapsAnother = (each: MovedLinkEnd) => {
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

/** Finds the end in its route again, because points may have been added since it was moved. */
function locateEnd({ end: { link, at, side } }: MovedLinkEnd) {
  const { route } = link
  const along = side & 1 ? 1 : 0
  const across = along === 0 ? 1 : 0
  return at === 0
    ? ({ route, at, step: 3, along, across } as const)
    : ({ route, at: route.length - 3, step: -3, along, across } as const)
}

function isDrifting(each: MovedLinkEnd): boolean {
  const { route, at, step, along, across } = locateEnd(each)
  return (
    each.movedPointCount === 0 &&
    Math.abs(route[at + along]! - each.originalPosition) >= 0.5 &&
    Math.abs(route[at + step + across]! - route[at + across]!) > MAX_DRIFT_LENGTH
  )
}

/** Returns the vertical segments if `along` is 0, the horizontal ones if it is 1. Short segments are left out. */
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

function restoreRoute(each: MovedLinkEnd): void {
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
