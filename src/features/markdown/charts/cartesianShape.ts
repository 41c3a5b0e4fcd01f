// Works out where everything of a line, area or bar chart goes, for one width.
import { CELL, cells, center, inked, step } from './cells'
import { Curve } from './curve'
import { cutLabel, labelWidth } from './labels'
import { compact, Scale } from './scale'

export interface Series {
  label: string
  /** NaN where nothing is known: a line goes on to the next value there, and there is no bar. */
  values: readonly number[]
  /** A colour role. Default: one after the other. */
  color?: string
}

/**
 * The width and height cover the whole chart, with the margins for its labels. The plot inside
 * them is smaller.
 */
export interface CartesianInput {
  /** "bar", "line" or "area". Any other kind is drawn as lines on a scale with zero. */
  kind: string
  series: readonly Series[]
  labels: readonly string[]
  width: number
  height: number
  /** One for each series. */
  colors: readonly string[]
}

/**
 * The `x` is where the anchor sits, not the left edge of the text. Both coordinates are measured
 * in the whole chart, unlike those of cells, curves and markers.
 */
export interface PlacedText {
  x: number
  y: number
  text: string
  anchor: 'start' | 'middle' | 'end'
}

interface CartesianDrawing {
  /** The plot's place in the chart. Cells, curves and markers are measured from its top left corner. */
  plot: { x: number; y: number; width: number; height: number }
  gridLines: number[]
  texts: PlacedText[]
  cells: Map<string, string>
  /**
   * `wash` is the closed outline below an area's curve. It is absent for other kinds and for
   * series without a known value.
   */
  curves: { path: string; color: string; wash?: string }[]
  markers: { x: number; y: number; color: string }[]
  /**
   * Present only if a bar chart has a single series with a known value at the last position.
   */
  value?: PlacedText
}

const LABEL_DISTANCE = 72
/** Twelve letters, which end just before the next label. */
const LABEL_ROOM = 74
const LABEL_GAP = 4
/**
 * The labels' baseline is 16 pixels below the plot, which leaves at least 6 for the parts of
 * letters below it.
 */
const BELOW_PLOT = 22

/** Null when there is nothing to draw. */
export function drawCartesian(input: CartesianInput): CartesianDrawing | null {
  const { kind, series, labels, width, height } = input
  // Labels and series may differ in length, so the longest decides. Labels without values still
  // give a chart with axes.
  const positions = Math.max(labels.length, ...series.map(({ values }) => values.length))
  if (positions === 0) return null
  const bars = kind === 'bar'
  const scale = Scale.nice(
    series.flatMap(({ values }) => values),
    kind !== 'line',
  )
  const ticks = scale.ticks().map(value => ({ value, label: scale.label(value) }))
  const longest = Math.max(1, ...ticks.map(({ label }) => label.length))
  // Three characters reserve ceil(18.3) + 10 = 29 pixels. The tick labels end 10 pixels before the
  // plot, at 19.
  const x = Math.ceil(6.1 * longest) + 10
  const y = bars ? 16 : 8
  // Rounded down to whole cells, and never negative in a narrow chart. Lines keep 6 pixels free on
  // the right, because a marker is centred on its point and can stick out of the plot.
  const columns = Math.max(0, Math.floor((width - (bars ? 0 : 6) - x) / CELL))
  const rows = Math.max(0, Math.floor((height - y - BELOW_PLOT) / CELL))
  // The input has to be spread first, so that the plot's width and height replace those of the
  // chart.
  const frame: Frame = {
    ...input,
    scale,
    positions,
    columns,
    rows,
    width: columns * CELL,
    height: rows * CELL,
  }
  // Grid lines are relative to the plot, while texts add `x` and `y`. Both round the same depth,
  // so that a label stays level with its line.
  const drawing = {
    plot: { x, y, width: frame.width, height: frame.height },
    gridLines: ticks.map(({ value }) => Math.round(scale.depth(value) * frame.height)),
    texts: [
      ...ticks.map(({ value, label }) => ({
        x: x - 10,
        y: y + Math.round(scale.depth(value) * frame.height) + 3.5,
        text: label,
        anchor: 'end' as const,
      })),
      ...positionLabels(frame, x, y + frame.height + 16, width),
    ],
  }
  return bars ? { ...drawing, ...drawBars(frame, x, y) } : { ...drawing, ...drawCurves(frame) }
}

