// Opens and closes the tab bar's menu.
import { useEffect, useRef, useState } from 'react'
import { Platform } from 'react-native'
import { Easing, ReduceMotion, withSpring, withTiming } from '@/platform/motion'
import { haptics } from '@/ui/haptics'
import { startTabProbe } from '@/ui/perf/tabSwitchTimingProbe'
import { useStableCallback } from '@/ui/useStableCallback'
import { ROWS_TOTAL } from './MoreMenu'
import {
  animateWithSpring,
  animateWithTiming,
  MENU_CLOSE_SPRING,
  MENU_OPEN_SPRING,
  PINCH_CLOSE_SPRING,
  PINCH_OPEN_SPRING,
  type TabBarAnimationValues,
} from './tabBarAnimations'

const IS_ANDROID = Platform.OS === 'android'
/**
 * Time that the menu stays "closing" before a timer makes it "shut". The timer doesn't watch the
 * closing spring, so a slower spring needs a longer time here.
 */
const CLOSE_ANIMATION_MS = IS_ANDROID ? 220 : 320

interface MoreMenuState {
  /** "closing" while the closing animation is running. */
  menu: 'shut' | 'open' | 'closing'
  openMenu: () => void
  closeMenu: (immediate?: boolean) => void
  /** Whether the menu is open. The result is up to date even before the next render. */
  isOpen: () => boolean
}

interface MoreMenuOptions {
  motion: TabBarAnimationValues
  /** Index of the current page's row in the menu, or -1. */
  activeRow: number
  /** Whether a slot of the tab bar is selected. */
  isSelected: boolean
  reduceMotion: boolean
}

export function useMoreMenu({ motion, activeRow, isSelected, reduceMotion }: MoreMenuOptions): MoreMenuState {
  const [menu, setMenu] = useState<MoreMenuState['menu']>('shut')
  // Copy of the state that is current before React renders again. It stays in step only if the
  // state is set through changeMenu.
  const menuRef = useRef(menu)
  const closeTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const changeMenu = (next: MoreMenuState['menu']) => {
    menuRef.current = next
    setMenu(next)
  }
  useEffect(() => () => clearTimeout(closeTimer.current), [])

  const openMenu = useStableCallback(() => {
    // If the menu reopens while it is closing, the timer left from closing would otherwise shut it
    // again.
    clearTimeout(closeTimer.current)
    startTabProbe('more-open')
    changeMenu('open')
    haptics.selection()
    // Without an active row (-1), the capsule is put at row 0 but faded out by the next line.
    motion.menuRow.set(Math.max(0, activeRow))
    animateWithTiming(motion.menuCapsuleOn, activeRow >= 0 ? 1 : 0, 80)
    animateWithTiming(motion.lift, 0, 120)
    animateWithTiming(motion.press, 0, 160)
    animateWithSpring(motion.progress, 1, MENU_OPEN_SPRING, reduceMotion)
    if (IS_ANDROID || reduceMotion) {
      motion.clock.set(1)
      return
    }
    pinchBar(motion, 0.2, 90, PINCH_OPEN_SPRING)
    // The clock still stands at 1 after an earlier opening, and timing starts from the current
    // value. Without this reset, it would have no distance to run.
    motion.clock.set(0)
    motion.clock.set(withTiming(1, { duration: ROWS_TOTAL, easing: Easing.linear }))
  })

  const closeMenu = useStableCallback((immediate = false) => {
    clearTimeout(closeTimer.current)
    // A menu that is already closing gets past this check: the call starts its timer again or,
    // with immediate, shuts it at once.
    if (menuRef.current === 'shut') return
    animateWithTiming(motion.menuCapsuleOn, 0, 80)
    animateWithTiming(motion.capsuleOn, isSelected ? 1 : 0, IS_ANDROID ? 160 : 400)
    if (immediate || reduceMotion) {
      motion.progress.set(0)
      changeMenu('shut')
      return
    }
    startTabProbe('more-close')
    changeMenu('closing')
    animateWithSpring(motion.progress, 0, MENU_CLOSE_SPRING, false)
    if (!IS_ANDROID) pinchBar(motion, 0.18, 80, PINCH_CLOSE_SPRING)
    closeTimer.current = setTimeout(() => changeMenu('shut'), CLOSE_ANIMATION_MS)
  })
  return { menu, openMenu, closeMenu, isOpen: () => menuRef.current === 'open' }
}

/** Narrows the bar for a moment. */
function pinchBar(
  { pinch }: TabBarAnimationValues,
  amount: number,
  duration: number,
  returnSpring: typeof PINCH_OPEN_SPRING,
): void {
  // The pinch ignores the system's reduced-motion setting here, because both callers already skip
  // it when reduceMotion is set.
  const config = { duration, reduceMotion: ReduceMotion.Never }
  pinch.set(
    withTiming(amount, config, finished => {
      'worklet'
      // An interrupted narrowing must not start the return spring, which would replace the
      // animation that interrupted it.
      if (finished) pinch.set(withSpring(0, returnSpring))
    }),
  )
}
