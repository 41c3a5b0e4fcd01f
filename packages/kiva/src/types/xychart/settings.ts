// Reads the configuration of a chart of lines and bars, and adds the defaults.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { clampWidthToMax } from '../../drawing/widths.ts'
import { clampToRange, readConfigSection, readConfigValue } from '../../reading/config.ts'
import type { XyChartModel } from './xyChartModel.ts'

export interface ChartAxisSettings {
  showTitle: boolean
  showLabel: boolean
  showAxisLine: boolean
  /** Length of the ticks. 0 hides them. */
  tickLength: number
}

export interface XyChartSettings {
  width: number
  height: number
  /** Whether the categories are listed at the left, with values running from left to right. */
  isHorizontal: boolean
  showDataLabel: boolean
  showTitle: boolean
  showLegend: boolean
  xAxis: ChartAxisSettings
  yAxis: ChartAxisSettings
}

/**
 * The configuration can only switch ticks on or off. Their length is fixed.
 */
const TICK_LENGTH = 4
const MIN_WIDTH = 240

export function readXyChartSettings(
  model: XyChartModel,
  config: DiagramConfig,
  options: RenderOptions,
): XyChartSettings {
  const section = readConfigSection(config, 'xyChart')
  const preferred = chartSize(section, 'width', 700)
  // Keep `preferred` apart from the result, because the height below depends on the ratio of the
  // two.
  const width = clampWidthToMax(options, preferred, MIN_WIDTH)
  // A keyword in the text wins over the configuration, even if it says `vertical`. Only a chart
  // without one uses `chartOrientation`.
  const orientation = model.orientation ?? readConfigValue(section, 'chartOrientation')
  // The height shrinks with the width, but not below 60% of the configured one. With the defaults
  // of 700 × 500, a width of 560 results in a height of 400, and a width of 300 in 300 instead of
  // 214.
  return {
    width,
    height: Math.round(chartSize(section, 'height', 500) * Math.max(0.6, width / preferred)),
    isHorizontal: orientation === 'horizontal',
    showDataLabel: configFlag(section, 'showDataLabel', false),
    showTitle: configFlag(section, 'showTitle', true),
    showLegend: configFlag(section, 'showLegend', true),
    xAxis: axisSettings(readConfigSection(section, 'xAxis')),
    yAxis: axisSettings(readConfigSection(section, 'yAxis')),
  }
}

function axisSettings(section: DiagramConfig): ChartAxisSettings {
  return {
    showTitle: configFlag(section, 'showTitle', true),
    showLabel: configFlag(section, 'showLabel', true),
    showAxisLine: configFlag(section, 'showAxisLine', true),
    tickLength: configFlag(section, 'showTick', true) ? TICK_LENGTH : 0,
  }
}

/**
 * Only real booleans count. The string "false" results in the fallback.
 */
function configFlag(section: DiagramConfig, key: string, fallback: boolean): boolean {
  const value = readConfigValue(section, key)
  return typeof value === 'boolean' ? value : fallback
}

function chartSize(section: DiagramConfig, key: string, fallback: number): number {
  const value = readConfigValue(section, key)
  // 0, negative numbers and other types result in the fallback, while a positive number is moved
  // into the limits: 50 becomes 100.
  return typeof value === 'number' && value > 0 ? Math.round(clampToRange(value, 100, 4000)) : fallback
}
