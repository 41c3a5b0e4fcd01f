// Text in one of the named styles. It follows the phone's text size up to the maximum that layouts support.
import { Text as NativeText, type TextProps } from 'react-native'
import { MAX_FONT_SCALE, type Palette, typography, useColors } from '../theme/theme'
import { readableTextColor } from './readableTextColor'
import { useTruncatedChildren } from './Text'

export interface AppTextProps extends TextProps {
  /** Default "ui". */
  variant?: keyof typeof typography
  /** Color from the palette. Default "content". */
  tone?: keyof Palette
}

export function AppText({ variant = 'ui', tone = 'content', style, ...text }: AppTextProps) {
  const colors = useColors()
  return (
    <NativeText
      maxFontSizeMultiplier={MAX_FONT_SCALE}
      {...text}
      style={[typography[variant], { color: readableTextColor(colors, tone) }, style]}
    >
      {useTruncatedChildren(text)}
    </NativeText>
  )
}
