// Finds lines a way past what stands between their ends, in level and upright stretches.
import type { BoxRows } from './boxRows.ts'
import { PlainWays } from './plainWays.ts'
import { SearchedWays } from './searchedWays.ts'
import { type Spreadable, spreadLines } from './spreadLines.ts'
import { FORCED, WayGrid } from './wayGrid.ts'
import { type Area, type Door, type Ends, type Placed, shared } from './ways.ts'

/** In drawings of so many boxes and more, lines share the corridors between them, and are spread over these at last. */
export const MANY_BOXES = 24
/** C4 diagrams and swimlanes, whose boxes stand far apart, do so later: lines with a track of their own are easier to follow. */
export const MANY_SPACED_BOXES = 36

/** What a sketch takes for the width of narrow corridors. */
const WIDENED = 60

export interface Surroundings {
  boxes: BoxRows<Placed>
  /** Each before those in it. */
  groups: BoxRows<Placed>
  titles: readonly Area[]
  /** Lines that stay as they are. */
  lines: readonly { points: readonly number[]; ends: Ends }[]
}

interface Sought {
  ends: Ends
  /** Where it may leave its start and enter its end. */
  doors: readonly [from: readonly Door[], to: readonly Door[]]
  /** Its way, if it is known and only has to be spread. */
  known?: readonly number[] | undefined
}

export interface Way {
  /** x and y in turn, from door to door. */
  points: readonly number[]
  /** It runs on another line. */
  isShared: boolean
}

/** Nothing for a line to which boxes leave no way at all. */
export function findWays(
  sought: readonly Sought[],
  around: Surroundings,
  isSpread: boolean,
  isSketch = false,
): (Way | undefined)[] {
  const isKnown = sought.every(({ known }) => known)
  const ways = isKnown
    ? sought.map(({ known }) => ({ points: known!, isShared: false }))
    : searchWays(sought, around, isSpread, isSketch)
  if (!isSpread || isSketch) return ways

  const found: Spreadable[] = []
  ways.forEach((way, index) => {
    if (!way) return
    const { ends, doors } = sought[index]!
    const { points } = way
    const last = points.length - 2
    found.push({
      from: ends.from,
      to: ends.to,
      way: points,
      reach: [reachAt(points, 0, 2, doors[0]), reachAt(points, last, last - 2, doors[1])],
    })
  })
  const spread = spreadLines(
    found,
    around.lines.map(({ points }) => points),
    around.boxes,
    around.groups,
  )
  let next = 0
  return ways.map(way => way && spread[next++])
}

function searchWays(
  sought: readonly Sought[],
  { boxes, groups, titles, lines }: Surroundings,
  isSpread: boolean,
  isSketch: boolean,
): (Way | undefined)[] {
  const doorsOf = shared(isSpread ? mainDoors : (doors: readonly Door[]) => doors)
  const doors = sought.map(({ doors: [from, to] }) => ({ from: doorsOf(from), to: doorsOf(to) }))
  const all = new Set<readonly Door[]>()
  for (const { from, to } of doors) all.add(from).add(to)
  const leastRoom = isSketch ? WIDENED : 0
  // Beyond all boxes, another line may run already.
  const tracks = sought.length + Math.min(1, lines.length)
  const grid = new WayGrid(boxes, groups.all, [...all].flat(), titles, isSpread, leastRoom, tracks)
  for (const { points, ends } of lines) grid.take(points, ends)
  const plain = new PlainWays(grid)
  /** Most drawings need no search. */
  let searched: SearchedWays | undefined
  const find = (ends: Ends, from: readonly Door[], to: readonly Door[]) => {
    grid.askFor(ends, from[0]!, to[0]!)
    const starts = grid.entries(from)
    const targets = grid.entries(to)
    if (starts.length === 0 || targets.length === 0) return undefined
    const way = plain.find(starts, targets, FORCED)
    if (way) return way
    searched ??= new SearchedWays(grid)
    // Through a group or on another line is still better than through a box.
    return (
      searched.find(starts, targets) ??
      plain.find(starts, targets, Number.POSITIVE_INFINITY) ??
      searched.findAtLast(starts, targets)
    )
  }
  for (const { known, ends } of sought) if (known) grid.take(known, ends)
  return sought.map(({ ends, known }, index) => {
    if (known) return { points: known, isShared: false }
    const { from, to } = doors[index]!
    const points = find(ends, from, to)
    return points && { points, isShared: grid.take(points, ends) }
  })
}

const isMain = ({ cost = 0 }: Door) => cost === 0
const mainDoors = (doors: readonly Door[]) => (doors.every(isMain) ? doors : doors.filter(isMain))

/** From the first to the last of the doors on the side at which a way ends. */
function reachAt(
  points: readonly number[],
  at: number,
  next: number,
  doors: readonly Door[],
): readonly [least: number, most: number] {
  const dx = Math.sign(points[next]! - points[at]!)
  const dy = Math.sign(points[next + 1]! - points[at + 1]!)
  let least = Number.POSITIVE_INFINITY
  let most = Number.NEGATIVE_INFINITY
  for (const door of doors) {
    if (door.dx !== dx || door.dy !== dy) continue
    const place = dx === 0 ? door.x : door.y
    const { slack = 0 } = door
    least = Math.min(least, place - slack)
    most = Math.max(most, place + slack)
  }
  return [least, most]
}
