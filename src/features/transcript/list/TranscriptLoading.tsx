// Stands in a chat whose first turns are on their way. Most are there before it shows.
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useNothingSaved } from '@/features/connection/useConnectionLine'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import Animated, { FadeIn } from '@/platform/motion'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { space, useColors } from '@/ui/theme/theme'

const LOADING_DELAY_MS = 250

export function TranscriptLoading() {
  const { muted } = useColors()
  const { top, bottom } = useSessionInsets()
  // Left blank, a chat that was never opened here would look deleted.
  const nothingSaved = useNothingSaved()
  if (nothingSaved) {
    return (
      <View style={[styles.area, { paddingTop: top, paddingBottom: bottom, paddingHorizontal: space.xxl }]}>
        <AppText tone="inkSecondary" style={CENTERED_TEXT}>
          {nothingSaved}
        </AppText>
      </View>
    )
  }
  return (
    <Animated.View
      entering={FadeIn.delay(LOADING_DELAY_MS).duration(200)}
      style={[styles.area, { paddingTop: top, paddingBottom: bottom }]}
    >
      <ActivityIndicator color={muted} />
    </Animated.View>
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
