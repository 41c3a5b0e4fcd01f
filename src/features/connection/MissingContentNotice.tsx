// Placeholder for content of the computer that isn't saved on this phone, or couldn't be loaded.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { space } from '@/ui/theme/theme'
import { useIsComputerConnected } from './useConnection'

interface MissingContentNoticeProps {
  /** The text from `useMissingContentReason`. */
  reason: string
  /**
   * Called by the "Try again" button, which is only shown while connected. Requests that failed because the computer
   * was offline are repeated automatically.
   */
  onRetry?: () => unknown
}

export function MissingContentNotice({ reason, onRetry }: MissingContentNoticeProps) {
  const t = useT()
  const connected = useIsComputerConnected()
  return (
    <View style={{ alignItems: 'center', gap: space.xl, paddingVertical: space.xxxl }}>
      <AppText tone="inkSecondary" style={CENTERED_TEXT}>
        {reason}
      </AppText>
      {connected && onRetry && <PillButton tall label={t('Try again')} onPress={() => void onRetry()} />}
    </View>
  )
}
