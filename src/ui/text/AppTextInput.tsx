// A text field in the theme's colors, with a light or dark keyboard to match.
import type { ComponentRef, Ref } from 'react'
import { Platform, TextInput, type TextInputProps, type TextStyle } from 'react-native'
import { MAX_FONT_SCALE, typography, useColors, useScheme } from '../theme/theme'
import { insertBreaksInLongWords } from './fastTextRendering'
import { readableTextColor } from './readableTextColor'

export type TextInputHandle = ComponentRef<typeof TextInput>

export interface AppTextInputProps extends TextInputProps {
  ref?: Ref<TextInputHandle>
}

export function AppTextInput({ style, value, ...rest }: AppTextInputProps) {
  const colors = useColors()
  return (
    <TextInput
      placeholderTextColor={readableTextColor(colors, 'inkHint')}
      selectionColor={colors.accent}
      cursorColor={colors.accent}
      keyboardAppearance={useScheme()}
      maxFontSizeMultiplier={MAX_FONT_SCALE}
      {...rest}
      value={value && insertBreaksInLongWords(value)}
      style={[
        { color: colors.ink, fontSize: typography.ui.fontSize },
        ELLIPSIS,
        rest.multiline && GROW_WITH_TEXT,
        style,
      ]}
    />
  )
}

/** Lets the field grow with its text, as on phones. */
const GROW_WITH_TEXT = Platform.select({ web: { fieldSizing: 'content' } }) as TextStyle | undefined

/** Truncates a long placeholder with an ellipsis, as phones do by default. */
const ELLIPSIS = Platform.select({ web: { textOverflow: 'ellipsis' } as TextStyle })
