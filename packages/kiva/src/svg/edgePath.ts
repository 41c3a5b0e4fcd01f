// Converts the route of an edge into an SVG path. Corners are rounded, diagonal lines become curves, and the ends leave
// space for markers.
import { formatSvgNumbers } from '../shapes/shapeSvgElements.ts'
import { MARKER_TO_BEND_DISTANCE } from './edgeMarkersAndLabels.ts'
import { sampleBezierCurve } from './polyline.ts'

/**
 * The path data of an edge, and the position and direction of its markers: `sx` to `sdy` for the start, `ex` to `edy`
 * for the end.
 */
export interface EdgePath {
  d: string
  sx: number
  sy: number
  sdx: number
  sdy: number
  ex: number
  ey: number
  edx: number
  edy: number
}

type Axis = 0 | 1
interface Point {
  x: number
  y: number
  /** 0 if the line reaches the point vertically, 1 if horizontally. */
  axis: Axis
}
type Vector = Pick<Point, 'x' | 'y'>

const POINT_TOLERANCE = 0.01
const STEP_RADIUS = 12
/**
 * If a line turns and then turns back within this distance, both corners are drawn as one curve. Otherwise, they would
 * look like a kink.
 */
const SMALL_STEP = 40
/** Minimum distance between the corners of such a step and the start and end of its curve, if there is room. */
const MIN_EASE_LENGTH = 12
/** Distance from a corner to the control points of its curve, as a fraction of the distance to the curve's ends. */
const CORNER_CONTROL_SHARE = 0.38
const STEP_CURVES = new Set(['step', 'stepBefore', 'stepAfter'])

const isSamePoint = (a: Point, b: Point) =>
  Math.abs(a.x - b.x) < POINT_TOLERANCE && Math.abs(a.y - b.y) < POINT_TOLERANCE
const isAligned = (a: Point, b: Point) =>
  Math.abs(a.x - b.x) < POINT_TOLERANCE || Math.abs(a.y - b.y) < POINT_TOLERANCE
const axisDistance = (a: Point, b: Point) => Math.abs(a.x - b.x) + Math.abs(a.y - b.y)

/**
 * Converts a route to an SVG path. `startInset` and `endInset` are the lengths of the markers. `startClearance` and
 * `endClearance` are the distances from the nodes at which bends can start.
 */
export function buildEdgePath(
  route: readonly number[],
  curve: string | undefined,
  startInset: number,
  endInset: number,
  startClearance?: number,
  endClearance?: number,
): EdgePath {
  const pen = new PathPen()
  const ends = drawEdge(pen, route, curve, startInset, endInset, startClearance, endClearance)
  return { d: pen.d, ...ends }
}

/** Returns points along the path that `buildEdgePath` would write, without writing and parsing that path. */
export function edgePathPoints(
  route: readonly number[],
  startInset: number,
  endInset: number,
  startClearance?: number,
  curve?: string,
): number[] {
  const pen = new SamplingPen()
  drawEdge(pen, route, curve, startInset, endInset, startClearance)
  return pen.points
}

