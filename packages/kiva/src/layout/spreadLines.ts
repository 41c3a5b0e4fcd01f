// Lines that found their ways through the same corridors run on one another there. This moves them apart, over the width
// of each corridor and in the order in which they leave it, so that they cross no more often than they must.
import type { BoxRows } from './boxRows.ts'
import { type Area, BEND_ROOM, type Ends, mayJoin, type Placed, SLANT, TRACK } from './ways.ts'

type Reach = readonly [least: number, most: number]

export interface Spreadable extends Ends {
  /** Level and upright stretches in turn. */
  way: readonly number[]
  /** Where its first and its last stretch may meet the sides of their boxes. */
  reach: readonly [start: Reach, end: Reach]
}

/** From a box or a border to a line that passes it. */
const LEAST_ROOM = 5
/** A line may touch a box, and still runs past it on that side. */
const TOUCH = 1
/** No corridor is used any further from the way that was found. */
const MOST_SHIFT = 80
/** What lines keep from each other, and where there is no room for that. */
const APART = [TRACK, 6, 5, 4, 3, 2.6]
/** Where they would run closer, those that may join do. */
const LEAST_APART = 5
/** Where they run closer, they look like one. */
const MERGED = 3

/** The coordinate that moves. */
type Axis = 0 | 1

interface Stretch {
  /** -1 for one that stays where it is. */
  line: number
  /** Its first point in the way of its line, counted in coordinates. */
  at: number
  /** Where it was found, and how far it may go. */
  found: number
  least: number
  most: number
  /** Along its own direction. */
  low: number
  high: number
}

/** `fixed` lines stay where they are. Shared are those that still run too close to others. */
export function spreadLines(
  lines: readonly Spreadable[],
  fixed: readonly (readonly number[])[],
  boxes: BoxRows<Placed>,
  groups: BoxRows<Placed>,
): { points: readonly number[]; isShared: boolean }[] {
  const routes = lines.map(({ way }) => [...way])
  const shared = new Set<number>()
  for (const axis of [0, 1] as const) {
    const stretches: Stretch[] = []
    routes.forEach((route, line) => {
      for (let at = 0; at + 3 < route.length; at += 2) {
        if (route[at + axis] !== route[at + 2 + axis]) continue
        const stretch = stretchAt(route, at, axis, line)
        limit(stretch, axis, lines[line]!, boxes, groups)
        stretches.push(stretch)
      }
    })
    for (const route of fixed)
      for (let at = 0; at + 3 < route.length; at += 2) {
        const lean = route[at + 2 + axis]! - route[at + axis]!
        if (Math.abs(lean) > SLANT * Math.abs(route[at + 3 - axis]! - route[at + 1 - axis]!)) continue
        const stretch = stretchAt(route, at, axis, -1)
        stretch.found += lean / 2
        stretch.least = stretch.found
        stretch.most = stretch.found
        stretches.push(stretch)
      }
    const ordered = inOrder(stretches, axis, lines)
    const { places, aparts } = spread(ordered, lines)
    partMerged(ordered, places, aparts, lines)
    ordered.forEach(({ line, at }, index) => {
      if (line < 0) return
      if (aparts[index]! < LEAST_APART) shared.add(line)
      routes[line]![at + axis] = places[index]!
      routes[line]![at + 2 + axis] = places[index]!
    })
  }
  return routes.map((points, line) => ({ points, isShared: shared.has(line) }))
}

function stretchAt(route: readonly number[], at: number, axis: Axis, line: number): Stretch {
  const found = route[at + axis]!
  const from = route[at + 1 - axis]!
  const to = route[at + 3 - axis]!
  return {
    line,
    at,
    found,
    least: found,
    most: found,
    low: Math.min(from, to),
    high: Math.max(from, to),
  }
}

/** Between the boxes and borders on both sides, and at its ends no further than its box allows. */
function limit(
  stretch: Stretch,
  axis: Axis,
  { way, reach }: Spreadable,
  boxes: BoxRows<Placed>,
  groups: BoxRows<Placed>,
): void {
  const { found, at } = stretch
  stretch.least -= MOST_SHIFT
  stretch.most += MOST_SHIFT
  const isEnd = at === 0 || at === way.length - 4
  const nearBoxes = near(stretch, axis, boxes)
  for (let index = 0; index < nearBoxes.length; index++) {
    const box = nearBoxes[index]!.area
    if (!isBeside(stretch, axis, box, isEnd)) continue
    if (box[axis]! > found - TOUCH) stretch.most = Math.min(stretch.most, Math.max(found, box[axis]!))
    else keepOff(stretch, Math.min(found, box[axis + 2]!))
  }
  const nearGroups = near(stretch, axis, groups)
  for (let index = 0; index < nearGroups.length; index++) {
    const group = nearGroups[index]!.area
    if (!isBeside(stretch, axis, group, isEnd)) continue
    keepOff(stretch, group[axis]!)
    keepOff(stretch, group[axis + 2]!)
  }
  let { least, most } = stretch
  // An arrow needs room before the next bend.
  const besideEnd = at === 2 || at === way.length - 6
  const room = Math.min(besideEnd ? BEND_ROOM : LEAST_ROOM, (most - least) / 4)
  least = Math.min(found, least + room)
  most = Math.max(found, most - room)
  if (at === 0) {
    least = Math.max(least, reach[0][0])
    most = Math.min(most, reach[0][1])
  }
  if (at === way.length - 4) {
    least = Math.max(least, reach[1][0])
    most = Math.min(most, reach[1][1])
  }
  stretch.least = Math.min(least, most)
  stretch.most = most
}

