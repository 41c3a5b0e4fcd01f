// Moves lines apart that run on top of each other in the same gap between boxes. Their order avoids unnecessary
// crossings.

import {
  BOX_TO_BEND_DISTANCE,
  canShareRoute,
  type LineEnd,
  type LineEndBoxes,
  lineEndsOf,
  MARKER_DISTANCE,
  MARKER_TO_LINE_DISTANCE,
  MAX_AXIS_ALIGNED_SLOPE,
  PARALLEL_LINE_SPACING,
  type PlacedBox,
  type Rect,
} from './routes.ts'
import type { SpatialBoxIndex } from './spatialBoxIndex.ts'

type Range = readonly [min: number, max: number]

export interface LineToSpread extends LineEndBoxes {
  /** The route: x and y of each point in turn, connected by horizontal and vertical stretches. */
  route: readonly number[]
  /** The ranges along the sides of the boxes in which the line may start and end. */
  endRanges: readonly [start: Range, end: Range]
}

/** A line that keeps its route. */
export interface FixedLine {
  points: readonly number[]
  ends: LineEndBoxes
}

/** Minimum distance between a line and a box or border that it passes. */
const MIN_BOX_DISTANCE = 5
/** A line that overlaps a box by this much still counts as running past it. */
const TOUCH_TOLERANCE = 1
/** Lines never move further than this from their original route, however wide the corridor is. */
const MAX_SHIFT = 80
/** Distance between lines, and the smaller distances that are tried if there isn't enough room. */
const LINE_DISTANCES = [PARALLEL_LINE_SPACING, 6, 5, 4, 3, 2.6]
/** If lines would be closer than this, those that may join run on top of each other instead. */
const JOIN_DISTANCE = 5
/** Lines closer than this look like one. */
const MERGED_DISTANCE = 3

/**
 * The coordinate in which a stretch can be moved: 0 for the x of vertical stretches, 1 for the y of horizontal ones.
 */
type Axis = 0 | 1

interface Stretch {
  /** Index of the line, or -1 for a line that keeps its route. */
  line: number
  /** Index of the stretch's first coordinate in the route. */
  at: number
  /** The original position of the stretch, and the range in which it may move. */
  original: number
  min: number
  max: number
  /** Start and end of the stretch along its own direction. */
  low: number
  high: number
  /** The ends of the line that belong to this stretch. */
  lineEnds: readonly LineEnd[]
}

/**
 * Spreads `lines`, and keeps `fixed` lines where they are. `isShared` marks lines that are still too close to others.
 */
export function spreadLines(
  lines: readonly LineToSpread[],
  fixed: readonly FixedLine[],
  boxes: SpatialBoxIndex<PlacedBox>,
  groups: SpatialBoxIndex<PlacedBox>,
): { points: readonly number[]; isShared: boolean }[] {
  const routes = lines.map(({ route }) => [...route])
  const shared = new Set<number>()
  for (const axis of [0, 1] as const) {
    const stretches: Stretch[] = []
    routes.forEach((route, line) => {
      for (let at = 0; at + 3 < route.length; at += 2) {
        if (route[at + axis] !== route[at + 2 + axis]) continue
        const stretch = stretchAt(route, at, axis, line, lines[line]!)
        limitRange(stretch, axis, lines[line]!, boxes, groups)
        stretches.push(stretch)
      }
    })
    for (const { points: route, ends } of fixed)
      for (let at = 0; at + 3 < route.length; at += 2) {
        const lean = route[at + 2 + axis]! - route[at + axis]!
        if (Math.abs(lean) > MAX_AXIS_ALIGNED_SLOPE * Math.abs(route[at + 3 - axis]! - route[at + 1 - axis]!))
          continue
        const stretch = stretchAt(route, at, axis, -1, ends)
        stretch.original += lean / 2
        stretch.min = stretch.original
        stretch.max = stretch.original
        stretches.push(stretch)
      }
    const ordered = sortStretches(stretches, axis, lines)
    const { positions, distances } = choosePositions(ordered, lines)
    separateMerged(ordered, positions, distances, lines)
    ordered.forEach(({ line, at }, index) => {
      if (line < 0) return
      if (distances[index]! < JOIN_DISTANCE) shared.add(line)
      routes[line]![at + axis] = positions[index]!
      routes[line]![at + 2 + axis] = positions[index]!
    })
  }
  return routes.map((points, line) => ({ points, isShared: shared.has(line) }))
}

