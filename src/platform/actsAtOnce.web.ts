// The browser's twin.
import type { PressableProps } from 'react-native'

/**
 * The press ends with the touch: a browser would make a click of it when the finger leaves, and give that to
 * whatever button stands there by then. The field keeps its focus, too.
 */
const endPress = (event: { preventDefault(): void }) => event.preventDefault()

const holdPress = (button: HTMLElement | null) =>
  button?.addEventListener('touchstart', endPress, { passive: false })

export const actsAtOnce = (act: () => void): PressableProps => {
  const props: object = {
    // The first event of a touch: `onPressIn` comes a frame later on a slow phone.
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0 || event.defaultPrevented) return
      // What it opens lies under the mouse before the browser goes on with the press, and would lose the focus by it.
      if (event.pointerType === 'mouse')
        addEventListener('mousedown', endPress, { capture: true, once: true })
      act()
    },
    onMouseDown: endPress,
    ref: holdPress,
  }
  return props
}
