// Menu with the paired computer and a button to pair a new one. The phone is paired with only one computer at a time,
// so the list has a single row.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AnchoredPopover, type AnchorRect } from '@/ui/menus/AnchoredPopover'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'

/**
 * State of one row. The two flags are separate, and `removed` outranks `online`: a device with
 * both set is drawn as disconnected. `badgeLabel` is optional and shows only while the device
 * counts as online.
 */
export interface PickerDevice {
  id: string
  name: string
  online: boolean
  removed: boolean
  badgeLabel?: string
  selected: boolean
}

interface DevicePickerPopoverProps {
  open: boolean
  anchor: AnchorRect | null
  devices: readonly PickerDevice[]
  onSelect: (device: PickerDevice) => void
  onAddDevice: () => void
  onClose: () => void
}

export function DevicePickerPopover(props: DevicePickerPopoverProps) {
  const { open, anchor, devices, onSelect, onAddDevice, onClose } = props
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  // Wraps a row's action so that both the device rows and the pairing row leave the menu in the
  // same way. `onClose` runs before the action, so if the action opens something that shares state
  // with this menu, the close can't undo it afterwards.
  const closeThen = (action: () => void) => () => {
    haptics.selection()
    onClose()
    action()
  }
  return (
    <AnchoredPopover
      open={open}
      onClose={onClose}
      anchor={anchor}
      label={t('Switch device')}
      backdropLabel={t('Switch device')}
      preferredPlacement="bottom"
      align="start"
      width={268}
      enterScale={0.94}
      enterDuration={200}
    >
      <LazyRows>
        {devices.map(device => (
          <DeviceRow key={device.id} device={device} onPress={closeThen(() => onSelect(device))} />
        ))}
      </LazyRows>
      <View style={styles.divider} />
      <RowButton role="button" onPress={closeThen(onAddDevice)} style={styles.row}>
        <Icon name="add" color={colors.ink} />
        <AppText variant="uiMedium" tone="ink">
          {t('Pair a new computer')}
        </AppText>
      </RowButton>
    </AnchoredPopover>
  )
}

/**
 * Draws one device. The row itself never calls `onSelect` or closes the menu; the handler it gets
 * has already been wrapped in `closeThen`.
 */
function DeviceRow({ device, onPress }: { device: PickerDevice; onPress: () => void }) {
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  // Chooses the text and the icon. The dot checks `removed` separately first, so a removed device
  // gets the danger colour, while one that is just offline gets the hint colour.
  const isOnline = device.online && !device.removed
  // An online device with the badge "Beta" reads "Online · Beta". Without a badge,
  // `filter(Boolean)` drops the undefined part, so no separator is left hanging. The offline text
  // ignores the badge.
  const state = isOnline ? [t('Online'), device.badgeLabel].filter(Boolean).join(' · ') : t('Disconnected')
  // The hook returns two halves: `rowProps` belongs on the pressable row and `valueProps` on the
  // text that shows the same state. Keep both in place when changing the layout.
  const accessibility = useAccessibilityValue(state)
  return (
    <RowButton
      role="button"
      aria-label={device.name}
      {...accessibility.rowProps}
      {...toggleProps(device.selected)}
      onPress={onPress}
      style={[styles.row, device.selected && styles.selected]}
    >
      <View>
        <Icon
          name={isOnline ? 'computer' : 'computerOff'}
          color={isOnline ? colors.ink : colors.inkSecondary}
        />
        <View
          style={[
            styles.dot,
            {
              backgroundColor: device.removed ? colors.danger : isOnline ? colors.success : colors.inkHint,
            },
          ]}
        />
      </View>
      <View style={styles.words}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={1}>
          {device.name}
        </AppText>
        <AppText {...accessibility.valueProps} variant="secondary" tone="muted" numberOfLines={1}>
          {state}
        </AppText>
      </View>
      {device.selected && <Icon name="check" size={18} color={colors.accent} />}
    </RowButton>
  )
}

/**
 * The dot is a 10-point circle (radius 5) whose 2-point border has the popover's colour, which
 * visually cuts it out of the icon it overlaps. `minWidth: 0` on the words lets a long name shrink
 * and be truncated instead of pushing the check mark out.
 */
const useStyles = themedStyles(colors => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.row,
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
  },
  selected: { backgroundColor: colors.fillHover },
  dot: {
    position: 'absolute',
    top: -3,
    right: -3,
    width: 10,
    height: 10,
    borderWidth: 2,
    borderColor: colors.popoverSolid,
    borderRadius: 5,
  },
  words: { flex: 1, minWidth: 0 },
  divider: { height: 1, backgroundColor: colors.hairline },
}))
