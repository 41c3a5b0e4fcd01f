// Opens and closes a block of content by its height, so that what lies below slides along.
import {
  type ComponentRef,
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { type LayoutChangeEvent, StyleSheet, View } from 'react-native'
import Animated, {
  Easing,
  type SharedValue,
  scheduleOnRN,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from '@/platform/motion'

interface CollapseMotion {
  /** Gives back the height that an animation takes, so that a list can hold its place. */
  slack: SharedValue<number> | null
  begin: () => void
  /** Called once for every `begin`. */
  end: () => void
}

export const CollapseMotionContext = createContext<CollapseMotion | undefined>(undefined)

const TIMING = { duration: 280, easing: Easing.bezier(0.4, 0, 0.2, 1) }

export function Collapsible({ open, children }: { open: boolean; children?: ReactNode }) {
  const list = useContext(CollapseMotionContext)
  const [drawn, setDrawn] = useState(open)
  if (open && !drawn) setDrawn(true)

  const progress = useSharedValue(open ? 1 : 0)
  const height = useSharedValue(0)
  const measured = useRef(open)
  const animate = (to: number) => {
    list?.begin()
    const end = list?.end
    progress.set(
      withTiming(to, TIMING, () => {
        'worklet'
        if (end) scheduleOnRN(end)
      }),
    )
  }

  const wasOpen = useRef(open)
  useEffect(() => {
    if (wasOpen.current === open) return
    wasOpen.current = open
    // The first opening waits for the content's height.
    if (measured.current) animate(open ? 1 : 0)
  })

  // Layout events come a frame late: what starts open would push the rows below it down as one looks.
  const content = useRef<ComponentRef<typeof View>>(null)
  useLayoutEffect(() => {
    height.set(content.current?.getBoundingClientRect().height ?? 0)
  }, [height])

  const onLayout = (event: LayoutChangeEvent) => {
    height.set(event.nativeEvent.layout.height)
    if (measured.current) return
    measured.current = true
    if (open) animate(1)
  }

  const slack = list?.slack ?? null
  useAnimatedReaction(
    () => ({ height: height.get(), progress: progress.get() }),
    (now, before) => {
      if (slack && before && before.height === now.height) {
        slack.set(slack.get() - now.height * (now.progress - before.progress))
      }
    },
  )
  const frame = useAnimatedStyle(() => ({ height: height.get() * progress.get(), opacity: progress.get() }))

  if (!drawn) return null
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
