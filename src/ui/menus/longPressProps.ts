// How the menu of something is asked for: by a long press, and by the other button of a mouse.
import { Platform, type PressableProps } from 'react-native'

export function longPressProps(openMenu: () => void): Pick<PressableProps, 'onLongPress'> {
  if (Platform.OS !== 'web') return { onLongPress: openMenu }
  const onLongPress = () => {
    ignoreNextRelease()
    openMenu()
  }
  const onContextMenu = (event: Event) => {
    event.preventDefault()
    // A browser may tell of a held finger in this way first.
    if ('pointerType' in event && event.pointerType === 'touch') ignoreNextRelease()
    openMenu()
  }
  return { onLongPress, ...({ onContextMenu } as object) }
}

/** Where the menu has opened under the finger, a browser takes its lift for a tap beside the menu, and that closes it. */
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
