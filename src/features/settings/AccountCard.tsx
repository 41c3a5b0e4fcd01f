// Who is signed in on the computer.
import { View } from 'react-native'
import { useRemote } from '@/features/connection/useRemote'
import { useLanguage } from '@/i18n'
import { isUnread } from '@/tarn/unread'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { disc, themedStyles } from '@/ui/theme/theme'
import { DetailRow } from './DetailRow'

const SIGNED_OUT = { en: 'Not signed in', zh: '未登录' }

export function AccountCard() {
  const styles = useStyles()
  const language = useLanguage()
  const { data } = useRemote('account.overview')
  if (!data || isUnread(data.account) || (!data.account && !data.accountsAvailable)) return null
  const { name, contact } = data.account ?? { name: SIGNED_OUT[language] }
  return (
    <SettingsCard>
      <DetailRow
        icon={
          <View style={styles.avatar}>
            <TarnMark size={26} />
          </View>
        }
        title={name}
        detail={contact === name ? null : contact}
      />
    </SettingsCard>
  )
}

const AVATAR = 48

const useStyles = themedStyles(colors => ({
  avatar: { ...disc(AVATAR), backgroundColor: colors.fillSecondary },
}))
