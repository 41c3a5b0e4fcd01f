// The measures that hold for one drawing of a grammar.
import type { DiagramConfig, TextMeasurer } from '../../contract/options.ts'
import { configNumber, configSection, configValue } from '../../reading/config.ts'
import type { Basics } from '../../svg/basics.ts'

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

export interface RailroadLooks {
  metrics: RailroadMetrics
  nameSize: number
  /** 0 where the ends of rules aren't marked. */
  markerRadius: number
  /** 0 leaves the page's. */
  strokeWidth: number
}

const PADDING = 12
const ROOM_ABOVE_TEXT = 9

export const roundUpToEven = (value: number) => 2 * Math.ceil(value / 2)

export function readLooks(
  config: DiagramConfig,
  { measurer, fontSize, smallSize }: Basics,
  compact: boolean,
): RailroadLooks {
  const section = configSection(config, 'railroad')
  const setting = (key: string, fallback: number, most: number) =>
    configNumber(section, key, fallback, 0, most)
  const ownSize = setting('fontSize', 0, 200)
  const size = ownSize || smallSize
  const ownPadding = setting('padding', -1, 200)
  const lineHeight = Math.round(1.5 * size)
  const gap = setting('horizontalSeparation', 16, 500)
  const arc = setting('arcRadius', 10, 200)
  return {
    metrics: {
      measurer,
      size,
      padding: ownPadding < 0 ? PADDING : ownPadding,
      height: roundUpToEven(lineHeight + (ownPadding < 0 ? ROOM_ABOVE_TEXT : 2 * ownPadding)),
      gap: compact ? Math.min(gap, 12) : gap,
      sep: setting('verticalSeparation', 10, 500),
      arc: compact ? Math.min(arc, 6) : arc,
    },
    nameSize: ownSize || fontSize,
    markerRadius: configValue(section, 'showMarkers') === false ? 0 : setting('markerRadius', 4, 50),
    strokeWidth: setting('strokeWidth', 0, 20),
  }
}
