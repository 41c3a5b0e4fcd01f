// How values and places of a chart become fractions of its axes, whichever way it lies.
import { clampToRange } from '../../reading/config.ts'
import type { XyChartModel } from './model.ts'

export interface AxisValueRange {
  min: number
  max: number
}

export interface XyChartScales {
  values: AxisValueRange
  /** The text chose the range, so it isn't widened to whole steps. */
  isFixed: boolean
  isBand: boolean
  /** The range of a numeric category axis. Without it, points stand by their order alone. */
  categoryRange?: AxisValueRange
  /** The only number of a category axis that has no range. */
  onlyCategory?: number
  slots: number
  /** The free part at each end of a numeric category axis. */
  inset: number
}

const MAX_MAGNITUDE = 1e300
/** Nearer to 0, the steps between two values can't be counted any more. */
const MIN_MAGNITUDE = 1e-290

/** Nothing for what isn't a finite number. */
export function clampFinite(value: unknown): number | undefined {
  if (typeof value !== 'number' || !Number.isFinite(value)) return undefined
  return Math.abs(value) < MIN_MAGNITUDE ? 0 : Math.max(-MAX_MAGNITUDE, Math.min(MAX_MAGNITUDE, value))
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
    values: isFixed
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
  // A single bar takes the whole axis, and stands for its beginning.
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
  // The length of a bar says how much it is, so it has to begin at 0.
  if (hasBars) [min, max] = [Math.min(0, min), Math.max(0, max)]
  if (min !== max) return { min, max }
  return min === 0 ? { min: 0, max: 1 } : { min: min - Math.abs(min) / 2, max: max + Math.abs(max) / 2 }
}

/** Values so far outside that a line to them is upright anyway. */
const MAX_FRACTION = 1e9

/** From 0 to 1 within the range. */
export function toAxisFraction({ min, max }: AxisValueRange, value: number): number {
  return clampToRange((value - min) / (max - min), -MAX_FRACTION, MAX_FRACTION)
}

/** Where the point at this index stands along the category axis, of `count` that its plot has. */
export function categoryFraction(
  { isBand, slots, inset, categoryRange }: XyChartScales,
  index: number,
  count: number,
): number {
  if (isBand) return (index + 0.5) / slots
  if (count > 1) return inset + (index / (count - 1)) * (1 - 2 * inset)
  return categoryRange ? inset : 0.5
}
