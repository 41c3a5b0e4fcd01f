// Gives each part of a chart its room: the title above, titles and labels of both axes, the legend at the right.
import type { RenderOptions } from '../../contract/options.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { LEGEND_ROW, SWATCH_COLUMN, widestOf } from '../../svg/legend.ts'
import { ellipsizeLabel } from '../../text/ellipsizeLabel.ts'
import { rewrapLabel } from '../../text/fitLabel.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutBoldLabel, layoutLabel, lineHeightOf } from '../../text/layoutLabel.ts'
import type { XyChartModel, XyPlot } from './model.ts'
import { clampFinite, fractionOf, type Range, scalesOf, type XyScales } from './scales.ts'
import type { AxisSettings, XySettings } from './settings.ts'
import { niceStep, niceTicks, tickCount } from './steps.ts'

export interface Tick {
  /** From 0 to 1 along its axis. */
  at: number
  label: LabelBlock
  /** So much farther from the axis than others. */
  away?: number
}

interface LegendRow {
  /** Its place among all plots: colours follow it. */
  index: number
  plot: XyPlot
  label: LabelBlock
  height: number
}

export interface XyLayout {
  scales: XyScales
  /** Of the drawing, the axes and what stands at the data. */
  fontSize: number
  axisSize: number
  smallSize: number
  smallLine: number
  padding: number
  title: LabelBlock
  /** The area in which values are drawn. */
  plot: { left: number; top: number; right: number; bottom: number; width: number; height: number }
  left: { settings: AxisSettings; title: LabelBlock; ticks: Tick[] }
  bottom: { settings: AxisSettings; title: LabelBlock; ticks: Tick[] }
  legend: LegendRow[]
  legendX: number
}

const LEGEND_GAP = 24
const TITLE_GAP = 12
/** A path or another name without blanks is cut when it is wider than this share, so that room for the values is left. */
const WIDEST_WORD = 0.4
/** Names below a chart that take more of its height are laid out wider, and fewer of them shown. */
const HIGHEST_NAMES = 0.4
/** Narrower ones say nothing any more once they are cut. */
const LEAST_CUT = 60
/** Between names side by side. */
const NAME_GAP = 12
const NOTHING: LabelBlock = { lines: [], widths: [], width: 0, height: 0, size: 0, lineHeight: 0 }

