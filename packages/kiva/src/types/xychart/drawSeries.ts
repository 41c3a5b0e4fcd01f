// Draws the bars and lines of a chart, with the labels next to them.
import type { TextMeasurer } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { clampToRange } from '../../reading/config.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { XyChartLayout } from './layoutXyChart.ts'
import { placePointName } from './placePointName.ts'
import { categoryFraction, clampFinite, toAxisFraction } from './scales.ts'
import type { XyChartSettings } from './settings.ts'
import { writeAxisLabel } from './writeAxisLabel.ts'
import type { XyChartSeries } from './xyChartModel.ts'

export interface ChartSeriesSvg {
  shapes: string
  labels: string
}

/**
 * Converts a position on both axes to pixels. `position` and `value` are fractions of the category axis and the value
 * axis.
 */
export function plotPoint(
  { plotArea }: XyChartLayout,
  isHorizontal: boolean,
  position: number,
  value: number,
): [x: number, y: number] {
  return isHorizontal
    ? [plotArea.left + value * plotArea.width, plotArea.top + position * plotArea.height]
    : [plotArea.left + position * plotArea.width, plotArea.bottom - value * plotArea.height]
}

function groupAttrs(kind: 'bars' | 'line', plot: XyChartSeries, index: number): string {
  const id = plot.title && ` data-id="${decodeAndEscape(plot.title)}"`
  return `class="kiva-series kiva-${kind}"${id} fill="${seriesColor(index)}"`
}

/** Returns the values that are drawn. On an axis with categories, these are at most as many as there are categories. */
function drawnPoints({ data }: XyChartSeries, { scales }: XyChartLayout): XyChartSeries['data'] {
  return scales.isBand ? data.slice(0, scales.slots) : data
}

/** If there are several bar plots, their bars are next to each other in the slot of each category. */
export function drawBars(
  plot: XyChartSeries,
  index: number,
  barPlotIndex: number,
  barPlotCount: number,
  layout: XyChartLayout,
  { isHorizontal, showDataLabel }: XyChartSettings,
  measurer: TextMeasurer,
): ChartSeriesSvg {
  const { scales, valueLabelSize, valueLineHeight } = layout
  const slot = (isHorizontal ? layout.plotArea.height : layout.plotArea.width) / scales.slots
  const barSpace = (slot * 0.7) / barPlotCount
  const thickness = barSpace - (barPlotCount > 1 ? Math.min(2, 0.2 * barSpace) : 0)
  const offset = (barPlotIndex - (barPlotCount - 1) / 2) * barSpace - thickness / 2
  const zero = clampToRange(toAxisFraction(scales.valueRange, 0), 0, 1)
  const points = drawnPoints(plot, layout)
  let shapes = ''
  let labels = ''
  for (const [at, [, dataValue]] of points.entries()) {
    const value = clampFinite(dataValue)
    if (value === undefined) continue
    const end = clampToRange(toAxisFraction(scales.valueRange, value), 0, 1)
    const position = categoryFraction(scales, at)
    const [fromX, fromY] = plotPoint(layout, isHorizontal, position, Math.min(zero, end))
    const [toX, toY] = plotPoint(layout, isHorizontal, position, Math.max(zero, end))
    const bar = isHorizontal
      ? { x: fromX, y: fromY + offset, w: toX - fromX, h: thickness }
      : { x: fromX + offset, y: toY, w: thickness, h: fromY - toY }
    shapes += `<rect x="${formatNumber(bar.x)}" y="${formatNumber(bar.y)}" width="${formatNumber(bar.w)}" height="${formatNumber(bar.h)}"/>`
    if (!showDataLabel) continue
    const text = String(value)
    const width = measurer.width(text, valueLabelSize, 0)
    let [x, y, anchor] = [bar.x + bar.w / 2, bar.y + bar.h / 2, 'middle']
    // The label of a negative value is at the lower or left end of its bar. If it would cover the axis labels there, it
    // is at the other end.
    if (isHorizontal) {
      if (thickness < valueLabelSize) continue
      const isRight = end >= zero || bar.x - 6 - width < layout.plotArea.left
      x = isRight ? bar.x + bar.w + 6 : bar.x - 6
      anchor = isRight ? 'start' : 'end'
    } else {
      if (width + 2 > (barPlotCount > 1 ? barSpace : slot)) continue
      const away = valueLineHeight / 2 + 2
      const isAbove = end >= zero || bar.y + bar.h + 2 * away > layout.plotArea.bottom
      y = isAbove ? bar.y - away : bar.y + bar.h + away
    }
    labels += `<text x="${formatNumber(x)}" y="${formatNumber(y + 0.35 * valueLabelSize)}" text-anchor="${anchor}">${text}</text>`
  }
  return { shapes: `<g ${groupAttrs('bars', plot, index)}>${shapes}</g>`, labels }
}

