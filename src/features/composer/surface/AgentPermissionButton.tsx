// Shows what the agent may do without asking, if that differs from the default.
import { Pressable, useWindowDimensions } from 'react-native'
import { t } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { radii, space, themedStyles, useColors } from '@/ui/theme/theme'

/**
 * What the button shows and does. The caller supplies the label already translated.
 */
export interface AgentPermissionButtonContent {
  label: string
  icon: IconName
  /** The agent has full access. */
  caution?: boolean
  onPress: () => void
}

/**
 * Minimum window width for the label, in points. In narrower windows, the label would take the space of the model's
 * name.
 */
const MIN_WIDTH_FOR_LABEL = 428

/**
 * Screen readers get the permission's name in both layouts, because the accessibility label
 * doesn't depend on whether the text is visible.
 */
export function AgentPermissionButton({
  indicator: { label, icon, caution = false, onPress },
  iconOnly = false,
}: {
  indicator: AgentPermissionButtonContent
  iconOnly?: boolean
}) {
  const styles = useStyles()
  // At 427 points only the icon is shown, at 428 the label appears too, unless `iconOnly` is set.
  // The hook renders again when the window is resized or rotated.
  const showsOnlyIcon = useWindowDimensions().width < MIN_WIDTH_FOR_LABEL || iconOnly
  const { warning, ink } = useColors()
  return (
    <Pressable
      role="button"
      aria-label={t('Permission: {mode}', { mode: label })}
      aria-expanded={false}
      hitSlop={4}
      onPress={() => {
        haptics.selection()
        onPress()
      }}
      style={({ pressed }) => [
        styles.pill,
        showsOnlyIcon && styles.round,
        caution && styles.caution,
        pressed && PRESSED_STYLE,
      ]}
    >
      <Icon name={icon} size={14} color={caution ? warning : ink} />
      {!showsOnlyIcon && (
        <AppText
          variant="secondary"
          tone={caution ? 'warning' : 'content'}
          numberOfLines={1}
          style={styles.label}
        >
          {label}
        </AppText>
      )}
    </Pressable>
  )
}

/**
 * The pill has a transparent border so that `caution` changes only its color and the content
 * doesn't shift. `round` must come after `pill` in the style array to override its height and
 * padding. A long label shrinks and is cut off within the maximum width of 112.
 */
const useStyles = themedStyles(colors => ({
  pill: {
    height: 36,
    maxWidth: 112,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.xs,
    paddingHorizontal: space.md,
    borderRadius: radii.pill,
    borderWidth: 1,
    borderColor: 'transparent',
    backgroundColor: colors.fillSecondary,
  },
  round: { width: 30, height: 30, paddingHorizontal: 0 },
  caution: { borderColor: colors.warning },
  label: { flexShrink: 1 },
}))
