// A field for words that are typed, in the theme's colours and with the keyboard that goes with them.
import type { ComponentRef, Ref } from 'react'
import { Platform, TextInput, type TextInputProps, type TextStyle } from 'react-native'
import { MAX_FONT_SCALE, typography, useColors, useScheme } from '../theme/theme'
import { quickToEdit } from './quickToDraw'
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
      value={value && quickToEdit(value)}
      style={[
        { color: colors.ink, fontSize: typography.ui.fontSize },
        CUT_SOFTLY,
        rest.multiline && GROWS,
        style,
      ]}
    />
  )
}

/** With its text, as on phones. */
const GROWS = Platform.select({ web: { fieldSizing: 'content' } }) as TextStyle | undefined

/** A long hint ends in dots, as phones do by themselves. */
const CUT_SOFTLY = Platform.select({ web: { textOverflow: 'ellipsis' } as TextStyle })
