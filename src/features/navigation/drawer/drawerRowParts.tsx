// Shared parts of the drawer's rows: their styles, and the status indicator at the end.
import { use } from 'react'
import { ActivityIndicator, View } from 'react-native'
import type { ActivityStatus } from '@/tarn/adapter/activityStatus'
import { AnimationsPaused } from '@/ui/activity/twoFrameAnimation'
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
  /** A row below its project's header. */
  nested: { paddingLeft: space.md + space.xl },
  active: { backgroundColor: colors.fillActive },
  name: { flex: 1, minWidth: 0 },
  dot: { width: sizes.dot, height: sizes.dot, borderRadius: radii.pill, backgroundColor: colors.accent },
  /** As tall as one line of text, so that the icon is aligned with the name even if more lines follow. */
  mark: {
    width: sizes.iconSm,
    height: typography.ui.lineHeight,
    alignItems: 'center',
    justifyContent: 'center',
  },
}))

/** Shows a spinner for "working", a dot for "waiting", and nothing for "idle". */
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
