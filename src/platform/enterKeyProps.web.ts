// The browser's twin: beside a mouse lies a keyboard on which Enter sends, and only Shift makes a line of it.
import type { TextInputProps } from 'react-native'
import type { HandleListNavigationKey, ListNavigationKey } from './enterKeyProps'
import { isComposing } from './escapeKey.web'
import { hasMouse } from './mouse'

/** Nothing is asked about letters: the next frame shows them. */
const HANDLED_KEYS: readonly string[] = [
  'Enter',
  'Escape',
  'ArrowUp',
  'ArrowDown',
] satisfies ListNavigationKey[]

export const submitOnEnterProps = (
  onEnter: () => void,
  onListKey?: HandleListNavigationKey,
): TextInputProps => ({
  onKeyPress(event) {
    const press = event.nativeEvent as unknown as KeyboardEvent
    if (!HANDLED_KEYS.includes(press.key) || press.shiftKey || isComposing(press) || !hasMouse()) return
    const isEnter = press.key === 'Enter'
    const isPlain = !press.ctrlKey && !press.metaKey && !press.altKey
    const { selectionStart } = press.target as HTMLTextAreaElement
    // Held down, Enter counts once.
    const isHandled =
      (isEnter && press.repeat) || (isPlain && onListKey?.(press.key as ListNavigationKey, selectionStart))
    if (isEnter || isHandled) event.preventDefault()
    if (isEnter && !isHandled) onEnter()
  },
})
