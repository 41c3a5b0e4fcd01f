// Text field in which the user describes a change to an item. The text is added to the draft of a chat.
import { Pressable, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useFieldDraft } from '@/features/sessions/fieldDrafts'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppTextInput } from '@/ui/text/AppTextInput'
import {
  centeredCircleStyle,
  centeredColumnStyle,
  maxContentWidths,
  panelBoxStyle,
  radii,
  space,
  themedStyles,
  typography,
  useColors,
} from '@/ui/theme/theme'

/**
 * This component reads the text itself instead of receiving it from the page, so that typing doesn't render the item
 * again.
 */
export function ItemEditPromptBar({
  draftId,
  onSend,
}: {
  draftId: string
  onSend: (prompt: string) => void
}) {
  const t = useT()
  const styles = useStyles()
  const { paper, inkHint } = useColors()
  const { bottom } = useSafeAreaInsets()
  const [text, setText] = useFieldDraft(`edit:${draftId}`)
  const prompt = text.trim()
  const send = () => {
    if (!prompt) return
    haptics.send()
    setText('')
    onSend(prompt)
  }
  return (
    <View style={[styles.bar, { paddingBottom: Math.max(bottom, space.md) }]}>
      <View style={styles.field}>
        <AppTextInput
          value={text}
          onChangeText={setText}
          accessibilityLabel={t('Ask Tarn to edit')}
          placeholder={t('Tell Tarn how to edit this…')}
          returnKeyType="send"
          onSubmitEditing={send}
          style={styles.input}
        />
        <Pressable
          role="button"
          aria-label={t('Send edit request')}
          aria-disabled={!prompt}
          disabled={!prompt}
          hitSlop={space.xs}
          onPress={send}
          style={({ pressed }) => [styles.send, prompt !== '' && styles.ready, pressed && PRESSED_STYLE]}
        >
          <Icon name="send" size={18} color={prompt ? paper : inkHint} />
        </Pressable>
      </View>
    </View>
  )
}

const BUTTON_SIZE = 36

const useStyles = themedStyles(colors => ({
  bar: {
    paddingHorizontal: space.xl,
    paddingTop: space.md,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
  field: {
    ...centeredColumnStyle(maxContentWidths.chat),
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: 48,
    paddingLeft: space.xl,
    paddingRight: space.sm,
    ...panelBoxStyle(colors, radii.sheet),
  },
  // No outline, because the bar around the field already looks like its border.
  input: {
    flex: 1,
    minWidth: 0,
    ...typography.ui,
    color: colors.ink,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  send: centeredCircleStyle(BUTTON_SIZE),
  ready: { backgroundColor: colors.ink },
}))
