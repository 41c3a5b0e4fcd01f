// Opens and closes the bar's menu.
import { useEffect, useRef, useState } from 'react'
import { Platform } from 'react-native'
import { Easing, ReduceMotion, withSpring, withTiming } from '@/platform/motion'
import { haptics } from '@/ui/haptics'
import { startTabProbe } from '@/ui/perf/tabProbe'
import { useStableCallback } from '@/ui/useStableCallback'
import {
  type BarMotion,
  fadeTo,
  MENU_CLOSE_SPRING,
  MENU_OPEN_SPRING,
  PINCH_CLOSE_SPRING,
  PINCH_OPEN_SPRING,
  springTo,
} from './barMotion'
import { ROWS_TOTAL } from './MoreMenu'

const ANDROID = Platform.OS === 'android'
const CLOSING_MS = ANDROID ? 220 : 320

interface MoreMenuState {
  /** "closing" is still on the display. */
  menu: 'shut' | 'open' | 'closing'
  openMenu: () => void
  closeMenu: (immediate?: boolean) => void
  /** Before the next drawing, too. */
  isOpen: () => boolean
}

interface Options {
  motion: BarMotion
  /** The menu's row of the page on show, or -1. */
  activeRow: number
  isSelected: boolean
  reduced: boolean
}

export function useMoreMenu({ motion, activeRow, isSelected, reduced }: Options): MoreMenuState {
  const [menu, setMenu] = useState<MoreMenuState['menu']>('shut')
  const now = useRef(menu)
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined)
  const become = (next: MoreMenuState['menu']) => {
    now.current = next
    setMenu(next)
  }
  useEffect(() => () => clearTimeout(closing.current), [])

  const openMenu = useStableCallback(() => {
    clearTimeout(closing.current)
    startTabProbe('more-open')
    become('open')
    haptics.selection()
    motion.menuRow.set(Math.max(0, activeRow))
    fadeTo(motion.menuCapsuleOn, activeRow >= 0 ? 1 : 0, 80)
    fadeTo(motion.lift, 0, 120)
    fadeTo(motion.press, 0, 160)
    springTo(motion.progress, 1, MENU_OPEN_SPRING, reduced)
    if (ANDROID || reduced) {
      motion.clock.set(1)
      return
    }
    pinch(motion, 0.2, 90, PINCH_OPEN_SPRING)
    motion.clock.set(0)
    motion.clock.set(withTiming(1, { duration: ROWS_TOTAL, easing: Easing.linear }))
  })

  const closeMenu = useStableCallback((immediate = false) => {
    clearTimeout(closing.current)
    if (now.current === 'shut') return
    fadeTo(motion.menuCapsuleOn, 0, 80)
    fadeTo(motion.capsuleOn, isSelected ? 1 : 0, ANDROID ? 160 : 400)
    if (immediate || reduced) {
      motion.progress.set(0)
      become('shut')
      return
    }
    startTabProbe('more-close')
    become('closing')
    springTo(motion.progress, 0, MENU_CLOSE_SPRING, false)
    if (!ANDROID) pinch(motion, 0.18, 80, PINCH_CLOSE_SPRING)
    closing.current = setTimeout(() => become('shut'), CLOSING_MS)
  })
  return { menu, openMenu, closeMenu, isOpen: () => now.current === 'open' }
}

/** The bar draws in its sides for a moment. */
function pinch({ pinch }: BarMotion, by: number, duration: number, back: typeof PINCH_OPEN_SPRING): void {
  const config = { duration, reduceMotion: ReduceMotion.Never }
  pinch.set(
    withTiming(by, config, finished => {
      'worklet'
      if (finished) pinch.set(withSpring(0, back))
    }),
  )
}
