// The words that lie selected under a press of the mouse. Phones select only where nothing else is done with a text.
import type { PressableProps } from 'react-native'

/** Spread over a pressable thing: `note` is called with each press, with '' where nothing is selected. */
export const onSelectedWords = (_note: (words: string) => void): PressableProps => ({})
