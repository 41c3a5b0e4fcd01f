// Separates edges that have different markers at the same side of a node. If they shared a point, all of them would
// seem to have the same marker there.
import { clampToRange } from '../../reading/config.ts'
import {
  groupEnds,
  type LinkEndAtNode,
  linkEndPositionAlongSide,
  linkEndsBySide,
  markerAt,
} from '../../scene/linkEnds.ts'
import type { SwimlaneGraph } from './swimlaneGraph.ts'

const END_DISTANCE = 10
const SIDE_MARGIN = 8
/** Minimum distance between a new position and all current ends on the same side. */
const MIN_END_DISTANCE = 5
const POSITION_TOLERANCE = 0.5

export function separateEdgeEnds({ nodes, links }: SwimlaneGraph): void {
  const boxes = nodes.map(box => ({ box }))
  for (const ends of linkEndsBySide(boxes, links)) {
    const { node, side } = ends[0]!
    const box = nodes[node]!
    if (ends.length < 2 || box.isGroup) continue
    const middle = side & 1 ? box.y : box.x
    const maxDistance = (side & 1 ? box.h : box.w) / 2 - SIDE_MARGIN
    const endsInMiddle = ends.filter(
      end => Math.abs(linkEndPositionAlongSide(end) - middle) < POSITION_TOLERANCE,
    )
    // Edges that leave the node without a marker also stay apart from those that arrive without one.
    const groups = groupEnds(endsInMiddle, end => markerAt(end) + (end.at !== 0 || markerAt(end) > 0 ? 1 : 0))
    if (groups.length < 2) continue
    if (groups.length > 2 || !separateTwoGroups(groups, ends, middle, Math.min(END_DISTANCE, maxDistance)))
      spreadByMarker(ends, middle, maxDistance)
  }
}

/** A straight edge can't be moved at only one end. */
const canMove = (end: LinkEndAtNode) => positionAfterTurn(end) !== undefined

/** Returns false if there isn't enough room. */
function separateTwoGroups(
  groups: readonly LinkEndAtNode[][],
  allEnds: readonly LinkEndAtNode[],
  middle: number,
  distance: number,
): boolean {
  const movedEnds = groups.find(group => group.every(canMove))
  if (!movedEnds) return false
  const otherEnds = groups.find(group => group !== movedEnds)!
  const direction = meanTurnPosition(movedEnds, middle) < meanTurnPosition(otherEnds, middle) ? -1 : 1
  const offset = direction * distance
  const isFree = (position: number) =>
    !allEnds.some(end => Math.abs(linkEndPositionAlongSide(end) - position) < MIN_END_DISTANCE)
  const halfOffset = offset / 2
  // If possible, move both groups of ends by the same distance in opposite directions. On a slanted outline, all ends
  // then stay at the same height, so the edges don't cross.
  if (otherEnds.every(canMove) && isFree(middle + halfOffset) && isFree(middle - halfOffset)) {
    for (const end of movedEnds) moveFirstSegment(end, middle + halfOffset)
    for (const end of otherEnds) moveFirstSegment(end, middle - halfOffset)
    return true
  }
  const position = [middle + offset, middle - offset].find(isFree)
  if (position === undefined) return false
  for (const end of movedEnds) moveFirstSegment(end, position)
  return true
}

/** Moves all ends on a side that have the same marker to the same point, and the others away from it. */
function spreadByMarker(ends: readonly LinkEndAtNode[], middle: number, maxDistance: number): void {
  const groups = groupEnds(ends, markerAt).sort(
    (a, b) => meanTurnPosition(a, middle) - meanTurnPosition(b, middle),
  )
  const straight = groups.findIndex(group => !group.every(canMove))
  const center = (groups.length - 1) / 2
  // A straight edge stays in the middle, so the other groups are placed around it.
  const origin = straight < 0 ? center : clampToRange(straight, Math.floor(center), Math.ceil(center))
  if (straight >= 0) groups.splice(origin, 0, ...groups.splice(straight, 1))
  const distance = Math.min(END_DISTANCE, maxDistance / Math.max(origin, groups.length - 1 - origin))
  groups.forEach((group, index) => {
    for (const end of group) if (canMove(end)) moveFirstSegment(end, middle + (index - origin) * distance)
  })
}

const meanTurnPosition = (ends: readonly LinkEndAtNode[], middle: number) =>
  ends.reduce((sum, end) => sum + (positionAfterTurn(end) ?? middle), 0) / ends.length

/** Returns the position of the edge after its first turn, or undefined if it is straight. */
function positionAfterTurn(end: LinkEndAtNode): number | undefined {
  const { link, at, side } = end
  const endPosition = linkEndPositionAlongSide(end)
  const step = at === 0 ? 3 : -3
  for (let point = at + step; point >= 0 && point < link.route.length; point += step) {
    const position = link.route[point + (side & 1)]!
    if (Math.abs(position - endPosition) >= POSITION_TOLERANCE) return position
  }
  return undefined
}

/** Moves the end together with the straight part next to it. */
function moveFirstSegment(end: LinkEndAtNode, position: number): void {
  const { link, at, side } = end
  const oldPosition = linkEndPositionAlongSide(end)
  const step = at === 0 ? 3 : -3
  for (
    let point = at + (side & 1);
    Math.abs(link.route[point]! - oldPosition) < POSITION_TOLERANCE;
    point += step
  )
    link.route[point] = position
}
