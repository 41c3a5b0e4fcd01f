// Says what is to be made. The wish becomes the draft of a new chat; without one, a menu offers what can be made here.
import { Pressable, View } from 'react-native'
import { useKeptText } from '@/features/sessions/keptFields'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED } from '@/ui/pressed'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import {
  disc,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  typography,
  useColors,
  useElevation,
} from '@/ui/theme/theme'

interface SpaceCreateBarDockProps {
  onMenu: () => void
  onAsk: (wish: string) => void
}

/** A letter redraws no card. */
export function SpaceCreateBarDock({ onMenu, onAsk }: SpaceCreateBarDockProps) {
  const t = useT()
  const styles = useStyles()
  const { ink, paper } = useColors()
  const { composer } = useElevation()
  const [text, setText] = useKeptText('space wish')
  const wish = text.trim()
  const hint = t('Create a doc, slide deck, image, or web page…')
  const send = () => {
    if (!wish) {
      onMenu()
      return
    }
    haptics.send()
    setText('')
    onAsk(wish)
  }
  return (
    <View style={styles.place}>
      <View style={[composer, styles.capsule]}>
        <Pressable
          role="button"
          aria-label={t('New')}
          onPress={onMenu}
          style={({ pressed }) => [styles.button, pressed && PRESSED]}
        >
          <Icon name="add" color={ink} />
        </Pressable>
        <View style={styles.field}>
          {text === '' && (
            // The field's own placeholder is cut off after one line, which is too short on a phone.
            <AppText variant="secondary" tone="inkHint" numberOfLines={2} aria-hidden>
              {hint}
            </AppText>
          )}
          <AppTextInput
            value={text}
            onChangeText={setText}
            accessibilityLabel={hint}
            returnKeyType="send"
            onSubmitEditing={send}
            style={styles.input}
          />
        </View>
        {wish !== '' && (
          <Pressable
            role="button"
            aria-label={t('Create')}
            onPress={send}
            style={({ pressed }) => [styles.button, styles.send, pressed && PRESSED]}
          >
            <Icon name="send" size={18} color={paper} />
          </Pressable>
        )}
      </View>
    </View>
  )
}

const BUTTON = 36

const useStyles = themedStyles(colors => ({
  place: { paddingHorizontal: sizes.screenPadding, pointerEvents: 'box-none' },
  capsule: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    minHeight: 52,
    paddingHorizontal: space.md,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.sheet,
    ...RADIUS_CURVE,
    backgroundColor: colors.popoverSolid,
  },
  button: disc(BUTTON),
  send: { backgroundColor: colors.ink },
  field: { flex: 1, minWidth: 0, alignSelf: 'stretch', justifyContent: 'center' },
  // The bar is its box.
  input: {
    position: 'absolute',
    inset: 0,
    padding: 0,
    ...typography.ui,
    color: colors.ink,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
}))