interface Frame extends CartesianInput {
  scale: Scale
  positions: number
  columns: number
  rows: number
}

/**
 * With 4 positions on 300 pixels, bars are centred at 37.5, 112.5, 187.5 and 262.5, and line
 * points lie at 0, 100, 200 and 300. A single point goes to the middle, which also avoids a
 * division by zero.
 */
function placeX({ kind, positions, width }: Frame, position: number): number {
  if (kind === 'bar') return (width / positions) * (position + 0.5)
  return positions < 2 ? width / 2 : (position * width) / (positions - 1)
}

/** At most about one for each 72 pixels. None leaves the drawing, `most` wide, or lies on the next one. */
function positionLabels(frame: Frame, left: number, y: number, most: number): PlacedText[] {
  const { kind, labels, positions, width } = frame
  // 60 positions on 300 pixels have room for 4 labels, so every 15th gets one. The inner maximum
  // prevents a division by zero in a plot below 72 pixels.
  const stride = Math.max(1, Math.ceil(positions / Math.max(1, Math.floor(width / LABEL_DISTANCE))))
  const distance = positions > 1 ? placeX(frame, stride) - placeX(frame, 0) : most
  const texts: PlacedText[] = []
  let end = most
  // Runs from right to left over multiples of the stride, so position 0 is included: 60 labels
  // with a stride of 15 give 45, 30, 15 and 0. Without labels it starts below zero and does
  // nothing.
  for (let i = Math.floor((labels.length - 1) / stride) * stride; i >= 0; i -= stride) {
    const text = cutLabel(labels[i] ?? '', Math.min(LABEL_ROOM, distance - LABEL_GAP, end))
    const anchor = kind === 'bar' ? 'middle' : i === 0 ? 'start' : i === positions - 1 ? 'end' : 'middle'
    const x = left + placeX(frame, i)
    const after = labelWidth(text) * AFTER_ANCHOR[anchor]
    const before = labelWidth(text) - after
    // Moves the text left until it ends by `end`, then right if it would start before 0. The left
    // edge wins because its limit is applied last.
    const placed = Math.max(before, Math.min(x, end - after))
    texts.unshift({ x: placed, y, text, anchor })
    end = placed - before - LABEL_GAP
  }
  return texts
}

/** Which share of a text lies behind its anchor. */
const AFTER_ANCHOR = { start: 1, middle: 0.5, end: 0 }

/**
 * Rows of cells, with `top` included and `bottom` not. A value on the base row has equal ones and
 * fills nothing.
 */
interface Bar {
  top: number
  bottom: number
  color: string
}

function drawBars(frame: Frame, left: number, top: number): Partial<CartesianDrawing> & DrawnMarks {
  const { series, scale, positions, columns, rows, width, height, colors } = frame
  const slot = width / positions
  const count = Math.max(1, series.length)
  const wide = Math.min((0.7 * slot - CELL * (count - 1)) / count, 36)
  // With many series the width above can even be negative, so a bar gets at least one cell.
  const barCells = Math.max(1, Math.round(wide / CELL))
  const groupCells = barCells * count + count - 1
  const rowOf = (value: number) => Math.round((scale.depth(value) * height) / CELL)
  // The row of zero, or of the nearest end of the scale if zero is outside it. Positive bars end
  // here and negative ones begin here.
  const base = rowOf(Math.min(Math.max(scale.min, 0), scale.max))

  const byColumn: (Bar | undefined)[] = []
  let last: Bar | undefined
  for (let i = 0; i < positions; i++) {
    // Has to be a whole number, because columns are used as array indexes below.
    const start = Math.round((slot * (i + 0.5)) / CELL - groupCells / 2)
    series.forEach(({ values }, j) => {
      const value = values[i]
      // A series can be shorter than the others. Its place in the group stays empty and the other
      // bars don't move.
      if (value === undefined || Number.isNaN(value)) return
      const row = rowOf(value)
      const bar = { top: Math.min(row, base), bottom: Math.max(row, base), color: colors[j] ?? '' }
      const from = start + j * (barCells + 1)
      for (let col = Math.max(from, 0); col < Math.min(from + barCells, columns); col++) byColumn[col] = bar
      if (i === positions - 1) last = bar
    })
  }

  const fade = Math.max(1, 0.7 * rows)
  // The density falls from 0.75 to 0.125 over 70% of the plot's rows, not of the bar's. With 50
  // rows, a cell 7 rows below the top gets 0.75 - 0.625 * 0.2 = 0.625. The top row is solid, which
  // gives the bar a clear edge.
  const filled = cells(columns, rows, (col, row) => {
    const bar = byColumn[col]
    if (!bar || row < bar.top || row >= bar.bottom) return null
    if (row === bar.top) return bar.color
    return inked(col, row, 0.75 - 0.625 * Math.min((row - bar.top) / fade, 1)) ? bar.color : null
  })

  const value = series.length === 1 ? series[0]?.values[positions - 1] : undefined
  if (value === undefined || Number.isNaN(value) || !last) return { cells: filled, curves: [], markers: [] }
  const text = compact(value, scale.step / 10)
  // Centred above the last bar, but moved left if it would pass the plot's right edge: with a
  // width of 200 and a text of 40, `x` is at most 180 from the plot's left. For a negative value,
  // the text is above the base row.
  const label: PlacedText = {
    x: left + Math.min(slot * (positions - 0.5), width - labelWidth(text) / 2),
    y: top + last.top * CELL - 5,
    text,
    anchor: 'middle',
  }
  return { cells: filled, curves: [], markers: [], value: label }
}

