// Timings of every animated control, with the rule for reduced motion applied.
// Reduced: movement becomes a linear fade of 120 ms, springs jump to their end, pressed surfaces don't shrink.
import { Easing, ReduceMotion, type WithTimingConfig } from '@/platform/motion'
import { motion } from './designTokens'

export {
  isReduceMotionEnabled,
  setReduceMotionPreference,
  syncSystemReduceMotion,
  useReduceMotion,
  useReduceMotionPreference,
} from './reduceMotion'
export { motion }

type EasingChoice = WithTimingConfig['easing']

const bezier = ([x1, y1, x2, y2]: readonly [number, number, number, number]): EasingChoice =>
  Easing.bezier?.(x1, y1, x2, y2)

export const EASE_SNAP = bezier(motion.snap)
export const EASE_OUT = bezier(motion.easeOut)

export const SHEET_SPRING = motion.sheetSpring
export const DRAWER_SPRING = motion.drawerSpring

export function resolveMotionDuration(durationMs: number, reduceMotion: boolean): number {
  return reduceMotion ? motion.reduceMotionFade : durationMs
}

function timing(duration: number, reduceMotion: boolean, easing: EasingChoice): WithTimingConfig {
  const chosen = reduceMotion ? Easing.linear : easing
  return {
    duration: resolveMotionDuration(duration, reduceMotion),
    ...(chosen && { easing: chosen }),
    // The fade is the reduced motion; left to itself the library would drop it too.
    ...(reduceMotion && { reduceMotion: ReduceMotion.Never }),
  }
}

export function snapTiming(durationMs: number, reduceMotion = false): WithTimingConfig {
  return timing(durationMs, reduceMotion, EASE_SNAP)
}

/** On the curve that values take by themselves. */
export function defaultEasingTiming(durationMs: number, reduceMotion = false): WithTimingConfig {
  return timing(durationMs, reduceMotion, undefined)
}

export function easeOutTiming(durationMs: number, reduceMotion = false): WithTimingConfig {
  return timing(durationMs, reduceMotion, EASE_OUT)
}
