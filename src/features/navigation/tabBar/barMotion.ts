// The values that move the bar on the display's frame clock, and the springs that they move on.
import {
  Easing,
  ReduceMotion,
  type SharedValue,
  useSharedValue,
  withSpring,
  withTiming,
} from '@/platform/motion'
import { motion as times } from '@/ui/theme/theme'
import type { BarSpring, BarValue } from './gesture'

/** With the library's own mass of 4 the lens would shoot beyond each slot by a fifth of the way. */
const spring = (stiffness: number, damping: number) => ({
  mass: 1,
  stiffness,
  damping: damping * Math.sqrt(stiffness),
  reduceMotion: ReduceMotion.Never,
})
const SPRINGS = { lens: spring(400, 1.72), lift: spring(520, 1.8), stretch: spring(500, 1.4) }
export const MORE_ICON_SPRING = spring(360, 1.72)
export const CAPSULE_SPRING = spring(360, 1.88)
export const MENU_OPEN_SPRING = spring(480, 1.92)
export const MENU_CLOSE_SPRING = spring(560, 1.96)
export const PINCH_OPEN_SPRING = spring(158, 2)
export const PINCH_CLOSE_SPRING = spring(305, 2)

/** What is left of a movement while motion is reduced. */
const REDUCED = { duration: times.reduceMotionFade, reduceMotion: ReduceMotion.Never }
const OUT = Easing.out(Easing.quad)

export interface BarMotion extends Record<BarValue, SharedValue<number>> {
  /** From the closed menu to the open one. */
  progress: SharedValue<number>
  /** How much the menu's coming and going narrows the bar. */
  pinch: SharedValue<number>
  /** By which the menu's rows rise. */
  clock: SharedValue<number>
}

/** The bar begins with its capsule under the page on show. */
export function useBarMotion(center: number, isSelected: boolean): BarMotion {
  return {
    lensX: useSharedValue(0),
    lift: useSharedValue(0),
    stretch: useSharedValue(0),
    press: useSharedValue(0),
    capsuleX: useSharedValue(center),
    capsuleOn: useSharedValue(isSelected ? 1 : 0),
    progress: useSharedValue(0),
    pinch: useSharedValue(0),
    clock: useSharedValue(0),
    menuRow: useSharedValue(0),
    menuCapsuleOn: useSharedValue(0),
  }
}

export function fadeTo(value: SharedValue<number>, to: number, duration: number): void {
  'worklet'
  value.set(withTiming(to, { duration, easing: OUT, reduceMotion: ReduceMotion.Never }))
}

export function springTo(
  value: SharedValue<number>,
  to: number,
  by: ReturnType<typeof spring>,
  reduced: boolean,
): void {
  'worklet'
  value.set(reduced ? withTiming(to, REDUCED) : withSpring(to, by))
}

/** `by` a spring, in so many milliseconds, or at once in none. */
export function moveTo(
  value: SharedValue<number>,
  to: number,
  by: BarSpring | number,
  reduced: boolean,
): void {
  'worklet'
  if (by === 0) value.set(to)
  else if (typeof by === 'number') fadeTo(value, to, by)
  else springTo(value, to, SPRINGS[by], reduced)
}
