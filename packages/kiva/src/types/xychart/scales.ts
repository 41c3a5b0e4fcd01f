// Converts the values and categories of a chart to fractions of its axes. The result doesn't depend on the orientation
// of the chart.
import { clampToRange } from '../../reading/config.ts'
import type { XyChartModel } from './xyChartModel.ts'

export interface AxisValueRange {
  min: number
  max: number
}

export interface XyChartScales {
  valueRange: AxisValueRange
  /** Whether the text specifies the range of the value axis. If it doesn't, the range is extended to whole steps. */
  isFixed: boolean
  /** Whether the category axis has names instead of numbers. */
  isBand: boolean
  /** Range of a numeric category axis. If it's undefined, points are only positioned by their order. */
  categoryRange?: AxisValueRange
  /** The number at the only tick of a category axis without a range. */
  onlyCategory?: number
  /** Number of categories. On a numeric axis, the number of points in the longest plot. */
  slots: number
  /** Free space at each end of a numeric category axis, as a fraction of its length. */
  inset: number
}

const MAX_MAGNITUDE = 1e300
/** Smaller values are treated as 0, because steps between them can't be calculated precisely. */
const MIN_MAGNITUDE = 1e-290

/** Returns undefined for everything except finite numbers. */
export function clampFinite(chartValue: unknown): number | undefined {
  if (typeof chartValue !== 'number' || !Number.isFinite(chartValue)) return undefined
  return Math.abs(chartValue) < MIN_MAGNITUDE
    ? 0
    : Math.max(-MAX_MAGNITUDE, Math.min(MAX_MAGNITUDE, chartValue))
}

export function createXyChartScales({ xAxis, yAxis, hasSetYAxis, plots }: XyChartModel): XyChartScales {
  const isBand = xAxis.type === 'band'
  const hasBars = plots.some(plot => plot.type === 'bar')
  const min = clampFinite(yAxis.min)
  const max = clampFinite(yAxis.max)
  const isFixed = hasSetYAxis && min !== undefined && max !== undefined && min !== max
  const slots = isBand
    ? Math.max(xAxis.categories.length, 1)
    : plots.reduce((max, plot) => Math.max(max, plot.data.length), 1)
  const scales: XyChartScales = {
    valueRange: isFixed
      ? { min, max }
      : findValueRange(
          plots.flatMap(plot => plot.data),
          hasBars,
        ),
    isFixed,
    isBand,
    slots,
    inset: isBand || hasBars ? 1 / slots / 2 : 0,
  }
  if (isBand) return scales
  const from = clampFinite(xAxis.min)
  const to = clampFinite(xAxis.max)
  if (from === undefined) return scales
  // A single bar fills the complete axis. Its label is the start of the range.
  if (to === undefined || to === from || scales.inset === 0.5) return { ...scales, onlyCategory: from }
  return { ...scales, categoryRange: { min: from, max: to } }
}

function findValueRange(
  data: readonly (readonly [string, number | undefined])[],
  hasBars: boolean,
): AxisValueRange {
  let [min, max] = [Infinity, -Infinity]
  for (const [, dataValue] of data) {
    const value = clampFinite(dataValue)
    if (value === undefined) continue
    min = Math.min(min, value)
    max = Math.max(max, value)
  }
  if (min > max) [min, max] = [0, 0]
  // The length of a bar represents its value, so the range has to include 0.
  if (hasBars) [min, max] = [Math.min(0, min), Math.max(0, max)]
  if (min !== max) return { min, max }
  return min === 0 ? { min: 0, max: 1 } : { min: min - Math.abs(min) / 2, max: max + Math.abs(max) / 2 }
}

/**
 * Limit for the fractions of values far outside of the range. A line to such a point looks vertical, so its exact
 * position doesn't matter.
 */
const MAX_FRACTION = 1e9

/** Returns a number from 0 to 1 for values inside the range. */
export function toAxisFraction({ min, max }: AxisValueRange, value: number): number {
  return clampToRange((value - min) / (max - min), -MAX_FRACTION, MAX_FRACTION)
}

/** Returns the position of a point along the category axis, from 0 to 1. */
export function categoryFraction(
  { isBand, slots, inset, categoryRange }: XyChartScales,
  index: number,
): number {
  if (isBand) return (index + 0.5) / slots
  if (slots > 1) return inset + (index / (slots - 1)) * (1 - 2 * inset)
  return categoryRange ? inset : 0.5
}
