// A grid of horizontal and vertical stretches on which lines may run between boxes. The costs of these stretches keep
// lines away from boxes, groups and each other. A vertex is a point where two grid lines cross. A stretch connects two
// adjacent vertices, and has the same index as the left or upper one.

import { CoordinateSearchIndex } from './coordinateSearchIndex.ts'
import {
  BOX_TO_BEND_DISTANCE,
  type BoxPort,
  canShareRoute,
  isAtOtherMarker,
  type LineEnd,
  type LineEndBoxes,
  lineEndsOf,
  MAX_AXIS_ALIGNED_SLOPE,
  MIN_LINE_DISTANCE,
  PARALLEL_LINE_SPACING,
  type PlacedBox,
  type Rect,
} from './routes.ts'
import type { SpatialBoxIndex } from './spatialBoxIndex.ts'

const ARROW_ROOM = 11
/**
 * Extra cost of a port where an arrow has too little room. Routes make a detour of up to this length to avoid such a
 * port.
 */
const SHORT_ARROW_COST = 200
/** Width of a line, of the area outside of all boxes, and of the area in front of a port. */
const LINE_WIDTH = 6
const OUTER_CORRIDOR_WIDTH = 150
const PORT_CORRIDOR_WIDTH = 20
/** Maximum number of parallel grid lines (tracks): on each side of the drawing, and in a gap between boxes. */
const MAX_OUTER_TRACKS = 10
const MAX_TRACKS = 14
/** Narrower gaps between boxes have no grid line. */
const MIN_GAP = 5
/** Each vertex takes 14 bytes here, and 26 more if `AStarRouteFinder` is needed. */
const MAX_VERTICES = 1_000_000

export const BEND_COST = 32
const CROSSING_COST = 40
const TOUCHING_BEND_COST = 150
/** Cost of running on top of a line with the same start or the same end. */
const JOINED_COST = 5
/**
 * Cost of running on top of another line, or through a group that contains neither end of the line. To avoid that, a
 * line makes a detour of up to this length.
 */
export const LAST_RESORT_ROUTE_COST = 1200

/** Within this distance from a box, steps cost more. */
const CLOSE_DISTANCE = 10
const CLOSE_COST_FACTOR = 1.2
const IS_BLOCKED = 1
const IS_CLOSE = 2
/** The stretch runs through the title of a group. The title may have to move out of the way. */
const CROSSES_TITLE = 4
const IS_OCCUPIED = 8
/** Another line may cross one of the ends of the stretch. */
const IS_CROSSED = 16
/** The stretch crosses the border of a group. */
const CROSSES_BORDER = 32
const TITLE_COST = 60

/** Marks for the parts of the grid near a box or title. Everything up to the distance `room` gets the mark `value`. */
const BOX_MARKS = [
  { room: CLOSE_DISTANCE, value: IS_CLOSE },
  { room: 2, value: IS_BLOCKED },
]
const TITLE_MARKS = [{ room: 2, value: CROSSES_TITLE }]

/**
 * Lines that share a port pay as if they shared a stretch of this length. With a larger value, they make longer detours
 * to an unused port.
 */
const PORT_SHARING_LENGTH = 60

const FREE = 0
const SHARED = -1

/** Flags for a coordinate at which a box or group starts, and for one at which a box or group ends. */
const STARTS = 1
const ENDS = 2

