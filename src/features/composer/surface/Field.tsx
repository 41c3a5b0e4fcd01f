// The text itself. A letter reaches it and nothing else of the composer.
import type { RefObject } from 'react'
import { PixelRatio, useWindowDimensions } from 'react-native'
import { COMPOSER_INPUT_ID } from '@/features/shell/frame/sessionLayout'
import { actsOnEnter } from '@/platform/enterKey'
import { GrowingInput, type InputHandle } from '@/platform/growingInput'
import { useKeyboardHeight } from '@/platform/keyboard'
import { AppText } from '@/ui/text/AppText'
import { MAX_FONT_SCALE, typography, useColors, useScheme } from '@/ui/theme/theme'
import { useIsTurned } from '@/ui/windowShape'
import type { Composition } from '../composition'
import { pressInList } from '../offered'
import { send } from '../sendRoad'
import { useWritten, useWrittenNow } from '../useComposition'
import { fieldHeights } from './measures'

interface FieldProps {
  composition: Composition
  input: RefObject<InputHandle | null>
  placeholder: string
  /** The placeholder says why nothing can be written: it has to be readable to its end. */
  locked: boolean
  /** A question stands above, which needs the room. */
  asked: boolean
  /** At rest there is one line and no caret. */
  expanded: boolean
  editable: boolean
  onFocus: () => void
  onBlur: () => void
  /** Also when it has the focus already. */
  onPressIn: () => void
}

export function Field({ composition, input, placeholder, locked, asked, expanded, ...props }: FieldProps) {
  const { ink, accent } = useColors()
  const isEmptyNow = useWrittenNow(composition, isBlank)
  const wasEmpty = useWritten(composition, isBlank)
  const isEmpty = isEmptyNow && wasEmpty
  const fontScale = Math.min(PixelRatio.getFontScale(), MAX_FONT_SCALE)
  const { min, max } = fieldHeights(fontScale)
  const hasFiles = useWritten(composition, written => written.attachments.length > 0)
  const room = useWindowDimensions().height - useKeyboardHeight()
  const isCrowded = asked && room < 3 * max
  // Above the keyboard of a turned phone, more lines would push the first ones, and the files, off the display.
  const most = useIsTurned() || isCrowded ? fieldHeights(fontScale, !hasFiles).min : max
  return (
    <>
      {isEmpty && (
        // The field's own would wrap where there is room for one line.
        <AppText
          variant={locked ? 'secondary' : 'reply'}
          tone="faint"
          numberOfLines={locked ? 2 : 1}
          style={[PLACEHOLDER, expanded && OPEN]}
          aria-hidden
        >
          {placeholder}
        </AppText>
      )}
      {locked && !isEmpty && (
        // What is written already would hide why it can't go on.
        <AppText variant="caption" tone="inkSecondary" aria-hidden>
          {placeholder}
        </AppText>
      )}
      <GrowingInput
        {...props}
        {...actsOnEnter(
          () => send(composition),
          (key, caret) => pressInList(composition, key, caret),
        )}
        ref={input}
        nativeID={COMPOSER_INPUT_ID}
        text={composition.source}
        onChangeText={composition.type}
        aria-label={placeholder}
        caretHidden={!expanded}
        keyboardAppearance={useScheme()}
        selectionColor={accent}
        cursorColor={accent}
        maxFontSizeMultiplier={MAX_FONT_SCALE}
        textAlignVertical="top"
        style={[
          typography.reply,
          FIELD,
          { color: ink },
          expanded && [OPEN, { minHeight: min, maxHeight: most }],
        ]}
      />
    </>
  )
}

/** It goes with the first letter, and comes back when there is time. */
const isBlank = (written: Composition) => written.text === ''

const FIELD = { padding: 0 } as const
/** The same for one line and for six, so that nothing jumps when the second one comes. */
const OPEN = { paddingTop: 8, paddingBottom: 12 } as const
/** Where the text will stand. */
const PLACEHOLDER = { position: 'absolute', left: 0, right: 0, pointerEvents: 'none' } as const
