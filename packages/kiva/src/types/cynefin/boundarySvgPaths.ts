// Creates the boundaries between the domains. They look hand-drawn, but have the same shape each time, because their
// random numbers come from a seed.
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'

/**
 * The coordinates of a curve, as `[x, y, x, y, …]`. The start point comes first, followed by two control points and an
 * end point for each cubic segment.
 */
export type CubicBezierPoints = readonly number[]

interface JitteredBoundaryOptions {
  vertical: boolean
  /**
   * Steps of the random seed: from one point to the next (`pointStep`), from one pair of control points to the next
   * (`controlStep`), and from points to control points (`controlShift`).
   */
  pointStep: number
  controlStep: number
  controlShift: number
  /** The end that doesn't deviate randomly, because other boundaries meet there. */
  pinned: 'start' | 'end'
}

export const VERTICAL_BOUNDARY_JITTER = { vertical: true, pointStep: 17, controlStep: 31, controlShift: 7 }
export const HORIZONTAL_BOUNDARY_JITTER = {
  vertical: false,
  pointStep: 23,
  controlStep: 37,
  controlShift: 11,
}
const SEGMENTS = 4

/** Returns a random number from 0 to 1, which is always the same for the same `state`. */
function randomFromState(state: number): number {
  const h = (state + 1831565813) | 0
  let t = Math.imul(h ^ (h >>> 15), h | 1)
  t ^= t + Math.imul(t ^ (t >>> 7), t | 61)
  return ((t ^ (t >>> 14)) >>> 0) / 4294967296
}

export function randomSeedFromText(text: string): number {
  let hash = 0
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 31) + text.charCodeAt(at)) | 0
  return hash
}

/** Creates a boundary that runs from `start` to `end` on one axis and deviates randomly from `base` on the other. */
export function jitteredBoundary(
  start: number,
  end: number,
  base: number,
  seed: number,
  amplitude: number,
  { vertical, pointStep, controlStep, controlShift, pinned }: JitteredBoundaryOptions,
): CubicBezierPoints {
  const pinnedIndex = pinned === 'start' ? 0 : SEGMENTS
  const along = (at: number) => start + (at * (end - start)) / SEGMENTS
  const across = (at: number) =>
    at === pinnedIndex ? base : base + randomFromState(seed + at * pointStep) * amplitude * 2 - amplitude
  const points: number[] = []
  const add = (alongAxis: number, acrossAxis: number) =>
    points.push(...(vertical ? [acrossAxis, alongAxis] : [alongAxis, acrossAxis]))
  add(along(0), across(0))
  for (let at = 0; at < SEGMENTS; at++) {
    const middle = (along(at) + along(at + 1)) / 2
    const side = at % 2 === 0 ? 1 : -1
    const bulge = amplitude * 1.5 * side * randomFromState(seed + at * controlStep + controlShift)
    add(middle, across(at) + bulge)
    add(middle, across(at + 1) - bulge)
    add(along(at + 1), across(at + 1))
  }
  return points
}

/** Returns the "cliff" between the domains "clear" and "chaotic", which looks different from the other boundaries. */
export function cliffPoints(
  x: number,
  top: number,
  bottom: number,
  waveAmplitude: number,
): CubicBezierPoints {
  const point = (swing: number, part: number) => [x + swing * waveAmplitude, top + part * (bottom - top)]
  return [
    ...point(0, 0),
    ...point(1, 0.2),
    ...point(-1.5, 0.55),
    ...point(0.5, 0.75),
    ...point(-1, 0.85),
    ...point(0.3, 0.95),
    ...point(0, 1),
  ]
}

export const formatFirstPoint = (points: CubicBezierPoints) => formatSvgNumbers`${points[0]!},${points[1]!}`
export const formatLastPoint = (points: CubicBezierPoints) =>
  formatSvgNumbers`${points.at(-2)!},${points.at(-1)!}`

export function boundaryCurveText(points: CubicBezierPoints): string {
  let text = ''
  for (let at = 2; at < points.length; at += 6) {
    const [x1, y1, x2, y2, x, y] = points.slice(at) as [number, number, number, number, number, number]
    text += formatSvgNumbers`C${x1},${y1} ${x2},${y2} ${x},${y}`
  }
  return text
}

/** Returns the path data of the same boundary in the opposite direction. */
export function reversedCurveText(points: CubicBezierPoints): string {
  const pairs: number[] = []
  for (let at = points.length - 2; at >= 0; at -= 2) pairs.push(points[at]!, points[at + 1]!)
  return boundaryCurveText(pairs)
}

export const boundaryPathText = (points: CubicBezierPoints) =>
  `M${formatFirstPoint(points)}${boundaryCurveText(points)}`

export function ellipsePathText(cx: number, cy: number, rx: number, ry: number): string {
  return formatSvgNumbers`M${cx - rx},${cy}A${rx},${ry} 0 1,1 ${cx + rx},${cy}A${rx},${ry} 0 1,1 ${cx - rx},${cy}Z`
}