/** Returns the coordinates at which boxes and groups start or end, in ascending order. */
function findSides(axis: 0 | 1, boxes: readonly PlacedBox[], groups: readonly PlacedBox[]) {
  const startsAndEnds: [starts: number[], ends: number[]] = [[], []]
  // Skip a value that equals one of the last two. Boxes in a row start at the same height, and icons with names below
  // them alternate between two heights.
  const add = (side: 0 | 1, at: number) => {
    const coordinates = startsAndEnds[side]
    if (coordinates[coordinates.length - 1] !== at && coordinates[coordinates.length - 2] !== at)
      coordinates.push(at)
  }
  for (const { area } of boxes) {
    add(0, area[axis])
    add(1, area[axis + 2]!)
  }
  // A line may run on either side of a group's border, so each border is a start and an end.
  for (const { area } of groups)
    for (const border of [area[axis], area[axis + 2]!]) {
      add(0, border)
      add(1, border)
    }
  const [starts, ends] = startsAndEnds.map(each => new Float64Array(each).sort()) as [
    Float64Array,
    Float64Array,
  ]
  const sides: number[] = []
  const kinds: number[] = []
  // The last side is always an end.
  for (let [start, end] = [0, 0]; end < ends.length; ) {
    const side = Math.min(starts[start] ?? Number.POSITIVE_INFINITY, ends[end]!)
    let kind = 0
    for (; start < starts.length && !(starts[start]! > side); start++) kind |= STARTS
    for (; end < ends.length && !(ends[end]! > side); end++) kind |= ENDS
    sides.push(side)
    kinds.push(kind)
  }
  return { sides, kinds }
}

/**
 * Returns the x or y coordinates at which lines may run: in the middle of gaps between boxes, outside of all boxes, and
 * at ports. Also returns the width of the corridor around each of them.
 */
function findGridLines(
  axis: 0 | 1,
  boxes: readonly PlacedBox[],
  groups: readonly PlacedBox[],
  ports: readonly Pick<BoxPort, 'x' | 'y' | 'dx'>[],
  maxTracks: number,
  maxOuterTracks: number,
): { lines: Float64Array; widths: number[] } {
  const { sides, kinds } = findSides(axis, boxes, groups)
  const portCoordinates: number[] = []
  for (const { x, y, dx } of ports) {
    if ((dx === 0) !== (axis === 0)) continue
    const at = axis === 0 ? x : y
    if (portCoordinates[portCoordinates.length - 1] !== at) portCoordinates.push(at)
  }
  const atPorts = new Float64Array(portCoordinates).sort()
  const coordinates: number[] = []
  const widths: number[] = []
  let nextPort = 0
  /** Width of the gap around the next port, or 0 if the port isn't in a gap. */
  let widthAtPort = 0
  const addPortsBefore = (end: number) => {
    for (; nextPort < atPorts.length && atPorts[nextPort]! < end; nextPort++) {
      if (atPorts[nextPort] === atPorts[nextPort + 1]) continue
      coordinates.push(atPorts[nextPort]!)
      widths.push(widthAtPort || PORT_CORRIDOR_WIDTH)
      widthAtPort = 0
    }
  }
  /** Adds a grid line, unless there is one at a port very close to it. Must be called in ascending order. */
  const add = (at: number, width: number) => {
    addPortsBefore(at - 2.99)
    if (atPorts[nextPort]! < at + 3) widthAtPort = Math.max(widthAtPort, width)
    else {
      coordinates.push(at)
      widths.push(width)
    }
  }
  const outerTracks = sides.length > 0 ? Math.min(MAX_OUTER_TRACKS, maxTracks, maxOuterTracks) : 0
  for (let track = outerTracks - 1; track >= 0; track--)
    add(sides[0]! - BOX_TO_BEND_DISTANCE - track * PARALLEL_LINE_SPACING, OUTER_CORRIDOR_WIDTH)
  // Whether this position is in a gap: a box or group ends before it, and another one starts after it.
  const isGap = (at: number) => (kinds[at - 1]! & ENDS) !== 0 && (kinds[at]! & STARTS) !== 0
  // If a gap is too narrow for a line, lines run on either side of it.
  const narrow: number[] = []
  for (let at = 1; at < sides.length; at++)
    if (sides[at]! - sides[at - 1]! < MIN_GAP && isGap(at)) narrow.push(at)
  for (const at of narrow) {
    kinds[at - 1]! |= STARTS
    kinds[at]! |= ENDS
  }
  for (let at = 1; at < sides.length; at++) {
    const from = sides[at - 1]!
    const to = sides[at]!
    if (to - from < MIN_GAP || !isGap(at)) continue
    const tracks = Math.min(
      maxTracks,
      1 + Math.max(0, Math.floor((to - from - 2 * BOX_TO_BEND_DISTANCE) / PARALLEL_LINE_SPACING)),
    )
    for (let track = 0; track < tracks; track++)
      add((from + to) / 2 + (track - (tracks - 1) / 2) * PARALLEL_LINE_SPACING, to - from)
  }
  for (let track = 0; track < outerTracks; track++)
    add(sides.at(-1)! + BOX_TO_BEND_DISTANCE + track * PARALLEL_LINE_SPACING, OUTER_CORRIDOR_WIDTH)
  addPortsBefore(Number.POSITIVE_INFINITY)
  return { lines: new Float64Array(coordinates), widths }
}

