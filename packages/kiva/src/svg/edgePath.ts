// Turns a route into the path that is drawn: bends for its corners, curves for its slants, and room for its markers.
import { path } from '../shapes/outlines.ts'
import { MARKER_ROOM } from './edges.ts'
import { pointsOfCurve } from './polyline.ts'

/** Where the markers stand and the direction in which they point. */
export interface EdgeEnds {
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
  /** 0 where the flow into the point is upright, 1 where it is level. */
  axis: Axis
}
type Vector = Pick<Point, 'x' | 'y'>

const SAME = 0.01
const STEP_RADIUS = 12
/** A line that steps aside by less does so in one curve, because two corners so close to each other look like a kink. */
const SMALL_STEP = 40
const LEAST_EASE = 12
const BEND = 0.38
const STEPS = new Set(['step', 'stepBefore', 'stepAfter'])

const coincide = (a: Point, b: Point) => Math.abs(a.x - b.x) < SAME && Math.abs(a.y - b.y) < SAME
const isAligned = (a: Point, b: Point) => Math.abs(a.x - b.x) < SAME || Math.abs(a.y - b.y) < SAME
const lengthOf = (a: Point, b: Point) => Math.abs(a.x - b.x) + Math.abs(a.y - b.y)

/** A clearance is the straight run before a marker; 6 more than the inset when absent. */
export function buildEdgePath(
  route: readonly number[],
  curve: string | undefined,
  startInset: number,
  endInset: number,
  startClearance?: number,
  endClearance?: number,
): EdgeEnds {
  const pen = new TextPen()
  const ends = drawEdge(pen, route, curve, startInset, endInset, startClearance, endClearance)
  return { d: pen.d, ...ends }
}

/** Where the path of such an edge runs, as `parsePathData` would say. */
export function edgeLine(
  route: readonly number[],
  startInset: number,
  endInset: number,
  startClearance?: number,
  curve?: string,
): number[] {
  const pen = new LinePen()
  drawEdge(pen, route, curve, startInset, endInset, startClearance)
  return pen.points
}

function drawEdge(
  pen: Pen,
  route: readonly number[],
  curve: string | undefined,
  startInset: number,
  endInset: number,
  startClearance = startInset > 0 ? startInset + MARKER_ROOM : 0,
  endClearance = endInset > 0 ? endInset + MARKER_ROOM : 0,
): Omit<EdgeEnds, 'd'> {
  const isStep = STEPS.has(curve ?? '')
  const isLinear = curve === 'linear'
  const points = isStep ? steppedPoints(route, curve!) : pointsOf(route)
  // A line that begins beyond its next point would run back into its marker.
  const goesOnFrom = isLinear ? goesStraightOn : goesOnwards
  const isWithinInset = (end: Point, point: Point, next: Point, inset: number) =>
    lengthOf(end, point) < inset && isAligned(end, point) && goesOnFrom(end, point, next)
  while (points.length > 2 && isWithinInset(points[0]!, points[1]!, points[2]!, startInset))
    points.splice(1, 1)
  while (points.length > 2 && isWithinInset(points.at(-1)!, points.at(-2)!, points.at(-3)!, endInset))
    points.splice(-2, 1)
  const last = points.length - 1
  const first = points[0]!
  const end = points[last]!
  const leaving = flowBetween(first, points[1]!, isLinear)
  const arriving = flowBetween(points[last - 1]!, end, isLinear)
  const start = goOn(first, leaving, startInset)
  const tip = goOn(end, arriving, -endInset)
  points[0] = start
  points[last] = tip

  let startLead = 0
  let endLead = 0
  if (!isLinear) {
    if (startClearance > startInset && (!isAligned(start, points[1]!) || isCorner(points, 1)))
      startLead = leadOf(start, points[1]!, leaving, startInset, startClearance)
    if (endClearance > endInset && (!isAligned(points[last - 1]!, tip) || isCorner(points, last - 1)))
      endLead = leadOf(points[last - 1]!, tip, arriving, endInset, endClearance)
  }
  if (endLead >= 1) points.splice(last, 0, goOn(tip, arriving, -endLead))
  if (startLead >= 1) points.splice(1, 0, goOn(start, leaving, startLead, points[1]!.axis))

  drawThrough(pen, points, isLinear, isStep)
  return {
    sx: first.x,
    sy: first.y,
    sdx: -leaving.x,
    sdy: -leaving.y,
    ex: end.x,
    ey: end.y,
    edx: arriving.x,
    edy: arriving.y,
  }
}

