// What the configuration says about a quadrant chart, with all defaults filled in.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { clampWidthToMax } from '../../drawing/widths.ts'
import { clampToRange, configNumber, configSection, configValue } from '../../reading/config.ts'
import type { Basics } from '../../svg/basics.ts'

const LEAST_WIDTH = 280

export function quadrantSettings(
  config: DiagramConfig,
  options: RenderOptions,
  { fontSize, smallSize, padding }: Basics,
) {
  const section = configSection(config, 'quadrantChart')
  const side = (key: string) => Math.max(100, configNumber(section, key, 500, 0, 4000))
  const length = (key: string, fallback: number) => configNumber(section, key, fallback, 0, 200)
  const size = (key: string, fallback: number) => {
    const value = configValue(section, key)
    return typeof value === 'number' && Number.isFinite(value) ? clampToRange(value, 4, 72) : fallback
  }
  const preferred = Math.round(side('chartWidth'))
  const width = Math.round(clampWidthToMax(options, preferred, LEAST_WIDTH))
  return {
    width,
    /** The chart keeps its proportions. */
    height: Math.round((side('chartHeight') * width) / preferred),
    padding: length('quadrantPadding', padding),
    titlePadding: length('titlePadding', 10),
    xPadding: length('xAxisLabelPadding', 5),
    yPadding: length('yAxisLabelPadding', 5),
    textTop: length('quadrantTextTopPadding', 5),
    pointRadius: length('pointRadius', 5),
    pointPadding: length('pointTextPadding', 5),
    titleSize: size('titleFontSize', fontSize),
    quadrantSize: size('quadrantLabelFontSize', fontSize),
    xSize: size('xAxisLabelFontSize', smallSize),
    ySize: size('yAxisLabelFontSize', smallSize),
    pointSize: size('pointLabelFontSize', Math.round(0.75 * fontSize)),
    isXBelow: configValue(section, 'xAxisPosition') === 'bottom',
    isYRight: configValue(section, 'yAxisPosition') === 'right',
  }
}

export type QuadrantSettings = ReturnType<typeof quadrantSettings>
