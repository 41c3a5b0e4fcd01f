// Shared by diagrams that place their boxes first and connect them afterwards: where lines may leave a box, and when
// two lines look like one.

export type Rect = readonly [left: number, top: number, right: number, bottom: number]

/** A box or group that lines have to avoid. */
export interface PlacedBox {
  area: Rect
}

/** A point where a line may leave a box, and the direction in which it does. */
export interface BoxPort {
  x: number
  y: number
  dx: number
  dy: number
  /** Extra cost of using this port. Routes to other ports are preferred unless they are longer by more than this. */
  cost?: number
  /** How far a line may move away from the port along the side of the box. */
  slack?: number
}

/** Distance between two ports on the same side. */
const PORT_GAP = 14
const PORT_MARGIN = 8

const PORT_SHIFTS = [0, PORT_GAP, -PORT_GAP]

/**
 * Returns a port in the middle of each side of a box. Adds ports next to them, unless lines are spread over the sides
 * later.
 */
export function createBoxPorts([left, top, right, bottom]: Rect, hasOnePortPerSide = false): BoxPort[] {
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
  return hasOnePortPerSide ? middles : middles.flatMap(withAdjacentPorts)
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

/** Calls `portsOf` only once for each box, because all lines at a box share its ports. */
export function memoizePerBox<Box, Ports>(portsOf: (box: Box) => Ports): (box: Box) => Ports {
  const portsByBox = new Map<Box, Ports>()
  return box => {
    let ports = portsByBox.get(box)
    if (ports === undefined) {
      ports = portsOf(box)
      portsByBox.set(box, ports)
    }
    return ports
  }
}

const WALL_THICKNESS = 100

/** Returns four areas around the given one that keep lines inside it. */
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

/** The kinds of markers at both ends of a line. 0 means none, 1 an arrowhead. Other kinds have other numbers. */
export type LineMarkers = readonly [atStart: number, atEnd: number]

/**
 * The boxes that a line connects, identified by any numbers. `canShareRoute` decides which lines may
 * share a part of their route.
 */
export interface LineEndBoxes {
  from: number
  to: number
  /** Lines with different markers never share an end. Default: only an arrowhead at the end. */
  markers?: LineMarkers | undefined
}

/** Distance between two lines, and distance between a box and the first bend behind an arrow. */
export const PARALLEL_LINE_SPACING = 8
export const BOX_TO_BEND_DISTANCE = 14
/** Minimum distance between two different markers, and between a marker and a line without one. */
export const MARKER_DISTANCE = 7
export const MARKER_TO_LINE_DISTANCE = 4
/** Lines closer than this look like one. */
export const MIN_LINE_DISTANCE = 6
/** A line with at most this slope counts as horizontal or vertical. */
export const MAX_AXIS_ALIGNED_SLOPE = 0.1

const DEFAULT_MARKERS: LineMarkers = [0, 1]

/**
 * Whether two lines may share a part of their route, because they have the same start or the same end, but not both,
 * and the same marker there. Loops may not, because the other line couldn't be told apart from them.
 */
export function canShareRoute(a: LineEndBoxes, b: LineEndBoxes): boolean {
  const haveSameStart = a.from === b.from
  if (haveSameStart === (a.to === b.to) || a.from === a.to || b.from === b.to) return false
  const end = haveSameStart ? 0 : 1
  return (a.markers ?? DEFAULT_MARKERS)[end] === (b.markers ?? DEFAULT_MARKERS)[end]
}

/** The point where a line starts or ends, its box there, and the kind of its marker. */
export interface LineEnd {
  x: number
  y: number
  box: number
  marker: number
}

export function lineEndsOf(
  route: readonly number[],
  { from, to, markers = DEFAULT_MARKERS }: LineEndBoxes,
): [LineEnd, LineEnd] {
  return [
    { x: route[0]!, y: route[1]!, box: from, marker: markers[0] },
    { x: route.at(-2)!, y: route.at(-1)!, box: to, marker: markers[1] },
  ]
}

/** Whether two lines end at the same point of a box, but with different markers. Only one marker would be visible. */
export const isAtOtherMarker = (a: LineEnd, b: LineEnd) =>
  a.box === b.box &&
  a.marker !== b.marker &&
  Math.abs(a.x - b.x) < MIN_LINE_DISTANCE &&
  Math.abs(a.y - b.y) < MIN_LINE_DISTANCE

interface Stretch {
  ends: LineEndBoxes
  route: readonly number[]
  /** Index in `route` at which the coordinates of the stretch begin. */
  at: number
}

const HORIZONTAL = 0
const VERTICAL = 1
/** A line that consists of a single stretch, in any direction. */
const SINGLE_STRETCH = 2

/** Stores lines by their position, so that a new line is only compared with lines near it. */
export class LineOverlapIndex {
  /** The stretches of each kind, grouped by their coordinate in steps of `MIN_LINE_DISTANCE`. */
  private readonly stretches = [HORIZONTAL, VERTICAL, SINGLE_STRETCH].map(() => new Map<number, Stretch[]>())
  private readonly lineEnds: LineEnd[] = []
  /** The points where lines turn. If two lines turned at the same point, each would seem to continue as the other. */
  private readonly bends: { ends: LineEndBoxes; x: number; y: number }[] = []

  add(route: readonly number[], ends: LineEndBoxes): void {
    this.lineEnds.push(...lineEndsOf(route, ends))
    for (let at = 2; at + 3 < route.length; at += 2)
      this.bends.push({ ends, x: route[at]!, y: route[at + 1]! })
    for (let at = 0; at + 3 < route.length; at += 2)
      for (let kind = HORIZONTAL; kind <= SINGLE_STRETCH; kind++) {
        const bucket = bucketOf(route, at, kind)
        if (bucket === undefined) continue
        const stretchesInBucket = this.stretches[kind]!.get(bucket)
        if (stretchesInBucket) stretchesInBucket.push({ ends, route, at })
        else this.stretches[kind]!.set(bucket, [{ ends, route, at }])
      }
  }

  /** Whether this line and a stored one look like one line, or seem to have the same marker. */
  hasOverlapWith(route: readonly number[], ends: LineEndBoxes): boolean {
    const ownEnds = lineEndsOf(route, ends)
    if (this.lineEnds.some(other => ownEnds.some(end => isAtOtherMarker(end, other)))) return true
    const isBendAt = (at: number) =>
      this.bends.some(
        bend =>
          Math.abs(bend.x - route[at]!) < MIN_LINE_DISTANCE &&
          Math.abs(bend.y - route[at + 1]!) < MIN_LINE_DISTANCE &&
          !canShareRoute(bend.ends, ends),
      )
    for (let at = 2; at + 3 < route.length; at += 2) if (isBendAt(at)) return true
    const looksMerged = (other: Stretch, at: number, kind: number) =>
      overlaps(route, at, other, kind) && !canShareRoute(other.ends, ends)
    for (let at = 0; at + 3 < route.length; at += 2)
      for (let kind = HORIZONTAL; kind <= SINGLE_STRETCH; kind++) {
        const bucket = bucketOf(route, at, kind)
        if (bucket === undefined) continue
        for (let near = bucket - 1; near <= bucket + 1; near++)
          if (this.stretches[kind]!.get(near)?.some(other => looksMerged(other, at, kind))) return true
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
  const coordinate = a[i + 1 - kind]!
  if (
    Math.abs(b[j + 1 - kind]! - coordinate) >= MIN_LINE_DISTANCE ||
    Math.abs(b[j + 3 - kind]! - coordinate) >= MIN_LINE_DISTANCE
  )
    return false
  const [a1, a2, b1, b2] = [a[i + kind]!, a[i + 2 + kind]!, b[j + kind]!, b[j + 2 + kind]!]
  return (
    Math.min(Math.max(a1, a2), Math.max(b1, b2)) - Math.max(Math.min(a1, a2), Math.min(b1, b2)) >
    MIN_LINE_DISTANCE
  )
}

/**
 * Returns how many lines run side by side at the busiest point of a row of boxes. Lines between neighbors don't count,
 * because they need no extra room.
 */
export function maxParallelLinesInRow(lines: readonly LineEndBoxes[], boxCount: number): number {
  const changes = new Int32Array(boxCount + 1)
  for (const { from, to } of lines) {
    changes[Math.min(from, to) + 1]!++
    changes[Math.max(from, to)]!--
  }
  let [count, max] = [0, 0]
  for (const change of changes) {
    count += change
    max = Math.max(max, count)
  }
  return max
}

export function removeCollinearPoints(points: readonly number[]): number[] {
  const simplified: number[] = []
  for (let at = 0; at < points.length; at += 2) {
    const x = points[at]!
    const y = points[at + 1]!
    let last = simplified.length - 2
    if (last >= 0 && x === simplified[last] && y === simplified[last + 1]) continue
    const isStraight =
      last >= 2 &&
      ((x === simplified[last] && x === simplified[last - 2]) ||
        (y === simplified[last + 1] && y === simplified[last - 1]))
    if (!isStraight) last += 2
    simplified[last] = x
    simplified[last + 1] = y
  }
  return simplified
}
