// The browser's twin: beside a mouse lies a keyboard on which Enter sends, and only Shift makes a line of it.
import type { TextInputProps } from 'react-native'
import { isComposing } from './escapeKey.web'
import { hasMouse } from './mouse'

export const actsOnEnter = (act: () => void): TextInputProps => ({
  onKeyPress(event) {
    const key = event.nativeEvent as unknown as KeyboardEvent
    if (key.key !== 'Enter' || key.shiftKey || isComposing(key) || !hasMouse()) return
    event.preventDefault()
    // Held down, it counts once.
    if (!key.repeat) act()
  },
})
