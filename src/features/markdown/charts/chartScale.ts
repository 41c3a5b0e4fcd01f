// Selects readable limits and steps for a value axis, and formats its numbers.

const STEPS = [1, 2, 2.5, 5, 10]
const MAX_INTERVALS = 12

export class Scale {
  readonly min: number
  readonly max: number
  readonly step: number

  constructor(min: number, max: number, step: number) {
    this.min = min
    this.max = max
    this.step = step
  }

  /** Creates a scale with a few round steps that covers all finite values, and zero if `includeZero` is set. */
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
    const intervals = Math.min(MAX_INTERVALS, Math.round((this.max - this.min) / this.step))
    return Array.from({ length: intervals + 1 }, (_, i) => this.min + this.step * i)
  }

  /** Position of a value on the scale: 0 for the maximum, at the top, and 1 for the minimum. */
  depth(axisValue: number): number {
    return (this.max - axisValue) / (this.max - this.min)
  }

  /**
   * Formats a tick with enough decimals to distinguish it from the next one. Otherwise both might be labeled "12.3K".
   */
  label(tickValue: number): string {
    const { unit, suffix } = unitFor(tickValue)
    return formatForStep(tickValue / unit, this.step / unit) + suffix
  }
}

const UNITS = [
  { from: 1e9, unit: 1e9, suffix: 'B' },
  { from: 1e6, unit: 1e6, suffix: 'M' },
  { from: 1e4, unit: 1e3, suffix: 'K' },
]
const NO_UNIT = { unit: 1, suffix: '' }

const unitFor = (value: number) => UNITS.find(({ from }) => Math.abs(value) >= from) ?? NO_UNIT

/** Formats a number for a small label. `stepBetweenValues` determines the number of decimals. */
export function compact(numberToFormat: number, stepBetweenValues: number): string {
  const { unit, suffix } = unitFor(numberToFormat)
  return formatForStep(numberToFormat / unit, unit > 1 ? 0.1 : stepBetweenValues) + suffix
}

/** Formats a number that isn't on an axis. Small numbers keep two significant digits, so that 0.04 isn't shown as 0. */
export function formatCompactNumber(value: number): string {
  const size = Math.abs(value)
  return compact(value, size > 0 && size < 1 ? 10 ** (Math.floor(Math.log10(size)) - 1) : 0.1)
}

/** Rounds to a whole number, unless the result would incorrectly be 0 or 100: 99.95 isn't shown as 100%. */
export function formatPercent(percent: number): string {
  for (let digits = 0; digits <= 3; digits++) {
    const text = percent.toFixed(digits)
    if (Number(text) !== 0 && Number(text) !== 100) return `${text}%`
  }
  return `${Math.round(percent)}%`
}

const MAX_DECIMALS = 9

function formatForStep(value: number, step: number): string {
  for (let digits = 0; digits <= MAX_DECIMALS; digits++) {
    const scaled = Math.abs(step) * 10 ** digits
    if (scaled > 0.5 && Math.abs(scaled - Math.round(scaled)) < 1e-6) return trimZeros(value.toFixed(digits))
  }
  return String(Number(value.toPrecision(3)))
}

function trimZeros(text: string): string {
  if (Number(text) === 0) return '0'
  return text.includes('.') ? text.replace(/\.?0+$/, '') : text
}
