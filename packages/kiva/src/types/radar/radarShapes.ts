// Writes the rings and curves of a radar chart.
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import type { RadarModel, RadarOptions } from './radarModel.ts'

export type Point = readonly [x: number, y: number]

const formatPoint = ([x, y]: Point) => `${formatNumber(x)},${formatNumber(y)}`
const formatPoints = (points: readonly Point[]) => points.map(formatPoint).join(' ')
const scalePoint = ([x, y]: Point, factor: number): Point => [x * factor, y * factor]

export function writeGraticule(
  { ticks, graticule }: RadarOptions,
  radius: number,
  directions: readonly Point[],
): string {
  let rings = ''
  for (let ring = 0; ring < ticks; ring++) {
    const ringRadius = Math.min(radius, (radius * (ring + 1)) / ticks)
    rings +=
      graticule === 'circle'
        ? `<circle r="${formatNumber(ringRadius)}"/>`
        : `<polygon points="${formatPoints(directions.map(direction => scalePoint(direction, ringRadius)))}"/>`
  }
  return rings && `<g class="kiva-graticule" fill="none" stroke="var(--_a)">${rings}</g>`
}

/** Skips curves that don't have exactly one value for each axis. */
export function writeCurves(
  { axes, curves, options: { min, max, graticule } }: RadarModel,
  radius: number,
  directions: readonly Point[],
  tension: number,
): string {
  let maxValue = max ?? -Infinity
  if (max === undefined)
    for (const { entries } of curves) for (const entry of entries) maxValue = Math.max(maxValue, entry)
  const radiusOf = (value: number) => {
    const valueAboveMin = Math.min(Math.max(value, min), maxValue) - min
    // Very large values overflow if they are multiplied first, but dividing first would change the rounding of others.
    const directResult = (radius * valueAboveMin) / (maxValue - min)
    const distance = Number.isFinite(radius * valueAboveMin)
      ? directResult
      : radius * (valueAboveMin / (maxValue - min))
    return Number.isFinite(distance) ? distance : 0
  }
  let shapes = ''
  for (const [index, { name, entries }] of curves.entries()) {
    if (entries.length !== axes.length) continue
    const points = entries.map((value, axis) => scalePoint(directions[axis]!, radiusOf(value)))
    const color = seriesColor(index)
    const attrs = `class="kiva-curve" data-id="${decodeAndEscape(name)}" fill="${color}" stroke="${color}"`
    shapes +=
      graticule === 'circle'
        ? `<path ${attrs} d="${smoothPath(points, tension)}"/>`
        : `<polygon ${attrs} points="${formatPoints(points)}"/>`
  }
  const attrs = 'fill-opacity="0.2" stroke-width="1.5" stroke-linejoin="round"'
  return shapes && `<g class="kiva-curves" ${attrs}>${shapes}</g>`
}

/**
 * Returns a closed curve through all points. At each point, the curve is parallel to the line between the previous and
 * the next point.
 */
function smoothPath(points: readonly Point[], tension: number): string {
  const at = (index: number) => points[(index + points.length) % points.length]!
  /** Returns a control point: the point at `index`, moved in the direction from `from` to `to`. */
  const controlPoint = (index: number, from: Point, to: Point): Point => {
    const [x, y] = at(index)
    return [x + (to[0] - from[0]) * tension, y + (to[1] - from[1]) * tension]
  }
  let path = `M${formatPoint(at(0))}`
  for (let i = 0; i < points.length; i++) {
    const startControl = controlPoint(i, at(i - 1), at(i + 1))
    const endControl = controlPoint(i + 1, at(i + 2), at(i))
    path += ` C${formatPoint(startControl)} ${formatPoint(endControl)} ${formatPoint(at(i + 1))}`
  }
  return `${path} Z`
}
