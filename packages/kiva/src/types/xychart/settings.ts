// What the configuration says about a chart of lines and bars, with all defaults filled in.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { clampWidthToMax } from '../../drawing/widths.ts'
import { clampToRange, configSection, configValue } from '../../reading/config.ts'
import type { XyChartModel } from './model.ts'

export interface AxisSettings {
  showTitle: boolean
  showLabel: boolean
  showAxisLine: boolean
  /** The length of its ticks, 0 for none. */
  tick: number
}

export interface XySettings {
  width: number
  height: number
  /** Categories stand below each other at the left, and values run to the right. */
  isHorizontal: boolean
  showDataLabel: boolean
  showTitle: boolean
  showLegend: boolean
  xAxis: AxisSettings
  yAxis: AxisSettings
}

const TICK = 4
const LEAST_WIDTH = 240

export function xySettings(model: XyChartModel, config: DiagramConfig, options: RenderOptions): XySettings {
  const section = configSection(config, 'xyChart')
  const preferred = chartSize(section, 'width', 700)
  const width = clampWidthToMax(options, preferred, LEAST_WIDTH)
  const orientation = model.orientation ?? configValue(section, 'chartOrientation')
  return {
    width,
    height: Math.round(chartSize(section, 'height', 500) * Math.max(0.6, width / preferred)),
    isHorizontal: orientation === 'horizontal',
    showDataLabel: configFlag(section, 'showDataLabel', false),
    showTitle: configFlag(section, 'showTitle', true),
    showLegend: configFlag(section, 'showLegend', true),
    xAxis: axisSettings(configSection(section, 'xAxis')),
    yAxis: axisSettings(configSection(section, 'yAxis')),
  }
}

function axisSettings(section: DiagramConfig): AxisSettings {
  return {
    showTitle: configFlag(section, 'showTitle', true),
    showLabel: configFlag(section, 'showLabel', true),
    showAxisLine: configFlag(section, 'showAxisLine', true),
    tick: configFlag(section, 'showTick', true) ? TICK : 0,
  }
}

function configFlag(section: DiagramConfig, key: string, fallback: boolean): boolean {
  const value = configValue(section, key)
  return typeof value === 'boolean' ? value : fallback
}

function chartSize(section: DiagramConfig, key: string, fallback: number): number {
  const value = configValue(section, key)
  return typeof value === 'number' && value > 0 ? Math.round(clampToRange(value, 100, 4000)) : fallback
}