/** A unit vector: how a line arrives at `to`. Slants are curves, which arrive as the flow does. */
function flowBetween(from: Point, to: Point, isLinear: boolean): Vector {
  const dx = to.x - from.x
  const dy = to.y - from.y
  if (!isLinear && !isAligned(from, to))
    return to.axis === 0 ? { x: 0, y: dy < 0 ? -1 : 1 } : { x: dx < 0 ? -1 : 1, y: 0 }
  const length = Math.sqrt(dx * dx + dy * dy)
  return length === 0 ? { x: 0, y: 0 } : { x: dx / length, y: dy / length }
}

function goOn({ x, y, axis: own }: Point, flow: Vector, length: number, axis = own): Point {
  return { x: x + flow.x * length, y: y + flow.y * length, axis }
}

function isCorner(points: readonly Point[], i: number): boolean {
  if (i <= 0 || i >= points.length - 1) return false
  const before = points[i - 1]!
  const here = points[i]!
  const after = points[i + 1]!
  if (!isAligned(before, here) || !isAligned(here, after)) return false
  if (lengthOf(before, here) < SAME || lengthOf(here, after) < SAME) return false
  return Math.abs(here.x - before.x) < SAME !== Math.abs(after.x - here.x) < SAME
}

/** The straight run before a marker, never more than about a quarter of the segment. */
function leadOf(from: Point, to: Point, flow: Vector, inset: number, clearance: number): number {
  const length = Math.abs(to.x - from.x) * Math.abs(flow.x) + Math.abs(to.y - from.y) * Math.abs(flow.y)
  const straight = Math.min(Math.max(0, clearance - MARKER_ROOM - inset), length / 4)
  return straight + Math.min(clearance - inset - straight, (length - straight) / 4)
}

function drawThrough(pen: Pen, points: readonly Point[], isLinear: boolean, isStep: boolean): void {
  pen.start(points[0]!.x, points[0]!.y)
  for (let i = 1; i < points.length; i++) {
    const before = points[i - 1]!
    const point = points[i]!
    const after = points[i + 1]
    if (!isLinear && !isAligned(before, point)) swingTo(pen, point)
    else if (!isLinear && !isStep && isSmallStep(points, i)) stepAside(pen, points, i++)
    else if (after && !isLinear && isCorner(points, i)) {
      let into = lengthOf(before, point) / (isCorner(points, i - 1) ? 2 : 1)
      let out = lengthOf(point, after) / (isCorner(points, i + 1) ? 2 : 1)
      if (isStep) into = out = Math.min(STEP_RADIUS, into, out)
      turnAt(
        pen,
        point,
        flowBetween(before, point, false),
        flowBetween(point, after, false),
        into,
        out,
        isStep,
      )
    } else if (!(after && goesStraightOn(before, point, after))) lineTo(pen, point.x, point.y)
  }
}

/** Whether a line turns here and, a little further, back into its old direction. */
function isSmallStep(points: readonly Point[], i: number): boolean {
  if (!isCorner(points, i) || !isCorner(points, i + 1)) return false
  const [before, here, next, after] = [points[i - 1]!, points[i]!, points[i + 1]!, points[i + 2]!]
  const way = (here.x - before.x) * (after.x - next.x) + (here.y - before.y) * (after.y - next.y)
  const aside = lengthOf(here, next)
  // Between short legs, both corners are round.
  return way > 0 && aside < SMALL_STEP && Math.max(lengthOf(before, here), lengthOf(next, after)) > aside
}

/** From before one corner to behind the next. */
function stepAside(pen: Pen, points: readonly Point[], i: number): void {
  const [before, here, next, after] = [points[i - 1]!, points[i]!, points[i + 1]!, points[i + 2]!]
  const flow = flowBetween(before, here, false)
  const ease = Math.max(LEAST_EASE, lengthOf(here, next) / 2)
  const into = Math.min(ease, lengthOf(before, here) / (isCorner(points, i - 1) ? 2 : 1))
  const out = Math.min(ease, lengthOf(next, after) / (isCorner(points, i + 2) ? 2 : 1))
  lineTo(pen, here.x - flow.x * into, here.y - flow.y * into)
  swingTo(pen, goOn(next, flow, out, flow.x === 0 ? 0 : 1))
}

