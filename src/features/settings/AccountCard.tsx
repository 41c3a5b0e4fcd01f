// Who is signed in on the computer.
import { View } from 'react-native'
import { useRemote } from '@/features/connection/useRemote'
import { useLanguage } from '@/i18n'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { AppText } from '@/ui/text/AppText'
import { space, themedStyles } from '@/ui/theme/theme'

const SIGNED_OUT = { en: 'Not signed in', zh: '未登录' }

export function AccountCard() {
  const styles = useStyles()
  const language = useLanguage()
  const { data } = useRemote('account.overview')
  if (!data || (!data.account && !data.accountsAvailable)) return null
  const { name, contact } = data.account ?? { name: SIGNED_OUT[language] }
  return (
    <SettingsCard>
      <View style={styles.row}>
        <View style={styles.avatar}>
          <TarnMark size={26} />
        </View>
        <View style={styles.texts}>
          <AppText variant="uiMedium" tone="ink" numberOfLines={1}>
            {name}
          </AppText>
          {contact && contact !== name && (
            <AppText variant="secondary" tone="inkSecondary" numberOfLines={1}>
              {contact}
            </AppText>
          )}
        </View>
      </View>
    </SettingsCard>
  )
}

const AVATAR = 48

const useStyles = themedStyles(colors => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.lg, paddingVertical: space.md },
  avatar: {
    width: AVATAR,
    height: AVATAR,
    borderRadius: AVATAR / 2,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.fillSecondary,
  },
  texts: { flex: 1, minWidth: 0 },
}))
