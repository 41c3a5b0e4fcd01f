// Dimensions of the composer, in points. The collapsed composer is a pill with one line. The expanded composer is a
// card that grows with its text.
import { sizes } from '@/ui/theme/theme'

const LINE_HEIGHT = 24
const MAX_LINES = 6

/** The minimum and maximum height of the text field for a font scale. */
export function fieldHeights(fontScale: number, twoLines = false): { min: number; max: number } {
  const line = LINE_HEIGHT * fontScale
  const minHeight = Math.ceil(twoLines ? 2 * line : line) + 16 + 4
  return { min: minHeight, max: Math.ceil(MAX_LINES * line) + 16 }
}

/** Distance between the composer's bottom edge and its buttons. */
export const COMPOSER_BUTTON_BOTTOM_MARGIN = {
  collapsed: (sizes.composerRest - sizes.touch) / 2,
  expanded: 4,
}

/** "rest" if there is nothing to send or stop. */
type TrailingAction = 'send' | 'stop' | 'rest'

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
