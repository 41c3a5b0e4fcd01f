// Parts the edges that leave a node from those that enter it on the same side: from one point, the former would seem to
// have an arrowhead at both ends.
import { endsBySide, type LinkEnd, placeOf } from '../../scene/ends.ts'
import type { LaneGraph } from './laneGraph.ts'

const APART = 10
const MARGIN = 8
/** Between ends that were apart before. */
const LEAST_APART = 5
const SAME_PLACE = 0.5

export function partEnds({ nodes, links }: LaneGraph): void {
  const boxes = nodes.map(box => ({ box }))
  for (const ends of endsBySide(boxes, links)) {
    const { node, side } = ends[0]!
    const box = nodes[node]!
    if (ends.length < 2 || box.isGroup) continue
    const middle = side & 1 ? box.y : box.x
    const isInMiddle = (end: LinkEnd) => Math.abs(placeOf(end) - middle) < SAME_PLACE
    const hasMark = ({ at, link }: LinkEnd) => at !== 0 || link.pointsBack === true
    const leaving = ends.filter(end => !hasMark(end) && isInMiddle(end))
    const entering = ends.filter(end => hasMark(end) && isInMiddle(end))
    if (leaving.length === 0 || entering.length === 0) continue
    // A straight edge would pull its other end along.
    const canMove = (group: readonly LinkEnd[]) => group.every(end => turnOf(end) !== undefined)
    const moved = [leaving, entering].find(canMove)
    if (!moved) continue
    const others = moved === leaving ? entering : leaving
    const way = meanTurn(moved, middle) < meanTurn(others, middle) ? -1 : 1
    const apart = way * Math.min(APART, (side & 1 ? box.h : box.w) / 2 - MARGIN)
    const isFree = (place: number) => !ends.some(end => Math.abs(placeOf(end) - place) < LEAST_APART)
    const half = apart / 2
    // On a slanted outline, only those that end as far from its middle bend at one height, and don't cross.
    if (canMove(others) && isFree(middle + half) && isFree(middle - half)) {
      for (const end of moved) move(end, middle + half)
      for (const end of others) move(end, middle - half)
    } else {
      const place = [middle + apart, middle - apart].find(isFree)
      if (place !== undefined) for (const end of moved) move(end, place)
    }
  }
}

const meanTurn = (ends: readonly LinkEnd[], middle: number) =>
  ends.reduce((sum, end) => sum + (turnOf(end) ?? middle), 0) / ends.length

/** Where the edge goes when it first turns off. Nothing for a straight one. */
function turnOf(end: LinkEnd): number | undefined {
  const { link, at, side } = end
  const own = placeOf(end)
  const step = at === 0 ? 3 : -3
  for (let point = at + step; point >= 0 && point < link.route.length; point += step) {
    const place = link.route[point + (side & 1)]!
    if (Math.abs(place - own) >= SAME_PLACE) return place
  }
  return undefined
}

/** With all of its first stretch. */
function move(end: LinkEnd, place: number): void {
  const { link, at, side } = end
  const own = placeOf(end)
  const step = at === 0 ? 3 : -3
  for (let point = at + (side & 1); Math.abs(link.route[point]! - own) < SAME_PLACE; point += step)
    link.route[point] = place
}
