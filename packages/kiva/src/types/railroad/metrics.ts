// The measures that hold for one drawing of a grammar.
import type { DiagramConfig, TextMeasurer } from '../../contract/options.ts'
import { readConfigNumber, readConfigSection, readConfigValue } from '../../reading/config.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'

export interface RailroadMetrics {
  measurer: TextMeasurer
  /** Of the texts in boxes. */
  size: number
  /** Left and right of them. */
  padding: number
  /** Of every box. */
  height: number
  /** Between the elements of a sequence. */
  gap: number
  /** Between what lies above each other. */
  sep: number
  /** The radius of turns, and the unit of most distances. */
  arc: number
}

export interface RailroadStyle {
  metrics: RailroadMetrics
  nameFontSize: number
  /** 0 where the ends of rules aren't marked. */
  markerRadius: number
  /** 0 leaves the page's. */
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
