// One line of a text whose end says most, as a site's or a folder's does: what has no room is cut away at its start.
import { Platform, Text } from 'react-native'
import { markInvisibleCharactersInName } from '@/i18n/visibleText'
import { AppText, type AppTextProps } from './AppText'
import { keepEndThatFitsLine } from './truncation'

/** Browsers know no such cut, but end a line that runs from right to left at its left. */
const IS_WEB = Platform.OS === 'web'
const [RIGHT_TO_LEFT, LEFT_TO_RIGHT] = IS_WEB ? [{ dir: 'rtl' }, { dir: 'ltr' }] : [{}, {}]

export function StartTruncatedText({ style, children, ...textProps }: AppTextProps & { children: string }) {
  return (
    <AppText
      {...textProps}
      {...RIGHT_TO_LEFT}
      numberOfLines={1}
      ellipsizeMode="head"
      style={[style, IS_WEB && { textAlign: 'left' }]}
    >
      <Text {...LEFT_TO_RIGHT}>{markInvisibleCharactersInName(keepEndThatFitsLine(children))}</Text>
    </AppText>
  )
}
