// Picks readable ends and steps for a value axis, and writes its numbers short.

const STEPS = [1, 2, 2.5, 5, 10]
const MOST_INTERVALS = 12

export class Scale {
  readonly min: number
  readonly max: number
  readonly step: number

  constructor(min: number, max: number, step: number) {
    this.min = min
    this.max = max
    this.step = step
  }

  /** A scale of a few round steps that holds all finite values, and zero when asked for. */
  static nice(values: readonly number[], includeZero: boolean): Scale {
    const finite = values.filter(Number.isFinite)
    if (includeZero) finite.push(0)
    const low = finite.length ? finite.reduce((a, b) => Math.min(a, b)) : 0
    const high = finite.length ? finite.reduce((a, b) => Math.max(a, b)) : 1
    const raw = (high - low || Math.abs(high) || 1) / 4
    const magnitude = 10 ** Math.floor(Math.log10(raw))
    const step = (STEPS.find(factor => factor * magnitude >= raw) ?? 10) * magnitude
    const min = Math.floor(low / step) * step
    const max = Math.ceil(high / step) * step
    return new Scale(min, max > min ? max : min + step, step)
  }

  ticks(): number[] {
    const intervals = Math.min(MOST_INTERVALS, Math.round((this.max - this.min) / this.step))
    return Array.from({ length: intervals + 1 }, (_, i) => this.min + this.step * i)
  }

  /** How far below the top a value lies: 0 at the greatest, 1 at the least, beyond them outside the scale. */
  depth(value: number): number {
    return (this.max - value) / (this.max - this.min)
  }

  label(value: number): string {
    return compact(value, this.step)
  }
}

const SUFFIXES = [
  [1e9, 1e9, 'B'],
  [1e6, 1e6, 'M'],
  [1e4, 1e3, 'K'],
] as const

/** A number for a small label, with as many decimals as steps of that size need. */
export function compact(value: number, step: number): string {
  for (const [from, unit, suffix] of SUFFIXES) {
    if (Math.abs(value) >= from) return withoutZeros((value / unit).toFixed(1)) + suffix
  }
  return withoutZeros(value.toFixed(decimalsOf(step)))
}

function decimalsOf(step: number): number {
  const decimals = [0, 1, 2, 3].find(digits => {
    const scaled = Math.abs(step) * 10 ** digits
    return Math.abs(scaled - Math.round(scaled)) < 1e-6
  })
  return decimals ?? 4
}

function withoutZeros(text: string): string {
  return text.includes('.') ? text.replace(/\.?0+$/, '') : text
}
