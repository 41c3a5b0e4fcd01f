// Separates edges that leave a node from edges that enter it on the same side. If they shared a point, the outgoing
// edges would seem to have an arrowhead at both ends.
import { type LinkEndAtNode, linkEndPositionAlongSide, linkEndsBySide } from '../../scene/linkEnds.ts'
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
    const isInMiddle = (end: LinkEndAtNode) =>
      Math.abs(linkEndPositionAlongSide(end) - middle) < POSITION_TOLERANCE
    const hasMarker = ({ at, link }: LinkEndAtNode) => at !== 0 || (link.markers?.[0] ?? 0) > 0
    const leaving = ends.filter(end => !hasMarker(end) && isInMiddle(end))
    const entering = ends.filter(end => hasMarker(end) && isInMiddle(end))
    if (leaving.length === 0 || entering.length === 0) continue
    // A straight edge can't be moved at only one end.
    const canMove = (endsToMove: readonly LinkEndAtNode[]) =>
      endsToMove.every(end => positionAfterTurn(end) !== undefined)
    const movedEnds = [leaving, entering].find(canMove)
    if (!movedEnds) continue
    const otherEnds = movedEnds === leaving ? entering : leaving
    const direction = meanTurnPosition(movedEnds, middle) < meanTurnPosition(otherEnds, middle) ? -1 : 1
    const offset = direction * Math.min(END_DISTANCE, (side & 1 ? box.h : box.w) / 2 - SIDE_MARGIN)
    const isFree = (position: number) =>
      !ends.some(end => Math.abs(linkEndPositionAlongSide(end) - position) < MIN_END_DISTANCE)
    const halfOffset = offset / 2
    // If possible, move both groups of ends by the same distance in opposite directions. On a slanted outline, all ends
    // then stay at the same height, so the edges don't cross.
    if (canMove(otherEnds) && isFree(middle + halfOffset) && isFree(middle - halfOffset)) {
      for (const end of movedEnds) moveFirstSegment(end, middle + halfOffset)
      for (const end of otherEnds) moveFirstSegment(end, middle - halfOffset)
    } else {
      const position = [middle + offset, middle - offset].find(isFree)
      if (position !== undefined) for (const end of movedEnds) moveFirstSegment(end, position)
    }
  }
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