function stretchAt(
  route: readonly number[],
  at: number,
  axis: Axis,
  line: number,
  ends: LineEndBoxes,
): Stretch {
  const position = route[at + axis]!
  const [isFirst, isLast] = [at === 0, at === route.length - 4]
  const from = route[at + 1 - axis]!
  const to = route[at + 3 - axis]!
  return {
    line,
    at,
    original: position,
    min: position,
    max: position,
    low: Math.min(from, to),
    high: Math.max(from, to),
    lineEnds: isFirst || isLast ? lineEndsOf(route, ends).slice(isFirst ? 0 : 1, isLast ? 2 : 1) : [],
  }
}

/**
 * Limits the stretch to the space between the boxes and borders on both sides. The ends of a line must also stay on the
 * sides of their boxes.
 */
function limitRange(
  stretch: Stretch,
  axis: Axis,
  { route, endRanges }: LineToSpread,
  boxes: SpatialBoxIndex<PlacedBox>,
  groups: SpatialBoxIndex<PlacedBox>,
): void {
  const { original, at } = stretch
  stretch.min -= MAX_SHIFT
  stretch.max += MAX_SHIFT
  const isEnd = at === 0 || at === route.length - 4
  const nearBoxes = areasNear(stretch, axis, boxes)
  for (let index = 0; index < nearBoxes.length; index++) {
    const box = nearBoxes[index]!.area
    if (!runsPast(stretch, axis, box, isEnd)) continue
    if (box[axis]! > original - TOUCH_TOLERANCE)
      stretch.max = Math.min(stretch.max, Math.max(original, box[axis]!))
    else keepOnSameSideOf(stretch, Math.min(original, box[axis + 2]!))
  }
  const nearGroups = areasNear(stretch, axis, groups)
  for (let index = 0; index < nearGroups.length; index++) {
    const group = nearGroups[index]!.area
    if (!runsPast(stretch, axis, group, isEnd)) continue
    keepOnSameSideOf(stretch, group[axis]!)
    keepOnSameSideOf(stretch, group[axis + 2]!)
  }
  let { min, max } = stretch
  // An arrow needs room before the next bend.
  const isNextToEnd = at === 2 || at === route.length - 6
  const room = Math.min(isNextToEnd ? BOX_TO_BEND_DISTANCE : MIN_BOX_DISTANCE, (max - min) / 4)
  min = Math.min(original, min + room)
  max = Math.max(original, max - room)
  if (at === 0) {
    min = Math.max(min, endRanges[0][0])
    max = Math.min(max, endRanges[0][1])
  }
  if (at === route.length - 4) {
    min = Math.max(min, endRanges[1][0])
    max = Math.min(max, endRanges[1][1])
  }
  stretch.min = Math.min(min, max)
  stretch.max = max
}

const areasNear = ({ low, high, min, max }: Stretch, axis: Axis, areas: SpatialBoxIndex<PlacedBox>) =>
  axis === 0 ? areas.boxesTouching(min, low, max, high) : areas.boxesTouching(low, min, high, max)

/**
 * Whether the stretch runs past this area, or ends just before it. For the first and last stretch of a line (`isEnd`),
 * the box at its end doesn't count.
 */
const runsPast = ({ low, high }: Stretch, axis: Axis, area: Rect, isEnd: boolean) => {
  const room = isEnd ? -1 : 1
  return area[1 - axis]! < high + room && area[3 - axis]! > low - room
}

function keepOnSameSideOf(stretch: Stretch, side: number): void {
  if (side <= stretch.original) stretch.min = Math.max(stretch.min, side)
  else stretch.max = Math.min(stretch.max, side)
}

/** Whether two stretches could end up side by side. */
const canMeet = (a: Stretch, b: Stretch) =>
  a.low < b.high + MIN_BOX_DISTANCE &&
  b.low < a.high + MIN_BOX_DISTANCE &&
  a.min < b.max + PARALLEL_LINE_SPACING &&
  b.min < a.max + PARALLEL_LINE_SPACING

/**
 * Sorts the stretches by position. Stretches at the same position are sorted so that their lines cross as little as
 * possible.
 */
function sortStretches(stretches: Stretch[], axis: Axis, lines: readonly LineToSpread[]): Stretch[] {
  stretches.sort((a, b) => a.original - b.original || a.line - b.line)
  const ordered: Stretch[] = []
  /** Index of the first stretch with the same original position. */
  let first = 0
  for (const stretch of stretches) {
    if (ordered[first]?.original !== stretch.original) first = ordered.length
    let index = first
    while (index < ordered.length && !isBefore(stretch, ordered[index]!, axis, lines)) index++
    if (index === ordered.length) ordered.push(stretch)
    else ordered.splice(index, 0, stretch)
  }
  return ordered
}

/**
 * Finds the earlier stretches in the same gap. Those of stretch i are in `before`, from `starts[i]` up to `starts[i +
 * 1]`.
 */
