// Why there is no picture.

import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { isAway, useConnectionLine } from '@/features/connection/useConnectionLine'
import { useT } from '@/i18n'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { space, VIEWER_COLORS } from '@/ui/theme/theme'
import { reachWords } from '../hub/hubWords'
import type { RemoteSessionValue } from '../session/useRemoteSession'
import { StageButton } from '../stage/StageButton'

/**
 * Fills the stage with a short notice and at most one button. The state of the connection comes
 * first: while it counts as away, the session's own notice is ignored, and the button pairs or
 * reconnects. Otherwise the notice decides what is shown, and its button calls `onRetry`.
 */
export function EmptyStage({
  notice: { icon, spinner, text, retry },
  onRetry,
}: {
  notice: RemoteSessionValue['emptyNotice']
  onRetry: () => void
}) {
  const t = useT()
  const { reconnect, openPairing } = useConnection()
  const line = useConnectionLine()
  // In the words of every other page, as soon as they say it.
  if (isAway(line)) {
    // Only `removed` leads to pairing again; every other away state offers to reconnect.
    return (
      <View style={styles.notice}>
        <AppText style={styles.words}>{reachWords(line, false)}</AppText>
        {line === 'removed' ? (
          <StageButton look="primary" label={t('Pair again')} onPress={openPairing} />
        ) : (
          <StageButton look="primary" label={t('Reconnect now')} onPress={() => void reconnect()} />
        )}
      </View>
    )
  }
  // The parts don't exclude each other: a notice can have an icon and a spinner at once, or
  // neither. The text is always rendered.
  return (
    <View style={styles.notice}>
      {icon && (
        <View style={styles.icon}>
          <Icon name={icon} size={28} color={VIEWER_COLORS.content} />
        </View>
      )}
      {spinner && <ActivityIndicator aria-hidden color={VIEWER_COLORS.content} />}
      <AppText style={styles.words}>{text}</AppText>
      {retry && <StageButton look="primary" label={t('Retry')} onPress={onRetry} />}
    </View>
  )
}

/**
 * These colours are constants, so a plain style sheet is enough here.
 */
const styles = StyleSheet.create({
  notice: { alignItems: 'center', gap: space.xl, maxWidth: 320, paddingHorizontal: space.xl },
  icon: { opacity: 0.72 },
  words: { color: VIEWER_COLORS.content, textAlign: 'center' },
})
