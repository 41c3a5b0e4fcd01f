// Shows on every screen that the computer hasn't confirmed the user's request to stop agents. The notice disappears
// only when the computer confirms the stop.
import { usePathname } from 'expo-router'
import { useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { connectionBannerHeight } from '@/features/connection/ConnectionBanner'
import { useConnection } from '@/features/connection/useConnection'
import { useConnectionLine } from '@/features/connection/useConnectionLine'
import { useT } from '@/i18n'
import { EMERGENCY_STOP_KEY, type StopRequestStatus } from '@/tarn/adapter/pendingStops'
import { remainingWorkText } from '@/tarn/stopping/remainingWorkText'
import { PulsingDot } from '@/ui/activity/PulsingDot'
import { AppText } from '@/ui/text/AppText'
import { maxContentWidths, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { usePendingStopRequestStatuses } from './pendingStopStatus'
import { usePersistPendingStopRequests } from './usePersistPendingStopRequests'

export function UnconfirmedStopRequestsBanner() {
  const stops = usePendingStopRequestStatuses()
  usePersistPendingStopRequests(stops)
  const unconfirmed = [...stops].filter(([, { state }]) => state === 'unconfirmed')
  return unconfirmed.length > 0 && <UnconfirmedStopNotice stops={new Map(unconfirmed)} />
}

function UnconfirmedStopNotice({ stops }: { stops: ReadonlyMap<string, StopRequestStatus> }) {
  const t = useT()
  const styles = useStyles()
  const { onColor } = useColors()
  const { top } = useSafeAreaInsets()
  const { removed } = useConnection()
  const { fontScale } = useWindowDimensions()
  // Don't cover the connection banner. The user needs its "Reconnect now" button, so that the stop can be sent.
  const bannerOffset = useConnectionLine() === 'none' ? 0 : connectionBannerHeight(fontScale)
  const emergencyStop = stops.get(EMERGENCY_STOP_KEY)
  // The screen for remote control shows its own notice.
  if (usePathname() === '/remote-screen') return null
  const remainingText = emergencyStop
    ? remainingWorkText(emergencyStop.left)
    : t('Agents may still be working in {n} chat.|Agents may still be working in {n} chats.', {
        n: stops.size,
      })
  return (
    <View role="alert" style={[styles.place, { top: top + sizes.touch + space.lg + bannerOffset }]}>
      <View style={styles.notice}>
        <View style={styles.title}>
          <PulsingDot color={onColor} />
          <AppText variant="uiMedium" tone="onColor">
            {t('Stop not confirmed')}
          </AppText>
        </View>
        <AppText variant="secondary" tone="onColor">
          {removed
            ? remainingText
            : t(
                '{left} This phone will keep trying until your computer confirms the stop. Keep Tarn open until then.',
                { left: remainingText },
              )}
        </AppText>
      </View>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  // The notice ignores touches, so that the user can still reach everything below it.
  place: {
    position: 'absolute',
    left: space.xl,
    right: space.xl,
    alignItems: 'center',
    pointerEvents: 'none',
  },
  notice: {
    gap: space.xs,
    maxWidth: maxContentWidths.page,
    paddingVertical: space.md,
    paddingHorizontal: space.xl,
    borderRadius: radii.card,
    backgroundColor: colors.danger,
  },
  title: { flexDirection: 'row', alignItems: 'center', gap: space.md },
}))