function neighborsBefore(ordered: readonly Stretch[]): { before: readonly number[]; starts: Int32Array } {
  const before: number[] = []
  const starts = new Int32Array(ordered.length + 1)
  /** For each stretch, the furthest position that any stretch up to it can reach. */
  const reach = new Float64Array(ordered.length)
  for (let index = 0; index < ordered.length; index++) {
    const stretch = ordered[index]!
    const { original, min, max } = stretch
    for (let at = index - 1; at >= 0 && min < reach[at]! + PARALLEL_LINE_SPACING; at--) {
      const other = ordered[at]!
      if (original - other.original > 2 * MAX_SHIFT) break
      if (canMeet(stretch, other)) before.push(at)
    }
    reach[index] = index > 0 ? Math.max(reach[index - 1]!, max) : max
    starts[index + 1] = before.length
  }
  return { before, starts }
}

/**
 * Keeps the stretches as far apart as the room allows, and places each of them in the middle of the range that remains
 * for it.
 */
function choosePositions(
  ordered: readonly Stretch[],
  lines: readonly LineToSpread[],
): { positions: Float64Array; distances: Float64Array } {
  const { before, starts } = neighborsBefore(ordered)
  const count = ordered.length
  /** The distance that each stretch keeps from its neighbors, and the gap between each pair of neighbors. */
  const distances = new Float64Array(count).fill(PARALLEL_LINE_SPACING)
  const gaps = new Float64Array(before.length)
  /** The first and the last possible position of each stretch, with room for its neighbors on both sides. */
  const firsts = new Float64Array(count)
  const lasts = new Float64Array(count)
  const gapBetween = (a: number, b: number) => {
    const apart = Math.min(distances[a]!, distances[b]!)
    if (apart >= JOIN_DISTANCE) return apart
    const [line, other] = [ordered[a]!.line, ordered[b]!.line]
    return line >= 0 && other >= 0 && canShareRoute(lines[line]!, lines[other]!) ? 0 : apart
  }
  let isTight = true
  for (let step = 0; isTight && step < LINE_DISTANCES.length; step++) {
    for (let index = 0; index < count; index++)
      if (firsts[index]! > lasts[index]! + 0.01) distances[index] = LINE_DISTANCES[step]!
    for (let index = 0; index < count; index++) {
      let first = ordered[index]!.min
      for (let at = starts[index]!; at < starts[index + 1]!; at++) {
        const gap = gapBetween(before[at]!, index)
        gaps[at] = gap
        first = Math.max(first, firsts[before[at]!]! + gap)
      }
      firsts[index] = first
      lasts[index] = ordered[index]!.max
    }
    isTight = false
    for (let index = count - 1; index >= 0; index--) {
      const last = lasts[index]!
      for (let at = starts[index]!; at < starts[index + 1]!; at++)
        lasts[before[at]!] = Math.min(lasts[before[at]!]!, last - gaps[at]!)
      if (firsts[index]! > last + 0.01) isTight = true
    }
  }
  const positions = new Float64Array(count)
  for (let index = 0; index < count; index++) {
    const { min, max } = ordered[index]!
    let from = min
    const end = starts[index + 1]!
    for (let at = starts[index]!; at < end; at++) from = Math.max(from, positions[before[at]!]! + gaps[at]!)
    let position = Math.min(max, Math.max(from, (firsts[index]! + lasts[index]!) / 2))
    for (let at = starts[index]!; at < end; at++) {
      const joined = positions[before[at]!]!
      if (gaps[at] !== 0 || joined < from || Math.abs(joined - position) >= JOIN_DISTANCE) continue
      position = Math.min(max, joined)
      break
    }
    positions[index] = position
  }
  return { positions, distances }
}

/**
 * Minimum distance between two stretches, so that they don't look like one line, and neither seems to have the marker
 * of the other.
 */
function minDistance(a: Stretch, b: Stretch): number {
  let distance = MERGED_DISTANCE
  for (const end of a.lineEnds)
    for (const other of b.lineEnds)
      if (end.box === other.box && end.marker !== other.marker)
        distance = Math.max(
          distance,
          end.marker > 0 && other.marker > 0 ? MARKER_DISTANCE : MARKER_TO_LINE_DISTANCE,
        )
  return distance
}

