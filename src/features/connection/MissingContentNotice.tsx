// Stands where something of the computer would be that this phone has never seen, or could not read.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { space } from '@/ui/theme/theme'
import { useIsComputerConnected } from './useConnection'

interface MissingProps {
  /** What `useMissingContentReason` said. */
  reason: string
  /** Offered while the computer is there: what it was not there for is asked again by itself. */
  onRetry?: () => unknown
}

export function MissingContentNotice({ reason, onRetry }: MissingProps) {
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
