// Ways that were found before gaps grew for them: each stretch stays between the same blocks and borders.
import type { BoxRows } from '../../layout/boxRows.ts'
import { withoutStraightPoints } from '../../layout/ways.ts'
import type { BlockItem } from './items.ts'

/** Of each edge that was led, where its way runs by now. */
export type Sketch = readonly ((() => readonly number[]) | undefined)[]

type Axis = 0 | 1
type Place = () => number

/** `route` runs level and upright in turn, from a side of one block to a side of the other. */
export function holdWay(
  route: readonly number[],
  start: BlockItem,
  end: BlockItem,
  boxes: BoxRows<BlockItem>,
): () => readonly number[] {
  const way = withoutStraightPoints(route.map(value => Math.round(value * 100) / 100))
  const last = way.length - 4
  const firstAxis = way[0] === way[2] ? 0 : 1
  const axisAt = (at: number) => ((firstAxis + at / 2) % 2) as Axis
  // Both ends of a stretch have one coordinate in common, and the next stretch gives the other.
  const places = [holdAlong(way[axisAt(2)]!, axisAt(2), start)]
  for (let at = 0; at <= last; at += 2) {
    const axis = axisAt(at)
    const isBetween = at > 0 && at < last
    places.push(
      isBetween
        ? holdBetween(way.slice(at, at + 4), axis, boxes)
        : holdAlong(way[at + axis]!, axis, at === 0 ? start : end, at === last ? end : start),
    )
  }
  places.push(holdAlong(way[last + 2 + axisAt(last + 2)]!, axisAt(last + 2), end))
  return () => {
    const points: number[] = []
    let before = places[0]!()
    for (let at = 1; at < places.length; at++) {
      const next = places[at]!()
      if (axisAt(2 * at - 2) === 0) points.push(next, before)
      else points.push(before, next)
      before = next
    }
    return points
  }
}

const sideOf = ({ x, y, bw, bh }: BlockItem, axis: Axis, way: number) =>
  axis === 0 ? x + (way * bw) / 2 : y + (way * bh) / 2

/** Where it meets the side of a block, or of two that face each other. */
const holdAlong = (at: number, axis: Axis, item: BlockItem, other = item) =>
  hold(
    at,
    () => Math.max(sideOf(item, axis, -1), sideOf(other, axis, -1)),
    () => Math.min(sideOf(item, axis, 1), sideOf(other, axis, 1)),
  )

/** Most stretches have blocks or borders so near on both sides. */
const NEAR = 40

/** Between the nearest sides, or as far from the only one. */
function holdBetween(stretch: readonly number[], axis: Axis, boxes: BoxRows<BlockItem>, room = NEAR): Place {
  const at = stretch[axis]!
  const [from, to] = [stretch[1 - axis]!, stretch[3 - axis]!]
  const [low, high] = [Math.min(from, to), Math.max(from, to)]
  const beside =
    axis === 0 ? boxes.near(at - room, low, at + room, high) : boxes.near(low, at - room, high, at + room)
  let [before, after]: (BlockItem | undefined)[] = []
  let [least, most] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
  for (let index = 0; index < beside.length; index++)
    for (let way = -1; way <= 1; way += 2) {
      const item = beside[index]!
      const side = sideOf(item, axis, way)
      if (side <= at && side > least) {
        least = side
        before = item
      } else if (side > at && side < most) {
        most = side
        after = item
      }
    }
  if (!(before && after) && room === NEAR) return holdBetween(stretch, axis, boxes, Number.POSITIVE_INFINITY)
  const held = (item: BlockItem, side: number): Place => {
    const way = side > sideOf(item, axis, 0) ? 1 : -1
    return () => sideOf(item, axis, way)
  }
  const first = before && held(before, least)
  const second = after && held(after, most)
  return hold(at, first ?? (() => second!() - 1), second ?? (() => first!() + 1))
}

/** The same share of the room between two sides. */
function hold(at: number, before: Place, after: Place): Place {
  const [from, to] = [before(), after()]
  const share = to > from ? (at - from) / (to - from) : 0.5
  return () => {
    const start = before()
    return start + share * (after() - start)
  }
}
