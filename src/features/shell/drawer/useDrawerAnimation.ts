// Slides the workspace aside when the drawer opens, and back when it closes. Animations and drags run on the UI thread.
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import {
  cancelAnimation,
  ReduceMotion,
  type SharedValue,
  scheduleOnRN,
  useSharedValue,
  withSpring,
} from '@/platform/motion'
import type { PanGestureOptions } from '@/platform/pan'
import { useIsVisible } from '@/ui/consent/screenVisibility'
import { haptics } from '@/ui/haptics'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'
import { DRAWER_SPRING } from '@/ui/theme/animationTimings'
import { useStableCallback } from '@/ui/useStableCallback'
import { type DrawerActions, tabBarZone } from './drawerActions'
import { isDrawerOpenAfterSwipe, shouldMoveDrawer } from './drawerSwipeRules'

/** Ignores the "reduce motion" setting: without the animation, users couldn't tell where the screen went. */
const SPRING = { ...DRAWER_SPRING, reduceMotion: ReduceMotion.Never }

export function useDrawerAnimation(contentWidth: number, hasDrawer: boolean) {
  /** Whether the drawer is open, as React state. Changes a moment later than the shared value `isOpen`. */
  const [open, setOpen] = useState(false)
  const isOpen = useSharedValue(false)
  /** How far the workspace has moved to the right, in points. */
  const shift = useSharedValue(0)
  /** Number of screens that currently allow a swipe to open the drawer. */
  const swipes = useSharedValue(0)

  if (!hasDrawer && open) setOpen(false)
  const moveWithoutAnimation = useEffectEvent((at: number) => {
    cancelAnimation(shift)
    isOpen.set(open)
    shift.set(open ? at : 0)
  })
  useEffect(() => moveWithoutAnimation(hasDrawer ? contentWidth : 0), [contentWidth, hasDrawer])

  const onToggle = (next: boolean) => {
    haptics.present()
    if (next) dismissSearchKeyboard()
    setOpen(next)
  }
  const animateTo = useStableCallback((next: boolean) => {
    if (!hasDrawer) return
    if (next !== open) onToggle(next)
    isOpen.set(next)
    shift.set(withSpring(next ? contentWidth : 0, SPRING))
  })
  // Disable swipes while something covers the workspace. Otherwise, a finger that has opened a menu with a long press
  // could also drag the drawer below that menu.
  const enabled = useIsVisible() && hasDrawer && contentWidth > 0
  const swipe = useSwipeGesture({ enabled, width: contentWidth, shift, isOpen, swipes, onToggle })
  return { open, shift, swipe, actions: useStableActions(animateTo, swipes) }
}

interface SwipeOptions {
  enabled: boolean
  width: number
  shift: SharedValue<number>
  isOpen: SharedValue<boolean>
  swipes: SharedValue<number>
  onToggle: (open: boolean) => void
}

function useSwipeGesture({
  enabled,
  width,
  shift,
  isOpen,
  swipes,
  onToggle,
}: SwipeOptions): PanGestureOptions {
  const dragStart = useSharedValue(0)
  const settle = (open: boolean, velocity: number) => {
    'worklet'
    shift.set(withSpring(open ? width : 0, { ...SPRING, velocity }))
  }
  return {
    enabled,
    axis: 'x',
    activation: {
      mayBegin: ({ y, byMouse }) => {
        'worklet'
        const zone = tabBarZone.get()
        // A mouse can't open the drawer, because dragging the mouse over a page selects text.
        return (isOpen.get() || (swipes.get() > 0 && !byMouse)) && !(zone > 0 && y > zone)
      },
      isDrag: (dx, dy) => {
        'worklet'
        return shouldMoveDrawer(dx, dy, { canOpen: !isOpen.get(), canClose: isOpen.get() || shift.get() > 1 })
      },
    },
    onStart: () => {
      'worklet'
      dragStart.set(shift.get())
    },
    onMove: travel => {
      'worklet'
      shift.set(Math.min(width, Math.max(0, dragStart.get() + travel)))
    },
    onEnd: (travel, velocity) => {
      'worklet'
      const wasOpen = isOpen.get()
      const next = isDrawerOpenAfterSwipe(wasOpen, travel, velocity)
      isOpen.set(next)
      if (next !== wasOpen) scheduleOnRN(onToggle, next)
      settle(next, velocity)
    },
    onCancel: () => {
      'worklet'
      settle(isOpen.get(), 0)
    },
  }
}

function useStableActions(animateTo: (open: boolean) => void, swipes: SharedValue<number>): DrawerActions {
  // Screens use these functions in effect dependencies, so they must stay the same for the lifetime of the screen.
  return useMemo(() => {
    const close = () => animateTo(false)
    let allowanceCount = 0
    const changeAllowanceCount = (change: number) => {
      allowanceCount += change
      swipes.set(allowanceCount)
    }
    return {
      open: () => animateTo(true),
      close,
      closeThen(navigate) {
        navigate()
        requestAnimationFrame(close)
      },
      allowSwipe() {
        changeAllowanceCount(1)
        return () => changeAllowanceCount(-1)
      },
    }
  }, [animateTo, swipes])
}
