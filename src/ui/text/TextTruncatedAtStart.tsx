// A single line that is truncated at its start. For texts whose end is more important, such as an address or a folder
// path.
import { Platform, Text } from 'react-native'
import { markInvisibleCharactersInName } from '@/i18n/invisibleCharacters'
import { AppText, type AppTextProps } from './AppText'
import { truncateStartToFitLine } from './truncation'

/**
 * Browsers can only truncate the end of a line, which is on the left in a right-to-left line. So the line is marked as
 * right-to-left, and its text as left-to-right.
 */
const IS_WEB = Platform.OS === 'web'
const [RIGHT_TO_LEFT, LEFT_TO_RIGHT] = IS_WEB ? [{ dir: 'rtl' }, { dir: 'ltr' }] : [{}, {}]

export function TextTruncatedAtStart({ style, children, ...textProps }: AppTextProps & { children: string }) {
  return (
    <AppText
      {...textProps}
      {...RIGHT_TO_LEFT}
      numberOfLines={1}
      ellipsizeMode="head"
      style={[style, IS_WEB && { textAlign: 'left' }]}
    >
      <Text {...LEFT_TO_RIGHT}>{markInvisibleCharactersInName(truncateStartToFitLine(children))}</Text>
    </AppText>
  )
}
