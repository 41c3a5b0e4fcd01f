// The moving highlight of a shimmer, masked by the letters of the text.
import MaskedView from '@react-native-masked-view/masked-view'
import { type ComponentType, type ReactElement, useEffect, useState } from 'react'
import {
  type ColorValue,
  type StyleProp,
  StyleSheet,
  type TextStyle,
  View,
  type ViewProps,
} from 'react-native'
import { Gradient } from '@/platform/gradient'
import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from '@/platform/motion'
import { Text } from '../text/Text'
import { MAX_FONT_SCALE, withAlpha } from '../theme/theme'

// The types of this library are for an older version of React Native.
const TypedMaskedView = MaskedView as unknown as ComponentType<ViewProps & { maskElement: ReactElement }>

export interface ShimmerTextProps {
  text: string
  style: StyleProp<TextStyle>
  color: ColorValue
  highlight: string
  /** Half the width of the highlight. */
  spread: number
  durationMs: number
}

export function ShimmerText({ text, style, color, highlight, spread, durationMs }: ShimmerTextProps) {
  // Width of the laid-out line, rounded up. It's 0 until the hidden text below reports its layout,
  // or if the layout has no line.
  const [width, setWidth] = useState(0)
  const progress = useSharedValue(0)

  // Repeats without end, each sweep starting again from 0. The reset in the cleanup matters when
  // the duration changes: the new animation would otherwise start from wherever the old one
  // stopped.
  useEffect(() => {
    progress.set(withRepeat(withTiming(1, { duration: durationMs, easing: Easing.linear }), -1))
    return () => {
      cancelAnimation(progress)
      progress.set(0)
    }
  }, [durationMs, progress])

  // Moves the band's center from 25% before the text to 25% behind it. With width 200 and spread
  // 40, the left edge goes from 200 * -0.25 - 40 = -90 to 200 * 1.25 - 40 = 210, so the center
  // goes from -50 to 250.
  const bandMotion = useAnimatedStyle(() => ({
    transform: [{ translateX: width * (-0.25 + 1.5 * progress.get()) - spread }],
  }))
  const transparentHighlight = withAlpha(highlight, 0)
  // Shared by the mask and the hidden text, so that both lay out alike. The hidden text gives the
  // masked view its size, as the color layers are positioned absolutely.
  const lineProps = { numberOfLines: 1, maxFontSizeMultiplier: MAX_FONT_SCALE, style }
  return (
    <TypedMaskedView
      accessible
      aria-label={text}
      style={{ flexShrink: 1 }}
      maskElement={<Text {...lineProps}>{text}</Text>}
    >
      <Text
        {...lineProps}
        style={[style, { opacity: 0 }]}
        onTextLayout={({ nativeEvent }) => setWidth(Math.ceil(nativeEvent.lines[0]?.width ?? 0))}
      >
        {text}
      </Text>
      <View style={[StyleSheet.absoluteFill, { backgroundColor: color }]} />
      <Animated.View style={[styles.band, { width: 2 * spread }, bandMotion]}>
        <Gradient
          towards="right"
          colors={[transparentHighlight, highlight, transparentHighlight]}
          style={StyleSheet.absoluteFill}
        />
      </Animated.View>
    </TypedMaskedView>
  )
}

const styles = StyleSheet.create({
  band: { position: 'absolute', top: 0, bottom: 0, left: 0, pointerEvents: 'none' },
})