/**
 * Like `lowerBound`, but faster if `from` is close to the result. This function searches backward, the next one
 * forward.
 */
function searchBackward(lines: Float64Array, from: number, value: number): number {
  let at = from
  while (at > 0 && lines[at - 1]! >= value) at--
  return at
}

function searchForward(lines: Float64Array, from: number, value: number): number {
  let at = from
  while (lines[at]! < value) at++
  return at
}

/** The first point in front of a port where a line can turn. If possible, it leaves enough room for an arrow. */
export interface PortExitPoint {
  port: BoxPort
  column: number
  row: number
  vertex: number
  /** 0 if the line arrives there horizontally, 1 if vertically. */
  axis: 0 | 1
  /** Cost of the line from the port to this point, including the cost of the port itself. */
  baseCost: number
  /** Indices of the stretches between the port and this point. */
  stretches: readonly number[]
  /** Index of the next stretch in the same direction, or -1 at the end of the grid. */
  nextStretch: number
}

/** A port where one line can leave or enter its box, and what that costs. */
export interface PortCandidate {
  exit: PortExitPoint
  cost: number
}

export class RouteGrid {
  readonly xs: Float64Array
  readonly ys: Float64Array
  private readonly sortedXs: CoordinateSearchIndex
  private readonly sortedYs: CoordinateSearchIndex
  readonly columns: number
  /** Lines may run on top of each other, because they are spread later. */
  readonly shouldSpread: boolean
  private readonly boxes: SpatialBoxIndex<PlacedBox>
  private readonly groups: readonly PlacedBox[]
  /** Width of the corridor around each row, and around each column. */
  private readonly corridorWidths: readonly [readonly number[], readonly number[]]
  /**
   * The marks, such as `IS_BLOCKED`, of the stretch to the right of each vertex, and of the stretch below it. Without
   * marks, the cost of a stretch is its length.
   */
  readonly marks: readonly [Uint8Array, Uint8Array]
  /**
   * The number of the line that runs on each stretch, counted from 1. 0 means none, and -1 several lines. If lines are
   * spread later, this is the count of lines instead.
   */
  private readonly occupancy: readonly [Int32Array, Int32Array]
  private readonly lineEnds: LineEndBoxes[] = []
  /** The ends of lines that are diagonal from start to end. */
  private readonly diagonalEnds: LineEnd[] = []
  private readonly exits = new Map<readonly BoxPort[], (PortExitPoint | null)[]>()
  /** The line that a route is searched for, and a port at each of its ends. */
  private currentLine: LineEndBoxes = { from: -1, to: -1 }
  private currentPorts: readonly BoxPort[] = []
  /** For each group, whether it contains one of `currentPorts`. Undefined until it is needed. */
  private readonly containsCurrentPort: (boolean | undefined)[] = []
  /** The innermost group around each vertex, counted from 1; 0 for none. */
  private readonly groupAt: Int32Array

