// Tells on every screen of a stop that the computer hasn't confirmed. Only the computer's word takes it away.
import { usePathname } from 'expo-router'
import { useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { bandHeight } from '@/features/connection/ConnectionBand'
import { useConnection } from '@/features/connection/useConnection'
import { useConnectionLine } from '@/features/connection/useConnectionLine'
import { useT } from '@/i18n'
import { EVERYTHING, type PressedStop } from '@/tarn/adapter/stops'
import { stillGoing } from '@/tarn/stopping/stillGoing'
import { PulsingDot } from '@/ui/activity/PulsingDot'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useColors, widths } from '@/ui/theme/theme'
import { usePressedStops } from './pressedStops'
import { useKeptStops } from './useKeptStops'

export function StopNotice() {
  const stops = usePressedStops()
  useKeptStops(stops)
  const unconfirmed = [...stops].filter(([, { state }]) => state === 'unconfirmed')
  return unconfirmed.length > 0 && <Notice stops={new Map(unconfirmed)} />
}

function Notice({ stops }: { stops: ReadonlyMap<string, PressedStop> }) {
  const t = useT()
  const styles = useStyles()
  const { onColor } = useColors()
  const { top } = useSafeAreaInsets()
  const { removed } = useConnection()
  const { fontScale } = useWindowDimensions()
  // There stands "Reconnect now", after which the stop is sent.
  const band = useConnectionLine() === 'none' ? 0 : bandHeight(fontScale)
  const everything = stops.get(EVERYTHING)
  // That screen tells it itself.
  if (usePathname() === '/remote-screen') return null
  const left = everything
    ? stillGoing(everything.left)
    : t('Agents may still be working in {n} chat.|Agents may still be working in {n} chats.', {
        n: stops.size,
      })
  return (
    <View role="alert" style={[styles.place, { top: top + sizes.touch + space.lg + band }]}>
      <View style={styles.notice}>
        <View style={styles.title}>
          <PulsingDot color={onColor} />
          <AppText variant="uiMedium" tone="onColor">
            {t('Stop not confirmed')}
          </AppText>
        </View>
        <AppText variant="secondary" tone="onColor">
          {removed
            ? left
            : t('{left} This phone will keep trying until your computer confirms the stop.', { left })}
        </AppText>
      </View>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  // Nothing below it is out of reach.
  place: {
    position: 'absolute',
    left: space.xl,
    right: space.xl,
    alignItems: 'center',
    pointerEvents: 'none',
  },
  notice: {
    gap: space.xs,
    maxWidth: widths.page,
    paddingVertical: space.md,
    paddingHorizontal: space.xl,
    borderRadius: radii.card,
    backgroundColor: colors.danger,
  },
  title: { flexDirection: 'row', alignItems: 'center', gap: space.md },
}))
