// One line of a text whose end says most, as a site's or a folder's does: what has no room is cut away at its start.
import { Platform, Text } from 'react-native'
import { visibleName } from '@/i18n/visibleText'
import { AppText, type AppTextProps } from './AppText'
import { endOf } from './looksCut'

/** Browsers know no such cut, but end a line that runs from right to left at its left. */
const WEB = Platform.OS === 'web'
const [FROM_THE_RIGHT, FROM_THE_LEFT] = WEB ? [{ dir: 'rtl' }, { dir: 'ltr' }] : [{}, {}]

export function LineEnd({ style, children, ...look }: AppTextProps & { children: string }) {
  return (
    <AppText
      {...look}
      {...FROM_THE_RIGHT}
      numberOfLines={1}
      ellipsizeMode="head"
      style={[style, WEB && { textAlign: 'left' }]}
    >
      <Text {...FROM_THE_LEFT}>{visibleName(endOf(children))}</Text>
    </AppText>
  )
}
