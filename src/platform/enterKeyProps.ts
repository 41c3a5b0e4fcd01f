// Props for a multi-line text field in which Enter sends the text. If a list is open above the field, the keys control
// the list first. Not needed on phones, where Enter always inserts a new line.
import type { TextInputProps } from 'react-native'

export type ListNavigationKey = 'Enter' | 'Escape' | 'ArrowUp' | 'ArrowDown'

/** Returns false if the list doesn't use the key, so that the text field handles it as usual. */
export type HandleListNavigationKey = (key: ListNavigationKey, caret: number) => boolean

export const submitOnEnterProps = (
  _onEnter: () => void,
  _onListKey?: HandleListNavigationKey,
): TextInputProps => ({})