function drawEdge(
  pen: Pen,
  route: readonly number[],
  curve: string | undefined,
  startInset: number,
  endInset: number,
  startClearance = startInset > 0 ? startInset + MARKER_TO_BEND_DISTANCE : 0,
  endClearance = endInset > 0 ? endInset + MARKER_TO_BEND_DISTANCE : 0,
): Omit<EdgePath, 'd'> {
  const isStep = STEP_CURVES.has(curve ?? '')
  const isLinear = curve === 'linear'
  const points = isStep ? addStepCorners(route, curve!) : toPoints(route)
  // Remove points that the marker would cover. Otherwise, the line would run back into its marker.
  const keepsDirection = isLinear ? continuesStraight : continuesForward
  const isWithinInset = (end: Point, point: Point, next: Point, inset: number) =>
    axisDistance(end, point) < inset && isAligned(end, point) && keepsDirection(end, point, next)
  while (points.length > 2 && isWithinInset(points[0]!, points[1]!, points[2]!, startInset))
    points.splice(1, 1)
  while (points.length > 2 && isWithinInset(points.at(-1)!, points.at(-2)!, points.at(-3)!, endInset))
    points.splice(-2, 1)
  const last = points.length - 1
  const first = points[0]!
  const end = points[last]!
  const startDirection = directionBetween(first, points[1]!, isLinear)
  const endDirection = directionBetween(points[last - 1]!, end, isLinear)
  const pathStart = moveAlong(first, startDirection, startInset)
  const pathEnd = moveAlong(end, endDirection, -endInset)
  points[0] = pathStart
  points[last] = pathEnd

  let startLead = 0
  let endLead = 0
  if (!isLinear) {
    if (startClearance > startInset && (!isAligned(pathStart, points[1]!) || isCorner(points, 1)))
      startLead = leadLength(pathStart, points[1]!, startDirection, startInset, startClearance)
    if (endClearance > endInset && (!isAligned(points[last - 1]!, pathEnd) || isCorner(points, last - 1)))
      endLead = leadLength(points[last - 1]!, pathEnd, endDirection, endInset, endClearance)
  }
  if (endLead >= 1) points.splice(last, 0, moveAlong(pathEnd, endDirection, -endLead))
  if (startLead >= 1) points.splice(1, 0, moveAlong(pathStart, startDirection, startLead, points[1]!.axis))

  drawPoints(pen, points, isLinear, isStep)
  return {
    sx: first.x,
    sy: first.y,
    sdx: -startDirection.x,
    sdy: -startDirection.y,
    ex: end.x,
    ey: end.y,
    edx: endDirection.x,
    edy: endDirection.y,
  }
}

/**
 * Returns the direction in which a line arrives at `to`, as a unit vector. Diagonal lines are drawn as curves, which
 * arrive vertically or horizontally.
 */
function directionBetween(from: Point, to: Point, isLinear: boolean): Vector {
  const dx = to.x - from.x
  const dy = to.y - from.y
  if (!isLinear && !isAligned(from, to))
    return to.axis === 0 ? { x: 0, y: dy < 0 ? -1 : 1 } : { x: dx < 0 ? -1 : 1, y: 0 }
  const length = Math.sqrt(dx * dx + dy * dy)
  return length === 0 ? { x: 0, y: 0 } : { x: dx / length, y: dy / length }
}

function moveAlong({ x, y, axis: own }: Point, direction: Vector, length: number, axis = own): Point {
  return { x: x + direction.x * length, y: y + direction.y * length, axis }
}

function isCorner(points: readonly Point[], i: number): boolean {
  if (i <= 0 || i >= points.length - 1) return false
  const before = points[i - 1]!
  const point = points[i]!
  const after = points[i + 1]!
  if (!isAligned(before, point) || !isAligned(point, after)) return false
  if (axisDistance(before, point) < POINT_TOLERANCE || axisDistance(point, after) < POINT_TOLERANCE)
    return false
  return Math.abs(point.x - before.x) < POINT_TOLERANCE !== Math.abs(after.x - point.x) < POINT_TOLERANCE
}

/** Length of the straight part before a marker, which is always less than half of the segment. */
function leadLength(from: Point, to: Point, direction: Vector, inset: number, clearance: number): number {
  const length =
    Math.abs(to.x - from.x) * Math.abs(direction.x) + Math.abs(to.y - from.y) * Math.abs(direction.y)
  const straight = Math.min(Math.max(0, clearance - MARKER_TO_BEND_DISTANCE - inset), length / 4)
  return straight + Math.min(clearance - inset - straight, (length - straight) / 4)
}

