// How much of the screen the viewer's controls and the keyboard leave to the pictures.
import { useEffect, useRef } from 'react'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useKeyboardMotion } from '@/platform/keyboard'
import { useDerivedValue, useSharedValue, withTiming } from '@/platform/motion'
import { motion } from '@/ui/theme/theme'
import type { ClearRoom } from './ViewerPage'

/** Pictures glide to their new place, but not under a finger that is about to paint. */
export function useClearRoom(top: number, bottom: number, glides: boolean): ClearRoom {
  const inset = useSafeAreaInsets().bottom
  const { height } = useKeyboardMotion()
  const upper = useSharedValue(top)
  const lower = useSharedValue(bottom)
  const isOpen = useRef(false)
  useEffect(() => {
    const to = (place: number) =>
      glides && isOpen.current ? withTiming(place, { duration: motion.content }) : place
    upper.set(to(top))
    lower.set(to(bottom))
  }, [top, bottom, glides, upper, lower])
  useEffect(() => {
    // The controls are measured while the screen opens.
    const timer = setTimeout(() => {
      isOpen.current = true
    }, motion.content)
    return () => clearTimeout(timer)
  }, [])
  return {
    top: upper,
    bottom: useDerivedValue(() => lower.get() + Math.min(0, height.get() + inset)),
  }
}
