// For short texts in the center of a screen. Where the platform supports this, all lines are about equally long, so
// that no line has only a single word.
import { Platform, type TextStyle } from 'react-native'

export const CENTERED_TEXT: TextStyle = centered({ textWrap: 'balance' })

/**
 * For centered texts with a line limit. Browsers ignore the ellipsis when they center a line, so the padding makes room
 * for it. The lines aren't balanced, because browsers would then cut off the ellipsis.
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
