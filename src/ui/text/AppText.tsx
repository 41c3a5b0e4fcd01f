// Text in one of the named styles, which follows the phone's text size as far as the layouts allow.
import { Text, type TextProps } from 'react-native'
import { MAX_FONT_SCALE, type Palette, typography, useColors } from '../theme/theme'
import { textColor } from './textColor'

export interface AppTextProps extends TextProps {
  /** Default "ui". */
  variant?: keyof typeof typography
  /** A role of the palette; default "content". */
  tone?: keyof Palette
}

export function AppText({ variant = 'ui', tone = 'content', style, ...rest }: AppTextProps) {
  const colors = useColors()
  return (
    <Text
      maxFontSizeMultiplier={MAX_FONT_SCALE}
      {...rest}
      style={[typography[variant], { color: textColor(colors, tone) }, style]}
    />
  )
}
