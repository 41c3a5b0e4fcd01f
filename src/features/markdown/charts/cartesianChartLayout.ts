// Computes the positions of everything in a line, area or bar chart for a given width.

import { Curve } from './chartCurve'
import { estimateLabelWidth, truncateLabel } from './chartLabels'
import { compact, Scale } from './chartScale'
import { CELL, cells, center, inked, step } from './ditherCells'

export interface ChartSeries {
  label: string
  /** NaN for missing values: a line continues to the next value, and a bar is left out. */
  values: readonly number[]
  /** A color role, such as "positive". Default: the next series color. */
  color?: string
}

export interface CartesianChartInput {
  /** "bar", "line" or "area". Any other kind is drawn as lines on a scale that includes zero. */
  kind: string
  series: readonly ChartSeries[]
  labels: readonly string[]
  width: number
  height: number
  /** One color for each series. */
  colors: readonly string[]
}

export interface PositionedChartLabel {
  x: number
  y: number
  text: string
  anchor: 'start' | 'middle' | 'end'
}

interface CartesianLayout {
  /** The area inside the axes. Cells, curves and markers are positioned relative to its top left corner. */
  plot: { x: number; y: number; width: number; height: number }
  /** The y position of each line in the plot. */
  gridLines: number[]
  /** The labels of both axes. */
  texts: PositionedChartLabel[]
  /** SVG path data of the filled cells, by color. */
  cells: Map<string, string>
  curves: { path: string; color: string; areaPath?: string }[]
  markers: { x: number; y: number; color: string }[]
  valueLabel?: PositionedChartLabel
}

const MIN_LABEL_DISTANCE = 72
/** Enough for twelve characters. */
const MAX_LABEL_WIDTH = 74
const LABEL_GAP = 4
const BOTTOM_MARGIN = 22

/** Returns null if there is nothing to draw. */
export function layoutCartesianChart(input: CartesianChartInput): CartesianLayout | null {
  const { kind, series, labels, width, height } = input
  const positionCount = Math.max(labels.length, ...series.map(({ values }) => values.length))
  if (positionCount === 0) return null
  const isBarChart = kind === 'bar'
  const scale = Scale.nice(
    series.flatMap(({ values }) => values),
    kind !== 'line',
  )
  const ticks = scale.ticks().map(value => ({ value, label: scale.label(value) }))
  const maxLabelLength = Math.max(1, ...ticks.map(({ label }) => label.length))
  const x = Math.ceil(6.1 * maxLabelLength) + 10
  const y = isBarChart ? 16 : 8
  const columns = Math.max(0, Math.floor((width - (isBarChart ? 0 : 6) - x) / CELL))
  const rows = Math.max(0, Math.floor((height - y - BOTTOM_MARGIN) / CELL))
  const geometry: PlotGeometry = {
    ...input,
    scale,
    positionCount,
    columns,
    rows,
    width: columns * CELL,
    height: rows * CELL,
  }
  const drawing = {
    plot: { x, y, width: geometry.width, height: geometry.height },
    gridLines: ticks.map(({ value }) => Math.round(scale.depth(value) * geometry.height)),
    texts: [
      ...ticks.map(({ value, label }) => ({
        x: x - 10,
        y: y + Math.round(scale.depth(value) * geometry.height) + 3.5,
        text: label,
        anchor: 'end' as const,
      })),
      ...positionLabels(geometry, x, y + geometry.height + 16, width),
    ],
  }
  return isBarChart
    ? { ...drawing, ...layoutBars(geometry, x, y) }
    : { ...drawing, ...layoutCurves(geometry) }
}

/** `width` and `height` are those of the plot, without the margins for the labels. */
interface PlotGeometry extends CartesianChartInput {
  scale: Scale
  /** Number of values along the x axis. */
  positionCount: number
  /** Size of the plot in cells. */
  columns: number
  rows: number
}

function positionX({ kind, positionCount, width }: PlotGeometry, position: number): number {
  if (kind === 'bar') return (width / positionCount) * (position + 0.5)
  return positionCount < 2 ? width / 2 : (position * width) / (positionCount - 1)
}

/** Returns at most about one label for each 72 pixels. Labels neither overlap nor extend beyond the drawing. */
function positionLabels(
  geometry: PlotGeometry,
  left: number,
  y: number,
  totalWidth: number,
): PositionedChartLabel[] {
  const { kind, labels, positionCount, width } = geometry
  const stride = Math.max(1, Math.ceil(positionCount / Math.max(1, Math.floor(width / MIN_LABEL_DISTANCE))))
  const distance = positionCount > 1 ? positionX(geometry, stride) - positionX(geometry, 0) : totalWidth
  const texts: PositionedChartLabel[] = []
  let end = totalWidth
  for (let i = Math.floor((labels.length - 1) / stride) * stride; i >= 0; i -= stride) {
    const text = truncateLabel(labels[i] ?? '', Math.min(MAX_LABEL_WIDTH, distance - LABEL_GAP, end))
    const anchor = kind === 'bar' ? 'middle' : i === 0 ? 'start' : i === positionCount - 1 ? 'end' : 'middle'
    const x = left + positionX(geometry, i)
    const after = estimateLabelWidth(text) * SHARE_AFTER_ANCHOR[anchor]
    const before = estimateLabelWidth(text) - after
    const labelX = Math.max(before, Math.min(x, end - after))
    texts.unshift({ x: labelX, y, text, anchor })
    end = labelX - before - LABEL_GAP
  }
  return texts
}

