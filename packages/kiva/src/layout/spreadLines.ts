// Lines that found their ways through the same corridors run on one another there. This moves them apart, over the width
// of each corridor and in the order in which they leave it, so that they cross no more often than they must.
import type { BoxRows } from './boxRows.ts'
import { type Area, BEND_ROOM, type Ends, mayJoin, SLANT, TRACK } from './ways.ts'

type Reach = readonly [least: number, most: number]

export interface Spreadable extends Ends {
  /** Level and upright stretches in turn. */
  way: readonly number[]
  /** Where its first and its last stretch may meet the sides of their boxes. */
  reach: readonly [start: Reach, end: Reach]
}

/** From a box or a border to a line that passes it. */
const LEAST_ROOM = 5
/** No corridor is used any further from the way that was found. */
const MOST_SHIFT = 80
/** What lines keep from each other, and where there is no room for that. */
const APART = [TRACK, 6, 5, 4, 3, 2.6]
/** Where they would run closer, those that may join do. */
const LEAST_APART = 5

/** The coordinate that moves. */
type Axis = 0 | 1

interface Stretch {
  /** -1 for one that stays where it is. */
  line: number
  /** Its first point in the way of its line, counted in coordinates. */
  at: number
  /** Where it was found, where it goes, and how far it may go. */
  found: number
  place: number
  least: number
  most: number
  /** Along its own direction. */
  low: number
  high: number
  /** Where it can be, with room for those on both sides. */
  first: number
  last: number
  /** From its neighbours. */
  apart: number
  /** Those that come before it in the same corridor. */
  before: Stretch[]
}

/** `fixed` lines stay where they are. Shared are those that still run too close to others. */
export function spreadLines(
  lines: readonly Spreadable[],
  fixed: readonly (readonly number[])[],
  boxes: BoxRows<Area>,
  groups: BoxRows<Area>,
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
        const stretch = stretchAt(route, at, axis, -1)
        const lean = route[at + 2 + axis]! - stretch.found
        if (Math.abs(lean) > SLANT * (stretch.high - stretch.low)) continue
        const place = stretch.found + lean / 2
        stretch.found = place
        stretch.place = place
        stretch.least = place
        stretch.most = place
        stretches.push(stretch)
      }
    spread(inOrder(stretches, axis, lines), lines)
    for (const { line, at, place, apart } of stretches) {
      if (line < 0) continue
      if (apart < LEAST_APART) shared.add(line)
      routes[line]![at + axis] = place
      routes[line]![at + 2 + axis] = place
    }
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
    place: found,
    least: found,
    most: found,
    low: Math.min(from, to),
    high: Math.max(from, to),
    first: found,
    last: found,
    apart: TRACK,
    before: [],
  }
}

/** Between the boxes and borders on both sides, and at its ends no further than its box allows. */
function limit(
  stretch: Stretch,
  axis: Axis,
  { way, reach }: Spreadable,
  boxes: BoxRows<Area>,
  groups: BoxRows<Area>,
): void {
  const { found, at } = stretch
  stretch.least -= MOST_SHIFT
  stretch.most += MOST_SHIFT
  const isEnd = at === 0 || at === way.length - 4
  for (const box of near(stretch, axis, boxes))
    if (isBeside(stretch, axis, box, isEnd))
      keepOff(stretch, box[axis]! > found ? box[axis]! : Math.min(found, box[axis + 2]!))
  for (const group of near(stretch, axis, groups)) {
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

const near = ({ low, high, least, most }: Stretch, axis: Axis, areas: BoxRows<Area>) =>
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
  for (const stretch of stretches) {
    let place = ordered.length
    for (let at = place - 1; at >= 0 && ordered[at]!.found === stretch.found; at--) {
      const other = ordered[at]!
      if (stretch.line < 0 || other.line < 0 || !meet(stretch, other)) continue
      if (compare(stretch, other, axis, lines) < 0) place = at
    }
    if (place === ordered.length) ordered.push(stretch)
    else ordered.splice(place, 0, stretch)
  }
  /** Up to each one, how far any may go. */
  const reach: number[] = []
  for (const stretch of ordered) {
    const { found, least, most, before } = stretch
    const index = reach.length
    for (let at = index - 1; at >= 0 && least < reach[at]! + TRACK; at--) {
      const other = ordered[at]!
      if (found - other.found > 2 * MOST_SHIFT) break
      if (meet(stretch, other)) before.push(other)
    }
    reach.push(index > 0 ? Math.max(reach[index - 1]!, most) : most)
  }
  return ordered
}

/** As far from each other as all have room, and amid what is left. */
function spread(ordered: readonly Stretch[], lines: readonly Spreadable[]): void {
  const between = (a: Stretch, b: Stretch) => {
    const apart = Math.min(a.apart, b.apart)
    if (apart >= LEAST_APART || a.line < 0 || b.line < 0) return apart
    return mayJoin(lines[a.line]!, lines[b.line]!) ? 0 : apart
  }
  let tight: readonly Stretch[] = ordered
  for (let step = 0; tight.length > 0 && step < APART.length; step++) {
    for (const stretch of tight) stretch.apart = APART[step]!
    for (const stretch of ordered) {
      stretch.first = stretch.least
      stretch.last = stretch.most
      for (const other of stretch.before)
        stretch.first = Math.max(stretch.first, other.first + between(other, stretch))
    }
    for (let at = ordered.length - 1; at >= 0; at--) {
      const stretch = ordered[at]!
      for (const other of stretch.before)
        other.last = Math.min(other.last, stretch.last - between(other, stretch))
    }
    tight = ordered.filter(({ first, last }) => first > last + 0.01)
  }
  for (const stretch of ordered) {
    const { before, least, most, first, last } = stretch
    let from = least
    for (const other of before) from = Math.max(from, other.place + between(other, stretch))
    stretch.place = Math.min(most, Math.max(from, (first + last) / 2))
    const joined = before.find(
      other =>
        other.place >= from &&
        Math.abs(other.place - stretch.place) < LEAST_APART &&
        between(other, stretch) === 0,
    )
    if (joined) stretch.place = Math.min(most, joined.place)
  }
}

/** Below 0 where `a` comes first: then the two don't cross at the ends of what they share, or only once. */
function compare(a: Stretch, b: Stretch, axis: Axis, lines: readonly Spreadable[]): number {
  const [first, second] = a.line < b.line ? [a, b] : [b, a]
  const way = lines[first.line]!.way
  const isAhead = way[first.at + 3 - axis]! > way[first.at + 1 - axis]!
  const side = (ahead: boolean) => {
    const hand = parting(lines[first.line]!.way, first.at, lines[second.line]!.way, second.at, axis, ahead)
    return ahead === (axis === 1) ? hand : -hand
  }
  const order = side(isAhead) || side(!isAhead) || -1
  return first === a ? order : -order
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
