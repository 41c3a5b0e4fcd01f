// On computers with a mouse and a keyboard, Enter sends, and Shift+Enter inserts a new line.
import type { TextInputProps } from 'react-native'
import type { HandleListNavigationKey, ListNavigationKey } from './enterKeyProps'
import { isComposing } from './escapeKey.web'
import { hasMouse } from './mouse'

/** The handler returns immediately for all other keys, so that typed letters appear without a delay. */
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
    // If Enter is held down, only its first event counts.
    const isHandled =
      (isEnter && press.repeat) || (isPlain && onListKey?.(press.key as ListNavigationKey, selectionStart))
    if (isEnter || isHandled) event.preventDefault()
    if (isEnter && !isHandled) onEnter()
  },
})
