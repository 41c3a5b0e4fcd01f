// The small buttons of cards and notices.
import { Pressable } from 'react-native'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, withAlpha } from '@/ui/theme/theme'

/**
 * The look chosen here sets both the background and the text tone, while the label serves as the
 * visible text and as the name that a screen reader speaks.
 */
export interface CardButtonProps {
  label: string
  onPress: () => void
  /** "strong" is the one thing to do next. Default "quiet". */
  look?: keyof typeof TONES
  disabled?: boolean
  /** Default 36. */
  minHeight?: number
  testID?: string
}

const HEIGHT = 36
/**
 * Text tone for each look. The keys are also style names in `useStyles`, because the button reads
 * `TONES[look]` and `styles[look]` side by side, so a new look needs an entry in both places.
 */
const TONES = { strong: 'paper', quiet: 'ink', link: 'accent', danger: 'danger' } as const

export function CardButton({
  label,
  onPress,
  look = 'quiet',
  disabled = false,
  minHeight = HEIGHT,
  testID,
}: CardButtonProps) {
  const styles = useStyles()
  // The touch area grows by half of what the height lacks, above and below. If `sizes.touch` were
  // 44, the default height of 36 would gain 4 on either side. In the style list later entries win,
  // so `dimmed` comes last and covers both the pressed and the disabled state.
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-disabled={disabled}
      disabled={disabled}
      testID={testID}
      // A thumb needs more than is drawn.
      hitSlop={{ top: (sizes.touch - minHeight) / 2, bottom: (sizes.touch - minHeight) / 2 }}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        styles[look],
        { minHeight },
        (pressed || disabled) && styles.dimmed,
      ]}
    >
      <AppText variant="secondary" tone={TONES[look]} numberOfLines={1} style={styles.text}>
        {label}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  button: { alignItems: 'center', justifyContent: 'center', borderRadius: radii.pill },
  strong: { paddingHorizontal: space.xl, backgroundColor: colors.ink },
  quiet: { paddingHorizontal: space.xl, backgroundColor: colors.fillSecondary },
  link: { paddingHorizontal: space.xs },
  danger: { paddingHorizontal: space.xl, backgroundColor: withAlpha(colors.danger, 0.1) },
  dimmed: { opacity: 0.72 },
  text: { fontWeight: '500' },
}))