const near = ({ low, high, least, most }: Stretch, axis: Axis, areas: BoxRows<Placed>) =>
  axis === 0 ? areas.near(least, low, most, high) : areas.near(low, least, high, most)

/** Whether it runs past this area, or the next stretch would if this one moved. At its ends a line touches its boxes. */
const isBeside = ({ low, high }: Stretch, axis: Axis, area: Area, isEnd: boolean) => {
  const room = isEnd ? -1 : 1
  return area[1 - axis]! < high + room && area[3 - axis]! > low - room
}

function keepOff(stretch: Stretch, side: number): void {
  if (side <= stretch.found) stretch.least = Math.max(stretch.least, side)
  else stretch.most = Math.min(stretch.most, side)
}

/** Whether two could come to run side by side. */
const meet = (a: Stretch, b: Stretch) =>
  a.low < b.high + LEAST_ROOM &&
  b.low < a.high + LEAST_ROOM &&
  a.least < b.most + TRACK &&
  b.least < a.most + TRACK

/** From one side to the other. */
function inOrder(stretches: Stretch[], axis: Axis, lines: readonly Spreadable[]): Stretch[] {
  stretches.sort((a, b) => a.found - b.found || a.line - b.line)
  const ordered: Stretch[] = []
  /** The first of those that were found at the same place. */
  let first = 0
  for (const stretch of stretches) {
    if (ordered[first]?.found !== stretch.found) first = ordered.length
    let place = first
    while (place < ordered.length && !isBefore(stretch, ordered[place]!, axis, lines)) place++
    if (place === ordered.length) ordered.push(stretch)
    else ordered.splice(place, 0, stretch)
  }
  return ordered
}

/** Of each, those that come before it in the same corridor: from its start to the next one's. */
function neighboursBefore(ordered: readonly Stretch[]): { before: readonly number[]; starts: Int32Array } {
  const before: number[] = []
  const starts = new Int32Array(ordered.length + 1)
  /** Up to each one, how far any may go. */
  const reach = new Float64Array(ordered.length)
  for (let index = 0; index < ordered.length; index++) {
    const stretch = ordered[index]!
    const { found, least, most } = stretch
    for (let at = index - 1; at >= 0 && least < reach[at]! + TRACK; at--) {
      const other = ordered[at]!
      if (found - other.found > 2 * MOST_SHIFT) break
      if (meet(stretch, other)) before.push(at)
    }
    reach[index] = index > 0 ? Math.max(reach[index - 1]!, most) : most
    starts[index + 1] = before.length
  }
  return { before, starts }
}

/** As far from each other as all have room, and amid what is left. */
function spread(
  ordered: readonly Stretch[],
  lines: readonly Spreadable[],
): { places: Float64Array; aparts: Float64Array } {
  const { before, starts } = neighboursBefore(ordered)
  const count = ordered.length
  /** From their neighbours, and between each of these and them. */
  const aparts = new Float64Array(count).fill(TRACK)
  const gaps = new Float64Array(before.length)
  /** Where each can be, with room for those on both sides. */
  const firsts = new Float64Array(count)
  const lasts = new Float64Array(count)
  const gapBetween = (a: number, b: number) => {
    const apart = Math.min(aparts[a]!, aparts[b]!)
    if (apart >= LEAST_APART) return apart
    const [line, other] = [ordered[a]!.line, ordered[b]!.line]
    return line >= 0 && other >= 0 && mayJoin(lines[line]!, lines[other]!) ? 0 : apart
  }
  let isTight = true
  for (let step = 0; isTight && step < APART.length; step++) {
    for (let index = 0; index < count; index++)
      if (firsts[index]! > lasts[index]! + 0.01) aparts[index] = APART[step]!
    for (let index = 0; index < count; index++) {
      let first = ordered[index]!.least
      for (let at = starts[index]!; at < starts[index + 1]!; at++) {
        const gap = gapBetween(before[at]!, index)
        gaps[at] = gap
        first = Math.max(first, firsts[before[at]!]! + gap)
      }
      firsts[index] = first
      lasts[index] = ordered[index]!.most
    }
    isTight = false
    for (let index = count - 1; index >= 0; index--) {
      const last = lasts[index]!
      for (let at = starts[index]!; at < starts[index + 1]!; at++)
        lasts[before[at]!] = Math.min(lasts[before[at]!]!, last - gaps[at]!)
      if (firsts[index]! > last + 0.01) isTight = true
    }
  }
  const places = new Float64Array(count)
  for (let index = 0; index < count; index++) {
    const { least, most } = ordered[index]!
    let from = least
    const end = starts[index + 1]!
    for (let at = starts[index]!; at < end; at++) from = Math.max(from, places[before[at]!]! + gaps[at]!)
    let place = Math.min(most, Math.max(from, (firsts[index]! + lasts[index]!) / 2))
    for (let at = starts[index]!; at < end; at++) {
      const joined = places[before[at]!]!
      if (gaps[at] !== 0 || joined < from || Math.abs(joined - place) >= LEAST_APART) continue
      place = Math.min(most, joined)
      break
    }
    places[index] = place
  }
  return { places, aparts }
}

