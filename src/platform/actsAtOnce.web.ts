// The browser's twin.

/**
 * The press ends with the touch: a browser would make a click of it when the finger leaves, and give that to
 * whatever button stands there by then. The field keeps its focus, too.
 */
const endPress = (event: { preventDefault(): void }) => event.preventDefault()

export const actsAtOnce: object = {
  // Otherwise it waits to see whether a scroll begins.
  delayPressIn: 0,
  onMouseDown: endPress,
  ref: (button: HTMLElement | null) => button?.addEventListener('touchstart', endPress, { passive: false }),
}
