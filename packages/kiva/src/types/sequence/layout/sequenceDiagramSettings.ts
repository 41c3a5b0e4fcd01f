// Sizes, distances and settings for one drawing of a sequence diagram. They depend on the configuration and on the
// caller's options.
import type { DiagramConfig, RenderOptions, TextMeasurer } from '../../../contract/options.ts'
import { MONOSPACE_BIT } from '../../../drawing/styleBits.ts'
import { readConfigNumberInRange, readConfigSection, readConfigValue } from '../../../reading/config.ts'
import { resolveDrawingSettings } from '../../../svg/drawingSettings.ts'

export const ACTIVATION_WIDTH = 10
/** How far a nested activation is shifted to the right of the activation that contains it. */
export const NESTED_ACTIVATION_OFFSET = 4
export const SELF_MESSAGE_WIDTH = 28
export const SELF_MESSAGE_HEIGHT = 22
/** Distance between the loop of a message from a participant to itself and its label. */
export const SELF_MESSAGE_LABEL_GAP = 8
export const NUMBER_BADGE_SIZE = 16
/** Height of the tab in the corner of a frame, which shows the type of the block. */
export const BLOCK_TAB_HEIGHT = 20

const MAX_CONFIG_NUMBER = 2000
/** Available width of a compact drawing if the caller doesn't set a maximum. */
const DEFAULT_COMPACT_WIDTH = 320

export interface SequenceDiagramSettings {
  compact: boolean
  measurer: TextMeasurer
  /** Measures the texts of messages, which may have a monospace font. */
  messageMeasurer: TextMeasurer
  hasMonospaceMessages: boolean

  fontSize: number
  /** Font size of messages, notes, and the titles of blocks and boxes. */
  textSize: number
  /** Font size of the numbers on messages, and of the block types on frames. */
  smallSize: number
  /** Space around the complete drawing. */
  padding: number

  /** Distance between adjacent participants. */
  actorGap: number
  minWidth: number
  minHeight: number
  /** Space on the left and right of a participant's label. */
  labelPadding: number
  /** Width at which texts wrap, unless more space is available. */
  wrapWidth: number
  /** Distance above each message. */
  rowGap: number
  notePadding: number
  boxMargin: number
  /** Distance between the label of a message and the ends of its line. */
  labelInset: number
  /** How far a note over two participants extends beyond their lifelines. */
  noteSpread: number
  /** How far a frame extends beyond its messages (`framePadding`) and beyond inner frames (`nestedFramePadding`). */
  framePadding: number
  nestedFramePadding: number

  /** Alignment of message labels: -1 for left, 0 for center, and 1 for right. */
  messageAlignment: -1 | 0 | 1
  mirrorActors: boolean
  rightAngles: boolean
  showSequenceNumbers: boolean
  hideUnusedParticipants: boolean
}

/** Reads a number from the section "sequence" of the configuration. It isn't the number of a message. */
export function readSequenceNumber(
  sequenceConfig: DiagramConfig,
  settingName: string,
  defaultValue: number,
): number {
  return readConfigNumberInRange(sequenceConfig, settingName, defaultValue, 0, MAX_CONFIG_NUMBER)
}

export function readSequenceDiagramSettings(
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
  participantCount: number,
): SequenceDiagramSettings {
  const { measurer, fontSize, smallSize: textSize, padding } = resolveDrawingSettings(options)
  const section = readConfigSection(config, 'sequence')
  const isEnabled = (key: string) => readConfigValue(section, key) === true
  const hasMonospaceMessages = options.monospace?.includes('messages') === true
  /** Returns the configured value, but no more than `compactMax` in compact drawings. */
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
