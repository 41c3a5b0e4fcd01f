// The composer's measures, in points. At rest it is a pill of one line; expanded, a card that grows with its text.
import { sizes } from '@/ui/theme/theme'

const LINE = 24
const MOST_LINES = 6
const REPLY_BAND = 44
const STRIP_BAND = 76
const TOP = 8
const TOOLBAR_BAND = 52

/** The field's least and greatest height for a text size. */
export function fieldHeights(fontScale: number, twoLines = false): { min: number; max: number } {
  const line = LINE * fontScale
  const least = Math.ceil(twoLines ? 2 * line : line) + 16 + 4
  return { min: least, max: Math.ceil(MOST_LINES * line) + 16 }
}

export interface SurfaceContent {
  expanded: boolean
  hasReply: boolean
  hasStrip: boolean
  fieldHeight: number
  /** Points that the buttons at the field's end take at rest. */
  restingEnd: number
}

/** Where everything inside the surface stands. */
export function surfaceMeasures({ expanded, hasReply, hasStrip, fieldHeight, restingEnd }: SurfaceContent) {
  if (!expanded) {
    return {
      height: sizes.composerRest,
      radius: sizes.composerRest / 2,
      stripTop: 0,
      field: { left: 50, right: restingEnd, top: 2, bottom: 2 },
      buttonBottom: 2,
    }
  }
  const stripTop = hasReply ? REPLY_BAND : 0
  const fieldTop = TOP + stripTop + (hasStrip ? STRIP_BAND : 0)
  return {
    height: fieldTop + fieldHeight + TOOLBAR_BAND,
    radius: 22,
    stripTop,
    field: { left: 12, right: 12, top: fieldTop, bottom: TOOLBAR_BAND },
    buttonBottom: 4,
  }
}

export type TrailingAction = 'send' | 'stop' | 'rest'

export function trailingAction({
  canSend,
  busy,
  canStop,
}: {
  canSend: boolean
  busy: boolean
  canStop: boolean
}): TrailingAction {
  if (canSend) return 'send'
  return busy && canStop ? 'stop' : 'rest'
}