/** A point of a line, as fractions of both axes. */
interface LinePoint {
  position: number
  value: number
}

export function drawLine(
  plot: XyChartSeries,
  index: number,
  layout: XyChartLayout,
  { isHorizontal }: XyChartSettings,
  measurer: TextMeasurer,
): ChartSeriesSvg {
  const { scales, valueLabelSize } = layout
  const { width, height } = layout.plotArea
  const hasSpaceForDots = (isHorizontal ? height : width) / scales.slots >= 12
  const toPixels = ({ position, value }: LinePoint) => plotPoint(layout, isHorizontal, position, value)
  const pathCommand = (letter: 'M' | 'L', point: LinePoint) => {
    const [x, y] = toPixels(point)
    return `${letter}${formatNumber(x)},${formatNumber(y)}`
  }
  const points = drawnPoints(plot, layout)
  // Without category names, a line with two values covers the complete axis. It usually is a target or an average.
  const step = points.length === 2 && !scales.isBand ? scales.slots - 1 : 1
  let path = ''
  let dots = ''
  let labels = ''
  let previous: LinePoint | undefined
  const pointOf = (at: number): LinePoint | undefined => {
    const value = clampFinite(points[at]?.[1])
    if (value === undefined) return undefined
    return {
      position: categoryFraction(scales, at * step),
      value: toAxisFraction(scales.valueRange, value),
    }
  }
  for (let at = 0; at < points.length; at++) {
    const point = pointOf(at)
    if (!point) {
      previous = undefined
      continue
    }
    const isInside = point.value >= 0 && point.value <= 1
    if (previous) {
      const clipped = clipToRange(previous, point)
      if (clipped)
        path +=
          (clipped.isClippedAtStart ? pathCommand('M', clipped.from) : '') + pathCommand('L', clipped.to)
    } else if (isInside) path += pathCommand('M', point)
    const before = previous
    previous = point
    if (!isInside) continue
    const [x, y] = toPixels(point)
    if (hasSpaceForDots) dots += `<circle cx="${formatNumber(x)}" cy="${formatNumber(y)}" r="3"/>`
    const text = plot.pointLabels?.[at]
    if (!text) continue
    const label = layoutLabel(text, false, measurer, valueLabelSize, 4000)
    const neighbors = [before, pointOf(at + 1)].flatMap(each => (each ? [toPixels(each)] : []))
    labels += writeAxisLabel(
      label,
      ...placePointName(label, [x, y], neighbors, layout.plotArea, isHorizontal),
      'middle',
    )
  }
  const stroke = `stroke="${seriesColor(index)}" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"`
  const line = path && `<path d="${path}" fill="none" ${stroke}/>`
  return { shapes: `<g ${groupAttrs('line', plot, index)}>${line}${dots}</g>`, labels }
}

interface ClippedSegment {
  from: LinePoint
  to: LinePoint
  /** Whether the beginning of the segment was cut off, so that the path has to continue at a new point. */
  isClippedAtStart: boolean
}

/** Returns the part of a segment whose values are inside the range of the axis. Undefined if there is no such part. */
function clipToRange(from: LinePoint, to: LinePoint): ClippedSegment | undefined {
  const rise = to.value - from.value
  const startsInside = from.value >= 0 && from.value <= 1
  if (rise === 0) return startsInside ? { from, to, isClippedAtStart: false } : undefined
  const atBottom = -from.value / rise
  const atTop = (1 - from.value) / rise
  const enters = Math.max(0, Math.min(atBottom, atTop))
  const leaves = Math.min(1, Math.max(atBottom, atTop))
  if (enters > leaves) return undefined
  const along = (part: number): LinePoint => ({
    position: from.position + part * (to.position - from.position),
    value: from.value + part * rise,
  })
  return { from: along(enters), to: along(leaves), isClippedAtStart: !startsInside || enters > 0 }
}
