// How much of the screen the viewer's controls and the keyboard leave to the pictures.
import { type RefObject, useEffect, useRef } from 'react'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useKeyboardMotion } from '@/platform/keyboard'
import { type SharedValue, useDerivedValue, useSharedValue, withTiming } from '@/platform/motion'
import { motion } from '@/ui/theme/theme'
import type { ClearRoom } from './placement'

export type GlidingRoom = Readonly<Record<keyof ClearRoom, SharedValue<number>>>

/** Pictures glide to their new place, but not under a finger that is about to paint. */
export function useClearRoom({ top, bottom, left, right }: ClearRoom, glides: boolean): GlidingRoom {
  const inset = useSafeAreaInsets().bottom
  const { height } = useKeyboardMotion()
  const isOpen = useRef(false)
  const lower = useEdge(bottom, glides, isOpen)
  const room = {
    top: useEdge(top, glides, isOpen),
    bottom: useDerivedValue(() => lower.get() + Math.min(0, height.get() + inset)),
    left: useEdge(left, glides, isOpen),
    right: useEdge(right, glides, isOpen),
  }
  useEffect(() => {
    // The controls are measured while the screen opens.
    const timer = setTimeout(() => {
      isOpen.current = true
    }, motion.content)
    return () => clearTimeout(timer)
  }, [])
  return room
}

function useEdge(place: number, glides: boolean, isOpen: RefObject<boolean>): SharedValue<number> {
  const edge = useSharedValue(place)
  useEffect(() => {
    edge.set(glides && isOpen.current ? withTiming(place, { duration: motion.content }) : place)
  }, [place, glides, isOpen, edge])
  return edge
}
