// The large button that submits a form.
import { ActivityIndicator, Pressable, StyleSheet } from 'react-native'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles, useColors } from '@/ui/theme/theme'

export interface PrimaryButtonProps {
  label: string
  icon?: IconName
  onPress: () => void
  /** The action is running: a spinner replaces the label. */
  busy?: boolean
  disabled?: boolean
  /** Shows the button in its secondary style. */
  quiet?: boolean
  /**
   * Makes the button taller, for a single button at the end of a page. When disabled, the button has a neutral
   * background instead of being translucent.
   */
  tall?: boolean
}

export function PrimaryButton({
  label,
  icon,
  onPress,
  busy = false,
  disabled = false,
  quiet = false,
  tall = false,
}: PrimaryButtonProps) {
  const styles = useStyles()
  const colors = useColors()
  const hasNeutralBackground = tall && disabled
  const tone = hasNeutralBackground ? 'muted' : quiet ? 'ink' : 'paper'
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-busy={busy}
      disabled={disabled || busy}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        quiet && styles.quiet,
        tall && styles.tall,
        hasNeutralBackground ? styles.rests : (pressed || disabled) && styles.dimmed,
      ]}
    >
      {busy ? (
        <ActivityIndicator aria-hidden size="small" color={colors[tone]} />
      ) : (
        <>
          {icon && <Icon name={icon} color={colors[tone]} />}
          <AppText variant="heading" tone={tone}>
            {label}
          </AppText>
        </>
      )}
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  button: {
    flexDirection: 'row',
    height: 50,
    gap: space.md,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.pill,
    backgroundColor: colors.ink,
  },
  quiet: {
    backgroundColor: colors.panel,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
  },
  tall: { height: 54 },
  rests: { backgroundColor: colors.surface },
  dimmed: { opacity: 0.5 },
}))
