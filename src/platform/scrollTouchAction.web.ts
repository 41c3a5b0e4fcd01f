// Sets `touch-action` on vertical scroll views. Otherwise, they would take over the horizontal swipe that opens the
// drawer, although they can't scroll sideways.

const HORIZONTAL_TOUCH_VARIABLE = '--sideways'

/**
 * Style of a vertical scroll view, in which the browser only handles vertical drags. Inside a view that scrolls
 * horizontally, such as a wide table, the browser handles both directions.
 */
export const VERTICAL_SCROLL_STYLE = {
  overflowX: 'hidden',
  overflowY: 'auto',
  touchAction: `pan-y pinch-zoom var(${HORIZONTAL_TOUCH_VARIABLE},)`,
} as const

/**
 * Adds `touch-action` to React Native Web's scroll views and lists, which are recognized by their `overflow` values.
 */
export function addScrollTouchAction(scrollViewStyle: object): object {
  const { overflowX, overflowY } = scrollViewStyle as { overflowX?: string; overflowY?: string }
  if (overflowX === 'hidden' && overflowY === 'auto') return { ...scrollViewStyle, ...VERTICAL_SCROLL_STYLE }
  if (overflowX === 'auto' && overflowY === 'hidden')
    return { ...scrollViewStyle, [HORIZONTAL_TOUCH_VARIABLE]: 'pan-x' }
  return scrollViewStyle
}
