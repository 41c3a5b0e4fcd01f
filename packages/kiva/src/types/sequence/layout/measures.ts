// The distances of one drawing, from the configuration and from what its caller asks for.
import type { DiagramConfig, RenderOptions, TextMeasurer } from '../../../contract/options.ts'
import { MONOSPACE } from '../../../drawing/styleBits.ts'
import { configNumberWithin, configSection, configValue } from '../../../reading/config.ts'
import { drawingBasics } from '../../../svg/basics.ts'

export const ACTIVATION_WIDTH = 10
/** How far each nested activation stands to the right of the one around it. */
export const ACTIVATION_STEP = 4
export const LOOP_WIDTH = 28
export const LOOP_HEIGHT = 22
/** Between a message to oneself and its label. */
export const LOOP_LABEL_GAP = 8
export const BADGE_SIZE = 16
/** The corner of a frame that says which block it is. */
export const TAB_HEIGHT = 20

const HIGHEST = 2000
/** What a compact drawing has to fit into when its caller doesn't say. */
const NARROW = 320

export interface Measures {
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
  frameInset: number
  nesting: number

  /** -1 sets messages to the left of their line, 1 to the right. */
  align: -1 | 0 | 1
  mirrorActors: boolean
  rightAngles: boolean
  showSequenceNumbers: boolean
  hideUnusedParticipants: boolean
}

export function readSequenceNumber(section: DiagramConfig, key: string, fallback: number): number {
  return configNumberWithin(section, key, fallback, 0, HIGHEST)
}

export function readMeasures(
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
  participants: number,
): Measures {
  const { measurer, fontSize, smallSize: textSize, padding } = drawingBasics(options)
  const section = configSection(config, 'sequence')
  const isOn = (key: string) => configValue(section, key) === true
  const hasMonospaceMessages = options.monospace?.includes('messages') === true
  /** The configured value, no more than `narrow` in compact drawings. */
  const number = (key: string, fallback: number, narrow = Number.POSITIVE_INFINITY) => {
    const value = readSequenceNumber(section, key, fallback)
    return compact ? Math.min(value, narrow) : value
  }
  const actorGap = number('actorMargin', 40, 8)
  const share = ((options.maxWidth ?? NARROW) - 2 * padding) / Math.max(1, participants)
  const align = configValue(section, 'messageAlign')
  return {
    compact,
    measurer,
    messageMeasurer: hasMonospaceMessages
      ? { width: (text, size, style) => measurer.width(text, size, style | MONOSPACE) }
      : measurer,
    hasMonospaceMessages,
    fontSize,
    textSize,
    smallSize: Math.round(0.75 * fontSize),
    padding,
    actorGap,
    minWidth: number('width', 64, 48),
    minHeight: number('height', Math.round(1.5 * fontSize) + 20),
    labelPadding: compact ? 8 : 16,
    wrapWidth: number('width', 160, Math.max(32, share - actorGap - 24)),
    rowGap: Math.max(4, number('messageMargin', 35) - 21),
    notePadding: number('noteMargin', 10, 6),
    boxMargin: number('boxMargin', 10, 6),
    labelInset: compact ? 6 : 12,
    noteSpread: compact ? 8 : 16,
    frameInset: compact ? 12 : 20,
    nesting: compact ? 6 : 10,
    align: align === 'left' ? -1 : align === 'right' ? 1 : 0,
    mirrorActors: configValue(section, 'mirrorActors') !== false,
    rightAngles: isOn('rightAngles'),
    showSequenceNumbers: isOn('showSequenceNumbers'),
    hideUnusedParticipants: isOn('hideUnusedParticipants'),
  }
}