  /** `ports` must include all ports that are used later. Outer groups come before the groups inside them. */
  constructor(
    boxes: SpatialBoxIndex<PlacedBox>,
    groups: readonly PlacedBox[],
    ports: readonly Pick<BoxPort, 'x' | 'y' | 'dx'>[],
    titles: readonly Rect[],
    shouldSpread: boolean,
    /** Narrower gaps count as this wide, because they will be widened later. */
    minCorridorWidth: number,
    /** Number of lines that need a route. */
    lineCount = Number.POSITIVE_INFINITY,
  ) {
    this.shouldSpread = shouldSpread
    const linesWith = (maxTracks: number) =>
      ([0, 1] as const).map(axis => findGridLines(axis, boxes.all, groups, ports, maxTracks, lineCount))
    let [columnLines, rowLines] = linesWith(shouldSpread ? 1 : MAX_TRACKS)
    if (columnLines!.lines.length * rowLines!.lines.length > MAX_VERTICES)
      [columnLines, rowLines] = linesWith(1)
    let [xs, ys] = [columnLines!.lines, rowLines!.lines]
    const widened = (rooms: number[]) => rooms.map(room => Math.max(room, minCorridorWidth))
    this.corridorWidths = [widened(rowLines!.widths), widened(columnLines!.widths)]
    // If the grid is still too large, leave it empty. No line finds a route then.
    if (xs.length * ys.length > MAX_VERTICES) [xs, ys] = [new Float64Array(), new Float64Array()]
    this.xs = xs
    this.ys = ys
    this.sortedXs = new CoordinateSearchIndex(xs)
    this.sortedYs = new CoordinateSearchIndex(ys)
    this.columns = xs.length
    this.boxes = boxes
    this.groups = groups
    const count = xs.length * ys.length
    // All five arrays share one buffer, because creating five buffers takes longer than filling them.
    const cells = new ArrayBuffer(14 * count)
    this.occupancy = [new Int32Array(cells, 0, count), new Int32Array(cells, 4 * count, count)]
    this.groupAt = new Int32Array(cells, 8 * count, count)
    this.marks = [new Uint8Array(cells, 12 * count, count), new Uint8Array(cells, 13 * count, count)]
    for (const { area } of boxes.all) this.markRouteCostsNearRect(area, BOX_MARKS)
    for (const title of titles) this.markRouteCostsNearRect(title, TITLE_MARKS)
    groups.forEach(({ area: [left, top, right, bottom] }, group) => {
      const [firstX, lastX] = [this.sortedXs.lowerBound(left), this.sortedXs.lowerBound(right)]
      const [firstY, lastY] = [this.sortedYs.lowerBound(top), this.sortedYs.lowerBound(bottom)]
      for (let y = firstY; y < lastY; y++) {
        const row = y * this.columns
        this.groupAt.fill(group + 1, row + firstX, row + lastX)
        if (firstX > 0) this.marks[0][row + firstX - 1]! |= CROSSES_BORDER
        if (lastX > 0) this.marks[0][row + lastX - 1]! |= CROSSES_BORDER
      }
      for (const y of [firstY, lastY])
        if (y > 0)
          for (let x = firstX; x < lastX; x++) this.marks[1][(y - 1) * this.columns + x]! |= CROSSES_BORDER
    })
  }

  /** Marks all stretches that run through an area, or along it within a certain distance. */
  private markRouteCostsNearRect([left, top, right, bottom]: Rect, marksByDistance: typeof BOX_MARKS): void {
    const { xs, ys, columns } = this
    const [horizontal, vertical] = this.marks
    const startX = this.sortedXs.lowerBound(left)
    const startY = this.sortedYs.lowerBound(top)
    const endX = this.sortedXs.lowerBound(right)
    const endY = this.sortedYs.lowerBound(bottom)
    for (let index = 0; index < marksByDistance.length; index++) {
      const { room, value } = marksByDistance[index]!
      const lastY = searchForward(ys, endY, bottom + room)
      for (let y = searchBackward(ys, startY, top - room); y < lastY; y++)
        for (let x = Math.max(0, startX - 1); x < endX; x++) horizontal[y * columns + x]! |= value
      const firstX = searchBackward(xs, startX, left - room)
      const lastX = searchForward(xs, endX, right + room)
      for (let y = Math.max(0, startY - 1); y < endY; y++)
        for (let x = firstX; x < lastX; x++) vertical[y * columns + x]! |= value
    }
  }

