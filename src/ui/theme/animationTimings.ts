// Timings of all animated controls, adjusted for reduced motion.
// With reduced motion, movements become linear fades of 120 ms, springs jump to their end, and pressed surfaces don't
// shrink.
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
    // Keep this fade, which already replaces the movement. By default, the library would remove the fade, too.
    ...(reduceMotion && { reduceMotion: ReduceMotion.Never }),
  }
}

export function snapTiming(durationMs: number, reduceMotion = false): WithTimingConfig {
  return timing(durationMs, reduceMotion, EASE_SNAP)
}

/** Uses the default easing of the animation library. */
export function defaultEasingTiming(durationMs: number, reduceMotion = false): WithTimingConfig {
  return timing(durationMs, reduceMotion, undefined)
}

export function easeOutTiming(durationMs: number, reduceMotion = false): WithTimingConfig {
  return timing(durationMs, reduceMotion, EASE_OUT)
}
