// A line of text with a highlight that moves across its letters, to show that something is in progress.
import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native'
import { useShouldAnimate } from '../activity/useShouldAnimate'
import { Text } from '../text/Text'
import { truncateToLines } from '../text/truncation'
import { MAX_FONT_SCALE, useColors } from '../theme/theme'
import { ShimmerText } from './ShimmerText'

interface ShimmerProps {
  children: string
  style?: StyleProp<TextStyle>
  /** Seconds per sweep. Default 1.6. */
  duration?: number
}

/** Half the width of the highlight, in points per character. Longer texts have a wider highlight. */
const SHIMMER_SPREAD_PER_CHAR = 2

export function Shimmer({ children, style, duration = 1.6 }: ShimmerProps) {
  const colors = useColors()
  const isAnimated = useShouldAnimate()
  const { flex, flexShrink, flexGrow, alignSelf, ...textStyle } = StyleSheet.flatten(style) ?? {}
  const color = textStyle.color ?? colors.inkSecondary
  const lineStyle = [textStyle, { color }]
  const line = truncateToLines(children, 1)
  return (
    <View style={{ flexDirection: 'row', minWidth: 0, flex, flexShrink, flexGrow, alignSelf }}>
      {isAnimated ? (
        <ShimmerText
          text={line}
          style={lineStyle}
          color={color}
          highlight={colors.ink}
          spread={line.length * SHIMMER_SPREAD_PER_CHAR}
          durationMs={duration * 1000}
        />
      ) : (
        <Text numberOfLines={1} maxFontSizeMultiplier={MAX_FONT_SCALE} style={lineStyle}>
          {line}
        </Text>
      )}
    </View>
  )
}
