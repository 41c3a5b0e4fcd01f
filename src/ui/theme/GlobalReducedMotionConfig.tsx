// Applies the app's own motion setting to the animation library, which otherwise follows the phone's setting.
import { ReducedMotionConfig, ReduceMotion, useReducedMotion } from '@/platform/motion'
import { useReduceMotion } from './reduceMotion'

export function GlobalReducedMotionConfig() {
  const reduce = useReduceMotion()
  // Nothing to do if both settings are equal. `useReducedMotion` returns the phone's setting from the time when the app
  // started.
  if (reduce === useReducedMotion()) return null
  return <ReducedMotionConfig mode={reduce ? ReduceMotion.Always : ReduceMotion.Never} />
}
