// The text itself: the only part of the composer that is drawn again with every letter.
import type { RefObject } from 'react'
import { COMPOSER_INPUT_ID } from '@/features/shell/frame/sessionLayout'
import { GrowingInput, type InputHandle } from '@/platform/growingInput'
import { AppText } from '@/ui/text/AppText'
import { MAX_FONT_SCALE, typography, useColors, useScheme } from '@/ui/theme/theme'
import type { Composition } from '../composition'
import { useWritten } from '../useComposition'

export interface FieldProps {
  composition: Composition
  input: RefObject<InputHandle | null>
  placeholder: string
  editable: boolean
  caretHidden: boolean
  onFocus: () => void
  onBlur: () => void
  /** Touched while it has the focus already. */
  onPressIn: () => void
  onTextHeight: (height: number) => void
}

export function Field({ composition, input, placeholder, ...props }: FieldProps) {
  const { ink, accent } = useColors()
  const text = useWritten(() => composition.text)
  return (
    <>
      {text === '' && (
        // The field's own would wrap where there is room for one line.
        <AppText variant="reply" tone="faint" numberOfLines={1} style={PLACEHOLDER} aria-hidden>
          {placeholder}
        </AppText>
      )}
      <GrowingInput
        {...props}
        ref={input}
        nativeID={COMPOSER_INPUT_ID}
        value={text}
        onChangeText={composition.type}
        aria-label={placeholder}
        keyboardAppearance={useScheme()}
        selectionColor={accent}
        cursorColor={accent}
        maxFontSizeMultiplier={MAX_FONT_SCALE}
        textAlignVertical="top"
        style={[typography.reply, FIELD, { color: ink }]}
      />
    </>
  )
}

const FIELD = { flex: 1, padding: 0, outlineWidth: 0 } as const
/** Where the text will stand. */
const PLACEHOLDER = { position: 'absolute', left: 0, right: 0, pointerEvents: 'none' } as const