type DrawnMarks = Pick<CartesianDrawing, 'cells' | 'curves' | 'markers'>

function drawCurves(frame: Frame): DrawnMarks {
  const { kind, series, scale, height, colors } = frame
  const curves = series.map(({ values }) => {
    // Positions are assigned before missing values are removed, so the remaining points keep their
    // places.
    const points = values.map((value, i) => [placeX(frame, i), scale.depth(value) * height] as const)
    return new Curve(points.filter(([, y]) => !Number.isNaN(y)))
  })
  const area = kind === 'area'
  const baseY = scale.depth(Math.max(scale.min, 0)) * height
  return {
    cells: area ? fillUnder(curves, baseY, frame) : new Map(),
    curves: curves.map((curve, i) => ({
      path: curve.path(),
      color: colors[i] ?? '',
      ...(area &&
        curve.xs.length > 0 && {
          wash: `${curve.path(4)}L${curve.lastX} ${baseY}L${curve.firstX} ${baseY}z`,
        }),
    })),
    markers: curves.flatMap(({ lastX, ys }, i) => {
      // The last known value, which can be before the last position. A series without any gets no
      // marker.
      const y = ys.at(-1)
      return y === undefined ? [] : [{ x: lastX, y, color: colors[i] ?? '' }]
    }),
  }
}

/** How dense an area is, by how far below its curve: the share of the plot's height it holds up to. */
const DENSITIES: readonly [below: number, level: number][] = [
  [0.05, 1],
  [0.13, 0.8],
  [0.25, 0.65],
  [0.4, 0.5],
  [0.6, 0.35],
]
const FAINTEST = 0.2

function fillUnder(curves: readonly Curve[], baseY: number, { columns, rows, height, colors }: Frame) {
  // The height of each curve over each column, once: there are thousands of cells.
  const heights = curves.map(curve =>
    Array.from({ length: columns }, (_, col) => {
      const [x] = center(col, 0)
      // Infinity puts the curve below every cell, so nothing is filled before its first or after
      // its last point.
      return x >= curve.firstX && x <= curve.lastX ? curve.at(x) : Number.POSITIVE_INFINITY
    }),
  )
  // At least two cells deep, which is more than 5% of the height in plots below 40 cells.
  const full = Math.max((2 * CELL) / Math.max(height, 1), DENSITIES[0]![0])
  return cells(columns, rows, (col, row) => {
    const y = (row + 0.5) * CELL
    if (y > baseY) return null
    // The last series is on top. The first curve found at or above the cell decides, and a cell it
    // leaves without ink stays empty instead of showing an earlier series.
    for (let i = curves.length - 1; i >= 0; i--) {
      const curveY = heights[i]![col]!
      if (y < curveY) continue
      const below = (y - curveY) / Math.max(height, 1)
      // At 0.2 of the height below the curve, and beyond `full`, the first larger limit is 0.25,
      // so the level is 0.65.
      const level = below < full ? 1 : (DENSITIES.find(([limit]) => below < limit)?.[1] ?? FAINTEST)
      return inked(col, row, step(0.625 * level)) ? (colors[i] ?? null) : null
    }
    return null
  })
}
