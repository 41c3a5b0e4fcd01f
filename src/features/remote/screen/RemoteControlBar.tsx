// Buttons to take control of the computer and to operate it: a bar at the bottom in portrait, a column on the right in
// landscape.
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import { radii, space, themedStyles, useElevation } from '@/ui/theme/theme'
import type { RemoteSessionControls } from '../session/useRemoteSession'
import { RemoteScreenOverlayButton } from '../stage/RemoteScreenOverlayButton'
import type { RemotePointerMode } from '../stage/remoteScreenGestures'

/**
 * Positions a capsule of buttons at the edge of the remote screen and fills it according to who
 * holds the lease. There are three sets: one for a stopped session, one while this phone controls
 * the computer, and one for every other mode. Buttons that change the lease call the session,
 * while those that open or switch something in the interface call back to the parent. What is
 * shown follows from the props alone, so the session has to publish a change before the buttons
 * follow.
 */
interface RemoteControlBarProps {
  session: RemoteSessionControls
  pointerMode: RemotePointerMode
  /**
   * `RemoteJavaScriptDialog` leaves room for this bar by its own `isPortrait`, so both need the
   * same value.
   */
  isPortrait: boolean
  canAnnotate: boolean
  onOpenKeyboard: () => void
  onSwitchPointerMode: () => void
  onOpenMenu: () => void
  onAnnotate: () => void
}

export function RemoteControlBar(props: RemoteControlBarProps) {
  const styles = useStyles()
  const { popover } = useElevation()
  const { bottom, right } = useSafeAreaInsets()
  const { isPortrait } = props
  // In portrait the inset and the spacing overlap rather than add up: the bar keeps at least
  // `space.xl` even without an inset. In landscape they are summed.
  const edgePadding = isPortrait
    ? { paddingBottom: Math.max(bottom, space.xl) }
    : { paddingRight: right + space.lg }
  return (
    <View style={[styles.place, isPortrait ? styles.below : styles.beside, edgePadding]}>
      <View style={[popover, styles.capsule, !isPortrait && styles.rail]}>
        <ControlButtons {...props} />
      </View>
    </View>
  )
}

function ControlButtons({ session, pointerMode, canAnnotate, ...callbacks }: RemoteControlBarProps) {
  const t = useT()
  const { mode } = session.leaseState
  if (mode === 'stopped') {
    // The mode alone doesn't prove that the stop went through. While `stop.state` differs, the
    // user can send the stop again, and it remains the primary button; once confirmed, resuming
    // takes over that role.
    const isStopConfirmed = session.stop.state === 'stopped'
    return (
      <>
        {!isStopConfirmed && (
          <RemoteScreenOverlayButton
            variant="primary"
            label={t('Emergency stop')}
            onPress={session.emergencyStop}
          />
        )}
        <RemoteScreenOverlayButton
          variant={isStopConfirmed ? 'primary' : undefined}
          label={t('Resume watching')}
          onPress={session.resumeWatching}
        />
      </>
    )
  }
  if (mode === 'controlling') {
    // The label tells the current mode, and the highlight marks the trackpad, so touch is the
    // plain state.
    const pointerModeLabel = pointerMode === 'touch' ? t('Touch') : t('Trackpad')
    return (
      <>
        <RemoteScreenOverlayButton
          label={t('Hand back')}
          accessibilityLabel={t('Hand back to Tarn')}
          onPress={session.handBack}
        />
        <RemoteScreenOverlayButton
          iconOnly
          icon="terminal"
          label={t('Keyboard')}
          onPress={callbacks.onOpenKeyboard}
        />
        <RemoteScreenOverlayButton
          icon="preview"
          label={pointerModeLabel}
          active={pointerMode === 'trackpad'}
          onPress={callbacks.onSwitchPointerMode}
        />
        <RemoteScreenOverlayButton iconOnly icon="more" label={t('More')} onPress={callbacks.onOpenMenu} />
      </>
    )
  }
  // If another viewer has control, the label says so by its wording, but the call is the same.
  // Progress shows through `isTakingOver`, as the promise itself is dropped.
  const takeOverLabel = mode === 'another-viewer' ? t('Take control anyway') : t('Take over')
  return (
    <>
      <RemoteScreenOverlayButton
        variant="primary"
        label={takeOverLabel}
        busy={session.isTakingOver}
        disabled={!session.canTakeOver}
        onPress={() => void session.takeOver()}
      />
      <RemoteScreenOverlayButton
        icon="edit"
        label={t('Annotate')}
        disabled={!canAnnotate}
        onPress={callbacks.onAnnotate}
      />
    </>
  )
}

/**
 * The dialog reserves fixed space for this bar, 92 points below or 136 at each side, so a larger
 * capsule needs those constants changed too. `box-none` leaves the area around the capsule open to
 * touches on the screen beneath.
 */
const useStyles = themedStyles(colors => ({
  place: { position: 'absolute', alignItems: 'center', pointerEvents: 'box-none' },
  below: { left: space.md, right: space.md, bottom: 0 },
  beside: { top: 0, bottom: 0, right: 0, justifyContent: 'center' },
  capsule: {
    flexDirection: 'row',
    // Large text needs a second row on narrow phones.
    flexWrap: 'wrap',
    justifyContent: 'center',
    maxWidth: '100%',
    gap: space.sm,
    padding: space.sm,
    borderRadius: radii.sheet + space.xs,
    backgroundColor: colors.popoverSolid,
  },
  rail: { flexDirection: 'column', flexWrap: 'nowrap' },
}))
