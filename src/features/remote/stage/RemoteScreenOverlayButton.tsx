// Button on top of the remote picture.
import { ActivityIndicator, Pressable } from 'react-native'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { readableTextColor } from '@/ui/text/readableTextColor'
import { radii, sizes, space, themedStyles, useColors, weights, withAlpha } from '@/ui/theme/theme'

/**
 * The caller controls all state shown here. The button itself tracks only whether it is pressed.
 */
interface RemoteScreenOverlayButtonProps {
  /**
   * Visible text, and also the accessible name unless accessibilityLabel is given. It is therefore
   * required even with iconOnly, where it isn't drawn.
   */
  label: string
  /** Needed if the label alone is unclear without seeing the screen. */
  accessibilityLabel?: string
  /**
   * Pass one together with iconOnly. Without it, such a button has no content except the spinner.
   */
  icon?: IconName
  /** Shows only the icon. */
  iconOnly?: boolean
  onPress: () => void
  /** "primary" is the main action. Default "secondary". */
  variant?: 'primary' | 'secondary' | 'danger'
  /** Tints the button to show that its setting is switched on. */
  active?: boolean
  /**
   * Blocks presses and fades the button. busy alone does neither, so a caller that wants to
   * prevent a second press must set both.
   */
  disabled?: boolean
  /** Shows a spinner while the action is running. */
  busy?: boolean
}

export function RemoteScreenOverlayButton(props: RemoteScreenOverlayButtonProps) {
  const {
    label,
    accessibilityLabel = label,
    icon,
    iconOnly = false,
    onPress,
    active = false,
    disabled = false,
  } = props
  const { variant = 'secondary', busy = false } = props
  const styles = useStyles()
  const colors = useColors()
  // The variant takes precedence over active for the text and icon color. A danger button that is
  // active keeps its danger text, while its background becomes the active tint, because
  // styles.active comes after styles[variant] below. Only a secondary button changes its text to
  // the accent color.
  const tone = variant === 'primary' ? 'onColor' : variant === 'danger' ? 'danger' : active ? 'accent' : 'ink'
  return (
    <Pressable
      role="button"
      aria-label={accessibilityLabel}
      aria-disabled={disabled}
      aria-busy={busy}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        iconOnly && styles.bare,
        styles[variant],
        active && styles.active,
        pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      {busy && <ActivityIndicator aria-hidden size="small" color={readableTextColor(colors, tone)} />}
      {icon && <Icon name={icon} size={sizes.icon} color={readableTextColor(colors, tone)} />}
      {!iconOnly && (
        <AppText variant="secondary" tone={tone} numberOfLines={1} style={styles.label}>
          {label}
        </AppText>
      )}
    </Pressable>
  )
}

/**
 * The minimum width and height keep an icon-only button large enough to touch after "bare" has
 * removed its padding.
 */
const useStyles = themedStyles(colors => ({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.sm,
    minHeight: sizes.touch,
    minWidth: sizes.touch,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
  },
  bare: { paddingHorizontal: 0 },
  primary: { backgroundColor: colors.accent },
  secondary: { backgroundColor: colors.fillSecondary },
  danger: { backgroundColor: withAlpha(colors.danger, 0.14) },
  active: { backgroundColor: withAlpha(colors.accent, 0.16) },
  pressed: { opacity: 0.72 },
  disabled: { opacity: 0.45 },
  label: { flexShrink: 1, fontWeight: weights.medium },
}))
