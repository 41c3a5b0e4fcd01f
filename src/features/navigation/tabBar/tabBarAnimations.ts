// The animated values of the tab bar, which change on the UI thread, and their springs.
import {
  Easing,
  ReduceMotion,
  type SharedValue,
  useSharedValue,
  withSpring,
  withTiming,
} from '@/platform/motion'
import { motion as durations } from '@/ui/theme/theme'
import type { TabBarAnimatedValueName, TabBarSpringName } from './tabBarGestureState'

/**
 * With a `damping` of 2, the value reaches its target as fast as possible without overshooting it. The mass is 1: with
 * the animation library's default of 4, the lens would overshoot each slot by a fifth of the distance.
 */
const createSpring = (stiffness: number, dampingFactor: number) => ({
  mass: 1,
  stiffness,
  damping: dampingFactor * Math.sqrt(stiffness),
  reduceMotion: ReduceMotion.Never,
})
const SPRINGS = {
  lens: createSpring(400, 1.72),
  lift: createSpring(520, 1.8),
  stretch: createSpring(500, 1.4),
}
export const MORE_ICON_SPRING = createSpring(360, 1.72)
export const CAPSULE_SPRING = createSpring(360, 1.88)
export const MENU_OPEN_SPRING = createSpring(480, 1.92)
export const MENU_CLOSE_SPRING = createSpring(560, 1.96)
export const PINCH_OPEN_SPRING = createSpring(158, 2)
export const PINCH_CLOSE_SPRING = createSpring(305, 2)

/** Replaces the springs if the user prefers reduced motion. */
const REDUCED_MOTION_TIMING = { duration: durations.reduceMotionFade, reduceMotion: ReduceMotion.Never }
const EASE_OUT = Easing.out(Easing.quad)

export interface TabBarAnimationValues extends Record<TabBarAnimatedValueName, SharedValue<number>> {
  /** 0 while the menu is closed, 1 while it is open. */
  progress: SharedValue<number>
  /** How much narrower the bar is for a moment while the menu opens or closes. */
  pinch: SharedValue<number>
  /** Progress of the animation in which the menu's rows rise, from 0 to 1. */
  clock: SharedValue<number>
}

/** Initially, the capsule (the highlight behind the selected tab) is at the slot of the current page. */
export function useTabBarAnimationValues(
  initialCapsuleCenter: number,
  isTabSelected: boolean,
): TabBarAnimationValues {
  return {
    lensX: useSharedValue(0),
    lift: useSharedValue(0),
    stretch: useSharedValue(0),
    press: useSharedValue(0),
    capsuleX: useSharedValue(initialCapsuleCenter),
    capsuleOn: useSharedValue(isTabSelected ? 1 : 0),
    progress: useSharedValue(0),
    pinch: useSharedValue(0),
    clock: useSharedValue(0),
    menuRow: useSharedValue(0),
    menuCapsuleOn: useSharedValue(0),
  }
}

export function animateWithTiming(value: SharedValue<number>, targetValue: number, durationMs: number): void {
  'worklet'
  value.set(
    withTiming(targetValue, { duration: durationMs, easing: EASE_OUT, reduceMotion: ReduceMotion.Never }),
  )
}

export function animateWithSpring(
  value: SharedValue<number>,
  targetValue: number,
  spring: ReturnType<typeof createSpring>,
  reduceMotion: boolean,
): void {
  'worklet'
  value.set(reduceMotion ? withTiming(targetValue, REDUCED_MOTION_TIMING) : withSpring(targetValue, spring))
}

/** Moves a value with a named spring, or within the given number of milliseconds. 0 sets the value immediately. */
export function animateBarValue(
  value: SharedValue<number>,
  targetValue: number,
  springOrDurationMs: TabBarSpringName | number,
  reduceMotion: boolean,
): void {
  'worklet'
  if (springOrDurationMs === 0) value.set(targetValue)
  else if (typeof springOrDurationMs === 'number') animateWithTiming(value, targetValue, springOrDurationMs)
  else animateWithSpring(value, targetValue, SPRINGS[springOrDurationMs], reduceMotion)
}
