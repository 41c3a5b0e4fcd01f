// The numeric types of the messages in a sequence diagram, and the properties that depend on them.

export const MessageType = {
  note: 2,
  loopStart: 10,
  loopEnd: 11,
  altStart: 12,
  altElse: 13,
  altEnd: 14,
  optStart: 15,
  optEnd: 16,
  activeStart: 17,
  activeEnd: 18,
  parStart: 19,
  parAnd: 20,
  parEnd: 21,
  rectStart: 22,
  rectEnd: 23,
  autonumber: 26,
  criticalStart: 27,
  criticalOption: 28,
  criticalEnd: 29,
  breakStart: 30,
  breakEnd: 31,
  parOverStart: 32,
  /** A dot on the lifeline of the receiver (`centralConnection`) or of the sender (`centralConnectionReverse`). */
  centralConnection: 59,
  centralConnectionReverse: 60,
} as const

/** Value of `centralConnection` for a message with a dot at both ends. */
export const DOTS_ON_BOTH_LIFELINES_CODE = 61

export const HeadKind = { none: 0, arrow: 1, cross: 2, chevron: 3, half: 4, stick: 5 } as const
export type HeadKind = (typeof HeadKind)[keyof typeof HeadKind]

export interface ArrowStyle {
  dotted: boolean
  head: HeadKind
  atStart: boolean
  atEnd: boolean
  /**
   * Only for half arrowheads, which have a single barb. If true, the barb is below the line of a message to the right,
   * and above the line of a message to the left.
   */
  bottom: boolean
}

/**
 * The message types for a solid and a dotted line, and the arrowhead of both. `atStart` is true if the start of the
 * line has an arrowhead, too.
 */
const FULL_ARROWS: readonly (readonly [solid: number, dotted: number, head: HeadKind, atStart?: boolean])[] =
  [
    [0, 1, HeadKind.arrow],
    [3, 4, HeadKind.cross],
    [5, 6, HeadKind.none],
    [24, 25, HeadKind.chevron],
    [33, 34, HeadKind.arrow, true],
  ]

/** Half arrows have the types 41 to 48 with a solid line, and 51 to 58 with a dotted one. */
const FIRST_HALF_ARROW = 41
const HALF_ARROW_COUNT = 8

function createArrowStyles(): Map<number, ArrowStyle> {
  const styles = new Map<number, ArrowStyle>()
  for (const [solid, dotted, head, atStart = false] of FULL_ARROWS)
    for (const type of [solid, dotted])
      styles.set(type, { dotted: type === dotted, head, atStart, atEnd: true, bottom: false })
  for (let index = 0; index < HALF_ARROW_COUNT; index++) {
    const head = index & 2 ? HeadKind.stick : HeadKind.half
    const isReversed = index >= HALF_ARROW_COUNT / 2
    const style = { head, atStart: isReversed, atEnd: !isReversed, bottom: index % 2 === 1 }
    styles.set(FIRST_HALF_ARROW + index, { ...style, dotted: false })
    styles.set(FIRST_HALF_ARROW + 10 + index, { ...style, dotted: true })
  }
  return styles
}

export const ARROW_STYLES: ReadonlyMap<number, ArrowStyle> = createArrowStyles()

export function isArrowMessage(type: number | undefined): boolean {
  return type !== undefined && ARROW_STYLES.has(type)
}

/** The text in the corner of a frame, by the type of the message that begins the block. */
export const BLOCK_KINDS: ReadonlyMap<number, string> = new Map([
  [MessageType.loopStart, 'loop'],
  [MessageType.altStart, 'alt'],
  [MessageType.optStart, 'opt'],
  [MessageType.parStart, 'par'],
  [MessageType.parOverStart, 'par'],
  [MessageType.criticalStart, 'critical'],
  [MessageType.breakStart, 'break'],
  [MessageType.rectStart, 'rect'],
])

/** Messages that begin another section of the block around them. */
export const BLOCK_DIVIDER_MESSAGE_TYPES: ReadonlySet<number> = new Set([
  MessageType.altElse,
  MessageType.parAnd,
  MessageType.criticalOption,
])

export const BLOCK_END_MESSAGE_TYPES: ReadonlySet<number> = new Set([
  MessageType.loopEnd,
  MessageType.altEnd,
  MessageType.optEnd,
  MessageType.parEnd,
  MessageType.rectEnd,
  MessageType.criticalEnd,
  MessageType.breakEnd,
])
