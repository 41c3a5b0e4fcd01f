// The text itself. A letter reaches it and nothing else of the composer.
import type { RefObject } from 'react'
import { PixelRatio, useWindowDimensions } from 'react-native'
import { COMPOSER_INPUT_ID } from '@/features/shell/frame/sessionLayout'
import { submitOnEnterProps } from '@/platform/enterKeyProps'
import { GrowingInput, type GrowingInputHandle } from '@/platform/growingInput'
import { useKeyboardHeight } from '@/platform/keyboard'
import { AppText } from '@/ui/text/AppText'
import { MAX_FONT_SCALE, typography, useColors, useScheme } from '@/ui/theme/theme'
import { useIsLandscapePhone } from '@/ui/windowShape'
import type { MessageComposition } from '../messageComposition'
import { sendComposition } from '../sendComposition'
import { handleSuggestionKey } from '../suggestions'
import { useDraftValue, useDraftValueNow } from '../useComposition'
import { fieldHeights } from './composerSizes'

interface ComposerFieldProps {
  composition: MessageComposition
  input: RefObject<GrowingInputHandle | null>
  placeholder: string
  /** The placeholder says why nothing can be written: it has to be readable to its end. */
  locked: boolean
  /** A question stands above, which needs the room. */
  hasQuestion: boolean
  /** At rest there is one line and no caret. */
  expanded: boolean
  editable: boolean
  onFocus: () => void
  onBlur: () => void
  /** Also when it has the focus already. */
  onPressIn: () => void
}

export function ComposerField({
  composition,
  input,
  placeholder,
  locked,
  hasQuestion,
  expanded,
  ...props
}: ComposerFieldProps) {
  const { ink, accent } = useColors()
  const isEmptyNow = useDraftValueNow(composition, isBlank)
  const wasEmpty = useDraftValue(composition, isBlank)
  const isEmpty = isEmptyNow && wasEmpty
  const fontScale = Math.min(PixelRatio.getFontScale(), MAX_FONT_SCALE)
  const { min, max } = fieldHeights(fontScale)
  const hasFiles = useDraftValue(composition, written => written.attachments.length > 0)
  const availableHeight = useWindowDimensions().height - useKeyboardHeight()
  const isCrowded = hasQuestion && availableHeight < 3 * max
  // Above the keyboard of a turned phone, more lines would push the first ones, and the files, off the display.
  const maxInputHeight = useIsLandscapePhone() || isCrowded ? fieldHeights(fontScale, !hasFiles).min : max
  return (
    <>
      {isEmpty && (
        // The field's own would wrap where there is room for one line.
        <AppText
          variant={locked ? 'secondary' : 'reply'}
          tone="faint"
          numberOfLines={locked ? 2 : 1}
          style={[PLACEHOLDER_STYLE, expanded && EXPANDED_STYLE]}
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
        {...submitOnEnterProps(
          () => sendComposition(composition),
          (key, caret) => handleSuggestionKey(composition, key, caret),
        )}
        ref={input}
        nativeID={COMPOSER_INPUT_ID}
        text={composition.textSource}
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
          FIELD_STYLE,
          { color: ink },
          expanded && [EXPANDED_STYLE, { minHeight: min, maxHeight: maxInputHeight }],
        ]}
      />
    </>
  )
}

/** It goes with the first letter, and comes back when there is time. */
const isBlank = (written: MessageComposition) => written.text === ''

const FIELD_STYLE = { padding: 0 } as const
/** The same for one line and for six, so that nothing jumps when the second one comes. */
const EXPANDED_STYLE = { paddingTop: 8, paddingBottom: 12 } as const
/** Where the text will stand. */
const PLACEHOLDER_STYLE = { position: 'absolute', left: 0, right: 0, pointerEvents: 'none' } as const
