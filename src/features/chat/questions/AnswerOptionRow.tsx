// One of the answers that an agent suggests, as a radio button or a checkbox.
import { Pressable, View } from 'react-native'
import { joinLinesIntoParagraph } from '@/i18n/invisibleCharacters'
import type { PromptOption } from '@/tarn/conversation/conversationTypes'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import {
  centeredCircleStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'

interface AnswerOptionRowProps {
  option: PromptOption
  /** The user can choose several options. */
  isMultiSelect: boolean
  checked: boolean
  disabled: boolean
  onPress: () => void
}

/**
 * Keeps no state of its own. `checked` comes from the parent and a press is only reported, so the
 * parent decides whether it adds, removes or replaces a choice.
 */
export function AnswerOptionRow({ option, isMultiSelect, checked, disabled, onPress }: AnswerOptionRowProps) {
  const styles = useStyles()
  const { paper } = useColors()
  const label = joinLinesIntoParagraph(option.label)
  const { description } = option
  // Called even without a description, because a hook can't be conditional. Its result is split
  // between the row and the description text.
  const accessibility = useAccessibilityValue(description)
  return (
    <Pressable
      role={isMultiSelect ? 'checkbox' : 'radio'}
      aria-checked={checked}
      aria-label={label}
      {...accessibility.rowProps}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.row, checked && styles.chosen, pressed && styles.pressed]}
    >
      <View style={[styles.mark, isMultiSelect && styles.box, checked && styles.checked]}>
        {checked && <Icon name="check" size={12} color={paper} strokeWidth={2.5} />}
      </View>
      <View style={styles.texts}>
        <AppText tone="ink">{label}</AppText>
        {description ? (
          <AppText {...accessibility.valueProps} variant="secondary" tone="inkSecondary">
            {description}
          </AppText>
        ) : null}
      </View>
    </Pressable>
  )
}

/**
 * Used for the mark itself and for the inset below, so that a new size moves both.
 */
const MARK_SIZE = 20
/** Where option labels begin, for aligning content below a label. */
export const ANSWER_OPTION_LABEL_INSET = space.lg + MARK_SIZE + space.lg

/**
 * `ANSWER_OPTION_LABEL_INSET` repeats this row's left padding and gap, both `space.lg`. Change
 * them together, or content below a label no longer lines up with it. In the style arrays, later
 * entries win: `pressed` covers the background of `chosen`, and `box` replaces the round corners
 * of `mark` for checkboxes.
 */
const useStyles = themedStyles(colors => ({
  row: {
    flexDirection: 'row',
    gap: space.lg,
    minHeight: sizes.touch,
    paddingHorizontal: space.lg,
    paddingVertical: 11,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
  },
  chosen: { backgroundColor: colors.fillSecondary },
  pressed: { backgroundColor: colors.fillActive },
  mark: { ...centeredCircleStyle(MARK_SIZE), borderWidth: 1.5, borderColor: colors.inkHint },
  box: { borderRadius: 6 },
  checked: { borderColor: colors.ink, backgroundColor: colors.ink },
  texts: { flex: 1, minWidth: 0 },
}))
