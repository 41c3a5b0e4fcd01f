// Who is in control, and what can be done about it: a bar below an upright screen, a rail beside a turned one.
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import { radii, space, themedStyles, useElevation } from '@/ui/theme/theme'
import type { RemoteSessionValue } from '../session/useRemoteSession'
import { StageButton } from '../stage/StageButton'
import type { PointerMode } from '../stage/stageGestures'

/**
 * Floats the control buttons over the remote screen and chooses them by the session's lease mode.
 * The outer component settles only the position and passes its props on; the inner one reads
 * `leaseState.mode` and calls the session directly to stop, resume, hand back or take over.
 * Keyboard, pointer, more and annotate go to the caller instead. Neither component keeps state, so
 * a tap changes the buttons once new props arrive.
 */
interface ControlCapsuleProps {
  session: RemoteSessionValue
  pointer: PointerMode
  isUpright: boolean
  canAnnotate: boolean
  onKeyboard: () => void
  onPointer: () => void
  onMore: () => void
  onAnnotate: () => void
}

export function ControlCapsule(props: ControlCapsuleProps) {
  const styles = useStyles()
  const { popover } = useElevation()
  const { bottom, right } = useSafeAreaInsets()
  const { isUpright } = props
  // Below, the larger value wins, so an inset of 0 still leaves `space.xl`. At the side, the gap
  // is added to the inset.
  const place = isUpright ? { paddingBottom: Math.max(bottom, space.xl) } : { paddingRight: right + space.lg }
  return (
    <View style={[styles.place, isUpright ? styles.below : styles.beside, place]}>
      <View style={[popover, styles.capsule, !isUpright && styles.rail]}>
        <Buttons {...props} />
      </View>
    </View>
  )
}

function Buttons({ session, pointer, canAnnotate, ...on }: ControlCapsuleProps) {
  const t = useT()
  const { mode } = session.leaseState
  if (mode === 'stopped') {
    // The lease can be stopped while `stop.state` still says something else. Until both agree, the
    // stop button stays so that it can be pressed again, and resuming isn't highlighted.
    const isConfirmed = session.stop.state === 'stopped'
    return (
      <>
        {!isConfirmed && (
          <StageButton look="primary" label={t('Emergency stop')} onPress={session.emergencyStop} />
        )}
        <StageButton
          look={isConfirmed ? 'primary' : undefined}
          label={t('Resume watching')}
          onPress={session.resumeWatching}
        />
      </>
    )
  }
  if (mode === 'controlling') {
    // Names the mode in use, not the one a tap leads to.
    const pointerName = pointer === 'touch' ? t('Touch') : t('Trackpad')
    return (
      <>
        <StageButton label={t('Hand back')} spoken={t('Hand back to Tarn')} onPress={session.handBack} />
        <StageButton bare icon="terminal" label={t('Keyboard')} onPress={on.onKeyboard} />
        <StageButton
          icon="preview"
          label={pointerName}
          active={pointer === 'trackpad'}
          onPress={on.onPointer}
        />
        <StageButton bare icon="more" label={t('More')} onPress={on.onMore} />
      </>
    )
  }
  // Every mode not handled above ends here. Another viewer changes only the words; `canTakeOver`
  // decides whether the button works.
  const takeOver = mode === 'another-viewer' ? t('Take control anyway') : t('Take over')
  return (
    <>
      <StageButton
        look="primary"
        label={takeOver}
        busy={session.isTakingOver}
        disabled={!session.canTakeOver}
        onPress={() => void session.takeOver()}
      />
      <StageButton icon="edit" label={t('Annotate')} disabled={!canAnnotate} onPress={on.onAnnotate} />
    </>
  )
}

/**
 * With `box-none`, touches beside the capsule reach what lies beneath, which matters for the
 * rail's full-height strip.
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
