// Leads lines around what stands between their ends, for drawings whose boxes are placed before anything joins them.
import { type BoxRows, rowsOf } from '../layout/boxRows.ts'
import { findWays, MANY_BOXES, type Way } from '../layout/wayFinder.ts'
import { type Area, type Door, type Ends, KnownLines, type Placed } from '../layout/ways.ts'
import { runsThrough } from '../svg/polyline.ts'

/** `id` is the number by which lines name it as their end. */
export interface Standing extends Placed {
  id: number
}

export interface Lead extends Ends {
  /** How it runs as long as nothing is in its way. Empty for a loop. */
  route: readonly number[]
  /** Its own way is of no use, for instance because its label would cover names there. */
  isRefused?: boolean
  /** Around boxes, if a sketch found it. */
  way?: readonly number[] | undefined
  /** Where it may leave its start and enter its end. */
  doors(): readonly [from: readonly Door[], to: readonly Door[]]
}

type Run = Pick<Lead, 'route' | 'from' | 'to'>

export interface Led {
  route: readonly number[]
  /** It was led around something. */
  isLed: boolean
  /** It runs on another line. */
  isShared: boolean
  /** There was no way past the boxes on its route, so it has to be seen to pass them. */
  isPassing: boolean
}

/** Of lines against boxes or each other: beyond it there is no time for ways, and beyond the next not even for boxes. */
const MOST_WAYS = 200_000
const MOST_TESTS = 2_000_000
/** A line may touch a box. */
const TOUCH = 1

/** Whether boxes are so many that each line with a bend is led, and so few that there is time for it. */
export const leadsAllBends = (lines: number, boxes: number, many = MANY_BOXES) =>
  boxes >= many && lines * Math.max(lines, boxes) <= MOST_WAYS

/**
 * Lines that disturb nobody stay as they are. Groups come before those in them; `titles` are theirs. A sketch only tells
 * which lines would be led, and around many boxes through which gaps.
 */
export function leadAround(
  lines: readonly Lead[],
  boxes: readonly Standing[],
  groups: readonly Standing[],
  titles: readonly Area[],
  isSketch = false,
  many = MANY_BOXES,
): Led[] {
  const led = lines.map(({ route }): Led => ({ route, isLed: false, isShared: false, isPassing: false }))
  if (lines.length * boxes.length > MOST_TESTS) return led
  const rows = rowsOf(boxes)
  const isCrossing = (line: Run) => meets(line, rows)
  if (lines.length * Math.max(lines.length, boxes.length) > MOST_WAYS) {
    lines.forEach((line, index) => {
      led[index]!.isPassing = isCrossing(line)
    })
    return led
  }

  const groupRows = rowsOf(groups)
  // An icon and its name are one box to those who look.
  const isMany = new Set(boxes.map(({ id }) => id)).size >= many
  const clear: Lead[] = []
  const known = new KnownLines()
  const hidden: number[] = []
  const isSketched = lines.some(({ way }) => way)
  /** Unless something came to stand in it since the sketch, or it had to run through a group. */
  const knownWay = ({ way, from, to }: Lead) => {
    const run = { route: way ?? [], from, to }
    return groups.length > 0 && (isCrossing(run) || meets(run, groupRows, true)) ? undefined : way
  }
  const isHidden = (line: Lead) =>
    line.isRefused ||
    (isMany && line.route.length > 4) ||
    isCrossing(line) ||
    meets(line, groupRows, true) ||
    known.hide(line.route, line)
  lines.forEach((line, index) => {
    if (line.route.length === 0) return
    if (isSketched ? line.way || isCrossing(line) : isHidden(line)) {
      hidden.push(index)
      return
    }
    clear.push(line)
    if (!isSketched) known.add(line.route, line)
  })
  const isRough = isSketch && !isMany
  if (isRough) for (const index of hidden) led[index]!.isLed = true
  if (isRough || hidden.length === 0) return led

  const sought = hidden.map(index => {
    const line = lines[index]!
    return { ends: line, doors: line.doors(), known: knownWay(line) }
  })
  const around = {
    boxes: rows,
    groups: groupRows,
    titles,
    lines: clear.map(line => ({ points: line.route, ends: line })),
  }
  let ways = findWays(sought, around, isMany, isSketch)
  const isAstray = (way: Way | undefined, at: number) => {
    const { from, to } = sought[at]!.ends
    return way !== undefined && meets({ route: way.points, from, to }, groupRows, true)
  }
  // Lines with tracks of their own may leave others no way but through a group that they have nothing to do with.
  if (!isMany && ways.some(isAstray)) ways = findWays(sought, around, true)
  ways.forEach((way, at) => {
    const index = hidden[at]!
    led[index] = way
      ? { route: way.points, isLed: true, isShared: way.isShared, isPassing: false }
      : { ...led[index]!, isPassing: isCrossing(lines[index]!) }
  })
  return led
}

/** Whether it runs through one of them. A group around one of its ends is no more in its way than the ends themselves. */
function meets({ route, from, to }: Run, rows: BoxRows<Standing>, areGroups = false): boolean {
  const last = route.length - 4
  for (let at = 0; at <= last; at += 2) {
    const x1 = route[at]!
    const y1 = route[at + 1]!
    const x2 = route[at + 2]!
    const y2 = route[at + 3]!
    for (const { id, area } of rows.near(
      Math.min(x1, x2) - TOUCH,
      Math.min(y1, y2) - TOUCH,
      Math.max(x1, x2) + TOUCH,
      Math.max(y1, y2) + TOUCH,
    )) {
      // A line leaves its own box with its first stretch, and comes back through it with none.
      if ((id === from && (areGroups || at === 0)) || (id === to && (areGroups || at === last))) continue
      // What runs along the outline of a box seems to belong to it.
      const inset = areGroups ? TOUCH : -TOUCH
      const left = area[0] + inset
      const top = area[1] + inset
      const right = area[2] - inset
      const bottom = area[3] - inset
      if (!runsThrough(x1, y1, x2 - x1, y2 - y1, left, top, right, bottom)) continue
      if (!areGroups || !(holds(area, route, 0) || holds(area, route, last + 2))) return true
    }
  }
  return false
}

const holds = ([left, top, right, bottom]: Area, route: readonly number[], at: number) =>
  route[at]! > left + TOUCH &&
  route[at]! < right - TOUCH &&
  route[at + 1]! > top + TOUCH &&
  route[at + 1]! < bottom - TOUCH