function goesStraightOn(before: Point, point: Point, after: Point): boolean {
  return isAligned(before, point) && isAligned(point, after) && goesOnwards(before, point, after)
}

/** Straight, or in a curve. */
function goesOnwards(before: Point, point: Point, after: Point): boolean {
  return (point.x - before.x) * (after.x - point.x) + (point.y - before.y) * (after.y - point.y) > 0
}

function pointsOf(route: readonly number[]): Point[] {
  const points: Point[] = []
  for (let at = 0; at < route.length; at += 3)
    points.push({ x: route[at]!, y: route[at + 1]!, axis: route[at + 2] === 1 ? 1 : 0 })
  return points
}

/** With the corners that a stepped line turns at. */
function steppedPoints(route: readonly number[], curve: string): Point[] {
  const points: Point[] = []
  for (const point of pointsOf(route)) {
    const before = points.at(-1)
    if (before && !isAligned(before, point)) {
      for (const corner of cornersBetween(before, point, curve))
        if (!coincide(corner, before) && !coincide(corner, point)) points.push(corner)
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

/** Stands where the path has come to. */
interface Pen {
  readonly x: number
  readonly y: number
  start(x: number, y: number): void
  line(x: number, y: number): void
  /** Around the corner between both. */
  bend(cornerX: number, cornerY: number, x: number, y: number): void
  curve(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void
}

class TextPen implements Pen {
  d = ''
  x = 0
  y = 0

  private write(text: string, x: number, y: number): void {
    this.d += text
    this.x = x
    this.y = y
  }

  start(x: number, y: number): void {
    this.write(path`M${x},${y}`, x, y)
  }

  line(x: number, y: number): void {
    this.write(path`L${x},${y}`, x, y)
  }

  bend(cornerX: number, cornerY: number, x: number, y: number): void {
    this.write(path`Q${cornerX},${cornerY} ${x},${y}`, x, y)
  }

  curve(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
    this.write(path`C${x1},${y1} ${x2},${y2} ${x},${y}`, x, y)
  }
}

/** Finds out where a path runs without writing it. */
class LinePen implements Pen {
  readonly points: number[] = []
  x = 0
  y = 0

  start(x: number, y: number): void {
    this.points.push(asWritten(x), asWritten(y))
    this.x = x
    this.y = y
  }

  line(x: number, y: number): void {
    this.start(x, y)
  }

  bend(cornerX: number, cornerY: number, x: number, y: number): void {
    this.follow([this.x, this.y, cornerX, cornerY, x, y])
  }

  curve(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
    this.follow([this.x, this.y, x1, y1, x2, y2, x, y])
  }

  private follow(controls: readonly number[]): void {
    for (const each of pointsOfCurve(controls.map(asWritten))) this.points.push(each)
    this.x = controls.at(-2)!
    this.y = controls.at(-1)!
  }
}

const asWritten = (value: number) => Math.round(value * 100) / 100

function lineTo(pen: Pen, x: number, y: number): void {
  if (Math.abs(x - pen.x) >= SAME || Math.abs(y - pen.y) >= SAME) pen.line(x, y)
}

/** From one line of the flow to another, leaving and arriving in its direction. */
function swingTo(pen: Pen, { x, y, axis }: Point): void {
  const isUpright = axis === 0
  const main = isUpright ? y - pen.y : x - pen.x
  const cross = isUpright ? x - pen.x : y - pen.y
  const share = (4 * Math.abs(main)) / (Math.abs(cross) || 1)
  const reach = main * Math.max(0.25, Math.min(0.5, share))
  const rx = isUpright ? 0 : reach
  const ry = isUpright ? reach : 0
  pen.curve(pen.x + rx, pen.y + ry, x - rx, y - ry, x, y)
}

function turnAt(
  pen: Pen,
  { x, y }: Point,
  arriving: Vector,
  leaving: Vector,
  into: number,
  out: number,
  isStep: boolean,
): void {
  lineTo(pen, x - arriving.x * into, y - arriving.y * into)
  const [endX, endY] = [x + leaving.x * out, y + leaving.y * out]
  if (isStep) pen.bend(x, y, endX, endY)
  else {
    const [before, after] = [into * BEND, out * BEND]
    const [x1, y1] = [x - arriving.x * before, y - arriving.y * before]
    const [x2, y2] = [x + leaving.x * after, y + leaving.y * after]
    pen.curve(x1, y1, x2, y2, endX, endY)
  }
}
