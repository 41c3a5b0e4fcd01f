import type { PressableProps } from 'react-native'

/**
 * Prevents the click that browsers send when the finger is lifted, because another button may be under the finger by
 * then. Also keeps the focus in the text field.
 */
const preventDefault = (event: { preventDefault(): void }) => event.preventDefault()

const preventTouchClicks = (button: HTMLElement | null) =>
  button?.addEventListener('touchstart', preventDefault, { passive: false })

export const immediatePressProps = (onPress: () => void): PressableProps => {
  const props: object = {
    // `pointerdown` is the first event of a touch. On slow phones, `onPressIn` is called a frame later.
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0 || event.defaultPrevented) return
      // The action may open something that takes the focus. The `mousedown` event that follows would take the focus
      // away again, so prevent that.
      if (event.pointerType === 'mouse')
        addEventListener('mousedown', preventDefault, { capture: true, once: true })
      onPress()
    },
    onMouseDown: preventDefault,
    ref: preventTouchClicks,
  }
  return props
}
