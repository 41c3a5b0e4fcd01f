// One action of a menu, in a popover or in a sheet.
import { Pressable } from 'react-native'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { readableTextColor } from '@/ui/text/readableTextColor'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'
import type { ChoiceItem } from './menuSections'

export interface MenuRowProps {
  item: ChoiceItem
  /**
   * Called on every press, before the action's own `onPress`.
   */
  onClose: () => void
  /**
   * Selects the lower, rounded row of a popover instead of the full-width row of a sheet.
   */
  compact?: boolean
}

export function MenuRow({ item, onClose, compact = false }: MenuRowProps) {
  const styles = useStyles()
  const colors = useColors()
  // `selected` gets no default, so `toggleProps` receives undefined for an action that doesn't set
  // it, rather than false.
  const { label, icon, destructive = false, selected, disabled = false, onPress } = item
  const tone = destructive ? 'danger' : 'ink'
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      {...toggleProps(selected)}
      disabled={disabled}
      android_ripple={{ color: colors.fillHover }}
      onPress={() => {
        if (destructive) haptics.warning()
        else haptics.selection()
        // The order matters. For "More", `ChoiceMenu` sets its state in both callbacks, starting
        // from the same captured state, and the last call wins. If `onClose` ran second, it would
        // set `overflowOpen` back to false, and the sheet with the remaining actions wouldn't
        // open.
        onClose()
        onPress()
      }}
      style={({ pressed }) => [
        compact ? styles.compact : styles.regular,
        pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      {icon && <Icon name={icon} size={sizes.icon} color={readableTextColor(colors, tone)} />}
      <AppText tone={tone} numberOfLines={1} style={styles.label}>
        {label}
      </AppText>
      {selected && <Icon name="check" size={sizes.iconSm} color={colors.accent} />}
    </Pressable>
  )
}

/**
 * Only `compact` has rounded corners, because its pressed background is visible as a separate
 * shape inside the popover's padding. In a sheet, the surrounding card clips the row.
 */
const useStyles = themedStyles(colors => ({
  compact: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: 40,
    paddingHorizontal: space.md,
    paddingVertical: space.sm,
    borderRadius: radii.row,
    ...RADIUS_CURVE,
  },
  regular: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.row,
    paddingHorizontal: space.xl,
    paddingVertical: space.lg,
  },
  pressed: { backgroundColor: colors.fillHover },
  disabled: { opacity: 0.4 },
  label: { flex: 1 },
}))
