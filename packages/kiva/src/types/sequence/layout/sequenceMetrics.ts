// The distances of one drawing, from the configuration and from what its caller asks for.
import type { DiagramConfig, RenderOptions, TextMeasurer } from '../../../contract/options.ts'
import { MONOSPACE_BIT } from '../../../drawing/styleBits.ts'
import { readConfigNumberInRange, readConfigSection, readConfigValue } from '../../../reading/config.ts'
import { resolveDrawingSettings } from '../../../svg/drawingSettings.ts'

export const ACTIVATION_WIDTH = 10
/** How far each nested activation stands to the right of the one around it. */
export const NESTED_ACTIVATION_OFFSET = 4
export const SELF_MESSAGE_WIDTH = 28
export const SELF_MESSAGE_HEIGHT = 22
/** Between a message to oneself and its label. */
export const SELF_MESSAGE_LABEL_GAP = 8
export const NUMBER_BADGE_SIZE = 16
/** The corner of a frame that says which block it is. */
export const BLOCK_TAB_HEIGHT = 20

const MAX_CONFIG_NUMBER = 2000
/** What a compact drawing has to fit into when its caller doesn't say. */
const DEFAULT_COMPACT_WIDTH = 320

export interface SequenceMetrics {
  compact: boolean
  measurer: TextMeasurer
  /** Counts in wider letters where messages are set in them. */
  messageMeasurer: TextMeasurer
  hasMonospaceMessages: boolean

  fontSize: number
  /** Of messages, notes and titles of blocks and boxes. */
  textSize: number
  /** Of numbers and of the kinds on frames. */
  smallSize: number
  /** Around the whole drawing. */
  padding: number

  /** Between the boxes of neighbouring participants. */
  actorGap: number
  minWidth: number
  minHeight: number
  /** On each side of a participant's label. */
  labelPadding: number
  /** Labels that wrap are this wide, unless their place has more room. */
  wrapWidth: number
  /** Above each message. */
  rowGap: number
  notePadding: number
  boxMargin: number
  /** Between a message's label and the ends of its line. */
  labelInset: number
  /** How far a note over two participants reaches past their lifelines. */
  noteSpread: number
  /** How far a frame reaches past its messages, and past a frame inside it. */
  framePadding: number
  nestedFramePadding: number

  /** -1 sets messages to the left of their line, 1 to the right. */
  messageAlignment: -1 | 0 | 1
  mirrorActors: boolean
  rightAngles: boolean
  showSequenceNumbers: boolean
  hideUnusedParticipants: boolean
}

export function readSequenceNumber(sequenceConfig: DiagramConfig, key: string, defaultValue: number): number {
  return readConfigNumberInRange(sequenceConfig, key, defaultValue, 0, MAX_CONFIG_NUMBER)
}

export function readSequenceMetrics(
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
  participantCount: number,
): SequenceMetrics {
  const { measurer, fontSize, smallSize: textSize, padding } = resolveDrawingSettings(options)
  const section = readConfigSection(config, 'sequence')
  const isEnabled = (key: string) => readConfigValue(section, key) === true
  const hasMonospaceMessages = options.monospace?.includes('messages') === true
  /** The configured value, no more than `compactMax` in compact drawings. */
  const readNumber = (key: string, fallback: number, compactMax = Number.POSITIVE_INFINITY) => {
    const value = readSequenceNumber(section, key, fallback)
    return compact ? Math.min(value, compactMax) : value
  }
  const actorGap = readNumber('actorMargin', 40, 8)
  const widthPerParticipant =
    ((options.maxWidth ?? DEFAULT_COMPACT_WIDTH) - 2 * padding) / Math.max(1, participantCount)
  const align = readConfigValue(section, 'messageAlign')
  return {
    compact,
    measurer,
    messageMeasurer: hasMonospaceMessages
      ? { width: (text, size, style) => measurer.width(text, size, style | MONOSPACE_BIT) }
      : measurer,
    hasMonospaceMessages,
    fontSize,
    textSize,
    smallSize: Math.round(0.75 * fontSize),
    padding,
    actorGap,
    minWidth: readNumber('width', 64, 48),
    minHeight: readNumber('height', Math.round(1.5 * fontSize) + 20),
    labelPadding: compact ? 8 : 16,
    wrapWidth: readNumber('width', 160, Math.max(32, widthPerParticipant - actorGap - 24)),
    rowGap: Math.max(4, readNumber('messageMargin', 35) - 21),
    notePadding: readNumber('noteMargin', 10, 6),
    boxMargin: readNumber('boxMargin', 10, 6),
    labelInset: compact ? 6 : 12,
    noteSpread: compact ? 8 : 16,
    framePadding: compact ? 12 : 20,
    nestedFramePadding: compact ? 6 : 10,
    messageAlignment: align === 'left' ? -1 : align === 'right' ? 1 : 0,
    mirrorActors: readConfigValue(section, 'mirrorActors') !== false,
    rightAngles: isEnabled('rightAngles'),
    showSequenceNumbers: isEnabled('showSequenceNumbers'),
    hideUnusedParticipants: isEnabled('hideUnusedParticipants'),
  }
}
