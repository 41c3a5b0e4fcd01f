// What scrolls sideways on a page that a finger may drag aside, as it does to open the drawer. The page takes a finger
// before the system begins to scroll, so it has to wait here: what was scrolled could never be scrolled back.
import { type Ref, useState } from 'react'
import { ScrollView, type ScrollViewInstance, type ScrollViewProps } from 'react-native'
import { GestureDetector, useNativeGesture } from 'react-native-gesture-handler'
import { useParentPanGesture } from './pan'

export interface HorizontalScrollProps extends Omit<ScrollViewProps, 'horizontal'> {
  ref?: Ref<ScrollViewInstance>
}

export function HorizontalScroll({ onLayout, onContentSizeChange, ...props }: HorizontalScrollProps) {
  const [room, setRoom] = useState(0)
  const [content, setContent] = useState(0)
  const scroll = useNativeGesture({
    // Where all can be seen the drag has the finger.
    enabled: content > room + 1,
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
          setRoom(event.nativeEvent.layout.width)
          onLayout?.(event)
        }}
        onContentSizeChange={(width, height) => {
          setContent(width)
          onContentSizeChange?.(width, height)
        }}
        {...props}
      />
    </GestureDetector>
  )
}
