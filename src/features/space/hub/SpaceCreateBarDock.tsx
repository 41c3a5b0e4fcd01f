// Text field in which the user describes what Tarn should create. The text becomes the draft of a new chat.
import { Pressable, View } from 'react-native'
import { useFieldDraft } from '@/features/sessions/fieldDrafts'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import {
  centeredCircleStyle,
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
  onOpenCreateMenu: () => void
  onSubmitPrompt: (prompt: string) => void
}

/**
 * This component reads the text itself instead of receiving it from the page, so that typing doesn't render the cards
 * again.
 */
export function SpaceCreateBarDock({ onOpenCreateMenu, onSubmitPrompt }: SpaceCreateBarDockProps) {
  const t = useT()
  const styles = useStyles()
  const { ink, paper } = useColors()
  const { composer } = useElevation()
  // This key is stored. With another one, unsent texts would be lost.
  const [text, setText] = useFieldDraft('space wish')
  const prompt = text.trim()
  const hint = t('Create a doc, slide deck, image, or web page…')
  const send = () => {
    if (!prompt) {
      onOpenCreateMenu()
      return
    }
    haptics.send()
    setText('')
    onSubmitPrompt(prompt)
  }
  return (
    <View style={styles.place}>
      <View style={[composer, styles.capsule]}>
        <Pressable
          role="button"
          aria-label={t('New')}
          onPress={onOpenCreateMenu}
          style={({ pressed }) => [styles.button, pressed && PRESSED_STYLE]}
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
        {prompt !== '' && (
          <Pressable
            role="button"
            aria-label={t('Create')}
            onPress={send}
            style={({ pressed }) => [styles.button, styles.send, pressed && PRESSED_STYLE]}
          >
            <Icon name="send" size={18} color={paper} />
          </Pressable>
        )}
      </View>
    </View>
  )
}

const BUTTON_SIZE = 36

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
  button: centeredCircleStyle(BUTTON_SIZE),
  send: { backgroundColor: colors.ink },
  field: { flex: 1, minWidth: 0, alignSelf: 'stretch', justifyContent: 'center' },
  // No outline, because the bar around the field already looks like its border.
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
