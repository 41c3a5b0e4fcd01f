// A field for words that are typed, in the theme's colours and with the keyboard that goes with them.
import type { ComponentRef, Ref } from 'react'
import { Platform, TextInput, type TextInputProps, type TextStyle } from 'react-native'
import { MAX_FONT_SCALE, typography, useColors, useScheme } from '../theme/theme'
import { breakLongWordsForEditing } from './optimizeText'
import { textColor } from './textColor'

export type TextInputHandle = ComponentRef<typeof TextInput>

export interface AppTextInputProps extends TextInputProps {
  ref?: Ref<TextInputHandle>
}

export function AppTextInput({ style, value, ...rest }: AppTextInputProps) {
  const colors = useColors()
  return (
    <TextInput
      placeholderTextColor={textColor(colors, 'inkHint')}
      selectionColor={colors.accent}
      cursorColor={colors.accent}
      keyboardAppearance={useScheme()}
      maxFontSizeMultiplier={MAX_FONT_SCALE}
      {...rest}
      value={value && breakLongWordsForEditing(value)}
      style={[
        { color: colors.ink, fontSize: typography.ui.fontSize },
        ELLIPSIS,
        rest.multiline && GROW_WITH_TEXT,
        style,
      ]}
    />
  )
}

/** With its text, as on phones. */
const GROW_WITH_TEXT = Platform.select({ web: { fieldSizing: 'content' } }) as TextStyle | undefined

/** A long hint ends in dots, as phones do by themselves. */
const ELLIPSIS = Platform.select({ web: { textOverflow: 'ellipsis' } as TextStyle })
