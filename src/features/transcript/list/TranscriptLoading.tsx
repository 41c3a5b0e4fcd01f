// Stands in a chat without turns: most are there before it shows.
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useNotSavedOnPhoneReason } from '@/features/connection/useConnectionLine'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { useT } from '@/i18n'
import Animated, { FadeIn } from '@/platform/motion'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { space, useColors } from '@/ui/theme/theme'

const LOADING_DELAY_MS = 250

export function TranscriptLoading() {
  const { muted } = useColors()
  const { top, bottom } = useSessionInsets()
  // Left blank, a chat that was never opened here would look deleted.
  const notSavedReason = useNotSavedOnPhoneReason()
  if (notSavedReason) return <CenteredMessage>{notSavedReason}</CenteredMessage>
  return (
    <Animated.View
      entering={FadeIn.delay(LOADING_DELAY_MS).duration(200)}
      style={[styles.area, { paddingTop: top, paddingBottom: bottom }]}
    >
      <ActivityIndicator color={muted} />
    </Animated.View>
  )
}

/** The computer has told that there are none, or their reader has hidden them all. */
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
