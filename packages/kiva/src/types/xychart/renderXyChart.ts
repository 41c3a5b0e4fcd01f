// Draws a chart of lines and bars, with its axes, grid and legend.

import { KivaError } from '../../contract/diagramError.ts'
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { clampToRange } from '../../reading/config.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { textHaloAttrs } from '../../svg/edgeAndTitleContrast.ts'
import { renderLegendItem, renderLegendSwatch, SWATCH_SIZE } from '../../svg/legend.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { type ChartSeriesSvg, drawBars, drawLine } from './drawSeries.ts'
import { layoutXyChart, type XyChartLayout } from './layoutXyChart.ts'
import { toAxisFraction } from './scales.ts'
import { readXyChartSettings, type XyChartSettings } from './settings.ts'
import { writeAxisLabel } from './writeAxisLabel.ts'
import type { XyChartModel } from './xyChartModel.ts'

/**
 * The settings come first, because the layout depends on them, and the series are drawn from both.
 * Shapes and labels of a series are kept apart until the end, so that the labels of all bars can
 * be placed above the shapes of all lines.
 */
export function renderXyChart(
  model: XyChartModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  // Text without a plot can be parsed, so this case is only rejected here, before any layout is
  // calculated.
  if (model.plots.length === 0) {
    const message = 'No Plot to render, please provide a plot with some data'
    throw new KivaError(message, 'semantic', { type: 'xychart' })
  }
  const { measurer } = resolveDrawingSettings(options)
  const settings = readXyChartSettings(model, config, options)
  const layout = layoutXyChart(model, settings, options)
  const { width, height } = settings
  const { title, padding, fontSize, axisSize, valueLabelSize } = layout

  const barCount = model.plots.filter(plot => plot.type === 'bar').length
  const bars: ChartSeriesSvg[] = []
  const lines: ChartSeriesSvg[] = []
  // `index` counts all plots, while `bars.length` counts only the bar plots before this one. For a
  // bar, a line and another bar, the last one gets index 2, but is bar 1 of 2.
  for (const [index, plot] of model.plots.entries()) {
    if (plot.type === 'line') lines.push(drawLine(plot, index, layout, settings, measurer))
    else bars.push(drawBars(plot, index, bars.length, barCount, layout, settings, measurer))
  }
  const join = (series: readonly ChartSeriesSvg[], part: keyof ChartSeriesSvg) =>
    series.map(each => each[part]).join('')

  const grid = gridPath(layout, settings)
  // Used twice below if there are lines: first as an outline in the color of the background, then
  // as the readable text on top of it.
  const dataLabels = join(bars, 'labels')
  // Later elements cover earlier ones, so this is the order of painting: the grid below the
  // series, bars below lines, and labels above both. Parts that are empty or `false` are removed
  // before joining.
  const content = [
    renderDiagramTitle(title, width / 2, padding + title.height / 2),
    grid && `<path class="kiva-grid" d="${grid}" stroke="var(--_a)"/>`,
    `<g class="kiva-plot">${join(bars, 'shapes')}${join(lines, 'shapes')}</g>`,
    writeAxisLines(layout, settings, barCount > 0),
    wrapInGroup('kiva-axis-labels', axisSize, writeTickLabels(layout, settings), ' fill="var(--_m)"'),
    wrapInGroup('kiva-axis-titles', axisSize, writeAxisTitles(layout, settings)),
    // Lines may run through the values of bars.
    lines.length > 0 &&
      wrapInGroup('kiva-data-label-halos', valueLabelSize, dataLabels, textHaloAttrs('var(--_bg)')),
    wrapInGroup('kiva-data-labels', valueLabelSize, dataLabels),
    wrapInGroup('kiva-point-labels', valueLabelSize, join(lines, 'labels')),
    wrapInGroup('kiva-legend', axisSize, writeLegend(layout, height)),
  ]
    .filter(Boolean)
    .join('')
  return {
    svg: writeSvgRoot('xychart', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

function wrapInGroup(name: string, size: number, content: string, attrs = ''): string {
  // Empty content returns an empty string, so no empty group is written. `attrs` has to start with
  // a space, because it follows the closing quote directly.
  return content && `<g class="${name}" font-size="${size}"${attrs}>${content}</g>`
}

/** Path of a line across the plot. `at` is its position on the value axis, from 0 to 1. */
function gridLinePath({ plotArea }: XyChartLayout, isHorizontal: boolean, at: number): string {
  const [left, top] = [formatNumber(plotArea.left), formatNumber(plotArea.top)]
  // The values of a horizontal chart run to the right, so its grid lines are vertical: with `left`
  // 100, `width` 400 and `at` 0.25, the line is at x = 200. In a vertical chart, the fraction is
  // subtracted from the bottom, because y grows downwards in SVG.
  return isHorizontal
    ? `M${formatNumber(plotArea.left + at * plotArea.width)},${top}V${formatNumber(plotArea.bottom)}`
    : `M${left},${formatNumber(plotArea.bottom - at * plotArea.height)}H${formatNumber(plotArea.right)}`
}

function gridPath(layout: XyChartLayout, { isHorizontal }: XyChartSettings): string {
  // The grid follows the axis with the values, which is at the bottom of a horizontal chart and at
  // the left of a vertical one.
  const { ticks } = isHorizontal ? layout.bottomAxis : layout.leftAxis
  return ticks.map(({ at }) => gridLinePath(layout, isHorizontal, at)).join('')
}

/**
 * The left axis lists categories from the top in a horizontal chart, and values from the bottom in
 * a vertical one. With `top` 50, `height` 400 and `at` 0.25, that is y = 150 or y = 350.
 */
const leftTickY = ({ plotArea }: XyChartLayout, isHorizontal: boolean, at: number) =>
  isHorizontal ? plotArea.top + at * plotArea.height : plotArea.bottom - at * plotArea.height

/**
 * Collects axis lines, ticks and the zero line in one path. Ticks don't depend on the axis line,
 * so they can be shown without it. If nothing is shown, the result is empty.
 */
function writeAxisLines(layout: XyChartLayout, { isHorizontal }: XyChartSettings, hasBars: boolean): string {
  const { plotArea, leftAxis, bottomAxis, scales } = layout
  const x = formatNumber(plotArea.left)
  const y = formatNumber(plotArea.bottom)
  let path = ''
  if (leftAxis.settings.showAxisLine) path += `M${x},${formatNumber(plotArea.top)}V${y}`
  if (bottomAxis.settings.showAxisLine) path += `M${x},${y}H${formatNumber(plotArea.right)}`
  // Ticks point away from the plot: to the left here, and downwards at the bottom axis.
  if (leftAxis.settings.tickLength > 0)
    for (const { at } of leftAxis.ticks)
      path += `M${x},${formatNumber(leftTickY(layout, isHorizontal, at))}h-${leftAxis.settings.tickLength}`
  if (bottomAxis.settings.tickLength > 0)
    for (const { at } of bottomAxis.ticks)
      path += `M${formatNumber(plotArea.left + at * plotArea.width)},${y}v${bottomAxis.settings.tickLength}`
  // Bars start at 0, so they get a line there if 0 is between the ends of the range. From -10 to
  // 30 it is at 0.25. At exactly 0 or 1 it would lie on the edge of the plot.
  const zero = toAxisFraction(scales.valueRange, 0)
  if (hasBars && zero > 0 && zero < 1) path += gridLinePath(layout, isHorizontal, zero)
  return path && `<path class="kiva-axis" d="${path}" fill="none" stroke="var(--_b)"/>`
}

function writeTickLabels(layout: XyChartLayout, { isHorizontal }: XyChartSettings): string {
  const { plotArea, leftAxis, bottomAxis } = layout
  // The labels end at the same x, 6 pixels to the left of the ticks, so they are aligned at their
  // right side.
  const leftLabels = leftAxis.ticks.map(({ at, label }) =>
    writeAxisLabel(
      label,
      plotArea.left - leftAxis.settings.tickLength - 6,
      leftTickY(layout, isHorizontal, at),
      'end',
    ),
  )
  const bottomLabels = bottomAxis.ticks.map(({ at, label, extraDistance = 0 }) => {
    // `y` is the middle of the label, hence half of its height. `extraDistance` moves a label
    // further down, and is 0 if the tick doesn't have it.
    const y = plotArea.bottom + bottomAxis.settings.tickLength + 4 + extraDistance + label.height / 2
    return writeAxisLabel(label, plotArea.left + at * plotArea.width, y, 'middle')
  })
  // The labels of the left axis come first. The tests rely on this order when they pick labels
  // from the start or the end of the list.
  return (
    (leftAxis.settings.showLabel ? leftLabels.join('') : '') +
    (bottomAxis.settings.showLabel ? bottomLabels.join('') : '')
  )
}

/** Each title is centered on its axis. Long titles are moved so that they stay inside the drawing. */
function writeAxisTitles(
  { plotArea, leftAxis, bottomAxis, padding }: XyChartLayout,
  { width, height }: XyChartSettings,
): string {
  // A title that is 300 wide in a drawing of 700 keeps its middle between 150 and 550.
  const clampToDrawing = (middle: number, halfSize: number, drawingSize: number) =>
    clampToRange(middle, halfSize, drawingSize - halfSize)
  // Written around the origin, so that the group below can turn it by 90 degrees and then move it
  // to its place.
  const leftTitleSvg = writeLabelText(leftAxis.title, 0, 0, '')
  const x = formatNumber(padding + leftAxis.title.height / 2)
  // After the turn, the width of the title runs along the height of the drawing, so the two are
  // compared here.
  const y = formatNumber(clampToDrawing(plotArea.top + plotArea.height / 2, leftAxis.title.width / 2, height))
  const middle = clampToDrawing(plotArea.left + plotArea.width / 2, bottomAxis.title.width / 2, width)
  return (
    (leftTitleSvg && `<g transform="translate(${x},${y}) rotate(-90)">${leftTitleSvg}</g>`) +
    writeLabelText(bottomAxis.title, middle, height - padding - bottomAxis.title.height / 2, '')
  )
}

/** Rows that don't fit into the height of the chart are left out. */
function writeLegend({ plotArea, legend, legendX }: XyChartLayout, height: number): string {
  const total = legend.reduce((sum, row) => sum + row.height, 0)
  // Centers the rows beside the plot. If they are higher than the plot, they start at its top and
  // may continue below it.
  let top = plotArea.top + Math.max(0, (plotArea.height - total) / 2)
  let rows = ''
  for (const row of legend) {
    // Ends the loop instead of skipping the row, so a smaller row further down isn't shown either.
    if (top + row.height > height) break
    const middle = top + row.height / 2
    const color = seriesColor(row.index)
    const stroke = `M${formatNumber(legendX)},${formatNumber(middle)}h${SWATCH_SIZE}`
    const swatch =
      row.plot.type === 'bar'
        ? renderLegendSwatch(legendX, middle, ` fill="${color}"`)
        : `<path d="${stroke}" stroke="${color}" stroke-width="2" stroke-linecap="round"/>`
    rows += renderLegendItem(row.plot.title, swatch, row.label, legendX, middle)
    top += row.height
  }
  return rows
}
