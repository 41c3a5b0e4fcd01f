// The browser's twin: beside a mouse lies a keyboard on which Enter sends, and only Shift makes a line of it.
import type { TextInputProps } from 'react-native'
import type { ListKey, PressInList } from './enterKey'
import { isComposing } from './escapeKey.web'
import { hasMouse } from './mouse'

/** Nothing is asked about letters: the next frame shows them. */
const KEYS: readonly string[] = ['Enter', 'Escape', 'ArrowUp', 'ArrowDown'] satisfies ListKey[]

export const actsOnEnter = (act: () => void, pressInList?: PressInList): TextInputProps => ({
  onKeyPress(event) {
    const press = event.nativeEvent as unknown as KeyboardEvent
    if (!KEYS.includes(press.key) || press.shiftKey || isComposing(press) || !hasMouse()) return
    const isEnter = press.key === 'Enter'
    const isPlain = !press.ctrlKey && !press.metaKey && !press.altKey
    const { selectionStart } = press.target as HTMLTextAreaElement
    // Held down, Enter counts once.
    const isDone =
      (isEnter && press.repeat) || (isPlain && pressInList?.(press.key as ListKey, selectionStart))
    if (isEnter || isDone) event.preventDefault()
    if (isEnter && !isDone) act()
  },
})
