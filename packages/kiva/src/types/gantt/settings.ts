// What the configuration of a gantt chart says, and the sizes that follow from it.
import type { DiagramConfig } from '../../contract/options.ts'
import { clampToRange, configSection, configValue } from '../../reading/config.ts'
import type { Basics } from '../../svg/basics.ts'

export interface GanttSettings {
  /** Of the labels of tasks. */
  fontSize: number
  sectionFontSize: number
  axisFontSize: number
  barHeight: number
  /** From one row to the next. */
  rowStep: number
  /** The height of a row of tick labels. */
  axisBand: number
  /** How many classes of sections there are. */
  sectionStyles: number
  useWidth: number
  topAxis: boolean
  leftPadding?: number
  rightPadding?: number
  topPadding?: number
  gridLineStartPadding?: number
  axisFormat?: string
  tickInterval?: string
  weekday?: string
}

export function readSettings(config: DiagramConfig, basics: Basics): GanttSettings {
  const section = configSection(config, 'gantt')
  /** Too low or too high counts as the nearest one allowed. */
  const number = (key: string, low: number, high: number) => {
    const value = configValue(section, key)
    return typeof value === 'number' && Number.isFinite(value) ? clampToRange(value, low, high) : undefined
  }
  const text = (key: string) => {
    const value = configValue(section, key)
    return typeof value === 'string' ? value : undefined
  }
  const fontSize = number('fontSize', 4, 72) ?? Math.round(0.8125 * basics.fontSize)
  const axisFontSize = Math.round(0.75 * basics.fontSize)
  const barHeight = number('barHeight', 4, 400) ?? Math.round(1.85 * fontSize)
  return {
    fontSize,
    sectionFontSize: number('sectionFontSize', 4, 72) ?? fontSize,
    axisFontSize,
    barHeight,
    rowStep: barHeight + (number('barGap', 0, 400) ?? Math.round(barHeight / 4)),
    axisBand: Math.round(1.75 * axisFontSize),
    sectionStyles: Math.round(number('numberSectionStyles', 1, 1000) ?? 4),
    useWidth: number('useWidth', 100, 20_000) ?? 800,
    topAxis: configValue(section, 'topAxis') === true,
    leftPadding: number('leftPadding', 0, 2000),
    rightPadding: number('rightPadding', 0, 2000),
    topPadding: number('topPadding', 0, 2000),
    gridLineStartPadding: number('gridLineStartPadding', 0, 2000),
    axisFormat: text('axisFormat'),
    tickInterval: text('tickInterval'),
    weekday: text('weekday'),
  }
}