  /**
   * Adds a line, so that later lines keep away from it. Returns whether it runs on top of another line, or false if
   * lines are spread later. Diagonal parts are ignored, except for the ends of a line that is diagonal
   * from start to end.
   */
  addLineAndCheckOverlap(points: readonly number[], ends: LineEndBoxes): boolean {
    this.lineEnds.push(ends)
    const id = this.lineEnds.length
    let isShared = false
    for (let at = 0; at + 3 < points.length; at += 2) {
      const w = Math.abs(points[at]! - points[at + 2]!)
      const h = Math.abs(points[at + 1]! - points[at + 3]!)
      if (Math.min(w, h) > MAX_AXIS_ALIGNED_SLOPE * Math.max(w, h)) {
        if (points.length === 4) this.diagonalEnds.push(...lineEndsOf(points, ends))
        continue
      }
      const isHorizontal = h < w
      const axis = isHorizontal ? 0 : 1
      const side = points[at + 1 - axis]!
      const otherSide = points[at + 3 - axis]!
      const start = points[at + axis]!
      const end = points[at + 2 + axis]!
      const coordinates = isHorizontal ? this.sortedXs : this.sortedYs
      const crossCoordinates = isHorizontal ? this.sortedYs : this.sortedXs
      const along = coordinates.values
      const across = crossCoordinates.values
      const step = isHorizontal ? 1 : this.columns
      const jump = isHorizontal ? this.columns : 1
      const occupancy = this.occupancy[axis]
      const ownMarks = this.marks[axis]
      const crossMarks = this.marks[1 - axis]!
      const low = Math.min(start, end)
      const high = Math.max(start, end)
      const first = Math.max(0, coordinates.lowerBound(low + 0.01) - 1)
      const nearest = Math.min(side, otherSide) - MIN_LINE_DISTANCE + 0.01
      const farthest = Math.max(side, otherSide) + MIN_LINE_DISTANCE
      for (let gridLine = crossCoordinates.lowerBound(nearest); across[gridLine]! < farthest; gridLine++)
        for (let index = first; index < along.length && along[index]! < high - 0.01; index++) {
          const stretch = index * step + gridLine * jump
          if (this.shouldSpread) occupancy[stretch]!++
          else {
            if (occupancy[stretch] === id) continue
            if (occupancy[stretch] !== FREE) isShared = true
            occupancy[stretch] = occupancy[stretch] === FREE ? id : SHARED
          }
          ownMarks[stretch]! |= IS_OCCUPIED
          crossMarks[stretch]! |= IS_CROSSED
          if (stretch >= jump) crossMarks[stretch - jump]! |= IS_CROSSED
        }
    }
    return isShared
  }

  /** Sets the line for which the costs of steps and ports are calculated from now on. */
  prepareCostsForLine(ends: LineEndBoxes, from: BoxPort, to: BoxPort): void {
    this.currentLine = ends
    this.currentPorts = [from, to]
    this.containsCurrentPort.length = 0
  }

  /**
   * Whether the current line starts or ends in this group. Group 0 is the area outside of all groups, where any line
   * may run.
   */
  private groupContainsLineEndpoint(groupNumber: number): boolean {
    if (groupNumber === 0) return true
    const cached = this.containsCurrentPort[groupNumber]
    if (cached !== undefined) return cached
    const { area } = this.groups[groupNumber - 1]!
    const isOwn = this.currentPorts.some(port => containsPort(area, port))
    this.containsCurrentPort[groupNumber] = isOwn
    return isOwn
  }