/** Where their order leaves them no room, lines cross others once more and run where there is some. */
function partMerged(
  ordered: readonly Stretch[],
  places: Float64Array,
  aparts: Float64Array,
  lines: readonly Spreadable[],
): void {
  /** Of those beside a stretch, in order. */
  const taken: number[] = []
  for (let index = 0; index < ordered.length; index++) {
    const stretch = ordered[index]!
    if (stretch.line < 0 || aparts[index]! >= LEAST_APART) continue
    const place = places[index]!
    let nearest = TRACK
    taken.length = 0
    const look = (at: number) => {
      const other = ordered[at]!
      if (Math.abs(other.found - stretch.found) > 2 * MOST_SHIFT) return false
      if (!meet(stretch, other)) return true
      const away = Math.abs(places[at]! - place)
      const isJoined = away === 0 && other.line >= 0 && mayJoin(lines[stretch.line]!, lines[other.line]!)
      if (!isJoined) nearest = Math.min(nearest, away)
      taken.push(places[at]!)
      return true
    }
    for (let at = index - 1; at >= 0 && look(at); at--);
    for (let at = index + 1; at < ordered.length && look(at); at++);
    if (nearest >= MERGED) continue
    const { least, most } = stretch
    taken.push(least - TRACK, most + TRACK)
    taken.sort((a, b) => a - b)
    for (let at = 1; at < taken.length; at++) {
      const [before, after] = [taken[at - 1]!, taken[at]!]
      const middle = Math.max(least, Math.min(most, (before + after) / 2))
      const room = Math.min(TRACK, middle - before, after - middle)
      if (room <= nearest) continue
      nearest = room
      places[index] = middle
      aparts[index] = room
    }
  }
}

/** Whether `a` has to come first: then the two don't cross at the ends of what they share, or only once. */
function isBefore(a: Stretch, b: Stretch, axis: Axis, lines: readonly Spreadable[]): boolean {
  if (a.line < 0 || b.line < 0 || !meet(a, b)) return false
  const first = a.line < b.line ? a : b
  const second = a.line < b.line ? b : a
  const way = lines[first.line]!.way
  const other = lines[second.line]!.way
  const isAhead = way[first.at + 3 - axis]! > way[first.at + 1 - axis]!
  const hand =
    parting(way, first.at, other, second.at, axis, isAhead) ||
    -parting(way, first.at, other, second.at, axis, !isAhead)
  // Seen against the axis, left is right.
  const isLeft = hand === 0 || hand < 0 === (isAhead === (axis === 1))
  return isLeft === (first === a)
}

/** Where two ways part that share a stretch: -1 if the first one leaves to the left of the other, 0 if they don't. */
function parting(
  a: readonly number[],
  aAt: number,
  b: readonly number[],
  bAt: number,
  axis: Axis,
  isAhead: boolean,
): number {
  const along = 1 - axis
  const stepA = a[aAt + 2 + along]! > a[aAt + along]! === isAhead ? 2 : -2
  const stepB = b[bAt + 2 + along]! > b[bAt + along]! === isAhead ? 2 : -2
  let i = stepA > 0 ? aAt + 2 : aAt
  let j = stepB > 0 ? bAt + 2 : bAt
  const way = isAhead ? 1 : -1
  let dx = axis === 0 ? 0 : way
  let dy = axis === 0 ? way : 0
  for (;;) {
    const ahead = (a[i]! - b[j]!) * dx + (a[i + 1]! - b[j + 1]!) * dy
    const left = ahead > 0 ? 0 : turn(a, i, stepA, dx, dy)
    const right = ahead < 0 ? 0 : turn(b, j, stepB, dx, dy)
    if (ahead !== 0 || left !== right || left === 0) return Math.sign(left - right)
    const before = dx
    dx = -dy * left
    dy = before * left
    i += stepA
    j += stepB
  }
}

/** Where a way goes on from one of its points, seen along a direction: -1 to the left, 1 to the right, 0 at its end. */
function turn(way: readonly number[], at: number, step: number, dx: number, dy: number): number {
  const next = at + step
  if (next < 0 || next >= way.length) return 0
  return Math.sign(dx * (way[next + 1]! - way[at + 1]!) - dy * (way[next]! - way[at]!))
}
