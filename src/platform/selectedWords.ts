// The words on which a mouse has asked for a menu. Phones select only where nothing else is done with a text.
import type { PressableProps } from 'react-native'

/** Spread over a text that has a menu. */
export const noteSelected: PressableProps = {}

/** Those that lay selected under the newest press on such a text, if any did. */
export const selectedWords = (): string => ''
