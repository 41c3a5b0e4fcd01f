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
  const places = [holdAlong([start], way[axisAt(2)]!, axisAt(2))]
  for (let at = 0; at <= last; at += 2) {
    const ends = [...(at === 0 ? [start] : []), ...(at === last ? [end] : [])]
    const place = way[at + axisAt(at)]!
    places.push(
      ends.length > 0
        ? holdAlong(ends, place, axisAt(at))
        : holdBetween(way.slice(at, at + 4), axisAt(at), boxes),
    )
  }
  places.push(holdAlong([end], way[last + 2 + axisAt(last + 2)]!, axisAt(last + 2)))
  return () => {
    const values = places.map(place => place())
    return values.slice(1).flatMap((value, at) => {
      const before = values[at]!
      return axisAt(2 * at) === 0 ? [value, before] : [before, value]
    })
  }
}

const sideOf = ({ x, y, bw, bh }: BlockItem, axis: Axis, way: number) =>
  axis === 0 ? x + (way * bw) / 2 : y + (way * bh) / 2

/** Where it meets the sides of these blocks. */
const holdAlong = (ends: readonly BlockItem[], at: number, axis: Axis) =>
  hold(
    at,
    () => Math.max(...ends.map(item => sideOf(item, axis, -1))),
    () => Math.min(...ends.map(item => sideOf(item, axis, 1))),
  )

/** Between the nearest sides, or as far from the only one. */
function holdBetween(stretch: readonly number[], axis: Axis, boxes: BoxRows<BlockItem>): Place {
  const at = stretch[axis]!
  const [from, to] = [stretch[1 - axis]!, stretch[3 - axis]!]
  const [low, high] = [Math.min(from, to), Math.max(from, to)]
  const beside =
    axis === 0
      ? boxes.near(Number.NEGATIVE_INFINITY, low, Number.POSITIVE_INFINITY, high)
      : boxes.near(low, Number.NEGATIVE_INFINITY, high, Number.POSITIVE_INFINITY)
  let [before, after]: (Place | undefined)[] = []
  let [least, most] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
  for (const item of beside)
    for (const way of [-1, 1]) {
      const side = sideOf(item, axis, way)
      if (side <= at && side > least) {
        least = side
        before = () => sideOf(item, axis, way)
      } else if (side > at && side < most) {
        most = side
        after = () => sideOf(item, axis, way)
      }
    }
  return hold(at, before ?? (() => after!() - 1), after ?? (() => before!() + 1))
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
