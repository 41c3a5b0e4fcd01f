// The model of a chart with lines and bars.
import { BaseDiagramModel } from '../../reading/baseDiagramModel.ts'

/** A "band" axis has a name for each category. A "linear" axis has numbers. */
type XAxis =
  | { type: 'band'; title: string; categories: string[] }
  /** `min` and `max` are in the order of the text, so `min` can be greater than `max`. */
  | { type: 'linear'; title: string; min: number; max: number }

type YAxis = Extract<XAxis, { type: 'linear' }>

export interface XyChartSeries {
  type: 'line' | 'bar'
  title: string
  /** `y` is undefined for categories without a value. */
  data: [x: string, y: number | undefined][]
  /** The label of each value in the text. Only set for lines with at least one label. */
  pointLabels?: string[]
}

export interface LabeledChartValue {
  value: number
  /** Empty if the point has no label. */
  label: string
}

/**
 * If the number of plots times the number of categories is greater than this, categories without a value aren't stored,
 * because they would use too much memory.
 */
const MAX_PAIRS = 20_000

export class XyChartModel extends BaseDiagramModel {
  readonly type = 'xychart'
  orientation?: 'vertical' | 'horizontal'
  xAxis: XAxis = { type: 'band', title: '', categories: [] }
  yAxis: YAxis = { type: 'linear', title: '', min: Infinity, max: -Infinity }
  hasSetXAxis = false
  hasSetYAxis = false
  plots: XyChartSeries[] = []

  constructor(title?: string) {
    super()
    if (title !== undefined) this.title = title
  }

  setDiagramTitle(title: string): void {
    this.title = title
  }

  /** Only "horizontal" in lower case makes the chart horizontal. */
  setOrientation(orientationKeyword: string): void {
    this.orientation = orientationKeyword === 'horizontal' ? 'horizontal' : 'vertical'
  }

  setXAxisTitle(title: string): void {
    this.xAxis = { ...this.xAxis, title: title.trim() }
  }

  setYAxisTitle(title: string): void {
    this.yAxis = { ...this.yAxis, title: title.trim() }
  }

  setXAxisRangeData(min: number, max: number): void {
    this.xAxis = { type: 'linear', title: this.xAxis.title, min, max }
    this.hasSetXAxis = true
  }

  setYAxisRangeData(min: number, max: number): void {
    this.yAxis = { type: 'linear', title: this.yAxis.title, min, max }
    this.hasSetYAxis = true
  }

  setXAxisBand(categories: readonly string[]): void {
    const trimmed = categories.map(category => category.trim())
    this.xAxis = { type: 'band', title: this.xAxis.title, categories: trimmed }
    this.hasSetXAxis = true
  }

  setLineData(title: string, points: readonly LabeledChartValue[]): void {
    const pointLabels = points.map(({ label }) => label.trim())
    const labels = pointLabels.some(Boolean) ? { pointLabels } : {}
    this.plots.push({ type: 'line', title: title.trim(), data: this.pairValuesWithXAxis(points), ...labels })
  }

  setBarData(title: string, points: readonly LabeledChartValue[]): void {
    this.plots.push({ type: 'bar', title: title.trim(), data: this.pairValuesWithXAxis(points) })
  }

  /** Combines the values with the current x axis. Later changes of the axis don't affect them. */
  private pairValuesWithXAxis(points: readonly LabeledChartValue[]): XyChartSeries['data'] {
    const count = points.length
    if (!this.hasSetXAxis) this.extendXAxisRange(count)
    const { xAxis } = this
    const pointsOnAxis = xAxis.type === 'band' ? points.slice(0, xAxis.categories.length) : points
    if (!this.hasSetYAxis) this.extendYAxisRange(pointsOnAxis)
    if (xAxis.type === 'band') {
      const { categories } = xAxis
      const isWithinLimit = (this.plots.length + 1) * categories.length <= MAX_PAIRS
      return (isWithinLimit ? categories : categories.slice(0, count)).map((category, at) => [
        category,
        pointsOnAxis[at]?.value,
      ])
    }
    const { min, max } = xAxis
    return points.map(({ value }, at) => {
      const x = count === 1 ? min : min + (at * (max - min)) / (count - 1)
      return [String(x), value]
    })
  }

  /** Without an x axis in the text, the points are numbered, up to the last one of the longest plot. */
  private extendXAxisRange(count: number): void {
    const { title } = this.xAxis
    const previousMax = this.xAxis.type === 'linear' ? this.xAxis.max : 1
    this.xAxis = { type: 'linear', title, min: 1, max: Math.max(previousMax, count) }
  }

  private extendYAxisRange(points: readonly LabeledChartValue[]): void {
    let { min, max } = this.yAxis
    for (const { value } of points) {
      min = Math.min(min, value)
      max = Math.max(max, value)
    }
    this.yAxis = { ...this.yAxis, min, max }
  }
}
