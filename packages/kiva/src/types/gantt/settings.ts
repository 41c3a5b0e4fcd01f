// Reads the configuration of gantt charts, and calculates the sizes that depend on it.
import type { DiagramConfig } from '../../contract/options.ts'
import { clampToRange, readConfigSection, readConfigValue } from '../../reading/config.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'

export interface GanttSettings {
  /** Font size of task names. */
  fontSize: number
  sectionFontSize: number
  axisFontSize: number
  barHeight: number
  /** Distance from the top of a row to the top of the next one. */
  rowStep: number
  /** Height of the area for the tick labels. */
  axisBand: number
  /** Number of CSS classes that the sections use in turn. */
  sectionStyleCount: number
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

export function readGanttSettings(config: DiagramConfig, baseSettings: DrawingSettings): GanttSettings {
  const section = readConfigSection(config, 'gantt')
  /** Values outside of the range are replaced with the nearest allowed value. */
  const number = (key: string, min: number, max: number) => {
    const value = readConfigValue(section, key)
    return typeof value === 'number' && Number.isFinite(value) ? clampToRange(value, min, max) : undefined
  }
  const text = (key: string) => {
    const value = readConfigValue(section, key)
    return typeof value === 'string' ? value : undefined
  }
  const fontSize = number('fontSize', 4, 72) ?? Math.round(0.8125 * baseSettings.fontSize)
  const axisFontSize = Math.round(0.75 * baseSettings.fontSize)
  const barHeight = number('barHeight', 4, 400) ?? Math.round(1.85 * fontSize)
  return {
    fontSize,
    sectionFontSize: number('sectionFontSize', 4, 72) ?? fontSize,
    axisFontSize,
    barHeight,
    rowStep: barHeight + (number('barGap', 0, 400) ?? Math.round(barHeight / 4)),
    axisBand: Math.round(1.75 * axisFontSize),
    sectionStyleCount: Math.round(number('numberSectionStyles', 1, 1000) ?? 4),
    useWidth: number('useWidth', 100, 20_000) ?? 800,
    topAxis: readConfigValue(section, 'topAxis') === true,
    leftPadding: number('leftPadding', 0, 2000),
    rightPadding: number('rightPadding', 0, 2000),
    topPadding: number('topPadding', 0, 2000),
    gridLineStartPadding: number('gridLineStartPadding', 0, 2000),
    axisFormat: text('axisFormat'),
    tickInterval: text('tickInterval'),
    weekday: text('weekday'),
  }
}
