// Asks the user for a short text in a sheet. The field has one line, or several with `multiline`.
import { useEffect, useRef, useState } from 'react'
import { Pressable } from 'react-native'
import { useT } from '@/i18n'
import { useCanAnswer } from '@/ui/consent/useCanAnswer'
import { haptics } from '@/ui/haptics'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { sheetContentStyles } from '@/ui/sheets/sheetContentStyles'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import { panelBoxStyle, radii, sizes, space, themedStyles, typography } from '@/ui/theme/theme'
import { useIsShortWindow } from '@/ui/windowShape'
import {
  closeTextPrompt,
  savePromptDraft,
  type TextPromptRequest,
  usePendingTextPrompt,
} from './textPromptState'

export { promptText } from './textPromptState'

/** Delay before the field requests the focus again. It may miss the first request while its window is still opening. */
const FOCUS_RETRY_MS = 60

export function TextPromptHost() {
  const request = usePendingTextPrompt()
  return request && <PromptSheet key={request.id} request={request} />
}

export function PromptSheet({ request }: { request: TextPromptRequest }) {
  const t = useT()
  const styles = useStyles()
  const isShortWindow = useIsShortWindow()
  const [text, setText] = useState(request.initial)
  const trimmed = text.trim()
  const end = request.initial.length
  /**
   * Puts the caret at the end of the text, because browsers put it at the start. Removed after the first selection
   * change, or the caret would stay there.
   */
  const [selection, setSelection] = useState(request.multiline ? { start: end, end } : undefined)
  const field = useRef<TextInputHandle>(null)

  useEffect(() => {
    const timer = setTimeout(() => field.current?.focus(), FOCUS_RETRY_MS)
    return () => clearTimeout(timer)
  }, [])

  const close = () => closeTextPrompt(request, null)
  const cancel = () => {
    savePromptDraft(request, '')
    close()
  }
  const updateText = (typed: string) => {
    setText(typed)
    savePromptDraft(request, typed)
  }
  const confirm = () => {
    if (!trimmed) return
    haptics.selection()
    closeTextPrompt(request, trimmed)
  }
  return (
    <BottomSheet
      open
      onClose={close}
      title={request.title}
      testID="text-prompt-sheet"
      headerLeft={<BackOrCloseButton label={t('Cancel')} onPress={cancel} />}
    >
      <ScrollView style={sheetContentStyles.scroll} contentContainerStyle={styles.content}>
        {request.hasConflict && (
          <AppText variant="secondary" tone="inkSecondary">
            {t('This was changed to “{name}” on your computer. Saving your text will replace it.', {
              name: request.originalText,
            })}
          </AppText>
        )}
        <AppTextInput
          ref={field}
          style={[
            styles.field,
            request.multiline && styles.lines,
            request.multiline && isShortWindow && styles.twoLines,
          ]}
          multiline={request.multiline}
          value={text}
          onChangeText={updateText}
          onSubmitEditing={confirm}
          accessibilityLabel={request.title}
          placeholder={request.placeholder ?? request.title}
          autoFocus
          // Select a short text, such as a name, because users usually replace it. A longer message is usually
          // continued.
          selectTextOnFocus={!request.multiline}
          selection={selection}
          onSelectionChange={() => setSelection(undefined)}
          returnKeyType={request.multiline ? undefined : 'done'}
        />
        <ConfirmButton request={request} hasText={trimmed !== ''} onPress={confirm} />
      </ScrollView>
    </BottomSheet>
  )
}

interface ConfirmButtonProps {
  request: TextPromptRequest
  hasText: boolean
  onPress: () => void
}

function ConfirmButton({ request: { id, confirm: confirmLabel }, hasText, onPress }: ConfirmButtonProps) {
  const styles = useStyles()
  const canAnswer = useCanAnswer(String(id))
  return (
    <Pressable
      disabled={!hasText || !canAnswer}
      accessibilityRole="button"
      accessibilityLabel={confirmLabel}
      onPress={onPress}
      style={({ pressed }) => [styles.confirm, !hasText && styles.disabled, pressed && styles.pressed]}
    >
      <AppText variant="uiMedium" tone={hasText ? 'paper' : 'inkHint'}>
        {confirmLabel}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  pressed: { opacity: 0.72 },
  content: { paddingHorizontal: space.xl, paddingBottom: space.xl, paddingTop: space.xs, gap: space.lg },
  field: { minHeight: sizes.row, paddingHorizontal: space.lg, ...panelBoxStyle(colors) },
  lines: {
    height: 148,
    lineHeight: typography.ui.lineHeight,
    paddingVertical: space.lg,
    textAlignVertical: 'top',
  },
  // On a phone in landscape, a taller field would leave no space above the keyboard to scroll the sheet.
  twoLines: { height: 76 },
  confirm: {
    minHeight: sizes.touch + 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.pill,
    backgroundColor: colors.ink,
  },
  disabled: { backgroundColor: colors.fillSecondary },
}))