  /** Returns the cheapest port on each side of a box. `end` is 0 for the start of the current line, 1 for its end. */
  findCheapestPorts(ports: readonly BoxPort[], end: 0 | 1): PortCandidate[] {
    const candidates: PortCandidate[] = []
    let exits = this.exits.get(ports)
    if (!exits) {
      exits = []
      this.exits.set(ports, exits)
    }
    for (let at = 0; at < ports.length; at++) {
      const port = ports[at]!
      let side = 0
      while (side < candidates.length && !isOnSameSide(candidates[side]!.exit.port, port)) side++
      const cheapest = candidates[side]
      // No line uses the port that was found on this side, and the next ports on the side have higher costs.
      if (cheapest && cheapest.cost === cheapest.exit.baseCost) continue
      let exit = exits[at]
      if (exit === undefined) {
        exit = this.findPortExit(port)
        exits[at] = exit
      }
      if (!exit) continue
      let cost = exit.baseCost + (this.isAtMarkerOfDiagonalLine(port, end) ? LAST_RESORT_ROUTE_COST : 0)
      for (const stretch of exit.stretches)
        cost += this.lineSharingCost(
          this.occupancy[exit.axis][stretch]!,
          PORT_SHARING_LENGTH,
          PORT_CORRIDOR_WIDTH,
        )
      if (this.hasToTurnAtOtherLine(exit)) cost += BEND_COST
      if (!cheapest || cost < cheapest.cost) candidates[side] = { exit, cost }
    }
    return candidates
  }

  /**
   * Whether a line from this port has to turn at a point that an unrelated line uses. The two would look connected
   * there.
   */
  private hasToTurnAtOtherLine({ axis, vertex, nextStretch }: PortExitPoint): boolean {
    if (this.shouldSpread) return false
    const isUsed = (across: 0 | 1, stretch: number) =>
      this.lineSharingCost(this.occupancy[across][stretch] ?? FREE, 0, LINE_WIDTH) > JOINED_COST
    const isBlocked = nextStretch < 0 || (this.marks[axis][nextStretch]! & IS_BLOCKED) !== 0
    if (!isBlocked && !isUsed(axis, nextStretch)) return false
    return axis === 0
      ? isUsed(1, vertex) || isUsed(1, vertex - this.columns)
      : isUsed(0, vertex) || isUsed(0, vertex - 1)
  }

  private isAtMarkerOfDiagonalLine({ x, y }: BoxPort, end: 0 | 1): boolean {
    if (this.diagonalEnds.length === 0) return false
    const ownEnd = lineEndsOf([x, y], this.currentLine)[end]
    return this.diagonalEnds.some(other => isAtOtherMarker(ownEnd, other))
  }

  private findPortExit(port: BoxPort): PortExitPoint | null {
    const { groupAt } = this
    const { x, y, dx, dy, cost = 0 } = port
    const axis = dx === 0 ? 1 : 0
    const coordinates = axis === 0 ? this.sortedXs : this.sortedYs
    const along = coordinates.values
    const at = axis === 0 ? x : y
    const direction = axis === 0 ? dx : dy
    const step = axis === 0 ? 1 : this.columns
    const line =
      axis === 0 ? this.sortedYs.lowerBound(y - 0.001) * this.columns : this.sortedXs.lowerBound(x - 0.001)
    let ahead =
      coordinates.lowerBound(direction > 0 ? at + MIN_GAP / 2 : at - MIN_GAP / 2) - (direction > 0 ? 0 : 1)
    if (ahead < 0 || ahead >= along.length) return null
    if (this.isPortBlocked(port, axis === 0 ? along[ahead]! : x, axis === 0 ? y : along[ahead]!)) return null
    const stretchBefore = (index: number) => line + (direction > 0 ? index - 1 : index) * step
    const stretches = ahead > 0 ? [stretchBefore(ahead)] : []
    while (Math.abs(along[ahead]! - at) < ARROW_ROOM) {
      const next = ahead + direction
      if (next < 0 || next >= along.length || this.marks[axis][stretchBefore(next)]! & IS_BLOCKED) break
      const group = this.groups[groupAt[line + next * step]! - 1]
      if (group && !containsPort(group.area, port)) break
      ahead = next
      stretches.push(stretchBefore(ahead))
    }
    const next = ahead + direction
    const room = Math.abs(along[ahead]! - at)
    const vertex = line + ahead * step
    const column = vertex % this.columns
    return {
      port,
      column,
      row: (vertex - column) / this.columns,
      vertex,
      axis,
      baseCost: cost + room + (room < ARROW_ROOM ? SHORT_ARROW_COST : 0),
      stretches,
      nextStretch: next >= 0 && next < along.length ? stretchBefore(next) : -1,
    }
  }