/** The share of a text's width to the right of its `x` position, by text anchor. */
const SHARE_AFTER_ANCHOR = { start: 1, middle: 0.5, end: 0 }

interface Bar {
  top: number
  bottom: number
  color: string
}

function layoutBars(
  geometry: PlotGeometry,
  left: number,
  top: number,
): Partial<CartesianLayout> & PlottedMarks {
  const { series, scale, positionCount, columns, rows, width, height, colors } = geometry
  const slot = width / positionCount
  const count = Math.max(1, series.length)
  const barWidth = Math.min((0.7 * slot - CELL * (count - 1)) / count, 36)
  const barCells = Math.max(1, Math.round(barWidth / CELL))
  // Leave out the empty cell between bars if the next group would otherwise touch or cover the last bar.
  const gapCells = (barCells + 1) * count > slot / CELL ? 0 : 1
  const groupCells = barCells * count + gapCells * (count - 1)
  const rowOf = (value: number) => Math.round((scale.depth(value) * height) / CELL)
  const baseRow = rowOf(Math.min(Math.max(scale.min, 0), scale.max))

  const byColumn: (Bar | undefined)[] = []
  let lastBar: Bar | undefined
  for (let i = 0; i < positionCount; i++) {
    const start = Math.round((slot * (i + 0.5)) / CELL - groupCells / 2)
    series.forEach(({ values }, j) => {
      const value = values[i]
      if (value === undefined || Number.isNaN(value)) return
      const row = rowOf(value)
      const bar = { top: Math.min(row, baseRow), bottom: Math.max(row, baseRow), color: colors[j] ?? '' }
      const from = start + j * (barCells + gapCells)
      for (let col = Math.max(from, 0); col < Math.min(from + barCells, columns); col++) byColumn[col] = bar
      if (i === positionCount - 1) lastBar = bar
    })
  }

  const fadeRows = Math.max(1, 0.7 * rows)
  const filled = cells(columns, rows, (col, row) => {
    const bar = byColumn[col]
    if (!bar || row < bar.top || row >= bar.bottom) return null
    if (row === bar.top) return bar.color
    return inked(col, row, 0.75 - 0.625 * Math.min((row - bar.top) / fadeRows, 1)) ? bar.color : null
  })

  const value = series.length === 1 ? series[0]?.values[positionCount - 1] : undefined
  if (value === undefined || Number.isNaN(value) || !lastBar)
    return { cells: filled, curves: [], markers: [] }
  const text = compact(value, scale.step / 10)
  const label: PositionedChartLabel = {
    x: left + Math.min(slot * (positionCount - 0.5), width - estimateLabelWidth(text) / 2),
    y: top + lastBar.top * CELL - 5,
    text,
    anchor: 'middle',
  }
  return { cells: filled, curves: [], markers: [], valueLabel: label }
}

type PlottedMarks = Pick<CartesianLayout, 'cells' | 'curves' | 'markers'>

function layoutCurves(geometry: PlotGeometry): PlottedMarks {
  const { kind, series, scale, height, colors } = geometry
  const curves = series.map(({ values }) => {
    const points = values.map((value, i) => [positionX(geometry, i), scale.depth(value) * height] as const)
    return new Curve(points.filter(([, y]) => !Number.isNaN(y)))
  })
  const isAreaChart = kind === 'area'
  const baseY = scale.depth(Math.max(scale.min, 0)) * height
  return {
    cells: isAreaChart ? fillAreas(curves, baseY, geometry) : new Map(),
    curves: curves.map((curve, i) => ({
      path: curve.path(),
      color: colors[i] ?? '',
      ...(isAreaChart &&
        curve.xs.length > 0 && {
          areaPath: `${curve.path(4)}L${curve.lastX} ${baseY}L${curve.firstX} ${baseY}z`,
        }),
    })),
    markers: curves.flatMap(({ lastX, ys }, i) => {
      const y = ys.at(-1)
      return y === undefined ? [] : [{ x: lastX, y, color: colors[i] ?? '' }]
    }),
  }
}

/**
 * How densely an area is filled below its curve. `[0.13, 0.8]` means 80% of the full density, down to a distance of 13%
 * of the plot's height.
 */
const DENSITY_BY_DEPTH: readonly [below: number, level: number][] = [
  [0.05, 1],
  [0.13, 0.8],
  [0.25, 0.65],
  [0.4, 0.5],
  [0.6, 0.35],
]
const MIN_DENSITY = 0.2

function fillAreas(curves: readonly Curve[], baseY: number, { columns, rows, height, colors }: PlotGeometry) {
  // Compute the height of each curve only once per column, because there are thousands of cells.
  const heights = curves.map(curve =>
    Array.from({ length: columns }, (_, col) => {
      const [x] = center(col, 0)
      return x >= curve.firstX && x <= curve.lastX ? curve.at(x) : Number.POSITIVE_INFINITY
    }),
  )
  const fullDensityDepth = Math.max((2 * CELL) / Math.max(height, 1), DENSITY_BY_DEPTH[0]![0])
  return cells(columns, rows, (col, row) => {
    const y = (row + 0.5) * CELL
    if (y > baseY) return null
    for (let i = curves.length - 1; i >= 0; i--) {
      const curveY = heights[i]![col]!
      if (y < curveY) continue
      const below = (y - curveY) / Math.max(height, 1)
      const level =
        below < fullDensityDepth ? 1 : (DENSITY_BY_DEPTH.find(([limit]) => below < limit)?.[1] ?? MIN_DENSITY)
      return inked(col, row, step(0.625 * level)) ? (colors[i] ?? null) : null
    }
    return null
  })
}
