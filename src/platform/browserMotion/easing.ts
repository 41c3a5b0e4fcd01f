// Easing curves, and interpolation between ranges of numbers.

export interface EasingFunction {
  (progress: number): number
  /** The same curve in CSS syntax, for animations that the browser runs itself. */
  css?: string
}

/** A cubic Bézier curve from (0, 0) to (1, 1). `x1` and `x2` must be between 0 and 1. */
function bezier(x1: number, y1: number, x2: number, y2: number): EasingFunction {
  const coordinateAt = (t: number, first: number, second: number) =>
    3 * (1 - t) ** 2 * t * first + 3 * (1 - t) * t ** 2 * second + t ** 3
  const curve = (x: number) => {
    if (x <= 0 || x >= 1) return x
    // Find the `t` for this `x` with a binary search, because `x` increases with `t`.
    let t = 0.5
    for (let step = 0.25; step > 1e-6; step /= 2) t += coordinateAt(t, x1, x2) < x ? step : -step
    return coordinateAt(t, y1, y2)
  }
  return Object.assign(curve, { css: `cubic-bezier(${x1}, ${y1}, ${x2}, ${y2})` })
}

export const Easing = {
  linear: (t: number) => t,
  quad: (t: number) => t ** 2,
  cubic: (t: number) => t ** 3,
  ease: bezier(0.42, 0, 1, 1),
  bezier,
  in: (curve: EasingFunction): EasingFunction => curve,
  out:
    (curve: EasingFunction): EasingFunction =>
    t =>
      1 - curve(1 - t),
  inOut:
    (curve: EasingFunction): EasingFunction =>
    t =>
      t < 0.5 ? curve(2 * t) / 2 : 1 - curve(2 - 2 * t) / 2,
}

/** Maps `value` from one range to the other. With "clamp", the result stays within `outputRange`. */
export function interpolate(
  value: number,
  inputRange: readonly number[],
  outputRange: readonly number[],
  extrapolation: 'extend' | 'clamp' = 'extend',
): number {
  let end = 1
  while (end < inputRange.length - 1 && value > inputRange[end]!) end++
  const width = inputRange[end]! - inputRange[end - 1]!
  let progress = width === 0 ? 0 : (value - inputRange[end - 1]!) / width
  if (extrapolation === 'clamp') progress = Math.min(1, Math.max(0, progress))
  return outputRange[end - 1]! + progress * (outputRange[end]! - outputRange[end - 1]!)
}
