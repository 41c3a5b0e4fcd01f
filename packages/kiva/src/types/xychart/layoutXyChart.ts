// Computes the position and size of each part of a chart: the title at the top, both axes with titles and labels, and
// the legend at the right.
import type { RenderOptions } from '../../contract/options.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { LEGEND_ROW_HEIGHT, SWATCH_COLUMN_WIDTH, widestLabelWidth } from '../../svg/legend.ts'
import { ellipsizeLabel } from '../../text/ellipsizeLabel.ts'
import { rewrapLabel } from '../../text/fitTextToWidth.ts'
import { defaultLineHeight, layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { maxTickCount, niceStep, niceTicks } from './niceTicks.ts'
import {
  type AxisValueRange,
  clampFinite,
  createXyChartScales,
  toAxisFraction,
  type XyChartScales,
} from './scales.ts'
import type { ChartAxisSettings, XyChartSettings } from './settings.ts'
import type { XyChartModel, XyChartSeries } from './xyChartModel.ts'

export interface PositionedAxisTick {
  /** Position along the axis, from 0 to 1. */
  at: number
  label: LabelBlock
  /** Additional distance from the axis, for category names in a second row. */
  extraDistance?: number
}

interface LegendRow {
  /** Index among all plots, which determines the color. */
  index: number
  plot: XyChartSeries
  label: LabelBlock
  height: number
}

export interface XyChartLayout {
  scales: XyChartScales
  /** Font sizes of the title, the axes and the labels of values, and the line height of the last. */
  fontSize: number
  axisSize: number
  valueLabelSize: number
  valueLineHeight: number
  padding: number
  title: LabelBlock
  /** The area in which values are drawn. */
  plotArea: { left: number; top: number; right: number; bottom: number; width: number; height: number }
  leftAxis: { settings: ChartAxisSettings; title: LabelBlock; ticks: PositionedAxisTick[] }
  bottomAxis: { settings: ChartAxisSettings; title: LabelBlock; ticks: PositionedAxisTick[] }
  legend: LegendRow[]
  legendX: number
}

const LEGEND_GAP = 24
const TITLE_GAP = 12
/**
 * Maximum width of a word, as a share of the chart's width. Longer words, such as file paths, are broken so that enough
 * space is left for the values.
 */
const MAX_WORD_WIDTH = 0.4
/**
 * Maximum height of the names below the axis, as a share of the chart's height. If they need more, they get wider
 * lines, and fewer names are shown.
 */
const MAX_NAMES_HEIGHT = 0.4
/** Names aren't shortened to less than this width, because the rest would be meaningless. */
const MIN_SHORTENED_WIDTH = 60
/** Minimum distance between names in the same row. */
const NAME_GAP = 12
const EMPTY_LABEL: LabelBlock = { lines: [], widths: [], width: 0, height: 0, size: 0, lineHeight: 0 }

export function layoutXyChart(
  model: XyChartModel,
  settings: XyChartSettings,
  options: RenderOptions,
): XyChartLayout {
  const { measurer, fontSize, smallSize: axisSize, padding } = resolveDrawingSettings(options)
  const { width, height, isHorizontal, showDataLabel } = settings
  const valueLabelSize = Math.round(0.75 * fontSize)
  const valueLineHeight = defaultLineHeight(valueLabelSize, 1)
  const axisLabelHeight = defaultLineHeight(axisSize, 1)
  const axisLabel = (text: string, maxWidth = 4000) => layoutLabel(text, false, measurer, axisSize, maxWidth)
  const wrapAtWidth = (maxWidth: number, label: LabelBlock) => rewrapLabel(label, measurer, maxWidth)
  const nameLabel = (text: string, maxWidth: number) =>
    wrapAtWidth(MAX_WORD_WIDTH * width, axisLabel(text, maxWidth))
  const shortenedLabel = (text: string, maxWidth: number, lines = Infinity) =>
    ellipsizeLabel(axisLabel(text, maxWidth), maxWidth, lines, measurer)
  const widthOf = (text: string) => measurer.width(text, valueLabelSize, 0)
  const scales = createXyChartScales(model)
  const { plots, xAxis, yAxis } = model
  const innerWidth = width - 2 * padding
  const title = settings.showTitle
    ? wrapAtWidth(innerWidth, layoutBoldLabel(model.title, measurer, fontSize, innerWidth))
    : EMPTY_LABEL

  const legend = plots.flatMap((plot, index): LegendRow[] => {
    if (!settings.showLegend || !plot.title) return []
    const label = nameLabel(plot.title, 0.3 * width)
    return [{ index, plot, label, height: Math.max(LEGEND_ROW_HEIGHT, label.height + 6) }]
  })
  const legendWidth = widestLabelWidth(legend.map(row => row.label)) + SWATCH_COLUMN_WIDTH
  const legendSpace = legend.length > 0 ? legendWidth + LEGEND_GAP : 0

  const [leftAxis, bottomAxis] = isHorizontal
    ? [settings.xAxis, settings.yAxis]
    : [settings.yAxis, settings.xAxis]
  const [leftText, bottomText] = isHorizontal ? [xAxis.title, yAxis.title] : [yAxis.title, xAxis.title]
  const leftTitle = leftAxis.showTitle
    ? wrapAtWidth(height - 2 * padding, axisLabel(leftText, 0.8 * height))
    : EMPTY_LABEL
  const bottomTitle = bottomAxis.showTitle
    ? wrapAtWidth(innerWidth, axisLabel(bottomText, 0.8 * width))
    : EMPTY_LABEL

  const slotWidth = (innerWidth - 64 - legendSpace) / scales.slots
  let categoryWidth = isHorizontal ? 0.3 * width : Math.max(48, slotWidth - NAME_GAP)
  const hasCategories = xAxis.type === 'band' && settings.xAxis.showLabel
  /** Lays out the names of the categories. Reuses those labels in `previousLabels` that fit in a single line. */
  const layoutCategories = (previousLabels: readonly LabelBlock[] = [], layout = nameLabel) => {
    const fitsInOneLine = (label: LabelBlock | undefined) =>
      label && label.lines.length === 1 && label.width <= categoryWidth
    const labels = hasCategories
      ? xAxis.categories.map((each, at) =>
          fitsInOneLine(previousLabels[at]) ? previousLabels[at]! : layout(each, categoryWidth),
        )
      : []
    return { labels, tallest: labels.reduce((tallest, { height }) => Math.max(tallest, height), 0) }
  }
  let categories = layoutCategories()
  while (
    !isHorizontal &&
    categories.tallest > MAX_NAMES_HEIGHT * height &&
    categoryWidth < MAX_WORD_WIDTH * width
  ) {
    categoryWidth *= 1.5
    categories = layoutCategories(categories.labels)
  }
  let rowHeight = 0
  const maxLabelWidth = isHorizontal ? 0 : widestLabelWidth(categories.labels)
  const maxStaggeredWidth = 2 * slotWidth - NAME_GAP
  // Don't shorten the names if all of them contain digits, such as dates or version numbers. If only some of them are
  // shown, readers can infer the others.
  const mustShorten =
    maxLabelWidth > maxStaggeredWidth &&
    maxStaggeredWidth >= MIN_SHORTENED_WIDTH &&
    hasCategories &&
    !xAxis.categories.every(name => /\d/.test(name))
  if (maxLabelWidth > slotWidth - NAME_GAP && (maxLabelWidth <= maxStaggeredWidth || mustShorten)) {
    // Put every second name in a lower row, so that every bar has a name.
    categoryWidth = mustShorten ? maxStaggeredWidth - NAME_GAP : maxStaggeredWidth
    const staggeredCategories = layoutCategories(categories.labels, shortenedLabel)
    if (
      widestLabelWidth(staggeredCategories.labels) <= categoryWidth &&
      2 * staggeredCategories.tallest <= MAX_NAMES_HEIGHT * height
    ) {
      categories = staggeredCategories
      rowHeight = staggeredCategories.labels.reduce(
        (max, { height }, at) => (at % 2 ? max : Math.max(max, height)),
        0,
      )
    }
  }

  const pointLabels = plots.flatMap(plot => plot.pointLabels ?? [])
  const pointLabelWidth = pointLabels.reduce((max, text) => Math.max(max, widthOf(text)), 0)
  const dataLabelWidth = isHorizontal && showDataLabel ? maxBarValueWidth(plots, widthOf) : 0
  const sideSpace = isHorizontal
    ? Math.min(
        0.25 * width,
        Math.max(pointLabelWidth > 0 ? pointLabelWidth + 12 : 0, dataLabelWidth > 0 ? dataLabelWidth + 8 : 0),
      )
    : 0

  let spaceAbove = 0
  if (!isHorizontal) {
    if (pointLabels.length > 0 || showDataLabel) spaceAbove = valueLineHeight + 4
    else if (leftAxis.showLabel) spaceAbove = axisLabelHeight / 2
  }
  const bottomLabels = isHorizontal || !scales.isBand ? axisLabelHeight : categories.tallest + rowHeight
  const spaceBelow =
    bottomAxis.tickLength +
    (bottomAxis.showLabel && bottomLabels > 0 ? bottomLabels + 4 : 0) +
    (bottomTitle.height > 0 ? bottomTitle.height + 4 : 0)
  const top = padding + (title.height > 0 ? title.height + TITLE_GAP : 0) + spaceAbove
  const plotHeight = Math.max(1, height - padding - spaceBelow - top)
  const slotHeight = plotHeight / scales.slots
  if (hasCategories && isHorizontal && slotHeight >= axisSize)
    // Shorten names that are higher than their slot. Otherwise, a single long name would cause other names to be left
    // out.
    categories.labels = categories.labels.map((label, at) => {
      if (minRowHeight(label) <= slotHeight) return label
      return shortenedLabel(
        xAxis.categories[at]!,
        MAX_WORD_WIDTH * width,
        Math.max(1, Math.floor(slotHeight / label.lineHeight)),
      )
    })

  /** Also extends the range of the value axis, on which the positions of all values depend. */
  const valueTicks = (length: number, spacing: number) => {
    const { ticks, range } = computeValueTicks(scales, length, spacing)
    scales.valueRange = range
    return ticks.map(
      (tick): PositionedAxisTick => ({ at: toAxisFraction(range, tick), label: axisLabel(String(tick)) }),
    )
  }
  const categoryTicks = (length: number) =>
    computeCategoryTicks(scales, categories.labels, length, isHorizontal, rowHeight, axisLabel)

  const leftTicks = isHorizontal ? categoryTicks(plotHeight) : valueTicks(plotHeight, 56)
  const leftLabels = leftAxis.showLabel ? widestLabelWidth(leftTicks.map(tick => tick.label)) : 0
  let left =
    padding +
    (leftTitle.height > 0 ? leftTitle.height + 6 : 0) +
    (leftLabels > 0 ? leftLabels + 6 : 0) +
    leftAxis.tickLength
  let plotWidth = Math.max(1, width - padding - left - legendSpace - sideSpace)
  const bottomTicks = isHorizontal ? valueTicks(plotWidth, 80) : categoryTicks(plotWidth)
  if (bottomAxis.showLabel) {
    // Widen the left margin for labels that extend beyond it. This makes the plot narrower and moves its ticks, so the
    // margin has to grow by more than the missing width.
    const outside = bottomTicks.reduce(
      (max, { at, label }) =>
        Math.max(max, (label.width / 2 - left - at * plotWidth) / Math.max(0.5, 1 - at)),
      0,
    )
    left += outside
    plotWidth = Math.max(1, plotWidth - outside)
  }
  if (bottomAxis.showLabel && legendSpace + sideSpace === 0) {
    const overhang = bottomTicks.reduce(
      (max, { at, label }) => Math.max(max, at * plotWidth + label.width / 2 - plotWidth),
      0,
    )
    plotWidth = Math.max(1, plotWidth - overhang)
  }
  const right = left + plotWidth
  return {
    scales,
    fontSize,
    axisSize,
    valueLabelSize,
    valueLineHeight,
    padding,
    title,
    plotArea: { left, top, right, bottom: top + plotHeight, width: plotWidth, height: plotHeight },
    leftAxis: { settings: leftAxis, title: leftTitle, ticks: leftTicks },
    bottomAxis: { settings: bottomAxis, title: bottomTitle, ticks: bottomTicks },
    legend,
    legendX: right + sideSpace + LEGEND_GAP,
  }
}

/** Minimum distance between the middles of names in a column. Names in a single line need no space between them. */
const minRowHeight = ({ lines, height, size }: LabelBlock) => (lines.length === 1 ? size : height)

function maxBarValueWidth(plots: readonly XyChartSeries[], widthOf: (text: string) => number): number {
  let maxWidth = 0
  for (const { type, data } of plots) {
    if (type !== 'bar') continue
    for (const [, dataValue] of data) {
      const value = clampFinite(dataValue)
      if (value !== undefined) maxWidth = Math.max(maxWidth, widthOf(String(value)))
    }
  }
  return maxWidth
}

/** Computes the ticks of the value axis. If the text doesn't specify a range, the range is extended to whole steps. */
function computeValueTicks(
  { valueRange: { min, max }, isFixed }: XyChartScales,
  length: number,
  spacing: number,
): { ticks: number[]; range: AxisValueRange } {
  const step = niceStep(Math.abs(max - min), maxTickCount(length, spacing))
  const range = isFixed
    ? { min, max }
    : {
        min: step.toValue(Math.floor(step.toSteps(min) + 1e-9)),
        max: step.toValue(Math.ceil(step.toSteps(max) - 1e-9)),
      }
  return { ticks: niceTicks(Math.min(range.min, range.max), Math.max(range.min, range.max), step), range }
}

function computeCategoryTicks(
  { isBand, slots, inset, categoryRange, onlyCategory }: XyChartScales,
  categories: readonly LabelBlock[],
  length: number,
  isHorizontal: boolean,
  rowHeight: number,
  axisLabel: (text: string) => LabelBlock,
): PositionedAxisTick[] {
  if (isBand) {
    const needed = isHorizontal
      ? categories.reduce((tallest, each) => Math.max(tallest, minRowHeight(each)), 0)
      : (widestLabelWidth(categories) + 8) / (rowHeight > 0 ? 2 : 1)
    const every = Math.max(1, Math.ceil((categories.length > 0 ? needed : 8) / (length / slots)))
    const ticks: PositionedAxisTick[] = []
    for (let at = 0; at < slots; at += every)
      ticks.push({
        at: (at + 0.5) / slots,
        label: categories[at] ?? EMPTY_LABEL,
        extraDistance: ticks.length % 2 === 1 ? rowHeight : 0,
      })
    return ticks
  }
  if (categoryRange) {
    const { min, max } = categoryRange
    const maxTicks = maxTickCount(length, isHorizontal ? 32 : 80)
    // If each point has its own whole number on the axis, such as a year, ticks between two points would be
    // meaningless.
    const hasOneStepPerPoint = Number.isInteger(min) && Math.abs(max - min) === slots - 1
    const step = niceStep(Math.abs(max - min), hasOneStepPerPoint ? Math.min(maxTicks, slots - 1) : maxTicks)
    return niceTicks(Math.min(min, max), Math.max(min, max), step).map(tick => ({
      at: inset + toAxisFraction(categoryRange, tick) * (1 - 2 * inset),
      label: axisLabel(String(tick)),
    }))
  }
  return onlyCategory === undefined ? [] : [{ at: 0.5, label: axisLabel(String(onlyCategory)) }]
}
