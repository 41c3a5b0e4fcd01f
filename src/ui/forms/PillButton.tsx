// The small rounded button of cards, notices and pages.
import { ActivityIndicator, Pressable, type StyleProp, type ViewStyle } from 'react-native'
import type { PressState } from '@/ui/choices/RowButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { readableTextColor } from '@/ui/text/readableTextColor'
import { sizes, space, themedStyles, useColors, weights, withAlpha } from '@/ui/theme/theme'

interface PillButtonProps {
  label: string
  /** For screen readers, if the label alone isn't clear enough. */
  accessibilityLabel?: string
  onPress: () => void
  /**
   * Use "strong" for the recommended next step ("accent" over images), "destructive" for actions that can't be undone,
   * and the paler "danger" for other actions that remove or end something. Default "quiet".
   */
  variant?: keyof typeof TEXT_TONES
  icon?: IconName
  /** The action is running: a spinner replaces the icon, and further presses are ignored. */
  busy?: boolean
  disabled?: boolean
  /** Makes the button a switch with this state. */
  on?: boolean
  /** Makes the button 44 points high instead of 36, for the main action of a card. */
  tall?: boolean
  /** For position and margins only. The appearance comes from `variant`. */
  style?: StyleProp<ViewStyle>
  testID?: string
}

const HEIGHT = 36
const TEXT_TONES = {
  strong: 'paper',
  accent: 'onColor',
  quiet: 'ink',
  link: 'accent',
  danger: 'danger',
  destructive: 'onColor',
  warning: 'warning',
} as const

export function PillButton(props: PillButtonProps) {
  const {
    label,
    accessibilityLabel = label,
    onPress,
    variant = 'quiet',
    icon,
    busy = false,
    on,
    tall = false,
    style,
    testID,
  } = props
  const disabled = props.disabled || busy
  const styles = useStyles()
  const color = readableTextColor(useColors(), TEXT_TONES[variant])
  const height = tall ? sizes.touch : HEIGHT
  return (
    <Pressable
      {...(on === undefined ? { role: 'button' } : { role: 'switch', 'aria-checked': on })}
      aria-label={accessibilityLabel}
      aria-busy={busy}
      aria-disabled={disabled}
      disabled={disabled}
      testID={testID}
      // The touch area is higher than the button.
      hitSlop={{ top: (sizes.touch - height) / 2, bottom: (sizes.touch - height) / 2 }}
      onPress={onPress}
      style={({ pressed, hovered }: PressState) => [
        styles.button,
        styles[variant],
        { minHeight: height, borderRadius: height / 2 },
        hovered && styles.hovered,
        (pressed || (disabled && !busy)) && styles.dimmed,
        style,
      ]}
    >
      {busy ? (
        <ActivityIndicator aria-hidden size="small" color={color} />
      ) : (
        icon && <Icon name={icon} size={sizes.iconSm} color={color} />
      )}
      <AppText
        variant={tall ? 'uiMedium' : 'secondary'}
        tone={TEXT_TONES[variant]}
        numberOfLines={1}
        style={styles.label}
      >
        {label}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  button: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: space.sm },
  strong: { paddingHorizontal: space.xl, backgroundColor: colors.ink },
  accent: { paddingHorizontal: space.xl, backgroundColor: colors.accent },
  quiet: { paddingHorizontal: space.xl, backgroundColor: colors.fillSecondary },
  link: { paddingHorizontal: space.xs },
  danger: { paddingHorizontal: space.xl, backgroundColor: withAlpha(colors.danger, 0.1) },
  destructive: { paddingHorizontal: space.xl, backgroundColor: colors.danger },
  warning: { paddingHorizontal: space.xl, backgroundColor: withAlpha(colors.warning, 0.16) },
  hovered: { opacity: 0.8 },
  dimmed: { opacity: 0.5 },
  label: { flexShrink: 1, fontWeight: weights.medium },
}))
