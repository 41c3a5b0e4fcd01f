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

export type Scroller = ScrollViewInstance

export interface ReadableProps {
  children: ReactNode
  /** On which it stands. */
  ground: keyof Palette
  ref?: Ref<Scroller>
  /** How it scrolls. Default: as everything does. */
  scrolling?: Pick<ScrollViewProps, 'bounces' | 'showsVerticalScrollIndicator'>
  style?: StyleProp<ViewStyle>
  contentStyle?: StyleProp<ViewStyle>
  /** Its room, or what stands in it, has another height. */
  onResize?: () => void
}

export function Readable(props: ReadableProps) {
  const { children, ground, ref, scrolling, style, contentStyle, onResize } = props
  const color = useColors()[ground] as string
  const [goesOn, setGoesOn] = useState(false)
  const seen = useRef({ room: 0, whole: 0, above: 0 })
  const look = (now: Partial<typeof seen.current>) => {
    seen.current = { ...seen.current, ...now }
    const { room, whole, above } = seen.current
    // Heights are rounded.
    setGoesOn(room > 0 && above + room < whole - 1)
  }
  return (
    <View style={[PART, style]}>
      <ScrollView
        ref={ref}
        {...scrolling}
        nestedScrollEnabled
        style={PART}
        contentContainerStyle={contentStyle}
        // Of rarer ones, phones leave out the last, which tells that its end is reached.
        scrollEventThrottle={16}
        onLayout={({ nativeEvent: { layout } }) => {
          look({ room: layout.height })
          onResize?.()
        }}
        onContentSizeChange={(_, whole) => {
          look({ whole })
          onResize?.()
        }}
        onScroll={({ nativeEvent: { contentOffset } }) => look({ above: contentOffset.y })}
      >
        {children}
      </ScrollView>
      {goesOn && <GradualFade edge="bottom" height={FADE} color={color} />}
    </View>
  )
}

const FADE = 28
const PART = { flexGrow: 0, flexShrink: 1 } as const
