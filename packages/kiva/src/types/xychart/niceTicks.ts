// Calculates round steps between the ticks of an axis: 1, 2 or 5 times a power of ten.
import { clampToRange } from '../../reading/config.ts'

/**
 * Converts between values and numbers of steps. Steps below 1 are calculated by division, because 3 / 10 is exactly
 * 0.3, but 3 * 0.1 isn't.
 */
export interface AxisTickStep {
  toSteps(value: number): number
  toValue(steps: number): number
}

const MAX_TICKS = 100

export function niceStep(valueRange: number, tickCount: number): AxisTickStep {
  const raw = valueRange / Math.max(tickCount, 1)
  const exponent = Math.floor(Math.log10(raw))
  const leadingDigits = raw / 10 ** exponent
  const nice = leadingDigits >= 7.07 ? 10 : leadingDigits >= 3.16 ? 5 : leadingDigits >= 1.41 ? 2 : 1
  if (exponent < 0) {
    const divisor = 10 ** -exponent / nice
    return { toSteps: value => value * divisor, toValue: steps => steps / divisor }
  }
  const size = nice * 10 ** exponent
  return { toSteps: value => value / size, toValue: steps => steps * size }
}

/** Returns all multiples of the step inside the range. */
export function niceTicks(low: number, high: number, step: AxisTickStep): number[] {
  let first = Math.round(step.toSteps(low))
  if (step.toValue(first) < low) first++
  let last = Math.round(step.toSteps(high))
  if (step.toValue(last) > high) last--
  const ticks: number[] = []
  for (let at = first; at <= last && ticks.length < MAX_TICKS; at++) ticks.push(step.toValue(at))
  return ticks
}

/** Returns how many ticks fit on an axis. `minTickDistance` is the minimum distance between two ticks. */
export function maxTickCount(axisLength: number, minTickDistance: number): number {
  return clampToRange(Math.floor(axisLength / minTickDistance), 2, 10)
}
