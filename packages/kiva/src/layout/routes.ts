// What lines between boxes are made of, for diagrams that place their boxes first and join them afterwards: where they
// may leave a box, and when two of them can be mistaken for one.

export type Rect = readonly [left: number, top: number, right: number, bottom: number]

/** A box or a group that lines keep off. */
export interface PlacedBox {
  area: Rect
}

/** A place where a line may leave a box, and the direction in which it does. */
export interface BoxPort {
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
const PORT_GAP = 14
const PORT_MARGIN = 8

const PORT_SHIFTS = [0, PORT_GAP, -PORT_GAP]

/** In the middle of each side of a box, and beside it unless lines are spread there afterwards. */
export function createBoxPorts([left, top, right, bottom]: Rect, willSpread = false): BoxPort[] {
  const x = (left + right) / 2
  const y = (top + bottom) / 2
  const across = Math.max(0, (right - left) / 2 - PORT_MARGIN)
  const down = Math.max(0, (bottom - top) / 2 - PORT_MARGIN)
  const middles = [
    { x, y: top, dx: 0, dy: -1, cost: 0, slack: across },
    { x: left, y, dx: -1, dy: 0, cost: 0, slack: down },
    { x, y: bottom, dx: 0, dy: 1, cost: 0, slack: across },
    { x: right, y, dx: 1, dy: 0, cost: 0, slack: down },
  ]
  return willSpread ? middles : middles.flatMap(withAdjacentPorts)
}

function withAdjacentPorts(port: BoxPort & { slack: number }): BoxPort[] {
  const ports: BoxPort[] = []
  for (const shift of PORT_SHIFTS) {
    const cost = Math.abs(shift)
    const slack = port.slack - cost
    if (slack < 0) continue
    const { dx, dy } = port
    ports.push({ x: port.x + shift * Math.abs(dy), y: port.y + shift * Math.abs(dx), dx, dy, cost, slack })
  }
  return ports
}

/** Lines at one box share its doors, so that these are looked at once. */
export function memoizePerBox<Box, Ports>(portsOf: (box: Box) => Ports): (box: Box) => Ports {
  const known = new Map<Box, Ports>()
  return box => {
    let ports = known.get(box)
    if (ports === undefined) {
      ports = portsOf(box)
      known.set(box, ports)
    }
    return ports
  }
}

const WALL_THICKNESS = 100

/** What keeps lines within an area. */
export function createWallsAround([left, top, right, bottom]: Rect): Rect[] {
  const [outerLeft, outerTop, outerRight, outerBottom] = [
    left - WALL_THICKNESS,
    top - WALL_THICKNESS,
    right + WALL_THICKNESS,
    bottom + WALL_THICKNESS,
  ]
  return [
    [outerLeft, outerTop, left, outerBottom],
    [outerLeft, outerTop, outerRight, top],
    [right, outerTop, outerRight, outerBottom],
    [outerLeft, bottom, outerRight, outerBottom],
  ]
}

/** What a line joins, by any numbers. Lines with the same start, or the same end, may part or join on their way. */
export interface LineEndBoxes {
  from: number
  to: number
}

/** Between lines, and from a box to the first bend behind an arrow. */
export const LINE_SPACING = 8
export const BOX_TO_BEND_DISTANCE = 14
/** Lines nearer than this look like one. */
export const MIN_LINE_DISTANCE = 6
/** A line that leans no more than this is as good as level or upright. */
export const MAX_AXIS_ALIGNED_SLOPE = 0.1

/** Whether two lines may part or join on their way. From what leads back to its start, none can be told. */
export const canShareRoute = (a: LineEndBoxes, b: LineEndBoxes) =>
  (a.from === b.from) !== (a.to === b.to) && a.from !== a.to && b.from !== b.to

interface Stretch {
  ends: LineEndBoxes
  route: readonly number[]
  /** Where it begins in the route. */
  at: number
}

const HORIZONTAL = 0
const VERTICAL = 1
/** A line that is nothing but one stretch, whichever way it leans. */
const SINGLE_STRETCH = 2

/** Lines by where they run, so that another one is only held against those near it. */
export class LineOverlapIndex {
  /** Of each kind, under a coordinate in steps of `MIN_LINE_DISTANCE`. */
  private readonly stretches = [HORIZONTAL, VERTICAL, SINGLE_STRETCH].map(() => new Map<number, Stretch[]>())

  add(route: readonly number[], ends: LineEndBoxes): void {
    for (let at = 0; at + 3 < route.length; at += 2)
      for (let kind = HORIZONTAL; kind <= SINGLE_STRETCH; kind++) {
        const place = bucketOf(route, at, kind)
        if (place === undefined) continue
        const known = this.stretches[kind]!.get(place)
        if (known) known.push({ ends, route, at })
        else this.stretches[kind]!.set(place, [{ ends, route, at }])
      }
  }

  /** Whether one of them shares a stretch with this line that makes them look like one. */
  hasOverlapWith(route: readonly number[], ends: LineEndBoxes): boolean {
    const isMistaken = (other: Stretch, at: number, kind: number) =>
      overlaps(route, at, other, kind) && !canShareRoute(other.ends, ends)
    for (let at = 0; at + 3 < route.length; at += 2)
      for (let kind = HORIZONTAL; kind <= SINGLE_STRETCH; kind++) {
        const place = bucketOf(route, at, kind)
        if (place === undefined) continue
        for (let near = place - 1; near <= place + 1; near++)
          if (this.stretches[kind]!.get(near)?.some(other => isMistaken(other, at, kind))) return true
      }
    return false
  }
}

function bucketOf(route: readonly number[], at: number, kind: number): number | undefined {
  if (kind === SINGLE_STRETCH)
    return route.length === 4 ? Math.floor(Math.min(route[0]!, route[2]!) / MIN_LINE_DISTANCE) : undefined
  const [start, end] = [route[at + 1 - kind]!, route[at + 3 - kind]!]
  return Math.abs(end - start) < MIN_LINE_DISTANCE ? Math.floor(start / MIN_LINE_DISTANCE) : undefined
}

function overlaps(a: readonly number[], i: number, { route: b, at: j }: Stretch, kind: number): boolean {
  if (kind === SINGLE_STRETCH) {
    const isAt = (i: number, j: number) =>
      Math.hypot(a[i]! - b[j]!, a[i + 1]! - b[j + 1]!) < MIN_LINE_DISTANCE
    return (isAt(0, 0) && isAt(2, 2)) || (isAt(0, 2) && isAt(2, 0))
  }
  const place = a[i + 1 - kind]!
  if (
    Math.abs(b[j + 1 - kind]! - place) >= MIN_LINE_DISTANCE ||
    Math.abs(b[j + 3 - kind]! - place) >= MIN_LINE_DISTANCE
  )
    return false
  const [a1, a2, b1, b2] = [a[i + kind]!, a[i + 2 + kind]!, b[j + kind]!, b[j + 2 + kind]!]
  return (
    Math.min(Math.max(a1, a2), Math.max(b1, b2)) - Math.max(Math.min(a1, a2), Math.min(b1, b2)) >
    MIN_LINE_DISTANCE
  )
}

/** How many lines pass one place at the most, where boxes stand in a row. Lines between neighbours need no room. */
export function maxLinesPassingOnePoint(lines: readonly LineEndBoxes[], boxCount: number): number {
  const changes = new Int32Array(boxCount + 1)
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

export function removeCollinearPoints(points: readonly number[]): number[] {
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
