// The browser's twin.
import type { PressableProps } from 'react-native'

/**
 * The press ends with the touch: a browser would make a click of it when the finger leaves, and give that to
 * whatever button stands there by then. The field keeps its focus, too.
 */
const preventDefault = (event: { preventDefault(): void }) => event.preventDefault()

const preventTouchClicks = (button: HTMLElement | null) =>
  button?.addEventListener('touchstart', preventDefault, { passive: false })

export const immediatePressProps = (onPress: () => void): PressableProps => {
  const props: object = {
    // The first event of a touch: `onPressIn` comes a frame later on a slow phone.
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0 || event.defaultPrevented) return
      // What it opens lies under the mouse before the browser goes on with the press, and would lose the focus by it.
      if (event.pointerType === 'mouse')
        addEventListener('mousedown', preventDefault, { capture: true, once: true })
      onPress()
    },
    onMouseDown: preventDefault,
    ref: preventTouchClicks,
  }
  return props
}
