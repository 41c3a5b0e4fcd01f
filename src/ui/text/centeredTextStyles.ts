// For a few words in the middle of a screen: no line of theirs is left with a single word, where the platform can.
import { Platform, type TextStyle } from 'react-native'

export const CENTERED_TEXT: TextStyle = centered({ textWrap: 'balance' })

/**
 * For what may be cut after some lines: a browser that balances them cuts off the dots as well. It also centres the line
 * without them, so that up to half their width needs room beside it. The lines stay as wide as they were.
 */
export const CENTERED_TRUNCATED_TEXT: TextStyle = centered({
  textWrap: 'pretty',
  paddingHorizontal: '0.5em',
  marginHorizontal: '-0.5em',
  maxWidth: 'calc(100% + 1em)',
})

function centered(web: Readonly<Record<string, string>>): TextStyle {
  return { textAlign: 'center', ...Platform.select({ web: web as TextStyle }) }
}
