// A smooth curve through points that doesn't overshoot between them (monotone cubic interpolation by Fritsch and
// Carlson).

export type Point = readonly [x: number, y: number]

const MIN_INTERVAL_WIDTH = 0.000001

export class Curve {
  readonly xs: readonly number[]
  readonly ys: readonly number[]
  /** The slope at each point. */
  readonly ms: readonly number[]

  /** The x values of the points must increase. */
  constructor(points: readonly Point[]) {
    this.xs = points.map(([x]) => x)
    this.ys = points.map(([, y]) => y)
    this.ms = tangents(this.xs, this.ys)
  }

  get firstX(): number {
    return this.xs[0] ?? 0
  }

  get lastX(): number {
    return this.xs.at(-1) ?? 0
  }

  /** Returns the curve's y value at `x`. */
  at(x: number): number {
    const { xs, ys, ms } = this
    if (xs.length < 2 || x <= this.firstX) return ys[0] ?? 0
    if (x >= this.lastX) return ys.at(-1) ?? 0
    const i = findInterval(xs, x)
    const h = intervalWidth(xs, i)
    const t = (x - xs[i]!) / h
    const t2 = t * t
    const t3 = t2 * t
    return (
      (2 * t3 - 3 * t2 + 1) * ys[i]! +
      (t3 - 2 * t2 + t) * h * ms[i]! +
      (-2 * t3 + 3 * t2) * ys[i + 1]! +
      (t3 - t2) * h * ms[i + 1]!
    )
  }

  /** Returns SVG path data with a point at least every `stepPx` pixels. */
  path(stepPx = 2): string {
    const { firstX, lastX } = this
    if (this.xs.length < 2) return this.xs.length ? `M${firstX} ${this.ys[0]}` : ''
    const segments = Math.max(1, Math.ceil((lastX - firstX) / stepPx))
    let data = ''
    for (let j = 0; j <= segments; j++) {
      const x = firstX + ((lastX - firstX) * j) / segments
      data += `${j === 0 ? 'M' : 'L'}${x.toFixed(2)} ${this.at(x).toFixed(2)}`
    }
    return data
  }
}

/**
 * Returns the index of the last interval that begins at or before `x`. A binary search, because this is called for
 * every column of a chart.
 */
function findInterval(xs: readonly number[], x: number): number {
  let low = 0
  let high = xs.length - 2
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if (xs[middle]! <= x) low = middle
    else high = middle - 1
  }
  return low
}

function intervalWidth(xs: readonly number[], i: number): number {
  return Math.max(xs[i + 1]! - xs[i]!, MIN_INTERVAL_WIDTH)
}

function tangents(xs: readonly number[], ys: readonly number[]): number[] {
  const last = xs.length - 1
  if (last < 1) return xs.map(() => 0)
  const secants = Array.from({ length: last }, (_, i) => (ys[i + 1]! - ys[i]!) / intervalWidth(xs, i))
  const slopes = xs.map((_, i) => {
    const before = secants[i - 1]
    const after = secants[i]
    if (before === undefined || after === undefined) return before ?? after ?? 0
    return before * after <= 0 ? 0 : (before + after) / 2
  })
  secants.forEach((secant, i) => {
    if (secant === 0) {
      slopes[i] = 0
      slopes[i + 1] = 0
      return
    }
    const alpha = slopes[i]! / secant
    const beta = slopes[i + 1]! / secant
    const steepness = Math.hypot(alpha, beta)
    if (steepness <= 3) return
    slopes[i] = (3 / steepness) * alpha * secant
    slopes[i + 1] = (3 / steepness) * beta * secant
  })
  return slopes
}
