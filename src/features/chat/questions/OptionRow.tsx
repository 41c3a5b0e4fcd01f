// One answer that an agent offers, to be chosen alone or together with others.
import { Pressable, View } from 'react-native'
import { inOneParagraph } from '@/i18n/visibleText'
import type { PromptOption } from '@/tarn/conversation/types'
import { Icon } from '@/ui/icons/Icon'
import { useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { disc, RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

interface OptionRowProps {
  option: PromptOption
  /** Several may be chosen. */
  several: boolean
  checked: boolean
  disabled: boolean
  onPress: () => void
}

/**
 * Holds no choice itself: `checked` comes from the parent and a press only calls `onPress`, so the
 * parent decides whether that adds, clears or replaces a choice.
 */
export function OptionRow({ option, several, checked, disabled, onPress }: OptionRowProps) {
  const styles = useStyles()
  const { paper } = useColors()
  const label = inOneParagraph(option.label)
  const { description } = option
  // Called even without a description, because hooks must run on every render. `row` and `value`
  // belong to the same call. `row` is spread after `aria-label`, so it could override the label,
  // but not `disabled`, `onPress` or `style`, which follow it.
  const spoken = useSpokenValue(description)
  return (
    <Pressable
      role={several ? 'checkbox' : 'radio'}
      aria-checked={checked}
      aria-label={label}
      {...spoken.row}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.row, checked && styles.chosen, pressed && styles.pressed]}
    >
      <View style={[styles.mark, several && styles.box, checked && styles.checked]}>
        {checked && <Icon name="check" size={12} color={paper} strokeWidth={2.5} />}
      </View>
      <View style={styles.texts}>
        <AppText tone="ink">{label}</AppText>
        {description ? (
          <AppText {...spoken.value} variant="secondary" tone="inkSecondary">
            {description}
          </AppText>
        ) : null}
      </View>
    </Pressable>
  )
}

/**
 * Also a term of the inset below, which adds the row's left padding, the mark and the gap; change
 * them together.
 */
const MARK = 20
/** Where labels begin, for what stands under one. */
export const OPTION_LABEL_INSET = space.lg + MARK + space.lg

/**
 * Later entries win where the row combines these: `pressed` covers the fill of `chosen`, and `box`
 * sets a radius of 6 over any from `disc`.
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
  mark: { ...disc(MARK), borderWidth: 1.5, borderColor: colors.inkHint },
  box: { borderRadius: 6 },
  checked: { borderColor: colors.ink, backgroundColor: colors.ink },
  texts: { flex: 1, minWidth: 0 },
}))
