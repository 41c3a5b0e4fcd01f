// Separates edges that have different markers at the same side of a node. If they shared a point, all of them would
// seem to have the same marker there.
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
    const groups = groupByMarker(ends.filter(isInMiddle))
    if (groups.length < 2) continue
    const maxDistance = (side & 1 ? box.h : box.w) / 2 - SIDE_MARGIN
    const distance = Math.min(END_DISTANCE, (2 * maxDistance) / groups.length)
    const isFree = (position: number) =>
      Math.abs(position - middle) <= maxDistance + POSITION_TOLERANCE &&
      !ends.some(end => Math.abs(linkEndPositionAlongSide(end) - position) < MIN_END_DISTANCE)
    // If possible, arrange all groups around the middle. On a slanted outline, two groups then end at the same height,
    // so their edges don't cross.
    const positions = groups.map((_, index) => middle + (index - (groups.length - 1) / 2) * distance)
    if (groups.every(canMove) && positions.every(position => position === middle || isFree(position))) {
      const sorted = groups.sort((a, b) => meanTurnPosition(a, middle) - meanTurnPosition(b, middle))
      sorted.forEach((group, index) => {
        for (const end of group) moveFirstSegment(end, positions[index]!)
      })
      continue
    }
    const groupInMiddle = groups.find(group => !canMove(group)) ?? groups[0]!
    for (const group of groups) {
      if (group === groupInMiddle || !canMove(group)) continue
      const isBefore = meanTurnPosition(group, middle) < meanTurnPosition(groupInMiddle, middle)
      const step = isBefore ? -distance : distance
      const position = [step, -step, 2 * step, -2 * step].map(offset => middle + offset).find(isFree)
      if (position !== undefined) for (const end of group) moveFirstSegment(end, position)
    }
  }
}

/** Returns the ends without a marker last. */
function groupByMarker(ends: readonly LinkEndAtNode[]): LinkEndAtNode[][] {
  const groups: LinkEndAtNode[][] = []
  for (const end of ends) {
    const { markers = [0, 1] } = end.link
    const marker = markers[end.at === 0 ? 0 : 1]
    groups[marker] = [...(groups[marker] ?? []), end]
  }
  return groups.filter(Boolean).reverse()
}

/** A straight edge can't be moved at only one end. */
const canMove = (ends: readonly LinkEndAtNode[]) => ends.every(end => positionAfterTurn(end) !== undefined)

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
