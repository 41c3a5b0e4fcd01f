// Expands and collapses content by animating its height, so that the content below moves along.
import { type ComponentRef, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type LayoutChangeEvent, StyleSheet, View } from 'react-native'
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from '@/platform/motion'

const TIMING = { duration: 280, easing: Easing.bezier(0.4, 0, 0.2, 1) }

export function Collapsible({ open, children }: { open: boolean; children?: ReactNode }) {
  const [isMounted, setMounted] = useState(open)
  if (open && !isMounted) setMounted(true)

  const progress = useSharedValue(open ? 1 : 0)
  const height = useSharedValue(0)
  const isMeasured = useRef(open)
  const animate = (to: number) => progress.set(withTiming(to, TIMING))

  const wasOpen = useRef(open)
  useEffect(() => {
    if (wasOpen.current === open) return
    wasOpen.current = open
    // Don't animate before the content has been measured. `onLayout` starts the first expansion.
    if (isMeasured.current) animate(open ? 1 : 0)
  })

  // Measure the content before the first frame, because layout events arrive one frame late. Content that is open from
  // the start would otherwise visibly push down the rows below it.
  const content = useRef<ComponentRef<typeof View>>(null)
  useLayoutEffect(() => {
    height.set(content.current?.getBoundingClientRect().height ?? 0)
  }, [height])

  const onLayout = (event: LayoutChangeEvent) => {
    height.set(event.nativeEvent.layout.height)
    if (isMeasured.current) return
    isMeasured.current = true
    if (open) animate(1)
  }

  const frame = useAnimatedStyle(() => ({ height: height.get() * progress.get(), opacity: progress.get() }))

  if (!isMounted) return null
  return (
    <Animated.View
      style={[styles.frame, frame]}
      pointerEvents={open ? 'auto' : 'none'}
      accessibilityElementsHidden={!open}
      importantForAccessibility={open ? 'auto' : 'no-hide-descendants'}
      aria-hidden={!open}
    >
      <View ref={content} style={styles.content} onLayout={onLayout}>
        {children}
      </View>
    </Animated.View>
  )
}

const styles = StyleSheet.create({
  frame: { overflow: 'hidden' },
  content: { position: 'absolute', top: 0, left: 0, right: 0 },
})
