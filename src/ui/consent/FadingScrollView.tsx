// What is read before a decision. Where it doesn't fit it scrolls, and its lower edge fades as long as it goes on.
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
  /** On which it stands. */
  background: keyof Palette
  ref?: Ref<ScrollViewHandle>
  /** How it scrolls. Default: as everything does. */
  scrollProps?: Pick<ScrollViewProps, 'bounces' | 'showsVerticalScrollIndicator'>
  style?: StyleProp<ViewStyle>
  contentStyle?: StyleProp<ViewStyle>
  /** Its room, or what stands in it, has another height. */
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
    // Heights are rounded.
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
        // Of rarer ones, phones leave out the last, which tells that its end is reached.
        scrollEventThrottle={16}
        onLayout={({ nativeEvent: { layout } }) => {
          updateMetrics({ visibleHeight: layout.height })
          onResize?.()
        }}
        onContentSizeChange={(_, whole) => {
          updateMetrics({ contentHeight: whole })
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
