// What Enter does in a field of several lines. On phones it makes a new line.
import type { TextInputProps } from 'react-native'

/** Spread over the field. */
export const actsOnEnter = (_act: () => void): TextInputProps => ({})
