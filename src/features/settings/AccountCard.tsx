// The account that is signed in on the computer.
import { View } from 'react-native'
import { useRemote } from '@/features/connection/useRemote'
import { useLanguage } from '@/i18n'
import { isUnavailable } from '@/tarn/unavailableResponseParts'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { centeredCircleStyle, themedStyles } from '@/ui/theme/theme'
import { SettingsDetailRow } from './SettingsDetailRow'

/**
 * Shows who is signed in on the computer, from the `account.overview` response, as one row with a
 * mark, a name and a contact. The card takes no props and renders nothing while there is no answer
 * to show.
 */
const SIGNED_OUT = { en: 'Not signed in', zh: '未登录' }

export function AccountCard() {
  const styles = useStyles()
  const language = useLanguage()
  const { data } = useRemote('account.overview')
  // A missing account still gets a card when `accountsAvailable` is set. It then reads "Not signed
  // in", and `contact` stays undefined.
  if (!data || isUnavailable(data.account) || (!data.account && !data.accountsAvailable)) return null
  const { name, contact } = data.account ?? { name: SIGNED_OUT[language] }
  return (
    <SettingsCard>
      <SettingsDetailRow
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

const AVATAR_SIZE = 48

const useStyles = themedStyles(colors => ({
  avatar: { ...centeredCircleStyle(AVATAR_SIZE), backgroundColor: colors.fillSecondary },
}))
