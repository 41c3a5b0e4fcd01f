// The animation library follows the phone's setting by itself. The app's own setting wins, in both directions.
import { ReducedMotionConfig, ReduceMotion, useReducedMotion } from '@/platform/motion'
import { useReduceMotion } from './reduceMotion'

export function ApplyReducedMotion() {
  const reduce = useReduceMotion()
  // What the phone said when the app started is what the library goes by.
  if (reduce === useReducedMotion()) return null
  return <ReducedMotionConfig mode={reduce ? ReduceMotion.Always : ReduceMotion.Never} />
}
