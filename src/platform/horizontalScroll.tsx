// A horizontal scroll view for pages that react to horizontal swipes, for example by opening the drawer. While the user
// scrolls this view, the page doesn't react.
import { type Ref, useState } from 'react'
import { ScrollView, type ScrollViewInstance, type ScrollViewProps } from 'react-native'
import { GestureDetector, useNativeGesture } from 'react-native-gesture-handler'
import { useParentPanGesture } from './pan'

export interface HorizontalScrollProps extends Omit<ScrollViewProps, 'horizontal'> {
  ref?: Ref<ScrollViewInstance>
}

export function HorizontalScroll({ onLayout, onContentSizeChange, ...props }: HorizontalScrollProps) {
  const [viewportWidth, setViewportWidth] = useState(0)
  const [contentWidth, setContentWidth] = useState(0)
  const scroll = useNativeGesture({
    // If the content fits, there is nothing to scroll, so leave the swipe to the page.
    enabled: contentWidth > viewportWidth + 1,
    block: useParentPanGesture(),
    disallowInterruption: true,
    shouldCancelWhenOutside: false,
    disableReanimated: true,
  })
  return (
    <GestureDetector gesture={scroll}>
      <ScrollView
        horizontal
        keyboardShouldPersistTaps="handled"
        onLayout={event => {
          setViewportWidth(event.nativeEvent.layout.width)
          onLayout?.(event)
        }}
        onContentSizeChange={(width, height) => {
          setContentWidth(width)
          onContentSizeChange?.(width, height)
        }}
        {...props}
      />
    </GestureDetector>
  )
}
