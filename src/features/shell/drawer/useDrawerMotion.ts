// Moves the workspace aside and back: by what screens ask for, by a finger, and at once when its width changes.
// Following the finger and the springs never wait for the app's event loop; only the change between open and
// closed crosses over.
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import {
  cancelAnimation,
  ReduceMotion,
  type SharedValue,
  scheduleOnRN,
  useSharedValue,
  withSpring,
} from '@/platform/motion'
import type { Pan } from '@/platform/pan'
import { useInSight } from '@/ui/consent/layers'
import { haptics } from '@/ui/haptics'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'
import { DRAWER_SPRING } from '@/ui/theme/motion'
import { useStableCallback } from '@/ui/useStableCallback'
import { type DrawerActions, tabBarZone } from './drawerActions'
import { movesDrawer, opensAfterRelease } from './swipeRules'

/** The drawer moves even with reduced motion: without it nobody could tell where the screen went. */
const SPRING = { ...DRAWER_SPRING, reduceMotion: ReduceMotion.Never }

export function useDrawerMotion(width: number, hasDrawer: boolean) {
  /** As screens know it: a moment behind `isOpen`, which names where the drawer is heading. */
  const [open, setOpen] = useState(false)
  const isOpen = useSharedValue(false)
  const shift = useSharedValue(0)
  const swipes = useSharedValue(0)

  if (!hasDrawer && open) setOpen(false)
  const place = useEffectEvent((at: number) => {
    cancelAnimation(shift)
    isOpen.set(open)
    shift.set(open ? at : 0)
  })
  useEffect(() => place(hasDrawer ? width : 0), [width, hasDrawer])

  const toggled = (next: boolean) => {
    haptics.present()
    if (next) dismissSearchKeyboard()
    setOpen(next)
  }
  const goTo = useStableCallback((next: boolean) => {
    if (!hasDrawer) return
    if (next !== open) toggled(next)
    isOpen.set(next)
    shift.set(withSpring(next ? width : 0, SPRING))
  })
  // A finger that has opened a menu by resting on something drags nothing below that.
  const enabled = useInSight() && hasDrawer && width > 0
  const swipe = useSwipe({ enabled, width, shift, isOpen, swipes, toggled })
  return { open, shift, swipe, actions: useActions(goTo, swipes) }
}

interface SwipeOptions {
  enabled: boolean
  width: number
  shift: SharedValue<number>
  isOpen: SharedValue<boolean>
  swipes: SharedValue<number>
  toggled: (open: boolean) => void
}

function useSwipe({ enabled, width, shift, isOpen, swipes, toggled }: SwipeOptions): Pan {
  const dragStart = useSharedValue(0)
  const settle = (open: boolean, velocity: number) => {
    'worklet'
    shift.set(withSpring(open ? width : 0, { ...SPRING, velocity }))
  }
  return {
    enabled,
    axis: 'x',
    begins: {
      mayBegin: ({ y, byMouse }) => {
        'worklet'
        const zone = tabBarZone.get()
        // A mouse that is dragged over a page selects its text.
        return (isOpen.get() || (swipes.get() > 0 && !byMouse)) && !(zone > 0 && y > zone)
      },
      isDrag: (dx, dy) => {
        'worklet'
        return movesDrawer(dx, dy, { opens: !isOpen.get(), closes: isOpen.get() || shift.get() > 1 })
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
      const was = isOpen.get()
      const next = opensAfterRelease(was, travel, velocity)
      isOpen.set(next)
      if (next !== was) scheduleOnRN(toggled, next)
      settle(next, velocity)
    },
    onLost: () => {
      'worklet'
      settle(isOpen.get(), 0)
    },
  }
}

function useActions(goTo: (open: boolean) => void, swipes: SharedValue<number>): DrawerActions {
  // Screens keep these for their whole life; the effects that depend on them must not run again.
  return useMemo(() => {
    const close = () => goTo(false)
    let allowing = 0
    const count = (change: number) => {
      allowing += change
      swipes.set(allowing)
    }
    return {
      open: () => goTo(true),
      close,
      closeThen(navigate) {
        navigate()
        requestAnimationFrame(close)
      },
      allowSwipe() {
        count(1)
        return () => count(-1)
      },
    }
  }, [goTo, swipes])
}
