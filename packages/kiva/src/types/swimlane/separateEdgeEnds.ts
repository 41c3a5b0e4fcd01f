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
    // If there are only two groups, the other ends on this side stay where they are.
    spreadByMarker(groups.length === 2 ? groups : groupEnds(ends, markerAt), middle, maxDistance)
  }
}

/** A straight edge can't be moved at only one end. */
const canMove = (end: LinkEndAtNode) => positionAfterTurn(end) !== undefined

/** Moves all ends of a group to the same point, and the other groups away from it. */
function spreadByMarker(groups: LinkEndAtNode[][], middle: number, maxDistance: number): void {
  groups.sort((a, b) => meanTurnPosition(a, middle) - meanTurnPosition(b, middle))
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
