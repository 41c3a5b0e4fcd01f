// Lets the user choose a Tarnbot's face and color. Each face is shown in the selected color, and each color as it looks
// on the selected face.
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { TARNBOT_COLORS, TARNBOT_FACES, tarnbotInk } from '@/tarn/tarnbots/tarnbotAvatarsAndColors'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { mix } from '@/ui/theme/color'
import {
  centeredCircleStyle,
  centeredSquareStyle,
  RADIUS_CURVE,
  radii,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { TarnbotAvatar } from '../TarnbotAvatar'

/**
 * Limits which of TARNBOT_FACES are offered. Their order comes from TARNBOT_FACES, not from this
 * set, and a key that is only listed here shows nothing. The current face is offered even if it
 * isn't in the set, so the picker can still mark it as chosen.
 */
const PICKER_FACES = new Set([
  'tarnbot-pebble',
  'tarnbot-kid-block',
  'tarnbot-kid-cat',
  'tarnbot-kid-robot',
  'tarnbot-kid-dog',
  'tarnbot-kid-chick',
  'tarnbot-kid-penguin',
  'tarnbot-spark',
  'tarnbot-prism',
  'tarnbot-drop',
])

interface FacePickerProps {
  face: string
  /** Null keeps the face's own color. */
  color: string | null
  /**
   * Called only for a face other than the current one.
   */
  onFace: (face: string) => void
  /**
   * Called only when the color changes. Null chooses the face's own color.
   */
  onColor: (color: string | null) => void
  disabled?: boolean
}

/**
 * Holds no selection of its own. The marks move only when the parent passes a new `face` or
 * `color` after a callback.
 */
export function FacePicker({ face, color, onFace, onColor, disabled = false }: FacePickerProps) {
  const t = useT()
  const styles = useStyles()
  // The theme's `onColor` is a color, and is renamed here because the callback prop has the same
  // name.
  const { surface, ink, onColor: onInk } = useColors()
  // Returns a press handler and doesn't act right away. The haptic feedback comes before the
  // callback.
  const withHaptics = (act: () => void) => () => {
    haptics.selection()
    act()
  }
  return (
    <View style={[styles.card, disabled && styles.disabled]}>
      <View role="radiogroup" aria-label={t('Face')} style={styles.row}>
        {TARNBOT_FACES.filter(({ key }) => PICKER_FACES.has(key) || key === face).map(({ key, label }) => {
          // Pressing the chosen face has no handler, so it causes neither haptics nor a callback.
          // The chosen cell also has another background, which is why its avatar gets a different
          // cutout.
          const chosen = key === face
          return (
            <Pressable
              key={key}
              role="radio"
              aria-label={t(label)}
              aria-checked={chosen}
              disabled={disabled}
              onPress={chosen ? undefined : withHaptics(() => onFace(key))}
              style={({ pressed }) => [styles.cell, chosen && styles.chosen, pressed && PRESSED_STYLE]}
            >
              <TarnbotAvatar
                icon={key}
                color={tarnbotInk(key, color)}
                size={38}
                cutout={chosen ? mix(surface, ink, 0.05) : surface}
              />
            </Pressable>
          )
        })}
      </View>
      <View role="radiogroup" aria-label={t('Colour')} style={styles.row}>
        {TARNBOT_COLORS.map(({ key, label }) => {
          // Null is compared like any other key, so the entry for the face's own color is checked
          // when `color` is null. A color that isn't in TARNBOT_COLORS leaves every entry
          // unchecked.
          const chosen = key === color
          return (
            <Pressable
              key={key ?? 'own'}
              role="radio"
              aria-label={t(label)}
              aria-checked={chosen}
              disabled={disabled}
              hitSlop={space.xs}
              onPress={chosen ? undefined : withHaptics(() => onColor(key))}
              style={({ pressed }) => [styles.ring, chosen && styles.chosenRing, pressed && PRESSED_STYLE]}
            >
              <View style={[styles.dot, { backgroundColor: tarnbotInk(face, key) }]}>
                {key === null && <Icon name="sparkle" size={14} color={onInk} />}
              </View>
            </Pressable>
          )
        })}
      </View>
    </View>
  )
}

/**
 * Cells and rings have a transparent border even when they aren't chosen. Choosing one changes
 * only colors, so nothing in the rows shifts.
 */
const useStyles = themedStyles(colors => ({
  card: {
    gap: space.lg,
    padding: space.lg,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.surface,
  },
  disabled: { opacity: 0.4 },
  row: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: space.xs },
  cell: {
    ...centeredSquareStyle(58),
    borderWidth: 1.5,
    borderColor: 'transparent',
    borderRadius: radii.cardGroup,
    ...RADIUS_CURVE,
  },
  chosen: { borderColor: colors.muted, backgroundColor: colors.selection },
  ring: { ...centeredCircleStyle(38), borderWidth: 2, borderColor: 'transparent' },
  chosenRing: { borderColor: colors.muted },
  dot: centeredCircleStyle(28),
}))
