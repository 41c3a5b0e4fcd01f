// What the drawer's rows have in common: their measures, and the mark at their end.
import { use } from 'react'
import { ActivityIndicator, View } from 'react-native'
import type { ActivityStatus } from '@/tarn/adapter/activityStatus'
import { AnimationsPaused } from '@/ui/activity/animationFrameToggle'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, typography, useColors } from '@/ui/theme/theme'

export const useDrawerRowStyles = themedStyles(colors => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: sizes.touch,
    paddingHorizontal: space.md,
    paddingVertical: space.sm,
    borderRadius: radii.row,
    ...RADIUS_CURVE,
  },
  /** Under its project's header. */
  nested: { paddingLeft: space.md + space.xl },
  active: { backgroundColor: colors.fillActive },
  name: { flex: 1, minWidth: 0 },
  dot: { width: sizes.dot, height: sizes.dot, borderRadius: radii.pill, backgroundColor: colors.accent },
  /** As tall as a name, so that it stands beside it where more lines follow. */
  mark: {
    width: sizes.iconSm,
    height: typography.ui.lineHeight,
    alignItems: 'center',
    justifyContent: 'center',
  },
}))

/** Works, waits for the user, or nothing. */
export function ChatStatusIndicator({ status, id }: { status: ActivityStatus; id: string }) {
  const styles = useDrawerRowStyles()
  const { inkSecondary } = useColors()
  const paused = use(AnimationsPaused)
  if (status === 'idle') return null
  return (
    <View style={styles.mark}>
      {status === 'working' ? (
        <ActivityIndicator
          aria-hidden
          testID={`drawer-spinner-${id}`}
          size={14}
          color={inkSecondary}
          animating={!paused}
          hidesWhenStopped={false}
        />
      ) : (
        <View testID={`drawer-waiting-dot-${id}`} style={styles.dot} />
      )}
    </View>
  )
}
