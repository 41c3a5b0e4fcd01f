// Reads the configuration of quadrant charts and fills in the defaults.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { clampWidthToMax } from '../../drawing/widths.ts'
import { clampToRange, readConfigNumber, readConfigSection, readConfigValue } from '../../reading/config.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'

/**
 * Wins over a smaller maximum width, so a chart can be wider than the space it is given.
 */
const MIN_WIDTH = 280

/**
 * The drawing settings serve as defaults: a missing font size or padding follows the one of the
 * whole drawing.
 */
export function readQuadrantSettings(
  config: DiagramConfig,
  options: RenderOptions,
  { fontSize, smallSize, padding }: DrawingSettings,
) {
  const section = readConfigSection(config, 'quadrantChart')
  // The lower limit of 100 also keeps preferredWidth above zero, which the height is divided by
  // below.
  const readSideLength = (key: string) => Math.max(100, readConfigNumber(section, key, 500, 0, 4000))
  const readLength = (key: string, fallback: number) => readConfigNumber(section, key, fallback, 0, 200)
  // Only finite numbers count, so the string "20" gives the fallback, while 100 is reduced to 72.
  const readFontSize = (key: string, fallback: number) => {
    const value = readConfigValue(section, key)
    return typeof value === 'number' && Number.isFinite(value) ? clampToRange(value, 4, 72) : fallback
  }
  const preferredWidth = Math.round(readSideLength('chartWidth'))
  const width = Math.round(clampWidthToMax(options, preferredWidth, MIN_WIDTH))
  // A configured 800 by 400 that has to fit into 500 becomes 400 * 500 / 800 = 250 high. Positions
  // other than exactly "bottom" and "right" mean top and left, but layoutAxes still puts the
  // x-axis texts below if there are points.
  return {
    width,
    /** If the chart has to be narrower than configured, its height is reduced by the same factor. */
    height: Math.round((readSideLength('chartHeight') * width) / preferredWidth),
    padding: readLength('quadrantPadding', padding),
    titlePadding: readLength('titlePadding', 10),
    xPadding: readLength('xAxisLabelPadding', 5),
    yPadding: readLength('yAxisLabelPadding', 5),
    textTop: readLength('quadrantTextTopPadding', 5),
    pointRadius: readLength('pointRadius', 5),
    pointPadding: readLength('pointTextPadding', 5),
    titleFontSize: readFontSize('titleFontSize', fontSize),
    quadrantFontSize: readFontSize('quadrantLabelFontSize', fontSize),
    xFontSize: readFontSize('xAxisLabelFontSize', smallSize),
    yFontSize: readFontSize('yAxisLabelFontSize', smallSize),
    pointFontSize: readFontSize('pointLabelFontSize', Math.round(0.75 * fontSize)),
    isXBelow: readConfigValue(section, 'xAxisPosition') === 'bottom',
    isYRight: readConfigValue(section, 'yAxisPosition') === 'right',
  }
}

/**
 * Derived from the returned object, so a new setting reaches the drawing code without a second
 * declaration.
 */
export type QuadrantSettings = ReturnType<typeof readQuadrantSettings>
