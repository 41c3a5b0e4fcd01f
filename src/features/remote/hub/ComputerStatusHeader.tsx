// Shows the computer's name and connection status, and a button that opens its live screen.
import { type ReactNode, useRef, useState } from 'react'
import { Pressable, View } from 'react-native'
import { isComputerUnavailable, useConnectionLine } from '@/features/connection/useConnectionLine'
import { useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { type PressState, RowButton } from '@/ui/choices/RowButton'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { type AnchorRect, measureAnchor } from '@/ui/menus/AnchoredPopover'
import type { ViewHandle } from '@/ui/menus/measureAnchor'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import {
  centeredSquareStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import {
  type ComputerConnectionFlags,
  describeConnectionStatus,
  type ScreenControlStatusText,
} from './computerStatusTexts'

/**
 * Shows who the phone is paired with and how the connection is doing, and offers the step that
 * fits the state. The flags from the parent and the state from the connection hook are turned into
 * one label, which the device row and the banners share. A removed pairing offers pairing again,
 * an unavailable computer offers reconnecting, and an online computer may show guidance on screen
 * control. Actions go back to the parent; just the guidance sheet is opened and closed here.
 */
interface ComputerStatusHeaderProps extends ComputerConnectionFlags {
  name: string
  /** Label for the kind of connection, such as "LAN". */
  badge: string
  /**
   * Its state is a short text for the detail line. Guidance is optional, and its presence alone
   * makes the screen button quiet and adds the guidance row.
   */
  screenControl: ScreenControlStatusText
  reconnecting: boolean
  /**
   * Gets the position of the device row, so that the parent can place the popover next to it. The
   * call comes after an asynchronous measurement, not directly within the press.
   */
  onOpenDevicePicker: (anchor: AnchorRect) => void
  onOpenScreen: () => void
  onOpenWakeSheet: () => void
  onReconnect: () => void
  onPair: () => void
}

/**
 * The order of the checks matters. Removed is tested before the other states, both for the dot's
 * colour and for the banner, so a removed computer that still counts as connected shows the danger
 * colour and 'Pair again'. The two banners exclude each other, and guidance needs an online
 * computer.
 */
export function ComputerStatusHeader(props: ComputerStatusHeaderProps) {
  const { name, badge, screenControl, connected, removed, reconnecting } = props
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  const deviceRef = useRef<ViewHandle>(null)
  // Same rule as in ComputerHubScreen: connected alone isn't enough once the pairing was removed.
  const isOnline = connected && !removed
  // Used besides the connected flag because it decides whether the reconnect banner appears. Being
  // offline by the flag doesn't bring up the banner by itself.
  const connectionState = useConnectionLine()
  const connectionLabel = describeConnectionStatus(connectionState, connected)
  // Online, three parts are joined, for example 'Connected · Ready · LAN'. Offline, the screen
  // control state and the kind of connection would say nothing useful, so the connection label
  // stands alone.
  const detail = isOnline ? [connectionLabel, screenControl.state, badge].join(' · ') : connectionLabel
  // The row's aria-label names the action, 'Switch device'. Name and detail are therefore passed
  // as its value, or they would be missing from what is announced.
  const accessibility = useAccessibilityValue(joinAccessibilityLabel(t, name, detail))
  const openDevices = async () => {
    haptics.selection()
    // Stands in when the row can't be measured, so the picker still opens, near the top of the
    // page, instead of the press doing nothing.
    const fallback = { x: sizes.screenPadding, y: 140, width: 220, height: sizes.touch }
    props.onOpenDevicePicker((await measureAnchor(deviceRef)) ?? fallback)
  }
  // The live screen button is drawn in each state and isn't disabled offline, because the parent's
  // handler then opens the wake sheet. It is 'strong' just when the computer is online and has no
  // guidance, so it doesn't compete with a step that should come first.
  return (
    <View style={{ gap: space.lg }}>
      <Pressable
        ref={deviceRef}
        role="button"
        aria-label={t('Switch device')}
        {...accessibility.rowProps}
        onPress={() => void openDevices()}
        style={({ pressed, hovered }: PressState) => [styles.device, (pressed || hovered) && styles.lit]}
      >
        <View style={styles.icon}>
          <Icon
            name={isOnline ? 'computer' : 'computerOff'}
            color={isOnline ? colors.ink : colors.inkSecondary}
          />
          <View
            style={[
              styles.dot,
              { backgroundColor: removed ? colors.danger : connected ? colors.success : colors.inkHint },
            ]}
          />
        </View>
        <View {...accessibility.valueProps} style={styles.words}>
          <View style={styles.name}>
            <AppText variant="heading" tone="ink" numberOfLines={1} style={{ flexShrink: 1 }}>
              {name}
            </AppText>
            <Icon name="chevronUpDown" size={14} color={colors.inkHint} />
          </View>
          <AppText variant="secondary" tone="muted" numberOfLines={2}>
            {detail}
          </AppText>
        </View>
      </Pressable>
      <PillButton
        tall
        variant={isOnline && !screenControl.guidance ? 'strong' : 'quiet'}
        icon="screenShare"
        label={t('Live screen')}
        accessibilityLabel={t('View computer screen')}
        onPress={props.onOpenScreen}
      />
      {removed ? (
        <Banner message={<AppText style={styles.says}>{connectionLabel}</AppText>}>
          <PillButton label={t('Pair again')} variant="strong" onPress={props.onPair} />
        </Banner>
      ) : (
        isComputerUnavailable(connectionState) && (
          <Banner
            message={
              <RowButton
                role="button"
                aria-label={t('Remote Control')}
                onPress={props.onOpenWakeSheet}
                style={styles.says}
              >
                <AppText>{connectionLabel}</AppText>
              </RowButton>
            }
          >
            <PillButton
              icon="refresh"
              label={t('Reconnect now')}
              busy={reconnecting}
              onPress={props.onReconnect}
            />
          </Banner>
        )
      )}
      {isOnline && screenControl.guidance && (
        <ScreenControlGuidance state={screenControl.state} guidance={screenControl.guidance} />
      )}
    </View>
  )
}

/**
 * Lays out a message and its button in a row. The message must bring its own flexible width, as
 * both callers do with the 'says' style, or the button won't be pushed to the right edge. The
 * alert role marks it as an important message for screen readers.
 */
function Banner({ message, children }: { message: ReactNode; children: ReactNode }) {
  const styles = useStyles()
  return (
    <View role="alert" style={styles.banner}>
      {message}
      {children}
    </View>
  )
}

/**
 * Required makes guidance mandatory here, although it is optional in the source type. The caller
 * therefore checks it first and passes the two fields one by one. The row shows just the short
 * state; the longer guidance waits in the sheet, under the same state as its title.
 */
function ScreenControlGuidance({ state, guidance }: Required<ScreenControlStatusText>) {
  const styles = useStyles()
  const { inkHint } = useColors()
  const [open, setOpen] = useState(false)
  return (
    <>
      <RowButton
        role="button"
        aria-label={state}
        onPress={() => {
          haptics.selection()
          setOpen(true)
        }}
        style={[styles.banner, { minHeight: sizes.touch }]}
      >
        <AppText numberOfLines={1} style={{ flex: 1 }}>
          {state}
        </AppText>
        <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
      </RowButton>
      <ScrollableSheet open={open} onClose={() => setOpen(false)} title={state}>
        <AppText>{guidance}</AppText>
      </ScrollableSheet>
    </>
  )
}

/**
 * The device row's negative margin cancels its padding: the icon lines up with the content below,
 * while the pressed background reaches space.md further on both sides. The dot sits on the icon's
 * lower right corner, 2 beyond its edge. Its border of 2 in the page colour separates it from the
 * icon and leaves 12 - 2 × 2 = 8 of coloured width.
 */
const useStyles = themedStyles(colors => ({
  device: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.rowTwo,
    marginHorizontal: -space.md,
    paddingHorizontal: space.md,
    borderRadius: radii.cardGroup,
    ...RADIUS_CURVE,
  },
  lit: { backgroundColor: colors.fillHover },
  icon: {
    ...centeredSquareStyle(44),
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  dot: {
    position: 'absolute',
    right: -2,
    bottom: -2,
    width: 12,
    height: 12,
    borderWidth: 2,
    borderColor: colors.paper,
    borderRadius: 6,
  },
  words: { flex: 1, minWidth: 0, gap: space.xxs },
  name: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
    borderRadius: radii.cardGroup,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  says: { flex: 1, minWidth: 0, paddingVertical: space.sm, borderRadius: radii.row },
}))
