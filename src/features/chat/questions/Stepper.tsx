// "Previous" and "Next" buttons, shown while an agent waits for answers to several prompts.
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { centeredSquareStyle, radii, sizes, space, tabularNums, themedStyles } from '@/ui/theme/theme'

interface StepperProps {
  /** Zero-based index of the visible prompt. */
  index: number
  /**
   * Number of waiting prompts. With 1, index 0 is both the first and the last, so both buttons are
   * disabled.
   */
  total: number
  /**
   * Receives the index to go to, not a direction: "Next" at index 1 of 3 passes 2. The buttons at
   * both ends are disabled, so the result stays within 0 and `total - 1` as long as `index` does.
   */
  onStep: (index: number) => void
}

/**
 * Keeps no state of its own. The count and the disabled buttons follow `index`, so nothing moves
 * until the parent passes a new one.
 */
export function Stepper({ index, total, onStep }: StepperProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <View style={styles.stepper}>
      <AppText variant="captionMedium" tone="inkSecondary" style={[styles.count, tabularNums]}>
        {t('{index} of {total} waiting', { index: index + 1, total })}
      </AppText>
      <StepButton
        icon="back"
        label={t('Previous')}
        disabled={index === 0}
        onPress={() => onStep(index - 1)}
      />
      <StepButton
        icon="chevronRight"
        label={t('Next')}
        disabled={index === total - 1}
        onPress={() => onStep(index + 1)}
      />
    </View>
  )
}

interface StepButtonProps {
  icon: IconName
  label: string
  disabled: boolean
  onPress: () => void
}

/**
 * The button shows only an icon, so `label` is what a screen reader announces.
 */
function StepButton({ icon, label, disabled, onPress }: StepButtonProps) {
  const styles = useStyles()
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-disabled={disabled}
      disabled={disabled}
      hitSlop={(sizes.touch - BUTTON_SIZE) / 2}
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed, disabled && styles.disabled]}
    >
      <Icon name={icon} size={sizes.iconSm} />
    </Pressable>
  )
}

/**
 * Side of the visible square. `hitSlop` applies to each side, so half of the difference to
 * `sizes.touch` extends the touch area to that size.
 */
const BUTTON_SIZE = 32

const useStyles = themedStyles(colors => ({
  stepper: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  count: { flex: 1 },
  button: {
    ...centeredSquareStyle(BUTTON_SIZE),
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  pressed: { backgroundColor: colors.fillActive },
  disabled: { opacity: 0.35 },
}))
