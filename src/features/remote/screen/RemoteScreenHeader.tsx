// Back button, title with the connection status, and emergency stop button. Pressing the title lets the user switch to
// another tab or window.
import { Pressable, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import type { RemoteScreenMode } from '@/tarn/remote/session/remoteScreenViewModel'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { CircleButton } from '@/ui/glass/CircleButton'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { TextTruncatedAtStart } from '@/ui/text/TextTruncatedAtStart'
import { radii, sizes, space, themedStyles, useColors, useElevation, weights } from '@/ui/theme/theme'
import type { RemoteSessionControls } from '../session/useRemoteSession'
import { EmergencyStopButton } from './EmergencyStopButton'

interface RemoteScreenHeaderProps {
  mode: RemoteScreenMode
  session: RemoteSessionControls
  /**
   * When false, an empty view takes the place of the stop button.
   */
  canStop: boolean
  /**
   * RemoteScreenView hands control back to the computer in this callback before it leaves the
   * screen, so the back button must not navigate by itself.
   */
  onClose: () => void
  /** Undefined while the user can't switch to another tab or window. */
  onOpenPicker?: () => void
  onStop: () => void
}

/**
 * Draws a row over the picture, below the top safe area. The title in the middle doubles as the
 * button that opens the picker, and it stays visible but disabled when there is nothing to pick.
 */
export function RemoteScreenHeader({
  mode,
  session,
  canStop,
  onClose,
  onOpenPicker,
  onStop,
}: RemoteScreenHeaderProps) {
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  const { popover } = useElevation()
  const { top, left, right } = useSafeAreaInsets()
  const { statusBadge: badge, pickerTitle, pickerSite, leaseState } = session
  const isBrowser = mode === 'browser'
  // Shorten a long host name at its start, because its end shows whom the site belongs to.
  const TitleText = pickerSite ? TextTruncatedAtStart : AppText
  // A site takes precedence over the title of the tab or window, which then moves to the second
  // line if that line is free.
  const title = pickerSite ?? pickerTitle
  // The status text wins over the page title. With the site "S", the title "Inbox" and no status
  // text, the lines are "S" and "Inbox". With the status text "Connecting", they are "S" and
  // "Connecting". Without a site and a status text there is no second line, because the first one
  // already shows `pickerTitle`.
  const subtitle = badge.text ?? (pickerSite && pickerTitle)
  // The button's `aria-label` names the action, which would hide the visible texts from a screen
  // reader. They are therefore joined into one value: `rowProps` go on the button and `valueProps`
  // on the view around the texts.
  const accessibility = useAccessibilityValue(joinAccessibilityLabel(t, title, subtitle))
  // A single tab is already the one on display, so the browser needs at least two. For the
  // computer, one window is enough. RemoteScreenView passes no `onOpenPicker` while the user
  // annotates, which disables the button in both modes.
  const canPick =
    onOpenPicker !== undefined && (isBrowser ? session.tabs.length > 1 : session.windows.length > 0)
  // The row turns slightly transparent while the user controls the computer, so that more of the
  // picture shows through. The arrow appears only if the title can be pressed.
  return (
    <View
      style={[
        styles.row,
        { top: top + space.md, left: left + space.lg, right: right + space.lg },
        leaseState.mode === 'controlling' && styles.behind,
      ]}
    >
      <CircleButton icon="back" label={t('Back')} light size={sizes.touch} onPress={onClose} />
      <Pressable
        role="button"
        aria-label={isBrowser ? t('Switch tab') : t('Switch window')}
        {...accessibility.rowProps}
        aria-disabled={!canPick}
        disabled={!canPick}
        onPress={onOpenPicker}
        style={({ pressed }) => [popover, styles.title, pressed && styles.pressed]}
      >
        <View style={[styles.dot, { backgroundColor: colors[badge.tone] }]} />
        <View {...accessibility.valueProps} style={styles.texts}>
          <TitleText variant="secondary" tone="ink" numberOfLines={1} style={styles.words}>
            {title}
          </TitleText>
          {subtitle && (
            <AppText variant="caption" tone="inkSecondary" numberOfLines={1}>
              {subtitle}
            </AppText>
          )}
        </View>
        {canPick && <Icon name="chevronDown" size={sizes.iconSm} color={colors.inkSecondary} />}
      </Pressable>
      {canStop ? <EmergencyStopButton onPress={onStop} /> : <View style={styles.nothing} />}
    </View>
  )
}

/**
 * `box-none` lets touches in the gaps between the buttons reach the picture underneath, while the
 * buttons still respond. `nothing` is as wide as a touch target, so that the title doesn't shift
 * when the stop button appears or disappears.
 */
const useStyles = themedStyles(colors => ({
  row: {
    position: 'absolute',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: space.md,
    pointerEvents: 'box-none',
  },
  behind: { opacity: 0.78 },
  title: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    flexShrink: 1,
    minHeight: sizes.touch,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: colors.popoverSolid,
  },
  dot: { width: sizes.dot + 1, height: sizes.dot + 1, borderRadius: radii.pill },
  texts: { flexShrink: 1 },
  words: { fontWeight: weights.medium },
  pressed: { opacity: 0.72 },
  nothing: { width: sizes.touch },
}))
