// Sizes and distances for drawing a grammar.
import type { DiagramConfig, TextMeasurer } from '../../contract/options.ts'
import { readConfigNumber, readConfigSection, readConfigValue } from '../../reading/config.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'

export interface RailroadMetrics {
  measurer: TextMeasurer
  /** Font size of the texts in boxes. */
  size: number
  /** Space on the left and right of the texts in boxes. */
  padding: number
  /** Height of each box. */
  height: number
  /** Distance between the elements of a sequence. */
  gap: number
  /** Vertical distance between boxes, and between a box and a line above or below it. */
  sep: number
  /** Radius of the turns. Most distances are multiples of it. */
  arc: number
}

export interface RailroadStyle {
  metrics: RailroadMetrics
  nameFontSize: number
  /** Radius of the marks at both ends of a rule. 0 if they are hidden. */
  markerRadius: number
  /** Width of all lines. 0 if the diagram doesn't set a width, so that the CSS of the page applies. */
  strokeWidth: number
}

const PADDING = 12
const VERTICAL_PADDING = 9

export const roundUpToEven = (value: number) => 2 * Math.ceil(value / 2)

export function readRailroadStyle(
  config: DiagramConfig,
  { measurer, fontSize, smallSize }: DrawingSettings,
  compact: boolean,
): RailroadStyle {
  const section = readConfigSection(config, 'railroad')
  const numberSetting = (key: string, fallback: number, max: number) =>
    readConfigNumber(section, key, fallback, 0, max)
  const configuredSize = numberSetting('fontSize', 0, 200)
  const size = configuredSize || smallSize
  const configuredPadding = numberSetting('padding', -1, 200)
  const lineHeight = Math.round(1.5 * size)
  const gap = numberSetting('horizontalSeparation', 16, 500)
  const arc = numberSetting('arcRadius', 10, 200)
  return {
    metrics: {
      measurer,
      size,
      padding: configuredPadding < 0 ? PADDING : configuredPadding,
      height: roundUpToEven(lineHeight + (configuredPadding < 0 ? VERTICAL_PADDING : 2 * configuredPadding)),
      gap: compact ? Math.min(gap, 12) : gap,
      sep: numberSetting('verticalSeparation', 10, 500),
      arc: compact ? Math.min(arc, 6) : arc,
    },
    nameFontSize: configuredSize || fontSize,
    markerRadius:
      readConfigValue(section, 'showMarkers') === false ? 0 : numberSetting('markerRadius', 4, 50),
    strokeWidth: numberSetting('strokeWidth', 0, 20),
  }
}
