// The tiles and rows of the plus sheet.
import type { ReactElement } from 'react'
import { Pressable, View } from 'react-native'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { centeredSquareStyle, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

interface CaptureTileProps {
  icon: IconName
  label: string
  onPress?: () => void
}

/**
 * Draws one tile of the sheet. The visible caption is cut to a single line, while `aria-label`
 * carries the whole label, so a long name is still available to screen readers.
 */
export function CaptureTile({ icon, label, onPress }: CaptureTileProps) {
  const styles = useStyles()
  return (
    <Pressable
      role="button"
      aria-label={label}
      onPress={onPress}
      style={({ pressed }) => [styles.tile, pressed && styles.pressed]}
    >
      <View style={styles.well}>
        <Icon name={icon} size={sizes.iconLg} />
      </View>
      <AppText variant="caption" numberOfLines={1}>
        {label}
      </AppText>
    </Pressable>
  )
}

interface SheetRowProps {
  icon?: IconName
  /** Shown instead of the icon. */
  leading?: ReactElement
  label: string
  /**
   * An empty string counts as no value: the label then takes the full width.
   */
  value?: string
  /** Default: the label. */
  accessibilityLabel?: string
  trailing?: ReactElement
  onPress?: () => void
}

/**
 * Chooses one of three layouts. Without `onPress` the row is a plain view. With `onPress` and
 * `trailing`, a button fills the space behind the content. With `onPress` alone, the row itself is
 * the button and ends in a chevron.
 */
export function SheetRow({
  icon,
  leading,
  label,
  value,
  trailing,
  onPress,
  ...accessibility
}: SheetRowProps) {
  const styles = useStyles()
  const { inkHint } = useColors()
  // This name replaces the visible texts for screen readers, and by default it leaves out `value`.
  // A caller that wants the value read aloud has to put it into `accessibilityLabel`.
  const name = accessibility.accessibilityLabel ?? label
  // Shared by all three layouts. The mark keeps its width of 24 even when there is neither an icon
  // nor a `leading` element, so that the labels of neighbouring rows line up.
  const content = (
    <>
      <View style={styles.mark}>{leading ?? (icon && <Icon name={icon} size={18} />)}</View>
      <AppText numberOfLines={1} style={value ? styles.labelOfValue : styles.label}>
        {label}
      </AppText>
      {value ? (
        <AppText tone="muted" numberOfLines={1} style={styles.value}>
          {value}
        </AppText>
      ) : null}
    </>
  )
  if (!onPress) {
    return (
      <View accessible aria-label={name} style={styles.row}>
        {content}
        {trailing}
      </View>
    )
  }
  // The content is drawn over the button, so `beside` sets `pointerEvents: 'none'`. Without it,
  // presses on the label would not reach the button.
  if (trailing) {
    // This button makes the whole row pressable. It lies behind the `trailing` control, because a parent would also
    // receive the control's presses. Screen readers and the keyboard use only the control.
    return (
      <View style={styles.row}>
        <RowButton accessible={false} tabIndex={-1} onPress={onPress} style={styles.behind} />
        <View style={styles.beside}>{content}</View>
        {trailing}
      </View>
    )
  }
  return (
    <RowButton role="button" aria-label={name} onPress={onPress} style={styles.row}>
      {content}
      <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
    </RowButton>
  )
}

/**
 * `as const` keeps 'row' and 'center' as literal types, which style properties require; plain
 * strings would be rejected.
 */
const line = { minHeight: sizes.row, flexDirection: 'row', alignItems: 'center', gap: space.lg } as const

const useStyles = themedStyles(colors => ({
  tile: { flex: 1, alignItems: 'center', gap: space.sm, paddingVertical: space.md },
  well: { ...centeredSquareStyle(56), borderRadius: radii.pill, backgroundColor: colors.fillSecondary },
  pressed: { opacity: 0.72 },
  row: { ...line, paddingHorizontal: space.xl },
  behind: { position: 'absolute', inset: 0 },
  beside: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: space.lg, pointerEvents: 'none' },
  mark: { width: 24, alignItems: 'center' },
  label: { flex: 1 },
  // If both texts are long, the value is shortened.
  labelOfValue: { flexShrink: 0, maxWidth: '70%' },
  value: { flex: 1, textAlign: 'right' },
}))
