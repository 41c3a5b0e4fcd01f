// Lets the user choose the accent color: the theme's own, or a fixed one for all themes.
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { SettingsHeading } from '@/ui/settings/SettingsKit'
import {
  ACCENTS,
  type AccentChoice,
  paletteFor,
  radii,
  setAccent,
  space,
  THEMES,
  themedStyles,
  useAccent,
  useColors,
  useScheme,
  useTheme,
} from '@/ui/theme/theme'
import { useOptimisticSetting } from './useOptimisticSetting'

/**
 * Shows the theme's own accent and the fixed accents as one group of radio buttons. Every dot's
 * color depends on whether the scheme is light or dark; the first also depends on the theme, since
 * it stores the choice 'theme' instead of a color. A press goes through useOptimisticSetting,
 * which gets the current accent and the function that stores it, and the selected dot follows the
 * value that this hook returns.
 */
export function AccentPicker() {
  const t = useT()
  const styles = useStyles()
  const scheme = useScheme()
  const theme = useTheme()
  const [selectedAccent, choose] = useOptimisticSetting<AccentChoice>(useAccent(), setAccent)
  // Fills the label of the first dot. If no theme has this id, the name is left empty.
  const themeLabel = THEMES.find(({ id }) => id === theme)?.label ?? ''
  return (
    <>
      <SettingsHeading>{t('Accent color')}</SettingsHeading>
      <ChoiceCard>
        <View role="radiogroup" style={styles.row}>
          <AccentDot
            label={t('{theme} (theme)', { theme: themeLabel })}
            color={paletteFor(scheme, theme, 'theme').accent}
            chosen={selectedAccent === 'theme'}
            isThemeDefault
            onPress={() => choose('theme')}
          />
          {ACCENTS.map(accent => (
            <AccentDot
              key={accent.id}
              label={accent.label}
              color={accent[scheme]}
              chosen={selectedAccent === accent.id}
              onPress={() => choose(accent.id)}
            />
          ))}
        </View>
      </ChoiceCard>
    </>
  )
}

/**
 * The label is not drawn, but is read out by screen readers. The color fills the dot and, once
 * chosen, its ring as well. The theme's own accent sets isThemeDefault, which swaps the check mark
 * for a small hollow circle.
 */
interface AccentDotProps {
  label: string
  color: string
  chosen: boolean
  isThemeDefault?: boolean
  onPress: () => void
}

/**
 * The ring keeps its border when it is not chosen and just makes it transparent, so that selecting
 * a dot does not change its size or move the others. The hollow circle of the theme's accent is
 * there whether or not it is chosen, so for that dot the ring alone marks the choice.
 */
function AccentDot({ label, color, chosen, isThemeDefault = false, onPress }: AccentDotProps) {
  const styles = useStyles()
  const { onColor } = useColors()
  return (
    <Pressable
      role="radio"
      aria-checked={chosen}
      aria-label={label}
      hitSlop={space.xs}
      onPress={onPress}
      style={({ pressed }) => [
        styles.ring,
        { borderColor: chosen ? color : 'transparent' },
        pressed && PRESSED_STYLE,
      ]}
    >
      <View style={[styles.dot, { backgroundColor: color }]}>
        {isThemeDefault ? (
          <View style={styles.hollow} />
        ) : (
          chosen && <Icon name="check" size={14} color={onColor} />
        )}
      </View>
    </Pressable>
  )
}

/**
 * Half the size as the radius makes a square round: 28 gives a radius of 14.
 */
const circle = (size: number) => ({ width: size, height: size, borderRadius: size / 2 })

/** Gap between a color and the ring that marks it as selected. */
const RING_GAP = 2

/**
 * A dot takes 28 for the color, 2 + 2 for the gap and 2 + 2 for the ring, 36 in all. Eight of them
 * need 288, and the row spreads the space that is left between them.
 */
const useStyles = themedStyles(colors => ({
  // All eight colors fit in one line, even on the narrowest phone.
  row: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    maxWidth: 400,
    paddingHorizontal: space.xl - RING_GAP,
    paddingVertical: space.lg,
  },
  ring: { padding: RING_GAP, borderRadius: radii.pill, borderWidth: 2 },
  dot: { ...circle(28), alignItems: 'center', justifyContent: 'center' },
  hollow: { ...circle(10), borderWidth: 2, borderColor: colors.onColor },
}))
