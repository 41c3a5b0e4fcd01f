// The text field of the composer. A keystroke renders only this component.
import type { RefObject } from 'react'
import { PixelRatio, useWindowDimensions } from 'react-native'
import { COMPOSER_INPUT_ID } from '@/features/shell/frame/sessionScreenLayout'
import { submitOnEnterProps } from '@/platform/enterKeyProps'
import { GrowingInput, type GrowingInputHandle } from '@/platform/growingInput'
import { useKeyboardHeight } from '@/platform/keyboard'
import { AppText } from '@/ui/text/AppText'
import { MAX_FONT_SCALE, typography, useColors, useScheme } from '@/ui/theme/theme'
import { useIsLandscapePhone } from '@/ui/windowShape'
import type { MessageComposition } from '../messageComposition'
import { useDraftValue, useDraftValueNow } from '../messageCompositionHooks'
import { sendComposedMessage } from '../sendComposedMessage'
import { handleSuggestionKey } from '../suggestions'
import { fieldHeights } from './composerLayout'

interface ComposerFieldProps {
  composition: MessageComposition
  input: RefObject<GrowingInputHandle | null>
  placeholder: string
  /**
   * The placeholder says what the agent is waiting for. It gets a second line, so that it isn't cut off. The user can
   * still write.
   */
  locked: boolean
  /** A question is shown above the composer and needs space. */
  hasQuestion: boolean
  /** False if the composer is collapsed. The field then has one line and no caret. */
  expanded: boolean
  editable: boolean
  onFocus: () => void
  onBlur: () => void
  /** Also called if the field already has the focus. */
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
  const isEmptyNow = useDraftValueNow(composition, isTextEmpty)
  const wasEmpty = useDraftValue(composition, isTextEmpty)
  const isEmpty = isEmptyNow && wasEmpty
  const fontScale = Math.min(PixelRatio.getFontScale(), MAX_FONT_SCALE)
  const { min, max } = fieldHeights(fontScale)
  const hasFiles = useDraftValue(composition, draft => draft.attachments.length > 0)
  const availableHeight = useWindowDimensions().height - useKeyboardHeight()
  const isCrowded = hasQuestion && availableHeight < 3 * max
  // If there is little space, as in landscape, keep the minimum height. A taller field would push the attachments off
  // the screen.
  const maxInputHeight = useIsLandscapePhone() || isCrowded ? fieldHeights(fontScale, !hasFiles).min : max
  return (
    <>
      {isEmpty && (
        // The input's own placeholder would wrap, but the collapsed field has room for only one line.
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
        // If the field contains text, the placeholder is hidden. Show the reason above the text instead.
        <AppText variant="caption" tone="inkSecondary" aria-hidden>
          {placeholder}
        </AppText>
      )}
      <GrowingInput
        {...props}
        {...submitOnEnterProps(
          () => sendComposedMessage(composition),
          (key, caret) => handleSuggestionKey(composition, key, caret),
        )}
        ref={input}
        nativeID={COMPOSER_INPUT_ID}
        textSource={composition.textSource}
        onChangeText={composition.setTypedText}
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

/**
 * Used by two hooks, one of which updates a frame late. The placeholder is shown only if both return true, so it
 * disappears with the first letter.
 */
const isTextEmpty = (draft: MessageComposition) => draft.text === ''

const FIELD_STYLE = { padding: 0 } as const
/** The same padding for one line and for six, so that the text doesn't jump when a second line is added. */
const EXPANDED_STYLE = { paddingTop: 8, paddingBottom: 12 } as const
/** Places the placeholder exactly where the typed text will appear. */
const PLACEHOLDER_STYLE = { position: 'absolute', left: 0, right: 0, pointerEvents: 'none' } as const
