// Explains why there is no remote picture.

import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { isComputerUnavailable, useConnectionLine } from '@/features/connection/useConnectionLine'
import { useT } from '@/i18n'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { space, VIEWER_COLORS } from '@/ui/theme/theme'
import { describeConnectionStatus } from '../hub/computerStatusTexts'
import type { RemoteSessionControls } from '../session/useRemoteSession'
import { RemoteScreenOverlayButton } from '../stage/RemoteScreenOverlayButton'

/**
 * Chooses between two explanations. A lost connection to the computer comes first, because the
 * session's own notice can't help the user until the computer is reachable again. `onRetry` is
 * used only for the session's notice.
 */
export function RemoteScreenPlaceholder({
  notice: { icon, spinner, text, retry },
  onRetry,
}: {
  notice: RemoteSessionControls['emptyNotice']
  onRetry: () => void
}) {
  const t = useT()
  const { reconnect, openPairing } = useConnection()
  const connectionState = useConnectionLine()
  // If the computer is unavailable, show the same text as the connection message on other pages.
  if (isComputerUnavailable(connectionState)) {
    // A removed phone has to be paired again, so reconnecting is offered only in the other
    // unavailable states. `void` marks that the result of `reconnect` is deliberately not awaited
    // here.
    return (
      <View style={styles.notice}>
        <AppText style={styles.words}>{describeConnectionStatus(connectionState, false)}</AppText>
        {connectionState === 'removed' ? (
          <RemoteScreenOverlayButton variant="primary" label={t('Pair again')} onPress={openPairing} />
        ) : (
          <RemoteScreenOverlayButton
            variant="primary"
            label={t('Reconnect now')}
            onPress={() => void reconnect()}
          />
        )}
      </View>
    )
  }
  // The icon, the spinner and the retry button are independent of each other, and the notice may
  // have none of them. The spinner is hidden from screen readers because the text next to it
  // carries the message.
  return (
    <View style={styles.notice}>
      {icon && (
        <View style={styles.icon}>
          <Icon name={icon} size={28} color={VIEWER_COLORS.content} />
        </View>
      )}
      {spinner && <ActivityIndicator aria-hidden color={VIEWER_COLORS.content} />}
      <AppText style={styles.words}>{text}</AppText>
      {retry && <RemoteScreenOverlayButton variant="primary" label={t('Retry')} onPress={onRetry} />}
    </View>
  )
}

/**
 * The maximum width keeps longer explanations in a narrow, centered block on wide screens.
 */
const styles = StyleSheet.create({
  notice: { alignItems: 'center', gap: space.xl, maxWidth: 320, paddingHorizontal: space.xl },
  icon: { opacity: 0.72 },
  words: { color: VIEWER_COLORS.content, textAlign: 'center' },
})