export function layoutXyChart(model: XyChartModel, settings: XySettings, options: RenderOptions): XyLayout {
  const { measurer, fontSize, smallSize: axisSize, padding } = drawingBasics(options)
  const { width, height, isHorizontal, showDataLabel } = settings
  const smallSize = Math.round(0.75 * fontSize)
  const smallLine = lineHeightOf(smallSize, 1)
  const axisLine = lineHeightOf(axisSize, 1)
  const axisLabel = (text: string, maxWidth = 4000) => layoutLabel(text, false, measurer, axisSize, maxWidth)
  const cutAt = (most: number, label: LabelBlock) => rewrapLabel(label, measurer, most)
  const nameLabel = (text: string, maxWidth: number) => cutAt(WIDEST_WORD * width, axisLabel(text, maxWidth))
  const shortLabel = (text: string, maxWidth: number, lines = Infinity) =>
    ellipsizeLabel(axisLabel(text, maxWidth), maxWidth, lines, measurer)
  const widthOf = (text: string) => measurer.width(text, smallSize, 0)
  const scales = scalesOf(model)
  const { plots, xAxis, yAxis } = model
  const innerWidth = width - 2 * padding
  const title = settings.showTitle
    ? cutAt(innerWidth, layoutBoldLabel(model.title, measurer, fontSize, innerWidth))
    : NOTHING

  const legend = plots.flatMap((plot, index): LegendRow[] => {
    if (!settings.showLegend || !plot.title) return []
    const label = nameLabel(plot.title, 0.3 * width)
    return [{ index, plot, label, height: Math.max(LEGEND_ROW, label.height + 6) }]
  })
  const legendWidth = widestOf(legend.map(row => row.label)) + SWATCH_COLUMN
  const legendRoom = legend.length > 0 ? legendWidth + LEGEND_GAP : 0

  const [leftAxis, bottomAxis] = isHorizontal
    ? [settings.xAxis, settings.yAxis]
    : [settings.yAxis, settings.xAxis]
  const [leftText, bottomText] = isHorizontal ? [xAxis.title, yAxis.title] : [yAxis.title, xAxis.title]
  const leftTitle = leftAxis.showTitle
    ? cutAt(height - 2 * padding, axisLabel(leftText, 0.8 * height))
    : NOTHING
  const bottomTitle = bottomAxis.showTitle ? cutAt(innerWidth, axisLabel(bottomText, 0.8 * width)) : NOTHING

  const slotWidth = (innerWidth - 64 - legendRoom) / scales.slots
  let categoryWidth = isHorizontal ? 0.3 * width : Math.max(48, slotWidth - NAME_GAP)
  const hasCategories = xAxis.type === 'band' && settings.xAxis.showLabel
  /** Of the `known` ones, those that fit in one line stay as they are. */
  const layoutCategories = (known: readonly LabelBlock[] = [], layout = nameLabel) => {
    const isWhole = (label: LabelBlock | undefined) =>
      label && label.lines.length === 1 && label.width <= categoryWidth
    const labels = hasCategories
      ? xAxis.categories.map((each, at) => (isWhole(known[at]) ? known[at]! : layout(each, categoryWidth)))
      : []
    return { labels, tallest: labels.reduce((tallest, { height }) => Math.max(tallest, height), 0) }
  }
  let categories = layoutCategories()
  while (
    !isHorizontal &&
    categories.tallest > HIGHEST_NAMES * height &&
    categoryWidth < WIDEST_WORD * width
  ) {
    categoryWidth *= 1.5
    categories = layoutCategories(categories.labels)
  }
  let rowHeight = 0
  const widest = isHorizontal ? 0 : widestOf(categories.labels)
  const widestInRows = 2 * slotWidth - NAME_GAP
  // Who reads some dates or versions knows the others.
  const isCut =
    widest > widestInRows &&
    widestInRows >= LEAST_CUT &&
    hasCategories &&
    !xAxis.categories.every(name => /\d/.test(name))
  if (widest > slotWidth - NAME_GAP && (widest <= widestInRows || isCut)) {
    // Every second name stands lower: a bar without a name says nothing.
    categoryWidth = isCut ? widestInRows - NAME_GAP : widestInRows
    const inRows = layoutCategories(categories.labels, shortLabel)
    if (widestOf(inRows.labels) <= categoryWidth && 2 * inRows.tallest <= HIGHEST_NAMES * height) {
      categories = inRows
      rowHeight = inRows.labels.reduce((most, { height }, at) => (at % 2 ? most : Math.max(most, height)), 0)
    }
  }

  const pointLabels = plots.flatMap(plot => plot.pointLabels ?? [])
  const pointLabelWidth = pointLabels.reduce((widest, text) => Math.max(widest, widthOf(text)), 0)
  const dataLabelWidth = isHorizontal && showDataLabel ? widestBarValue(plots, widthOf) : 0
  const sideRoom = isHorizontal
    ? Math.min(
        0.25 * width,
        Math.max(pointLabelWidth > 0 ? pointLabelWidth + 12 : 0, dataLabelWidth > 0 ? dataLabelWidth + 8 : 0),
      )
    : 0

  let above = 0
  if (!isHorizontal) {
    if (pointLabels.length > 0 || showDataLabel) above = smallLine + 4
    else if (leftAxis.showLabel) above = axisLine / 2
  }
  const bottomLabels = isHorizontal || !scales.isBand ? axisLine : categories.tallest + rowHeight
  const below =
    bottomAxis.tick +
    (bottomAxis.showLabel && bottomLabels > 0 ? bottomLabels + 4 : 0) +
    (bottomTitle.height > 0 ? bottomTitle.height + 4 : 0)
  const top = padding + (title.height > 0 ? title.height + TITLE_GAP : 0) + above
  const plotHeight = Math.max(1, height - padding - below - top)
  const slotHeight = plotHeight / scales.slots
  if (hasCategories && isHorizontal && slotHeight >= axisLine)
    // One long name would take theirs from the bars beside it.
    categories.labels = categories.labels.map((label, at) => {
      if (label.height <= slotHeight) return label
      return shortLabel(xAxis.categories[at]!, WIDEST_WORD * width, Math.floor(slotHeight / label.lineHeight))
    })

  const valueTicks = (length: number, spacing: number) => {
    const { ticks, range } = ticksOfValues(scales, length, spacing)
    scales.values = range
    return ticks.map((tick): Tick => ({ at: fractionOf(range, tick), label: axisLabel(String(tick)) }))
  }
  const categoryTicks = (length: number) =>
    ticksOfCategories(scales, categories.labels, length, isHorizontal, rowHeight, axisLabel)

  const leftTicks = isHorizontal ? categoryTicks(plotHeight) : valueTicks(plotHeight, 56)
  const leftLabels = leftAxis.showLabel ? widestOf(leftTicks.map(tick => tick.label)) : 0
  let left =
    padding +
    (leftTitle.height > 0 ? leftTitle.height + 6 : 0) +
    (leftLabels > 0 ? leftLabels + 6 : 0) +
    leftAxis.tick
  let plotWidth = Math.max(1, width - padding - left - legendRoom - sideRoom)
  const bottomTicks = isHorizontal ? valueTicks(plotWidth, 80) : categoryTicks(plotWidth)
  if (bottomAxis.showLabel) {
    // What the plot loses moves its ticks back again.
    const outside = bottomTicks.reduce(
      (most, { at, label }) =>
        Math.max(most, (label.width / 2 - left - at * plotWidth) / Math.max(0.5, 1 - at)),
      0,
    )
    left += outside
    plotWidth = Math.max(1, plotWidth - outside)
  }
  if (bottomAxis.showLabel && legendRoom + sideRoom === 0) {
    const overhang = bottomTicks.reduce(
      (most, { at, label }) => Math.max(most, at * plotWidth + label.width / 2 - plotWidth),
      0,
    )
    plotWidth = Math.max(1, plotWidth - overhang)
  }
  const right = left + plotWidth
  return {
    scales,
    fontSize,
    axisSize,
    smallSize,
    smallLine,
    padding,
    title,
    plot: { left, top, right, bottom: top + plotHeight, width: plotWidth, height: plotHeight },
    left: { settings: leftAxis, title: leftTitle, ticks: leftTicks },
    bottom: { settings: bottomAxis, title: bottomTitle, ticks: bottomTicks },
    legend,
    legendX: right + sideRoom + LEGEND_GAP,
  }
}

