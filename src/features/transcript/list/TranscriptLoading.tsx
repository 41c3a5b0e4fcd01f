// Shown while a chat has no turns yet. The spinner appears after a delay, because most chats load faster than that.
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useNotAvailableOfflineMessage } from '@/features/connection/useConnectionLine'
import { useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { useT } from '@/i18n'
import Animated, { FadeIn } from '@/platform/motion'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { space, useColors } from '@/ui/theme/theme'

const LOADING_DELAY_MS = 250

export function TranscriptLoading() {
  const { muted } = useColors()
  const { top, bottom } = useSessionInsets()
  // Explain why a chat that was never opened on this phone can't be shown. On an empty page, it would seem to be
  // deleted.
  const offlineMessage = useNotAvailableOfflineMessage()
  if (offlineMessage) return <CenteredMessage>{offlineMessage}</CenteredMessage>
  return (
    <Animated.View
      entering={FadeIn.delay(LOADING_DELAY_MS).duration(200)}
      style={[styles.area, { paddingTop: top, paddingBottom: bottom }]}
    >
      <ActivityIndicator color={muted} />
    </Animated.View>
  )
}

/** Shown if a chat has no messages, or if the user has hidden all of them. */
export function NoMessagesNotice() {
  return <CenteredMessage>{useT()('No messages here')}</CenteredMessage>
}

function CenteredMessage({ children }: { children: string }) {
  const { top, bottom } = useSessionInsets()
  return (
    <View style={[styles.area, { paddingTop: top, paddingBottom: bottom, paddingHorizontal: space.xxl }]}>
      <AppText tone="inkSecondary" style={CENTERED_TEXT}>
        {children}
      </AppText>
    </View>
  )
}

const styles = StyleSheet.create({
  area: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
})
