// The rings of a radar chart and the curves on them as SVG.
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import type { RadarModel, RadarOptions } from './radarModel.ts'

export type Point = readonly [x: number, y: number]

const pair = ([x, y]: Point) => `${formatNumber(x)},${formatNumber(y)}`
const pointList = (points: readonly Point[]) => points.map(pair).join(' ')
const scaled = ([x, y]: Point, by: number): Point => [x * by, y * by]

export function writeGraticule(
  { ticks, graticule }: RadarOptions,
  radius: number,
  directions: readonly Point[],
): string {
  let rings = ''
  for (let ring = 0; ring < ticks; ring++) {
    const size = Math.min(radius, (radius * (ring + 1)) / ticks)
    rings +=
      graticule === 'circle'
        ? `<circle r="${formatNumber(size)}"/>`
        : `<polygon points="${pointList(directions.map(direction => scaled(direction, size)))}"/>`
  }
  return rings && `<g class="kiva-graticule" fill="none" stroke="var(--_a)">${rings}</g>`
}

/** A curve that has more or fewer values than there are axes isn't drawn. */
export function writeCurves(
  { axes, curves, options: { min, max, graticule } }: RadarModel,
  radius: number,
  directions: readonly Point[],
  tension: number,
): string {
  let top = max ?? -Infinity
  if (max === undefined)
    for (const { entries } of curves) for (const entry of entries) top = Math.max(top, entry)
  const radiusOf = (value: number) => {
    const above = Math.min(Math.max(value, min), top) - min
    const whole = (radius * above) / (top - min)
    const reach = Number.isFinite(radius * above) ? whole : radius * (above / (top - min))
    return Number.isFinite(reach) ? reach : 0
  }
  let shapes = ''
  for (const [index, { name, entries }] of curves.entries()) {
    if (entries.length !== axes.length) continue
    const points = entries.map((value, axis) => scaled(directions[axis]!, radiusOf(value)))
    const color = seriesColor(index)
    const attrs = `class="kiva-curve" data-id="${decodeAndEscape(name)}" fill="${color}" stroke="${color}"`
    shapes +=
      graticule === 'circle'
        ? `<path ${attrs} d="${smoothPath(points, tension)}"/>`
        : `<polygon ${attrs} points="${pointList(points)}"/>`
  }
  const attrs = 'fill-opacity="0.2" stroke-width="1.5" stroke-linejoin="round"'
  return shapes && `<g class="kiva-curves" ${attrs}>${shapes}</g>`
}

/** Closed. Each point is passed in the direction from the one before it to the one after it. */
function smoothPath(points: readonly Point[], tension: number): string {
  const at = (index: number) => points[(index + points.length) % points.length]!
  /** Beside a point, along the way from `from` to `to`. */
  const control = (index: number, from: Point, to: Point): Point => {
    const [x, y] = at(index)
    return [x + (to[0] - from[0]) * tension, y + (to[1] - from[1]) * tension]
  }
  let path = `M${pair(at(0))}`
  for (let i = 0; i < points.length; i++) {
    const leaving = control(i, at(i - 1), at(i + 1))
    const arriving = control(i + 1, at(i + 2), at(i))
    path += ` C${pair(leaving)} ${pair(arriving)} ${pair(at(i + 1))}`
  }
  return `${path} Z`
}
