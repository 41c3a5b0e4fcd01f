// Shown instead of an untrusted web page while the user is typing in the app. The page could otherwise take the focus
// and read what is typed.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { AppText } from './text/AppText'
import { CENTERED_TEXT } from './text/centeredTextStyles'
import { space, useColors } from './theme/theme'

export function PageHiddenWhileTypingNotice() {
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
