// The text field in which the user describes an edit. Typing rerenders only this component.
import { useSyncExternalStore } from 'react'
import { StyleSheet, View } from 'react-native'
import type { FieldDraftStore } from '@/features/sessions/fieldDrafts'
import { useT } from '@/i18n'
import { GrowingInput } from '@/platform/growingInput'
import { RoundButton } from '@/ui/forms/RoundButton'
import { readableTextColor } from '@/ui/text/readableTextColor'
import { MAX_FONT_SCALE, radii, sizes, space, themedStyles, typography, useColors } from '@/ui/theme/theme'

/**
 * Connects a text field and a send button to a draft store that the caller owns. Typed text goes
 * straight into `draft`, and sending reads it back from there, so the component holds no copy of
 * its own. The trimmed prompt goes to `onSend`, and the draft is left as it is.
 */
const MAX_PROMPT_CHARS = 2000

interface ImageEditPromptInputProps {
  /**
   * While true, the field can't be edited and nothing is sent.
   */
  busy: boolean
  /** Stored text of the field. Cleared when the edited image is ready, or when the edit has been sent to a chat. */
  draft: FieldDraftStore
  /**
   * Receives the prompt without surrounding white space, and never an empty one.
   */
  onSend: (prompt: string) => void
}

export function ImageEditPromptInput({ busy, draft, onSend }: ImageEditPromptInputProps) {
  const t = useT()
  const fields = useFieldStyles()
  const colors = useColors()
  // The snapshot is a boolean, so typing from "a" to "ab" changes nothing here. Only the step
  // between blank and not blank causes a rerender.
  const hasText = () => draft.read().trim() !== ''
  const canSend = useSyncExternalStore(draft.subscribe, hasText, hasText) && !busy
  const send = () => {
    const prompt = draft.read().trim()
    // The keyboard's send key also ends up here and isn't disabled like the button, so both
    // conditions are checked again. A draft of three spaces is trimmed to nothing and ignored.
    if (busy || !prompt) return
    onSend(prompt)
  }
  return (
    <View style={styles.row}>
      <GrowingInput
        textSource={draft}
        onChangeText={draft.write}
        aria-label={t('Describe what to change…')}
        placeholder={t('Describe what to change…')}
        placeholderTextColor={readableTextColor(colors, 'inkHint')}
        maxLength={MAX_PROMPT_CHARS}
        editable={!busy}
        returnKeyType="send"
        submitBehavior="blurAndSubmit"
        // For browsers, where `submitBehavior` isn't supported.
        blurOnSubmit
        onSubmitEditing={send}
        keyboardAppearance="dark"
        selectionColor={colors.accent}
        cursorColor={colors.accent}
        maxFontSizeMultiplier={MAX_FONT_SCALE}
        style={fields.field}
      />
      <RoundButton icon="send" label={t('Send')} accent={canSend} disabled={!canSend} onPress={send} />
    </View>
  )
}

/**
 * The vertical padding makes a single line exactly as high as a touch target: a target of 44 and a
 * line height of 20 would give 12 on each side.
 */
const useFieldStyles = themedStyles(colors => ({
  field: {
    flex: 1,
    ...typography.ui,
    minHeight: sizes.touch,
    maxHeight: 96,
    paddingHorizontal: space.xl,
    paddingVertical: (sizes.touch - typography.ui.lineHeight) / 2,
    borderRadius: radii.composer,
    color: colors.ink,
    backgroundColor: colors.fillSecondary,
  },
}))

/**
 * Aligned to the end, so that the button stays beside the last line as the field grows.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: space.sm, paddingHorizontal: space.xl },
})
