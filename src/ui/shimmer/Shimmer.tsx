// One line of text with a highlight that sweeps across its letters: something is in progress.
import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native'
import { useIdleMotion } from '../activity/idleMotion'
import { startOf } from '../text/looksCut'
import { Text } from '../text/Text'
import { MAX_FONT_SCALE, useColors } from '../theme/theme'
import { Sweep } from './Sweep'

interface ShimmerProps {
  children: string
  style?: StyleProp<TextStyle>
  /** Seconds a sweep; default 1.6. */
  duration?: number
}

/** Half the highlight's width, for each character of the text. */
const SHIMMER_SPREAD_PER_CHAR = 2

export function Shimmer({ children, style, duration = 1.6 }: ShimmerProps) {
  const colors = useColors()
  const runs = useIdleMotion()
  const { flex, flexShrink, flexGrow, alignSelf, ...textStyle } = StyleSheet.flatten(style) ?? {}
  const color = textStyle.color ?? colors.inkSecondary
  const look = [textStyle, { color }]
  const line = startOf(children, 1)
  return (
    <View style={{ flexDirection: 'row', minWidth: 0, flex, flexShrink, flexGrow, alignSelf }}>
      {runs ? (
        <Sweep
          text={line}
          style={look}
          color={color}
          highlight={colors.ink}
          spread={line.length * SHIMMER_SPREAD_PER_CHAR}
          durationMs={duration * 1000}
        />
      ) : (
        <Text numberOfLines={1} maxFontSizeMultiplier={MAX_FONT_SCALE} style={look}>
          {line}
        </Text>
      )}
    </View>
  )
}
