// Tells the user what to do if the computer is offline. Once the computer is back, the sheet offers to start a task or
// to open the live screen.
import { useEffect, useRef } from 'react'
import { View } from 'react-native'
import { useConnectionLine } from '@/features/connection/useConnectionLine'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import {
  centeredCircleStyle,
  centeredSquareStyle,
  radii,
  space,
  themedStyles,
  useColors,
  withAlpha,
} from '@/ui/theme/theme'
import { describeConnectionStatus } from './computerStatusTexts'

/**
 * `removed` outranks `connected`, and `connected` outranks `reconnecting`, both in the texts and
 * in the illustration. Callers can pass overlapping flags without getting a mixed sheet.
 */
interface OfflineWakeSheetProps {
  open: boolean
  computerName: string
  connected: boolean
  removed: boolean
  reconnecting: boolean
  onReconnect: () => void
  onStartTask: () => void
  onOpenScreen: () => void
  onPairAgain: () => void
  onClose: () => void
}

/**
 * Describes a button as data. The whole object is spread onto `PillButton`, so `label`,
 * `accessibilityLabel`, `icon` and `busy` have to keep the names of that component's props.
 */
interface SheetAction {
  label: string
  accessibilityLabel?: string
  icon?: IconName
  busy?: boolean
  /** By default, pressing the button closes the sheet. */
  keepsSheetOpen?: true
  /**
   * Called after `onClose`, unless `keepsSheetOpen` is set.
   */
  run: () => void
}

export function OfflineWakeSheet(props: OfflineWakeSheetProps) {
  const { open, computerName: name, connected, removed, reconnecting, onClose } = props
  const t = useT()
  const connectionState = useConnectionLine()
  // Affects the sheet only while the computer is not connected. It swaps the advice to wake the
  // computer for a status text, as waking it wouldn't help.
  const isOutdated = connectionState === 'incompatible'
  // Starts with the current value, so a sheet that mounts with the computer already connected
  // doesn't report a success.
  const wasConnected = useRef(connected)
  // Detects the change from disconnected to connected by comparing with the value from the
  // previous run. It is a ref because the comparison needs no render of its own.
  useEffect(() => {
    if (open && !wasConnected.current && connected && !removed) haptics.success()
    // Updated even while the sheet is closed. If the computer reconnects during that time, the ref
    // becomes true, and opening the sheet later causes no late vibration.
    wasConnected.current = connected
  }, [open, connected, removed])

  // Picks texts and buttons together, so they can't come from different states. The order of the
  // checks matters: a removed phone gets the pairing text even if `connected` is still true. The
  // removed case has no fourth element, and the quiet button is then left out.
  const [title, description, primaryAction, secondaryAction]: [string, string, SheetAction, SheetAction?] =
    removed
      ? [
          t('This phone was removed from your computer.'),
          t('This phone is no longer paired with Tarn. Sign in again with a new code.'),
          { label: t('Pair again'), run: props.onPairAgain },
        ]
      : connected
        ? [
            t('{name} is connected', { name }),
            t('You can start tasks on it or open its live screen right away.'),
            { label: t('Start a task'), run: props.onStartTask },
            { label: t('Live screen'), icon: 'screenShare', run: props.onOpenScreen },
          ]
        : [
            isOutdated ? name : t('{name} is offline', { name }),
            isOutdated
              ? describeConnectionStatus(connectionState, connected)
              : t('Wake your computer and keep Tarn open to reconnect automatically.'),
            {
              label: reconnecting ? t('Reconnecting…') : t('Reconnect now'),
              accessibilityLabel: t('Reconnect now'),
              icon: 'refresh',
              busy: reconnecting,
              keepsSheetOpen: true,
              run: props.onReconnect,
            },
            { label: t('Pair a new computer'), run: props.onPairAgain },
          ]
  // `onPress` comes after the spread so that nothing in the action can replace it.
  const renderButton = (action: SheetAction, variant: 'strong' | 'quiet') => (
    <PillButton
      tall
      variant={variant}
      {...action}
      onPress={() => {
        haptics.selection()
        // Closing comes first so that an action that navigates or opens another sheet isn't
        // followed by a close. Reconnecting skips it: the user stays here and sees the label
        // change to "Reconnecting…" and then to the connected state.
        if (!action.keepsSheetOpen) onClose()
        action.run()
      }}
    />
  )
  return (
    <ScrollableSheet open={open} onClose={onClose} title={t('Remote Control')}>
      <View style={{ alignItems: 'center', gap: space.lg }}>
        <ConnectionIllustration
          {...{ connected, reconnecting }}
          unusable={removed || (isOutdated && !connected)}
        />
        <AppText variant="heading" tone="ink" style={CENTERED_TEXT}>
          {title}
        </AppText>
        <AppText tone="inkSecondary" style={CENTERED_TEXT}>
          {description}
        </AppText>
      </View>
      {renderButton(primaryAction, 'strong')}
      {secondaryAction && renderButton(secondaryAction, 'quiet')}
    </ScrollableSheet>
  )
}

interface ConnectionIllustrationProps extends Pick<OfflineWakeSheetProps, 'connected' | 'reconnecting'> {
  /** The phone can't connect until the user pairs it again, or updates Tarn on the computer. */
  unusable: boolean
}

/** Shows a Tarnbot that sleeps, wakes up or is awake, depending on the connection. */
function ConnectionIllustration({ connected, unusable, reconnecting }: ConnectionIllustrationProps) {
  const styles = useStyles()
  const { danger, onColor } = useColors()
  // Checked before the Tarnbot is chosen, so a phone that has to be paired again never shows one,
  // even if `connected` is true. An outdated Tarn counts as unusable only while disconnected, as
  // the caller passes it.
  if (unusable)
    return (
      <View style={[styles.emblem, { backgroundColor: withAlpha(danger, 0.12) }]}>
        <Icon name="computerOff" size={28} color={danger} />
      </View>
    )
  // Leaves three states: connected gives "done", a running attempt gives "working", and neither
  // gives "sleeping" with the stone colour. If both flags are set, `connected` wins for the status
  // and the check mark is shown.
  const isAsleep = !connected && !reconnecting
  return (
    <View style={styles.frame}>
      <TarnbotAvatar
        size={64}
        color={isAsleep ? 'stone' : 'tarn'}
        status={connected ? 'done' : isAsleep ? 'sleeping' : 'working'}
      />
      {isAsleep && (
        <View style={styles.snore}>
          <AppText variant="captionMedium" tone="inkSecondary">
            zZ
          </AppText>
        </View>
      )}
      {connected && (
        <View style={styles.check}>
          <Icon name="check" size={14} color={onColor} />
        </View>
      )}
    </View>
  )
}

/**
 * The emblem has the avatar's size of 64, while the frame is 72, which gives the absolutely placed
 * snore and check mark some room around the avatar. `snore` reaches 8 points past the frame's
 * right edge without shifting the centred avatar.
 */
const useStyles = themedStyles(colors => ({
  emblem: centeredCircleStyle(64),
  frame: centeredSquareStyle(72),
  snore: {
    position: 'absolute',
    top: 0,
    right: -8,
    paddingHorizontal: space.sm,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  check: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    ...centeredCircleStyle(22),
    backgroundColor: colors.success,
  },
}))