function drawPoints(pen: Pen, points: readonly Point[], isLinear: boolean, isStep: boolean): void {
  pen.start(points[0]!.x, points[0]!.y)
  for (let i = 1; i < points.length; i++) {
    const before = points[i - 1]!
    const point = points[i]!
    const after = points[i + 1]
    if (!isLinear && !isAligned(before, point)) drawSCurve(pen, point)
    else if (!isLinear && !isStep && isSmallStep(points, i)) drawSmallStep(pen, points, i++)
    else if (after && !isLinear && isCorner(points, i)) {
      let lengthBefore = axisDistance(before, point) / (isCorner(points, i - 1) ? 2 : 1)
      let lengthAfter = axisDistance(point, after) / (isCorner(points, i + 1) ? 2 : 1)
      if (isStep) lengthBefore = lengthAfter = Math.min(STEP_RADIUS, lengthBefore, lengthAfter)
      drawCorner(
        pen,
        point,
        directionBetween(before, point, false),
        directionBetween(point, after, false),
        lengthBefore,
        lengthAfter,
        isStep,
      )
    } else if (!(after && continuesStraight(before, point, after))) lineTo(pen, point.x, point.y)
  }
}

/** Whether the line turns at this point and, after a short distance, turns back to its previous direction. */
function isSmallStep(points: readonly Point[], i: number): boolean {
  if (!isCorner(points, i) || !isCorner(points, i + 1)) return false
  const [before, corner, next, after] = [points[i - 1]!, points[i]!, points[i + 1]!, points[i + 2]!]
  const dotProduct = (corner.x - before.x) * (after.x - next.x) + (corner.y - before.y) * (after.y - next.y)
  const stepLength = axisDistance(corner, next)
  // If the segments before and after the step are even shorter, two rounded corners look better than one curve.
  return (
    dotProduct > 0 &&
    stepLength < SMALL_STEP &&
    Math.max(axisDistance(before, corner), axisDistance(next, after)) > stepLength
  )
}

/** Draws both corners of a small step as one curve. */
function drawSmallStep(pen: Pen, points: readonly Point[], i: number): void {
  const [before, corner, next, after] = [points[i - 1]!, points[i]!, points[i + 1]!, points[i + 2]!]
  const direction = directionBetween(before, corner, false)
  const ease = Math.max(MIN_EASE_LENGTH, axisDistance(corner, next) / 2)
  const lengthBefore = Math.min(ease, axisDistance(before, corner) / (isCorner(points, i - 1) ? 2 : 1))
  const lengthAfter = Math.min(ease, axisDistance(next, after) / (isCorner(points, i + 2) ? 2 : 1))
  lineTo(pen, corner.x - direction.x * lengthBefore, corner.y - direction.y * lengthBefore)
  drawSCurve(pen, moveAlong(next, direction, lengthAfter, direction.x === 0 ? 0 : 1))
}

function continuesStraight(before: Point, point: Point, after: Point): boolean {
  return isAligned(before, point) && isAligned(point, after) && continuesForward(before, point, after)
}

/** Whether the line turns by less than 90 degrees at `point`. */
function continuesForward(before: Point, point: Point, after: Point): boolean {
  return (point.x - before.x) * (after.x - point.x) + (point.y - before.y) * (after.y - point.y) > 0
}

function toPoints(route: readonly number[]): Point[] {
  const points: Point[] = []
  for (let at = 0; at < route.length; at += 3)
    points.push({ x: route[at]!, y: route[at + 1]!, axis: route[at + 2] === 1 ? 1 : 0 })
  return points
}

/** Converts a route to points. Step curves have no diagonal lines, so corners are added for them. */
function addStepCorners(route: readonly number[], curve: string): Point[] {
  const points: Point[] = []
  for (const point of toPoints(route)) {
    const before = points.at(-1)
    if (before && !isAligned(before, point)) {
      for (const corner of cornersBetween(before, point, curve))
        if (!isSamePoint(corner, before) && !isSamePoint(corner, point)) points.push(corner)
    }
    points.push(point)
  }
  return points
}

function cornersBetween(from: Point, to: Point, curve: string): Point[] {
  const { axis } = to
  const at = (x: number, y: number): Point => ({ x, y, axis })
  if (curve === 'step') {
    if (axis === 1) return [at((from.x + to.x) / 2, from.y), at((from.x + to.x) / 2, to.y)]
    return [at(from.x, (from.y + to.y) / 2), at(to.x, (from.y + to.y) / 2)]
  }
  return [(curve === 'stepBefore') === (axis === 0) ? at(to.x, from.y) : at(from.x, to.y)]
}

