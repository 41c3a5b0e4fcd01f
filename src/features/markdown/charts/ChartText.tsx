// Small text in charts and visuals, in the normal text color.
import type { TextProps } from 'react-native'
import { MONO_FONT } from '@/ui/text/fonts'
import { Text } from '@/ui/text/Text'
import { MAX_FONT_SCALE, useColors, withAlpha } from '@/ui/theme/theme'

interface ChartTextProps extends TextProps {
  size: number
  /** Opacity of the text color, from 0 to 1. Default: 1. */
  opacity?: number
  mono?: boolean
}

export function ChartText({ size, opacity = 1, mono = false, style, ...rest }: ChartTextProps) {
  const { content } = useColors()
  const color = opacity === 1 ? content : withAlpha(content, opacity)
  return (
    <Text
      maxFontSizeMultiplier={MAX_FONT_SCALE}
      {...rest}
      style={[{ fontSize: size, color }, mono && { fontFamily: MONO_FONT }, style]}
    />
  )
}
