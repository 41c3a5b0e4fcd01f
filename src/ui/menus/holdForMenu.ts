// How the menu of something is asked for: by a long press, and by the other button of a mouse.
import { Platform, type PressableProps } from 'react-native'

export function holdForMenu(open: () => void): Pick<PressableProps, 'onLongPress'> {
  if (Platform.OS !== 'web') return { onLongPress: open }
  const onContextMenu = (event: Event) => {
    event.preventDefault()
    open()
  }
  return { onLongPress: open, ...({ onContextMenu } as object) }
}
