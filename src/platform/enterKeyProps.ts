// What Enter does in a field of several lines, and which keys go to the list that is open above one. On phones it makes a
// new line.
import type { TextInputProps } from 'react-native'

export type ListNavigationKey = 'Enter' | 'Escape' | 'ArrowUp' | 'ArrowDown'

/** False for a key that does in the field what it always does. */
export type HandleListNavigationKey = (key: ListNavigationKey, caret: number) => boolean

/** Spread over the field. */
export const submitOnEnterProps = (
  _onEnter: () => void,
  _onListKey?: HandleListNavigationKey,
): TextInputProps => ({})