function widestBarValue(plots: readonly XyPlot[], widthOf: (text: string) => number): number {
  let widest = 0
  for (const { type, data } of plots) {
    if (type !== 'bar') continue
    for (const [, written] of data) {
      const value = clampFinite(written)
      if (value !== undefined) widest = Math.max(widest, widthOf(String(value)))
    }
  }
  return widest
}

/** A range that the text left open grows to whole steps. */
function ticksOfValues(
  { values: { min, max }, isFixed }: XyScales,
  length: number,
  spacing: number,
): { ticks: number[]; range: Range } {
  const step = niceStep(Math.abs(max - min), tickCount(length, spacing))
  const range = isFixed
    ? { min, max }
    : {
        min: step.valueOf(Math.floor(step.toSteps(min) + 1e-9)),
        max: step.valueOf(Math.ceil(step.toSteps(max) - 1e-9)),
      }
  return { ticks: niceTicks(Math.min(range.min, range.max), Math.max(range.min, range.max), step), range }
}

function ticksOfCategories(
  { isBand, slots, inset, places, onlyPlace }: XyScales,
  categories: readonly LabelBlock[],
  length: number,
  isHorizontal: boolean,
  rowHeight: number,
  axisLabel: (text: string) => LabelBlock,
): Tick[] {
  if (isBand) {
    const needed = isHorizontal
      ? categories.reduce((tallest, each) => Math.max(tallest, each.height), 0)
      : (widestOf(categories) + 8) / (rowHeight > 0 ? 2 : 1)
    const every = Math.max(1, Math.ceil((categories.length > 0 ? needed : 8) / (length / slots)))
    const ticks: Tick[] = []
    for (let at = 0; at < slots; at += every)
      ticks.push({
        at: (at + 0.5) / slots,
        label: categories[at] ?? NOTHING,
        away: ticks.length % 2 === 1 ? rowHeight : 0,
      })
    return ticks
  }
  if (places) {
    const { min, max } = places
    const room = tickCount(length, isHorizontal ? 32 : 80)
    // Where the axis counts the points, or their years, a tick between two of them would say nothing.
    const isCount = Number.isInteger(min) && Math.abs(max - min) === slots - 1
    const step = niceStep(Math.abs(max - min), isCount ? Math.min(room, slots - 1) : room)
    return niceTicks(Math.min(min, max), Math.max(min, max), step).map(tick => ({
      at: inset + fractionOf(places, tick) * (1 - 2 * inset),
      label: axisLabel(String(tick)),
    }))
  }
  return onlyPlace === undefined ? [] : [{ at: 0.5, label: axisLabel(String(onlyPlace)) }]
}
