// Scroll view for text that the user reads before a decision. Its lower edge fades while there is more text below.
import { type ReactNode, type Ref, useRef, useState } from 'react'
import {
  type ScrollViewInstance,
  type ScrollViewProps,
  type StyleProp,
  View,
  type ViewStyle,
} from 'react-native'
import { ScrollView } from '@/ui/lists/ScrollView'
import { GradualFade } from '../navigation/GradualFade'
import { type Palette, useColors } from '../theme/theme'

export type ScrollViewHandle = ScrollViewInstance

export interface FadingScrollViewProps {
  children: ReactNode
  /** Palette color behind the text. The lower edge fades into it. */
  background: keyof Palette
  ref?: Ref<ScrollViewHandle>
  /** Overrides the default scroll behavior. */
  scrollProps?: Pick<ScrollViewProps, 'bounces' | 'showsVerticalScrollIndicator'>
  style?: StyleProp<ViewStyle>
  contentStyle?: StyleProp<ViewStyle>
  /** Called when the height of the view or of its content changes. */
  onResize?: () => void
}

export function FadingScrollView(props: FadingScrollViewProps) {
  const { children, background, ref, scrollProps, style, contentStyle, onResize } = props
  const color = useColors()[background] as string
  const [hasMoreBelow, setHasMoreBelow] = useState(false)
  const metrics = useRef({ visibleHeight: 0, contentHeight: 0, scrollOffset: 0 })
  const updateMetrics = (changes: Partial<typeof metrics.current>) => {
    metrics.current = { ...metrics.current, ...changes }
    const { visibleHeight, contentHeight, scrollOffset } = metrics.current
    // Heights are rounded, hence the tolerance of 1.
    setHasMoreBelow(visibleHeight > 0 && scrollOffset + visibleHeight < contentHeight - 1)
  }
  return (
    <View style={[SHRINKABLE, style]}>
      <ScrollView
        ref={ref}
        {...scrollProps}
        nestedScrollEnabled
        style={SHRINKABLE}
        contentContainerStyle={contentStyle}
        // With a longer interval, phones skip the last scroll event. The fade would then stay visible at the end of the
        // text.
        scrollEventThrottle={16}
        onLayout={({ nativeEvent: { layout } }) => {
          updateMetrics({ visibleHeight: layout.height })
          onResize?.()
        }}
        onContentSizeChange={(_, height) => {
          updateMetrics({ contentHeight: height })
          onResize?.()
        }}
        onScroll={({ nativeEvent: { contentOffset } }) => updateMetrics({ scrollOffset: contentOffset.y })}
      >
        {children}
      </ScrollView>
      {hasMoreBelow && <GradualFade edge="bottom" height={FADE_HEIGHT} color={color} />}
    </View>
  )
}

const FADE_HEIGHT = 28
const SHRINKABLE = { flexGrow: 0, flexShrink: 1 } as const
