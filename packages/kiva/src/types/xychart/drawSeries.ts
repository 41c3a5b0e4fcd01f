// The bars and lines of a chart as SVG, and the texts that stand at them.
import type { TextMeasurer } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { clampToRange } from '../../reading/config.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { XyLayout } from './layoutXyChart.ts'
import type { XyPlot } from './model.ts'
import { placeName } from './pointNames.ts'
import { clampFinite, fractionOf, placeOf } from './scales.ts'
import type { XySettings } from './settings.ts'
import { writeAxisLabel } from './writeAxisLabel.ts'

export interface DrawnSeries {
  shapes: string
  labels: string
}

/** `place` and `value` are fractions of the category axis and of the value axis. */
export function pointAt(
  { plot }: XyLayout,
  isHorizontal: boolean,
  place: number,
  value: number,
): [x: number, y: number] {
  return isHorizontal
    ? [plot.left + value * plot.width, plot.top + place * plot.height]
    : [plot.left + place * plot.width, plot.bottom - value * plot.height]
}

function groupAttrs(kind: 'bars' | 'line', plot: XyPlot, index: number): string {
  const id = plot.title && ` data-id="${decodeAndEscape(plot.title)}"`
  return `class="kiva-series kiva-${kind}"${id} fill="${seriesColor(index)}"`
}

/** One point for each slot of a band axis, however many values there are. */
function drawnPoints({ data }: XyPlot, { scales }: XyLayout): XyPlot['data'] {
  return scales.isBand ? data.slice(0, scales.slots) : data
}

/** `number` counts the plots of bars, of which there are `count`: they share each slot. */
export function drawBars(
  plot: XyPlot,
  index: number,
  number: number,
  count: number,
  layout: XyLayout,
  { isHorizontal, showDataLabel }: XySettings,
  measurer: TextMeasurer,
): DrawnSeries {
  const { scales, smallSize, smallLine } = layout
  const slot = (isHorizontal ? layout.plot.height : layout.plot.width) / scales.slots
  const room = (slot * 0.7) / count
  const thickness = room - (count > 1 ? Math.min(2, 0.2 * room) : 0)
  const offset = (number - (count - 1) / 2) * room - thickness / 2
  const zero = clampToRange(fractionOf(scales.values, 0), 0, 1)
  const points = drawnPoints(plot, layout)
  let shapes = ''
  let labels = ''
  for (const [at, [, written]] of points.entries()) {
    const value = clampFinite(written)
    if (value === undefined) continue
    const end = clampToRange(fractionOf(scales.values, value), 0, 1)
    const place = placeOf(scales, at, points.length)
    const [fromX, fromY] = pointAt(layout, isHorizontal, place, Math.min(zero, end))
    const [toX, toY] = pointAt(layout, isHorizontal, place, Math.max(zero, end))
    const bar = isHorizontal
      ? { x: fromX, y: fromY + offset, w: toX - fromX, h: thickness }
      : { x: fromX + offset, y: toY, w: thickness, h: fromY - toY }
    shapes += `<rect x="${formatNumber(bar.x)}" y="${formatNumber(bar.y)}" width="${formatNumber(bar.w)}" height="${formatNumber(bar.h)}"/>`
    if (!showDataLabel) continue
    const text = String(value)
    const width = measurer.width(text, smallSize, 0)
    let [x, y, anchor] = [bar.x + bar.w / 2, bar.y + bar.h / 2, 'middle']
    // Below 0, a value that would stand on the axis labels stands at the other end of its bar.
    if (isHorizontal) {
      if (thickness < smallSize) continue
      const isRight = end >= zero || bar.x - 6 - width < layout.plot.left
      x = isRight ? bar.x + bar.w + 6 : bar.x - 6
      anchor = isRight ? 'start' : 'end'
    } else {
      if (width + 2 > slot / count) continue
      const away = smallLine / 2 + 2
      const isAbove = end >= zero || bar.y + bar.h + 2 * away > layout.plot.bottom
      y = isAbove ? bar.y - away : bar.y + bar.h + away
    }
    labels += `<text x="${formatNumber(x)}" y="${formatNumber(y + 0.35 * smallSize)}" text-anchor="${anchor}">${text}</text>`
  }
  return { shapes: `<g ${groupAttrs('bars', plot, index)}>${shapes}</g>`, labels }
}

/** A point of a line, in fractions of both axes. */
interface LinePoint {
  place: number
  value: number
}

export function drawLine(
  plot: XyPlot,
  index: number,
  layout: XyLayout,
  { isHorizontal }: XySettings,
  measurer: TextMeasurer,
): DrawnSeries {
  const { scales, smallSize } = layout
  const { width, height } = layout.plot
  const hasRoomForDots = (isHorizontal ? height : width) / scales.slots >= 12
  const position = ({ place, value }: LinePoint) => pointAt(layout, isHorizontal, place, value)
  const command = (letter: 'M' | 'L', point: LinePoint) => {
    const [x, y] = position(point)
    return `${letter}${formatNumber(x)},${formatNumber(y)}`
  }
  const points = drawnPoints(plot, layout)
  let path = ''
  let dots = ''
  let labels = ''
  let previous: LinePoint | undefined
  const pointOf = (at: number): LinePoint | undefined => {
    const value = clampFinite(points[at]?.[1])
    if (value === undefined) return undefined
    return { place: placeOf(scales, at, points.length), value: fractionOf(scales.values, value) }
  }
  for (let at = 0; at < points.length; at++) {
    const point = pointOf(at)
    if (!point) {
      previous = undefined
      continue
    }
    const isInside = point.value >= 0 && point.value <= 1
    if (previous) {
      const cut = cutToRange(previous, point)
      if (cut) path += (cut.isCutAtStart ? command('M', cut.from) : '') + command('L', cut.to)
    } else if (isInside) path += command('M', point)
    const before = previous
    previous = point
    if (!isInside) continue
    const [x, y] = position(point)
    if (hasRoomForDots) dots += `<circle cx="${formatNumber(x)}" cy="${formatNumber(y)}" r="3"/>`
    const text = plot.pointLabels?.[at]
    if (!text) continue
    const label = layoutLabel(text, false, measurer, smallSize, 4000)
    const neighbours = [before, pointOf(at + 1)].flatMap(each => (each ? [position(each)] : []))
    labels += writeAxisLabel(
      label,
      ...placeName(label, [x, y], neighbours, layout.plot, isHorizontal),
      'middle',
    )
  }
  const stroke = `stroke="${seriesColor(index)}" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"`
  const line = path && `<path d="${path}" fill="none" ${stroke}/>`
  return { shapes: `<g ${groupAttrs('line', plot, index)}>${line}${dots}</g>`, labels }
}

interface CutSegment {
  from: LinePoint
  to: LinePoint
  /** The line doesn't go on from where it was. */
  isCutAtStart: boolean
}

/** The part of a segment at which the values are in range. */
function cutToRange(from: LinePoint, to: LinePoint): CutSegment | undefined {
  const rise = to.value - from.value
  const wasInside = from.value >= 0 && from.value <= 1
  if (rise === 0) return wasInside ? { from, to, isCutAtStart: false } : undefined
  const atBottom = -from.value / rise
  const atTop = (1 - from.value) / rise
  const enters = Math.max(0, Math.min(atBottom, atTop))
  const leaves = Math.min(1, Math.max(atBottom, atTop))
  if (enters > leaves) return undefined
  const along = (part: number): LinePoint => ({
    place: from.place + part * (to.place - from.place),
    value: from.value + part * rise,
  })
  return { from: along(enters), to: along(leaves), isCutAtStart: !wasInside || enters > 0 }
}