/** Moves lines that have too little room to a free place nearby, even if they then cross another line. */
function separateMerged(
  ordered: readonly Stretch[],
  positions: Float64Array,
  distances: Float64Array,
  lines: readonly LineToSpread[],
): void {
  /** Positions of the stretches next to the current one, in ascending order. */
  const occupiedPositions: number[] = []
  for (let index = 0; index < ordered.length; index++) {
    const stretch = ordered[index]!
    const comfortableDistance = stretch.lineEnds.length > 0 ? MARKER_DISTANCE : JOIN_DISTANCE
    if (stretch.line < 0 || distances[index]! >= comfortableDistance) continue
    const position = positions[index]!
    let nearest = PARALLEL_LINE_SPACING
    let isTooClose = false
    occupiedPositions.length = 0
    /** Returns false if neither this stretch nor those beyond it can be near the current one. */
    const checkNeighbor = (at: number) => {
      const other = ordered[at]!
      if (Math.abs(other.original - stretch.original) > 2 * MAX_SHIFT) return false
      if (!canMeet(stretch, other)) return true
      const away = Math.abs(positions[at]! - position)
      const isJoined =
        away === 0 && other.line >= 0 && canShareRoute(lines[stretch.line]!, lines[other.line]!)
      if (!isJoined) {
        nearest = Math.min(nearest, away)
        isTooClose ||= away < minDistance(stretch, other)
      }
      occupiedPositions.push(positions[at]!)
      return true
    }
    for (let at = index - 1; at >= 0 && checkNeighbor(at); at--);
    for (let at = index + 1; at < ordered.length && checkNeighbor(at); at++);
    if (!isTooClose) continue
    const { min, max } = stretch
    occupiedPositions.push(min - PARALLEL_LINE_SPACING, max + PARALLEL_LINE_SPACING)
    occupiedPositions.sort((a, b) => a - b)
    for (let at = 1; at < occupiedPositions.length; at++) {
      const [before, after] = [occupiedPositions[at - 1]!, occupiedPositions[at]!]
      const middle = Math.max(min, Math.min(max, (before + after) / 2))
      const room = Math.min(PARALLEL_LINE_SPACING, middle - before, after - middle)
      if (room <= nearest) continue
      nearest = room
      positions[index] = middle
      distances[index] = room
    }
  }
}

/** Whether `a` must come before `b`, so that the two lines cross once at most, and not at all if possible. */
function isBefore(a: Stretch, b: Stretch, axis: Axis, lines: readonly LineToSpread[]): boolean {
  if (a.line < 0 || b.line < 0 || !canMeet(a, b)) return false
  const first = a.line < b.line ? a : b
  const second = a.line < b.line ? b : a
  const route = lines[first.line]!.route
  const otherRoute = lines[second.line]!.route
  const isForward = route[first.at + 3 - axis]! > route[first.at + 1 - axis]!
  const comparison =
    comparePartingRoutes(route, first.at, otherRoute, second.at, axis, isForward) ||
    -comparePartingRoutes(route, first.at, otherRoute, second.at, axis, !isForward)
  // Seen in the opposite direction, left and right are swapped.
  const isLeft = comparison === 0 || comparison < 0 === (isForward === (axis === 1))
  return isLeft === (first === a)
}

/**
 * Compares two routes at the point where they part after a common stretch: -1 if the first one turns off further left,
 * 1 if further right, 0 if they don't part. Follows them towards higher coordinates if `isForward` is true, or else
 * towards lower ones.
 */
function comparePartingRoutes(
  a: readonly number[],
  aAt: number,
  b: readonly number[],
  bAt: number,
  axis: Axis,
  isForward: boolean,
): number {
  const along = 1 - axis
  const stepA = a[aAt + 2 + along]! > a[aAt + along]! === isForward ? 2 : -2
  const stepB = b[bAt + 2 + along]! > b[bAt + along]! === isForward ? 2 : -2
  let i = stepA > 0 ? aAt + 2 : aAt
  let j = stepB > 0 ? bAt + 2 : bAt
  const sign = isForward ? 1 : -1
  let dx = axis === 0 ? 0 : sign
  let dy = axis === 0 ? sign : 0
  for (;;) {
    const ahead = (a[i]! - b[j]!) * dx + (a[i + 1]! - b[j + 1]!) * dy
    const turnA = ahead > 0 ? 0 : turnDirection(a, i, stepA, dx, dy)
    const turnB = ahead < 0 ? 0 : turnDirection(b, j, stepB, dx, dy)
    if (ahead !== 0 || turnA !== turnB || turnA === 0) return Math.sign(turnA - turnB)
    const before = dx
    dx = -dy * turnA
    dy = before * turnA
    i += stepA
    j += stepB
  }
}

/**
 * Returns the direction in which a route continues after one of its points, relative to (dx, dy): -1 for left, 1 for
 * right, 0 if the route ends there.
 */
function turnDirection(route: readonly number[], at: number, step: number, dx: number, dy: number): number {
  const next = at + step
  if (next < 0 || next >= route.length) return 0
  return Math.sign(dx * (route[next + 1]! - route[at + 1]!) - dy * (route[next]! - route[at]!))
}
