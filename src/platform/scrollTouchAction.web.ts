// A scroller undoes what the page around it says of fingers. One that only goes up and down would still take the
// sideways swipe that opens the drawer, and then not move.

const HORIZONTAL_TOUCH_VARIABLE = '--sideways'

/** Within something that scrolls sideways, as the rows of a wide table, both ways stay the browser's. */
export const VERTICAL_SCROLL_STYLE = {
  overflowX: 'hidden',
  overflowY: 'auto',
  touchAction: `pan-y pinch-zoom var(${HORIZONTAL_TOUCH_VARIABLE},)`,
} as const

/** The framework's scroll views, and so all its lists, know of it by their styles. */
export function addScrollTouchAction(scrollViewStyle: object): object {
  const { overflowX, overflowY } = scrollViewStyle as { overflowX?: string; overflowY?: string }
  if (overflowX === 'hidden' && overflowY === 'auto') return { ...scrollViewStyle, ...VERTICAL_SCROLL_STYLE }
  if (overflowX === 'auto' && overflowY === 'hidden')
    return { ...scrollViewStyle, [HORIZONTAL_TOUCH_VARIABLE]: 'pan-x' }
  return scrollViewStyle
}
