// What lines between boxes are made of, for diagrams that place their boxes first and join them afterwards: where they
// may leave a box, and when two of them can be mistaken for one.

export type Area = readonly [left: number, top: number, right: number, bottom: number]

/** A box or a group that lines keep off. */
export interface Placed {
  area: Area
}

/** A place where a line may leave a box, and the direction in which it does. */
export interface Door {
  x: number
  y: number
  dx: number
  dy: number
  /** How much longer another way may be before this door is taken. */
  cost?: number
  /** How far along the side a line may move away from it. */
  slack?: number
}

/** Of a door from the next one on its side. */
const DOOR_GAP = 14
const DOOR_MARGIN = 8

const SHIFTS = [0, DOOR_GAP, -DOOR_GAP]

/** In the middle of each side of a box, and beside it unless lines are spread there afterwards. */
export function doorsAround([left, top, right, bottom]: Area, isSpread = false): Door[] {
  const x = (left + right) / 2
  const y = (top + bottom) / 2
  const across = Math.max(0, (right - left) / 2 - DOOR_MARGIN)
  const down = Math.max(0, (bottom - top) / 2 - DOOR_MARGIN)
  const middles = [
    { x, y: top, dx: 0, dy: -1, cost: 0, slack: across },
    { x: left, y, dx: -1, dy: 0, cost: 0, slack: down },
    { x, y: bottom, dx: 0, dy: 1, cost: 0, slack: across },
    { x: right, y, dx: 1, dy: 0, cost: 0, slack: down },
  ]
  return isSpread ? middles : middles.flatMap(withOthersBeside)
}

function withOthersBeside(door: Door & { slack: number }): Door[] {
  const doors: Door[] = []
  for (const shift of SHIFTS) {
    const cost = Math.abs(shift)
    const slack = door.slack - cost
    if (slack < 0) continue
    const { dx, dy } = door
    doors.push({ x: door.x + shift * Math.abs(dy), y: door.y + shift * Math.abs(dx), dx, dy, cost, slack })
  }
  return doors
}

/** Lines at one box share its doors, so that these are looked at once. */
export function shared<Box, Doors>(doorsOf: (box: Box) => Doors): (box: Box) => Doors {
  const known = new Map<Box, Doors>()
  return box => {
    let doors = known.get(box)
    if (doors === undefined) {
      doors = doorsOf(box)
      known.set(box, doors)
    }
    return doors
  }
}

const WALL = 100

/** What keeps lines within an area. */
export function wallsAround([left, top, right, bottom]: Area): Area[] {
  const [outerLeft, outerTop, outerRight, outerBottom] = [
    left - WALL,
    top - WALL,
    right + WALL,
    bottom + WALL,
  ]
  return [
    [outerLeft, outerTop, left, outerBottom],
    [outerLeft, outerTop, outerRight, top],
    [right, outerTop, outerRight, outerBottom],
    [outerLeft, bottom, outerRight, outerBottom],
  ]
}

/** What a line joins, by any numbers. Lines with the same start, or the same end, may part or join on their way. */
export interface Ends {
  from: number
  to: number
}

/** Between lines, and from a box to the first bend behind an arrow. */
export const TRACK = 8
export const BEND_ROOM = 14
/** Lines nearer than this look like one. */
export const NEAR = 6
/** A line that leans no more than this is as good as level or upright. */
export const SLANT = 0.1

/** Whether two lines may part or join on their way. From what leads back to its start, none can be told. */
export const mayJoin = (a: Ends, b: Ends) =>
  (a.from === b.from) !== (a.to === b.to) && a.from !== a.to && b.from !== b.to

interface Stretch {
  ends: Ends
  route: readonly number[]
  /** Where it begins in the route. */
  at: number
}

const LEVEL = 0
const UPRIGHT = 1
/** A line that is nothing but one stretch, whichever way it leans. */
const WHOLE = 2

/** Lines by where they run, so that another one is only held against those near it. */
export class KnownLines {
  /** Of each kind, under a coordinate in steps of `NEAR`. */
  private readonly stretches = [LEVEL, UPRIGHT, WHOLE].map(() => new Map<number, Stretch[]>())

  add(route: readonly number[], ends: Ends): void {
    for (let at = 0; at + 3 < route.length; at += 2)
      for (let kind = LEVEL; kind <= WHOLE; kind++) {
        const place = placeOf(route, at, kind)
        if (place === undefined) continue
        const known = this.stretches[kind]!.get(place)
        if (known) known.push({ ends, route, at })
        else this.stretches[kind]!.set(place, [{ ends, route, at }])
      }
  }

  /** Whether one of them shares a stretch with this line that makes them look like one. */
  hide(route: readonly number[], ends: Ends): boolean {
    const isMistaken = (other: Stretch, at: number, kind: number) =>
      share(route, at, other, kind) && !mayJoin(other.ends, ends)
    for (let at = 0; at + 3 < route.length; at += 2)
      for (let kind = LEVEL; kind <= WHOLE; kind++) {
        const place = placeOf(route, at, kind)
        if (place === undefined) continue
        for (let near = place - 1; near <= place + 1; near++)
          if (this.stretches[kind]!.get(near)?.some(other => isMistaken(other, at, kind))) return true
      }
    return false
  }
}

function placeOf(route: readonly number[], at: number, kind: number): number | undefined {
  if (kind === WHOLE)
    return route.length === 4 ? Math.floor(Math.min(route[0]!, route[2]!) / NEAR) : undefined
  const [start, end] = [route[at + 1 - kind]!, route[at + 3 - kind]!]
  return Math.abs(end - start) < NEAR ? Math.floor(start / NEAR) : undefined
}

function share(a: readonly number[], i: number, { route: b, at: j }: Stretch, kind: number): boolean {
  if (kind === WHOLE) {
    const isAt = (i: number, j: number) => Math.hypot(a[i]! - b[j]!, a[i + 1]! - b[j + 1]!) < NEAR
    return (isAt(0, 0) && isAt(2, 2)) || (isAt(0, 2) && isAt(2, 0))
  }
  const place = a[i + 1 - kind]!
  if (Math.abs(b[j + 1 - kind]! - place) >= NEAR || Math.abs(b[j + 3 - kind]! - place) >= NEAR) return false
  const [a1, a2, b1, b2] = [a[i + kind]!, a[i + 2 + kind]!, b[j + kind]!, b[j + 2 + kind]!]
  return Math.min(Math.max(a1, a2), Math.max(b1, b2)) - Math.max(Math.min(a1, a2), Math.min(b1, b2)) > NEAR
}

/** How many lines pass one place at the most, where boxes stand in a row. Lines between neighbours need no room. */
export function mostPassing(lines: readonly Ends[], boxes: number): number {
  const changes = new Int32Array(boxes + 1)
  for (const { from, to } of lines) {
    changes[Math.min(from, to) + 1]!++
    changes[Math.max(from, to)]!--
  }
  let [now, most] = [0, 0]
  for (const change of changes) {
    now += change
    most = Math.max(most, now)
  }
  return most
}

export function withoutStraightPoints(points: readonly number[]): number[] {
  const kept: number[] = []
  for (let at = 0; at < points.length; at += 2) {
    const x = points[at]!
    const y = points[at + 1]!
    let last = kept.length - 2
    if (last >= 0 && x === kept[last] && y === kept[last + 1]) continue
    const isStraight =
      last >= 2 &&
      ((x === kept[last] && x === kept[last - 2]) || (y === kept[last + 1] && y === kept[last - 1]))
    if (!isStraight) last += 2
    kept[last] = x
    kept[last + 1] = y
  }
  return kept
}
