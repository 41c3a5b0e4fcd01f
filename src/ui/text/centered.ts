// For a few words in the middle of a screen: no line of theirs is left with a single word, where the platform can.
import { Platform, type TextStyle } from 'react-native'

export const CENTERED_TEXT: TextStyle = {
  textAlign: 'center',
  ...Platform.select({ web: { textWrap: 'balance' } as TextStyle }),
}
