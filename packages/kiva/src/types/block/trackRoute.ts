// Updates existing routes after the gaps between blocks have grown, so that the routes don't have to be searched again.
// Each segment stays between the same blocks and borders.
import { removeCollinearPoints } from '../../layout/routes.ts'
import type { SpatialBoxIndex } from '../../layout/spatialBoxIndex.ts'
import type { BlockItem } from './blockDiagramLayout.ts'

/** For each rerouted edge, a function that returns its current route. */
export type EdgeRouteGetters = readonly ((() => readonly number[]) | undefined)[]

type Axis = 0 | 1
type GetPosition = () => number

/**
 * Returns a function that recalculates the route after blocks have moved. The segments of `route` have to be horizontal
 * and vertical in turn.
 */
export function trackRoute(
  route: readonly number[],
  start: BlockItem,
  end: BlockItem,
  boxes: SpatialBoxIndex<BlockItem>,
): () => readonly number[] {
  const simplified = removeCollinearPoints(route.map(value => Math.round(value * 100) / 100))
  const last = simplified.length - 4
  const firstAxis = simplified[0] === simplified[2] ? 0 : 1
  const axisAt = (at: number) => ((firstAxis + at / 2) % 2) as Axis
  // Both ends of a segment have one coordinate in common, so track only that one. The other coordinate comes from the
  // next segment.
  const getters = [trackOnSide(simplified[axisAt(2)]!, axisAt(2), start)]
  for (let at = 0; at <= last; at += 2) {
    const axis = axisAt(at)
    const isBetween = at > 0 && at < last
    getters.push(
      isBetween
        ? trackBetweenSides(simplified.slice(at, at + 4), axis, boxes)
        : trackOnSide(simplified[at + axis]!, axis, at === 0 ? start : end, at === last ? end : start),
    )
  }
  getters.push(trackOnSide(simplified[last + 2 + axisAt(last + 2)]!, axisAt(last + 2), end))
  return () => {
    const points: number[] = []
    let before = getters[0]!()
    for (let at = 1; at < getters.length; at++) {
      const next = getters[at]!()
      if (axisAt(2 * at - 2) === 0) points.push(next, before)
      else points.push(before, next)
      before = next
    }
    return points
  }
}

const sideOf = ({ x, y, bw, bh }: BlockItem, axis: Axis, direction: number) =>
  axis === 0 ? x + (direction * bw) / 2 : y + (direction * bh) / 2

/**
 * Keeps a position at the same fraction of a block's side. With `other`, keeps it at the same fraction of the part that
 * both blocks' sides share.
 */
const trackOnSide = (at: number, axis: Axis, item: BlockItem, other = item) =>
  trackFraction(
    at,
    () => Math.max(sideOf(item, axis, -1), sideOf(other, axis, -1)),
    () => Math.min(sideOf(item, axis, 1), sideOf(other, axis, 1)),
  )

/** Blocks and borders next to a segment are first searched within this distance, which is enough for most segments. */
const SEARCH_DISTANCE = 40

/**
 * Keeps a segment between the nearest sides of boxes, or at the same distance from the nearest side if there is only
 * one.
 */
function trackBetweenSides(
  segment: readonly number[],
  axis: Axis,
  boxes: SpatialBoxIndex<BlockItem>,
  searchDistance = SEARCH_DISTANCE,
): GetPosition {
  const at = segment[axis]!
  const [from, to] = [segment[1 - axis]!, segment[3 - axis]!]
  const [low, high] = [Math.min(from, to), Math.max(from, to)]
  const nearby =
    axis === 0
      ? boxes.boxesTouching(at - searchDistance, low, at + searchDistance, high)
      : boxes.boxesTouching(low, at - searchDistance, high, at + searchDistance)
  let [before, after]: (BlockItem | undefined)[] = []
  let [sideBefore, sideAfter] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
  for (let index = 0; index < nearby.length; index++)
    for (let direction = -1; direction <= 1; direction += 2) {
      const item = nearby[index]!
      const side = sideOf(item, axis, direction)
      if (side <= at && side > sideBefore) {
        sideBefore = side
        before = item
      } else if (side > at && side < sideAfter) {
        sideAfter = side
        after = item
      }
    }
  if (!(before && after) && searchDistance === SEARCH_DISTANCE)
    return trackBetweenSides(segment, axis, boxes, Number.POSITIVE_INFINITY)
  const trackSide = (item: BlockItem, side: number): GetPosition => {
    const direction = side > sideOf(item, axis, 0) ? 1 : -1
    return () => sideOf(item, axis, direction)
  }
  const first = before && trackSide(before, sideBefore)
  const second = after && trackSide(after, sideAfter)
  return trackFraction(at, first ?? (() => second!() - 1), second ?? (() => first!() + 1))
}

/** Keeps a position at the same fraction of the distance between two sides. */
function trackFraction(at: number, before: GetPosition, after: GetPosition): GetPosition {
  const [from, to] = [before(), after()]
  const fraction = to > from ? (at - from) / (to - from) : 0.5
  return () => {
    const start = before()
    return start + fraction * (after() - start)
  }
}