/** Draws a path. `x` and `y` are the current position. */
interface Pen {
  readonly x: number
  readonly y: number
  start(x: number, y: number): void
  line(x: number, y: number): void
  /** Draws a rounded corner that ends at (`x`, `y`). */
  bend(cornerX: number, cornerY: number, x: number, y: number): void
  curve(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void
}

class PathPen implements Pen {
  d = ''
  x = 0
  y = 0

  private write(text: string, x: number, y: number): void {
    this.d += text
    this.x = x
    this.y = y
  }

  start(x: number, y: number): void {
    this.write(formatSvgNumbers`M${x},${y}`, x, y)
  }

  line(x: number, y: number): void {
    this.write(formatSvgNumbers`L${x},${y}`, x, y)
  }

  bend(cornerX: number, cornerY: number, x: number, y: number): void {
    this.write(formatSvgNumbers`Q${cornerX},${cornerY} ${x},${y}`, x, y)
  }

  curve(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
    this.write(formatSvgNumbers`C${x1},${y1} ${x2},${y2} ${x},${y}`, x, y)
  }
}

/** Collects the points of a path instead of writing its path data. */
class SamplingPen implements Pen {
  readonly points: number[] = []
  x = 0
  y = 0

  start(x: number, y: number): void {
    this.points.push(roundToWritten(x), roundToWritten(y))
    this.x = x
    this.y = y
  }

  line(x: number, y: number): void {
    this.start(x, y)
  }

  bend(cornerX: number, cornerY: number, x: number, y: number): void {
    this.addCurvePoints([this.x, this.y, cornerX, cornerY, x, y])
  }

  curve(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
    this.addCurvePoints([this.x, this.y, x1, y1, x2, y2, x, y])
  }

  private addCurvePoints(controls: readonly number[]): void {
    for (const each of sampleBezierCurve(controls.map(roundToWritten))) this.points.push(each)
    this.x = controls.at(-2)!
    this.y = controls.at(-1)!
  }
}

const roundToWritten = (value: number) => Math.round(value * 100) / 100

function lineTo(pen: Pen, x: number, y: number): void {
  if (Math.abs(x - pen.x) >= POINT_TOLERANCE || Math.abs(y - pen.y) >= POINT_TOLERANCE) pen.line(x, y)
}

/** Draws an S-shaped curve that starts and ends vertically, or starts and ends horizontally. */
function drawSCurve(pen: Pen, { x, y, axis }: Point): void {
  const isVertical = axis === 0
  const main = isVertical ? y - pen.y : x - pen.x
  const cross = isVertical ? x - pen.x : y - pen.y
  const share = (4 * Math.abs(main)) / (Math.abs(cross) || 1)
  const controlLength = main * Math.max(0.25, Math.min(0.5, share))
  const rx = isVertical ? 0 : controlLength
  const ry = isVertical ? controlLength : 0
  pen.curve(pen.x + rx, pen.y + ry, x - rx, y - ry, x, y)
}

function drawCorner(
  pen: Pen,
  { x, y }: Point,
  directionBefore: Vector,
  directionAfter: Vector,
  lengthBefore: number,
  lengthAfter: number,
  isStep: boolean,
): void {
  lineTo(pen, x - directionBefore.x * lengthBefore, y - directionBefore.y * lengthBefore)
  const [endX, endY] = [x + directionAfter.x * lengthAfter, y + directionAfter.y * lengthAfter]
  if (isStep) pen.bend(x, y, endX, endY)
  else {
    const [before, after] = [lengthBefore * CORNER_CONTROL_SHARE, lengthAfter * CORNER_CONTROL_SHARE]
    const [x1, y1] = [x - directionBefore.x * before, y - directionBefore.y * before]
    const [x2, y2] = [x + directionAfter.x * after, y + directionAfter.y * after]
    pen.curve(x1, y1, x2, y2, endX, endY)
  }
}
