// Finds lines a way past what stands between their ends, in level and upright stretches.
import { BoxRows } from './boxRows.ts'
import { PlainWays } from './plainWays.ts'
import { SearchedWays } from './searchedWays.ts'
import { type Spreadable, spreadLines } from './spreadLines.ts'
import { FORCED, WayGrid } from './wayGrid.ts'
import type { Area, Door, Ends } from './ways.ts'

/** In drawings of so many boxes and more, lines share the corridors between them, and are spread over these at last. */
export const MANY_BOXES = 36

/** What a sketch takes for the width of narrow corridors. */
const WIDENED = 60

export interface Surroundings {
  boxes: readonly Area[]
  /** Each before those in it. */
  groups: readonly Area[]
  titles: readonly Area[]
  /** Lines that stay as they are. */
  lines: readonly { points: readonly number[]; ends: Ends }[]
}

export interface Sought {
  ends: Ends
  /** Where it may leave its start and enter its end. */
  doors: readonly [from: readonly Door[], to: readonly Door[]]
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
  { boxes, groups, titles, lines }: Surroundings,
  isSpread: boolean,
  isSketch = false,
): (Way | undefined)[] {
  const doorsOf = ({ doors }: Sought) => (isSpread ? doors.map(mainDoors) : doors)
  const grid = new WayGrid(
    boxes,
    groups,
    sought.flatMap(doorsOf).flat(),
    titles,
    isSpread,
    isSketch ? WIDENED : 0,
  )
  for (const { points, ends } of lines) grid.take(points, ends)
  const plain = new PlainWays(grid)
  /** Most drawings need no search. */
  let searched: SearchedWays | undefined
  const find = (line: Sought) => {
    const [from, to] = doorsOf(line)
    grid.askFor(line.ends, from![0]!, to![0]!)
    const [starts, targets] = [grid.entries(from!), grid.entries(to!)]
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
  const ways = sought.map(line => {
    const points = find(line)
    return points && { points, isShared: grid.take(points, line.ends) }
  })
  if (!isSpread || isSketch) return ways

  const found = ways.flatMap((way, index): Spreadable[] => {
    if (!way) return []
    const { ends, doors } = sought[index]!
    const { points } = way
    return [
      {
        ...ends,
        way: points,
        slack: [slackAt(points, 0, doors[0]), slackAt(points, points.length - 2, doors[1])],
      },
    ]
  })
  const spread = spreadLines(
    found,
    lines.map(({ points }) => points),
    new BoxRows(boxes, area => area),
    new BoxRows(groups, area => area),
  )
  let next = 0
  return ways.map(way => way && spread[next++])
}

const mainDoors = (doors: readonly Door[]) => doors.filter(({ cost = 0 }) => cost === 0)

/** How far the doors on its side lead away from the one that a way took. */
function slackAt(points: readonly number[], at: number, doors: readonly Door[]): number {
  const [x, y] = [points[at]!, points[at + 1]!]
  const taken = doors.find(door => door.x === x && door.y === y)
  let slack = 0
  for (const { x: otherX, y: otherY, dx, dy } of doors)
    if (taken && dx === taken.dx && dy === taken.dy)
      slack = Math.max(slack, dx === 0 ? otherX - x : otherY - y)
  return slack
}
