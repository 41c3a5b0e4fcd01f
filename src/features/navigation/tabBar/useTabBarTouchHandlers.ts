// Passes touch and timer events to the tab bar's state machine and applies the effects that it returns. Runs on the UI
// thread, so that the lens follows the finger even while the app is busy.
import { type SharedValue, scheduleOnRN, useAnimatedReaction, useSharedValue } from '@/platform/motion'
import type { SingleTouchHandlers } from '@/platform/singleTouchArea'
import {
  animateBarValue,
  animateWithSpring,
  animateWithTiming,
  CAPSULE_SPRING,
  type TabBarAnimationValues,
} from './tabBarAnimations'
import {
  getNextGesture,
  IDLE_TAB_GESTURE,
  nextTimerDueTime,
  type TabBarEffect,
  type TabBarSnapshot,
  type TabTouchEvent,
} from './tabBarGestureState'

export type TabGestureEventName = Extract<TabBarEffect, { event: string }>['event']

const LENS_DOWN_THRESHOLD = 0.05

export function useTabBarTouchHandlers(
  motion: TabBarAnimationValues,
  snapshot: SharedValue<TabBarSnapshot>,
  reduceMotion: boolean,
  /** Number of chosen tabs that the app has ignored. */
  rejectedTabCount: SharedValue<number>,
  onEvent: (eventName: TabGestureEventName, index: number) => void,
): SingleTouchHandlers {
  const gesture = useSharedValue(IDLE_TAB_GESTURE)
  const nextTimer = useSharedValue(Number.POSITIVE_INFINITY)

  const dispatch = (event: TabTouchEvent) => {
    'worklet'
    const update = getNextGesture(gesture.get(), event, snapshot.get())
    gesture.set(update.gesture)
    for (const effect of update.effects) {
      if ('event' in effect) scheduleOnRN(onEvent, effect.event, effect.index)
      else if (!reduceMotion || effect.value !== 'stretch')
        animateBarValue(motion[effect.value], effect.to, effect.by, reduceMotion)
    }
    nextTimer.set(nextTimerDueTime(update.gesture))
  }
  useAnimatedReaction(
    () => nextTimer.get(),
    due => {
      if (due === Number.POSITIVE_INFINITY) return
      const fireTimer = () => {
        'worklet'
        // Send the event only if this is still the next due time. The state may have changed since the timer was
        // started.
        if (nextTimer.get() === due) dispatch({ kind: 'time', at: Math.max(due, performance.now()) })
      }
      // A busy browser delivers touch events late, but before the next frame. Wait for that frame, so that a short tap
      // doesn't count as a long press.
      setTimeout(() => requestAnimationFrame(fireTimer), Math.max(0, due - performance.now()))
    },
  )
  useAnimatedReaction(
    () => rejectedTabCount.get(),
    (count, before) => {
      if (before !== null && count !== before) dispatch({ kind: 'rejected', at: performance.now() })
    },
  )
  // Moves the capsule (the highlight behind the selected tab) to the slot of the current page, unless the lens is in use.
  // The first run compares with the capsule's actual position, because the page may already have changed.
  useAnimatedReaction(
    () => snapshot.get().geo.centers[snapshot.get().selected] ?? -1,
    (center, before) => {
      const { mode, due } = gesture.get()
      const isThere = (before ?? motion.capsuleX.get()) === center
      if (isThere || mode === 'lens' || due.settle !== Number.POSITIVE_INFINITY) return
      if (center >= 0) animateWithSpring(motion.capsuleX, center, CAPSULE_SPRING, reduceMotion)
      animateWithTiming(motion.capsuleOn, center < 0 ? 0 : 1, center < 0 ? 120 : 160)
    },
  )

  return {
    onDown: (x, y) => {
      'worklet'
      const lensIsDown = motion.lift.get() < LENS_DOWN_THRESHOLD
      dispatch({ kind: 'down', x: x - snapshot.get().geo.left, y, at: performance.now(), lensIsDown })
    },
    onMove: (x, y) => {
      'worklet'
      const lensIsDown = motion.lift.get() < LENS_DOWN_THRESHOLD
      dispatch({ kind: 'move', x: x - snapshot.get().geo.left, y, at: performance.now(), lensIsDown })
    },
    onUp: (x, y) => {
      'worklet'
      dispatch({ kind: 'up', x: x - snapshot.get().geo.left, y, at: performance.now() })
    },
    onCancel: () => {
      'worklet'
      dispatch({ kind: 'lost', at: performance.now() })
    },
  }
}
