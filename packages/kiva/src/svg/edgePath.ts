// Turns a route into the path that is drawn: bends for its corners, curves for its slants, and room for its markers.
import { formatNumber } from '../text/formatNumber.ts'
import { MARKER_ROOM } from './edges.ts'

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

const SAME = 0.01
const STEP_RADIUS = 12
const BEND = 0.38
const STEPS = new Set(['step', 'stepBefore', 'stepAfter'])

const coincide = (a: Point, b: Point) => Math.abs(a.x - b.x) < SAME && Math.abs(a.y - b.y) < SAME
const isAligned = (a: Point, b: Point) => Math.abs(a.x - b.x) < SAME || Math.abs(a.y - b.y) < SAME
const lengthOf = (a: Point, b: Point) => Math.abs(a.x - b.x) + Math.abs(a.y - b.y)
const signOf = (value: number) => (value < 0 ? -1 : 1)

/** A clearance is the straight run before a marker; 6 more than the inset when absent. */
export function buildEdgePath(
  route: readonly number[],
  curve: string | undefined,
  startInset: number,
  endInset: number,
  startClearance = startInset > 0 ? startInset + MARKER_ROOM : 0,
  endClearance = endInset > 0 ? endInset + MARKER_ROOM : 0,
): EdgeEnds {
  const isStep = STEPS.has(curve ?? '')
  const isLinear = curve === 'linear'
  const points = isStep ? steppedPoints(route, curve!) : pointsOf(route)

  const isCurved = (i: number) => !isLinear && !isAligned(points[i - 1]!, points[i]!)
  const tangent = (i: number): [number, number] => {
    const [from, to] = [points[i - 1]!, points[i]!]
    const [dx, dy] = [to.x - from.x, to.y - from.y]
    if (isCurved(i)) return to.axis === 0 ? [0, signOf(dy)] : [signOf(dx), 0]
    const length = Math.hypot(dx, dy)
    return length === 0 ? [0, 0] : [dx / length, dy / length]
  }
  const isCorner = (i: number): boolean => {
    if (isLinear || i <= 0 || i >= points.length - 1) return false
    const [before, here, after] = [points[i - 1]!, points[i]!, points[i + 1]!]
    if (!isAligned(before, here) || !isAligned(here, after)) return false
    if (lengthOf(before, here) < SAME || lengthOf(here, after) < SAME) return false
    return Math.abs(here.x - before.x) < SAME !== Math.abs(after.x - here.x) < SAME
  }

  const last = () => points.length - 1
  const [ux, uy] = tangent(1)
  const [vx, vy] = tangent(last())
  const [first, end] = [points[0]!, points[last()]!]
  points[0] = { x: first.x + ux * startInset, y: first.y + uy * startInset, axis: first.axis }
  points[last()] = { x: end.x - vx * endInset, y: end.y - vy * endInset, axis: end.axis }

  /** The straight run before a marker, never more than about a quarter of the segment. */
  const leadOf = (i: number, corner: number, x: number, y: number, inset: number, clearance: number) => {
    if (clearance <= inset || !(isCurved(i) || isCorner(corner))) return 0
    const [from, to] = [points[i - 1]!, points[i]!]
    const length = Math.abs(to.x - from.x) * Math.abs(x) + Math.abs(to.y - from.y) * Math.abs(y)
    const straight = Math.min(Math.max(0, clearance - MARKER_ROOM - inset), length / 4)
    return straight + Math.min(clearance - inset - straight, (length - straight) / 4)
  }
  const endLead = leadOf(last(), last() - 1, vx, vy, endInset, endClearance)
  const startLead = leadOf(1, 1, ux, uy, startInset, startClearance)
  if (endLead >= 1) {
    const tip = points[last()]!
    points.splice(last(), 0, { x: tip.x - vx * endLead, y: tip.y - vy * endLead, axis: tip.axis })
  }
  if (startLead >= 1) {
    const { x, y } = points[0]!
    points.splice(1, 0, { x: x + ux * startLead, y: y + uy * startLead, axis: points[1]!.axis })
  }

  const pen = new Pen(points[0]!)
  for (let i = 1; i <= last(); i++) {
    const [before, point, after] = [points[i - 1]!, points[i]!, points[i + 1]]
    if (isCurved(i)) pen.swing(point)
    else if (after && isCorner(i)) {
      let into = lengthOf(before, point) / (isCorner(i - 1) ? 2 : 1)
      let out = lengthOf(point, after) / (isCorner(i + 1) ? 2 : 1)
      if (isStep) into = out = Math.min(STEP_RADIUS, into, out)
      pen.turn(point, tangent(i), tangent(i + 1), into, out, isStep)
    } else if (!(after && goesStraightOn(before, point, after))) pen.lineTo(point)
  }
  return {
    d: pen.d,
    sx: first.x,
    sy: first.y,
    sdx: -ux,
    sdy: -uy,
    ex: end.x,
    ey: end.y,
    edx: vx,
    edy: vy,
  }
}

function goesStraightOn(before: Point, point: Point, after: Point): boolean {
  if (!isAligned(before, point) || !isAligned(point, after)) return false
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

/** Writes the path, and knows where it stands. */
class Pen {
  d = ''
  private x = 0
  private y = 0

  constructor({ x, y }: Point) {
    this.goTo('M', x, y)
  }

  /** `before` is the command, or what parts the point from others of the same command. */
  private goTo(before: string, x: number, y: number): void {
    this.d += `${before}${formatNumber(x)},${formatNumber(y)}`
    this.x = x
    this.y = y
  }

  lineTo({ x, y }: { x: number; y: number }): void {
    if (Math.abs(x - this.x) < SAME && Math.abs(y - this.y) < SAME) return
    this.goTo('L', x, y)
  }

  /** From one line of the flow to another, leaving and arriving in its direction. */
  swing({ x, y, axis }: Point): void {
    const { x: fromX, y: fromY } = this
    const isUpright = axis === 0
    const main = isUpright ? y - fromY : x - fromX
    const cross = isUpright ? x - fromX : y - fromY
    const share = (4 * Math.abs(main)) / (Math.abs(cross) || 1)
    const reach = main * Math.max(0.25, Math.min(0.5, share))
    const [rx, ry] = isUpright ? [0, reach] : [reach, 0]
    this.goTo('C', fromX + rx, fromY + ry)
    this.goTo(' ', x - rx, y - ry)
    this.goTo(' ', x, y)
  }

  turn(
    { x, y }: Point,
    [inX, inY]: readonly [number, number],
    [outX, outY]: readonly [number, number],
    into: number,
    out: number,
    isStep: boolean,
  ): void {
    this.lineTo({ x: x - inX * into, y: y - inY * into })
    if (isStep) this.goTo('Q', x, y)
    else {
      const [before, after] = [into * BEND, out * BEND]
      this.goTo('C', x - inX * before, y - inY * before)
      this.goTo(' ', x + outX * after, y + outY * after)
    }
    this.goTo(' ', x + outX * out, y + outY * out)
  }
}