  /** Whether a different box is between a port and the first point where a line can turn. */
  private isPortBlocked({ x, y }: BoxPort, toX: number, toY: number): boolean {
    const left = Math.min(x, toX)
    const right = Math.max(x, toX)
    const top = Math.min(y, toY)
    const bottom = Math.max(y, toY)
    const near = this.boxes.boxesTouching(left, top, right, bottom)
    for (let index = 0; index < near.length; index++) {
      const { area } = near[index]!
      if (intersects(area, left, top, right, bottom) && !intersects(area, x, y, x, y)) return true
    }
    return false
  }

  /** Returns the vertex next to the port's exit, in the direction of the box. */
  nextVertexTowardsBox({ vertex, port: { dx, dy } }: PortExitPoint): number {
    return vertex - dx - dy * this.columns
  }

  private lineSharingCost(occupancy: number, length: number, corridorWidth: number): number {
    if (occupancy === FREE) return 0
    if (this.shouldSpread) {
      const usedFraction = (occupancy * LINE_WIDTH) / corridorWidth
      return length * usedFraction ** 2 * (usedFraction >= 1 ? 4 : 1)
    }
    return occupancy !== SHARED && canShareRoute(this.lineEnds[occupancy - 1]!, this.currentLine)
      ? JOINED_COST
      : LAST_RESORT_ROUTE_COST
  }

  /**
   * Returns the cost of a step to the next vertex of a row or column. It is infinite through a box, and at least
   * `LAST_RESORT_ROUTE_COST` where the line would be misleading.
   */
  stepCost(vertex: number, nextVertex: number, axis: number, gridLineIndex: number, length: number): number {
    const stretch = Math.min(vertex, nextVertex)
    const mark = this.marks[axis]![stretch]!
    if (mark === 0) return length
    if (mark & IS_BLOCKED) return Number.POSITIVE_INFINITY
    let cost = mark & IS_CLOSE ? length * CLOSE_COST_FACTOR : length
    if (mark & CROSSES_TITLE) cost += TITLE_COST
    if (mark & IS_OCCUPIED)
      cost += this.lineSharingCost(
        this.occupancy[axis]![stretch]!,
        length,
        this.corridorWidths[axis]![gridLineIndex]!,
      )
    if (mark & IS_CROSSED) {
      const across = this.occupancy[1 - axis]!
      const jump = axis === 0 ? this.columns : 1
      if (across[nextVertex] !== FREE && nextVertex >= jump && across[nextVertex - jump] !== FREE)
        cost += CROSSING_COST
    }
    if (mark & CROSSES_BORDER) {
      const group = this.groupAt[nextVertex]!
      if (group !== this.groupAt[vertex] && !this.groupContainsLineEndpoint(group))
        cost += LAST_RESORT_ROUTE_COST
    }
    return cost
  }

  /** A bend costs more at a point where the line meets another one, because the two would look connected. */
  bendCost(vertex: number): number {
    if (this.shouldSpread) return BEND_COST
    const [horizontal, vertical] = this.occupancy
    const isOccupied =
      horizontal[vertex] ||
      vertical[vertex] ||
      // Another line turns here, from the left to the top.
      (horizontal[vertex - 1] && vertical[vertex - this.columns])
    return isOccupied ? BEND_COST + TOUCHING_BEND_COST : BEND_COST
  }
}

const intersects = (box: Rect, left: number, top: number, right: number, bottom: number) =>
  left < box[2] - 1 && right > box[0] + 1 && top < box[3] - 1 && bottom > box[1] + 1

const isOnSameSide = (a: BoxPort, b: BoxPort) => a.dx === b.dx && a.dy === b.dy

const containsPort = ([left, top, right, bottom]: Rect, { x, y }: BoxPort) =>
  x > left + 1 && x < right - 1 && y > top + 1 && y < bottom - 1
