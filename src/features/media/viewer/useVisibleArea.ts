// Returns the area of the screen that the viewer's controls and the keyboard leave free for images.
import { type RefObject, useEffect, useRef } from 'react'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useKeyboardAnimation } from '@/platform/keyboard'
import { type SharedValue, useDerivedValue, useSharedValue, withTiming } from '@/platform/motion'
import { motion } from '@/ui/theme/theme'
import type { VisibleScreenArea } from './imagePlacement'

export type AnimatedVisibleScreenArea = Readonly<Record<keyof VisibleScreenArea, SharedValue<number>>>

/**
 * The edges of the area. Changes are animated, except while the user is painting, because the image must not move under
 * the finger.
 */
export function useVisibleArea(
  { top, bottom, left, right }: VisibleScreenArea,
  isAnimated: boolean,
): AnimatedVisibleScreenArea {
  const inset = useSafeAreaInsets().bottom
  const { height } = useKeyboardAnimation()
  const hasOpened = useRef(false)
  const bottomEdge = useAnimatedEdge(bottom, isAnimated, hasOpened)
  const area = {
    top: useAnimatedEdge(top, isAnimated, hasOpened),
    bottom: useDerivedValue(() => bottomEdge.get() + Math.min(0, height.get() + inset)),
    left: useAnimatedEdge(left, isAnimated, hasOpened),
    right: useAnimatedEdge(right, isAnimated, hasOpened),
  }
  useEffect(() => {
    // The controls are measured while the screen opens. Don't animate these first changes.
    const timer = setTimeout(() => {
      hasOpened.current = true
    }, motion.content)
    return () => clearTimeout(timer)
  }, [])
  return area
}

function useAnimatedEdge(
  position: number,
  isAnimated: boolean,
  hasOpened: RefObject<boolean>,
): SharedValue<number> {
  const edge = useSharedValue(position)
  useEffect(() => {
    edge.set(isAnimated && hasOpened.current ? withTiming(position, { duration: motion.content }) : position)
  }, [position, isAnimated, hasOpened, edge])
  return edge
}
