// A scroller undoes what the page around it says of fingers. One that only goes up and down would still take the
// sideways swipe that opens the drawer, and then not move.

const SIDEWAYS = '--sideways'

/** Within something that scrolls sideways, as the rows of a wide table, both ways stay the browser's. */
export const UP_AND_DOWN = {
  overflowX: 'hidden',
  overflowY: 'auto',
  touchAction: `pan-y pinch-zoom var(${SIDEWAYS},)`,
} as const

/** The framework's scroll views, and so all its lists, know of it by their styles. */
export function leavingSwipes(style: object): object {
  const { overflowX, overflowY } = style as { overflowX?: string; overflowY?: string }
  if (overflowX === 'hidden' && overflowY === 'auto') return { ...style, ...UP_AND_DOWN }
  if (overflowX === 'auto' && overflowY === 'hidden') return { ...style, [SIDEWAYS]: 'pan-x' }
  return style
}
