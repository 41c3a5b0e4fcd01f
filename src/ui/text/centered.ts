// For a few words in the middle of a screen: no line of theirs is left with a single word, where the platform can.
import { Platform, type TextStyle } from 'react-native'

export const CENTERED_TEXT: TextStyle = centered('balance')

/** For what may be cut after some lines: a browser that balances them cuts off the dots as well. */
export const CENTERED_CUT_TEXT: TextStyle = centered('pretty')

function centered(textWrap: 'balance' | 'pretty'): TextStyle {
  return { textAlign: 'center', ...Platform.select({ web: { textWrap } as TextStyle }) }
}
