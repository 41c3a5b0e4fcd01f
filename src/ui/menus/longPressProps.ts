// Returns props that open a menu on a long press, and in browsers also on a right click.
import { Platform, type PressableProps } from 'react-native'

export function longPressProps(openMenu: () => void): Pick<PressableProps, 'onLongPress'> {
  if (Platform.OS !== 'web') return { onLongPress: openMenu }
  const onLongPress = () => {
    ignoreNextRelease()
    openMenu()
  }
  const onContextMenu = (event: Event) => {
    event.preventDefault()
    // On a touchscreen, a long press also causes this event, sometimes before the long press is reported.
    if ('pointerType' in event && event.pointerType === 'touch') ignoreNextRelease()
    openMenu()
  }
  return { onLongPress, ...({ onContextMenu } as object) }
}

/**
 * Ignores the release of a long press. If the menu has opened under the finger, a browser would treat the release as a
 * tap outside the menu, and close it.
 */
function ignoreNextRelease(): void {
  const controller = new AbortController()
  const listen = (type: string, then?: (event: Event) => void) =>
    window.addEventListener(
      type,
      event => {
        then?.(event)
        controller.abort()
      },
      { capture: true, passive: false, signal: controller.signal },
    )
  listen('touchend', event => event.preventDefault())
  for (const type of ['touchcancel', 'mouseup', 'keyup']) listen(type)
}
