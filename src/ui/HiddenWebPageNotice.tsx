// Stands where a page of somebody else is, as long as the user types: it would get what is typed.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { AppText } from './text/AppText'
import { CENTERED_TEXT } from './text/centeredTextStyles'
import { space, useColors } from './theme/theme'

export function HiddenWebPageNotice() {
  const t = useT()
  const { paper } = useColors()
  return (
    <View style={{ flex: 1, justifyContent: 'center', padding: space.xxl, backgroundColor: paper }}>
      <AppText variant="secondary" tone="muted" style={CENTERED_TEXT}>
        {t('The page is hidden while you type.')}
      </AppText>
    </View>
  )
}
