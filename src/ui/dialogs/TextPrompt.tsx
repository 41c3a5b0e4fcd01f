// Asks for a short text: one line, or more where the text had more.
import { useEffect, useRef, useState } from 'react'
import { Pressable } from 'react-native'
import { useT } from '@/i18n'
import { useStoodStill } from '@/ui/consent/useStoodStill'
import { haptics } from '@/ui/haptics'
import { ScrollView } from '@/ui/lists/ScrollView'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { sheetContent } from '@/ui/sheets/sheetContent'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput, type TextInputHandle } from '@/ui/text/AppTextInput'
import { panel, radii, sizes, space, themedStyles, typography } from '@/ui/theme/theme'
import { useIsLow } from '@/ui/windowShape'
import { finishPrompt, keepTyped, type TextPromptRequest, usePendingPrompt } from './promptState'

export { promptText } from './promptState'

/** A field asked for its focus while its window still opens may miss the first request. */
const SECOND_FOCUS_MS = 60

/**
 * The key mounts a new sheet for each request. Otherwise the text, the caret and the focus timer
 * of the previous request would carry over, since they are only set up on mount.
 */
export function TextPromptHost() {
  const request = usePendingPrompt()
  return request && <PromptSheet key={request.id} request={request} />
}

/**
 * Every change of the text goes both into the state and to `keepTyped`. The request ends through
 * `finishPrompt`, with the trimmed text or with null.
 */
export function PromptSheet({ request }: { request: TextPromptRequest }) {
  const t = useT()
  const styles = useStyles()
  const isLow = useIsLow()
  // `request.initial` is read on the first render only, so a later change to it wouldn't overwrite
  // what the user has typed.
  const [text, setText] = useState(request.initial)
  // Decides whether there is anything to confirm, and is also the result. The field itself keeps
  // its spaces: for "  Boat ", it shows them, but the prompt returns "Boat".
  const trimmed = text.trim()
  // The caret position after the last character: with "Hello", start and end are both 5. Only
  // multiline prompts use it, because a single line is selected as a whole on focus.
  const end = request.initial.length
  /** Browsers begin at the start. Given for longer, it would hold the caret there. */
  const [caret, setCaret] = useState(request.multiline ? { start: end, end } : undefined)
  const field = useRef<TextInputHandle>(null)

  // Runs once after mounting, in addition to `autoFocus`. The cleanup stops the timer if the sheet
  // is gone before it fires.
  useEffect(() => {
    const timer = setTimeout(() => field.current?.focus(), SECOND_FOCUS_MS)
    return () => clearTimeout(timer)
  }, [])

  // Used when the sheet is closed without its Cancel button. It leaves the text last passed to
  // `keepTyped` as it is.
  const leave = () => finishPrompt(request, null)
  // Unlike `leave`, this gives up the typed text: the kept text is replaced by an empty one before
  // the request ends with null.
  const cancel = () => {
    keepTyped(request, '')
    leave()
  }
  // Keeps the text untrimmed, exactly as the field shows it.
  const type = (typed: string) => {
    setText(typed)
    keepTyped(request, typed)
  }
  // The keyboard's submit key calls this too, without passing the button and its `disabled`, so
  // blank text has to be stopped here as well.
  const confirm = () => {
    if (!trimmed) return
    haptics.selection()
    finishPrompt(request, trimmed)
  }
  return (
    <BottomSheet
      open
      onClose={leave}
      title={request.title}
      testID="text-prompt-sheet"
      headerLeft={<LeaveButton label={t('Cancel')} onPress={cancel} />}
    >
      <ScrollView style={sheetContent.scroll} contentContainerStyle={styles.content}>
        {request.isOvertaken && (
          <AppText variant="secondary" tone="inkSecondary">
            {t('This was changed to “{name}” on your computer. Saving your text will replace it.', {
              name: request.given,
            })}
          </AppText>
        )}
        <AppTextInput
          ref={field}
          style={[
            styles.field,
            request.multiline && styles.lines,
            request.multiline && isLow && styles.twoLines,
          ]}
          multiline={request.multiline}
          value={text}
          onChangeText={type}
          onSubmitEditing={confirm}
          accessibilityLabel={request.title}
          placeholder={request.placeholder ?? request.title}
          autoFocus
          // A name is written anew, a message goes on.
          selectTextOnFocus={!request.multiline}
          selection={caret}
          onSelectionChange={() => setCaret(undefined)}
          returnKeyType={request.multiline ? undefined : 'done'}
        />
        <ConfirmButton request={request} isWritten={trimmed !== ''} onPress={confirm} />
      </ScrollView>
    </BottomSheet>
  )
}

interface ConfirmButtonProps {
  request: TextPromptRequest
  /**
   * Whether anything but white space was typed.
   */
  isWritten: boolean
  onPress: () => void
}

/**
 * Reacts only when there is text and the prompt has stood still. Only missing text changes its
 * colours; the short wait isn't shown.
 */
function ConfirmButton({ request: { id, confirm }, isWritten, onPress }: ConfirmButtonProps) {
  const styles = useStyles()
  // The id stands for the question, not the typed text. With the text, every keystroke would be
  // another question and begin the wait of 600 ms again.
  const isStill = useStoodStill(String(id))
  return (
    <Pressable
      disabled={!isWritten || !isStill}
      accessibilityRole="button"
      accessibilityLabel={confirm}
      onPress={onPress}
      style={({ pressed }) => [styles.confirm, !isWritten && styles.disabled, pressed && styles.pressed]}
    >
      <AppText variant="uiMedium" tone={isWritten ? 'paper' : 'inkHint'}>
        {confirm}
      </AppText>
    </Pressable>
  )
}

/**
 * The order in the style arrays matters, because later styles win: `twoLines` lowers the height
 * from 148 to 76, and `disabled` replaces the background of `confirm`.
 */
const useStyles = themedStyles(colors => ({
  pressed: { opacity: 0.72 },
  content: { paddingHorizontal: space.xl, paddingBottom: space.xl, paddingTop: space.xs, gap: space.lg },
  field: { minHeight: sizes.row, paddingHorizontal: space.lg, ...panel(colors) },
  lines: {
    height: 148,
    lineHeight: typography.ui.lineHeight,
    paddingVertical: space.lg,
    textAlignVertical: 'top',
  },
  // Above a turned phone's keyboard, many lines would leave no place to scroll the sheet by.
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
