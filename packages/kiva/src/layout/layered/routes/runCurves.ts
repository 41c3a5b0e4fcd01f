// Tells whether two runs that are drawn as curves come so close that they read as one line.
import type { EdgeRuns } from './edgeRuns.ts'

const PIECES = 16
const NEAR_WIDE = 8
const NEAR = 4

/** Points from above, x and y in turn; both coordinates only ever grow or only ever shrink. */
export type Curve = Float64Array

/** Remembers curves, since every run of a gap may be compared with many. */
export function compareCurves(runs: EdgeRuns, height: number): (a: number, b: number) => boolean {
  const curves = new Map<number, Curve>()
  const curveOf = (run: number) => {
    const known = curves.get(run)
    if (known) return known
    const curve = sampleCurve(runs.from[run]!, runs.to[run]!, 0, withinMarks(height))
    curves.set(run, curve)
    return curve
  }
  return function curvesNear(a, b) {
    const near = runs.wide[a] || runs.wide[b] ? NEAR_WIDE : NEAR
    return reaches(curveOf(a), curveOf(b), near) || reaches(curveOf(b), curveOf(a), near)
  }
}

export function sampleCurve(from: number, to: number, top: number, height: number): Curve {
  const depthAt = depthOfCurve(to - from, height)
  const curve = new Float64Array(2 * PIECES + 2)
  for (let at = 0; at <= PIECES; at++) {
    const t = at / PIECES
    curve[2 * at] = from + (to - from) * t * t * (3 - 2 * t)
    curve[2 * at + 1] = top + depthAt(t)
  }
  return curve
}

export function sampleLine(from: number, to: number, top: number, height: number): Curve {
  return Float64Array.from({ length: 2 * PIECES + 2 }, (_, at) => {
    const part = (at >> 1) / PIECES
    return at % 2 === 0 ? from + (to - from) * part : top + height * part
  })
}

/** What the marks at the ends of a curve leave of its height. */
const withinMarks = (height: number) => Math.max(height / 2, height - 24)

/** How far down a curve is that travels `way` sideways within `height`. */
function depthOfCurve(way: number, height: number): (t: number) => number {
  const bend = Math.min(0.5, Math.max(0.25, (4 * height) / (Math.abs(way) || 1)))
  return t => {
    const rest = 1 - t
    return height * (3 * bend * t * rest * rest + 3 * (1 - bend) * t * t * rest + t * t * t)
  }
}

/** How far down it is after a part of its way sideways, or sooner. */
export function depthAfter(part: number, way: number, height: number): number {
  return depthOfCurve(way, withinMarks(height))(0.5 - Math.sin(Math.asin(1 - 2 * part) / 3))
}

/** Whether one curve lies nearer than `near` to the other, at one point or over a stretch of at least `long`. */
export function reaches(points: Curve, line: Curve, near: number, long = 0): boolean {
  let first = 0
  let start = -1
  for (let at = 0; at < points.length; at += 2) {
    const x = points[at]!
    const y = points[at + 1]!
    // Both run down, so what lies above this point lies above the next one too.
    while (first < line.length - 4 && line[first + 3]! <= y - near) first += 2
    let isNear = false
    for (let piece = first; piece < line.length - 2 && line[piece + 1]! < y + near && !isNear; piece += 2) {
      isNear = distanceToPiece(line, piece, x, y) < near
    }
    if (!isNear) start = -1
    else if (start < 0) start = at
    if (isNear && Math.hypot(x - points[start]!, y - points[start + 1]!) >= long) return true
  }
  return false
}

function distanceToPiece(line: Curve, piece: number, x: number, y: number): number {
  const dx = line[piece + 2]! - line[piece]!
  const dy = line[piece + 3]! - line[piece + 1]!
  const along = ((x - line[piece]!) * dx + (y - line[piece + 1]!) * dy) / (dx * dx + dy * dy || 1)
  const part = Math.min(1, Math.max(0, along))
  return Math.hypot(line[piece]! + dx * part - x, line[piece + 1]! + dy * part - y)
}
