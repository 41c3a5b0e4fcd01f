// Picks readable ends and steps for a value axis, and writes its numbers short.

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
    const intervals = Math.min(MAX_INTERVALS, Math.round((this.max - this.min) / this.step))
    return Array.from({ length: intervals + 1 }, (_, i) => this.min + this.step * i)
  }

  /** How far below the top a value lies: 0 at the greatest, 1 at the least, beyond them outside the scale. */
  depth(value: number): number {
    return (this.max - value) / (this.max - this.min)
  }

  /** With as many decimals as tell it from its neighbours: "12.3K" beside "12.3K" says nothing. */
  label(value: number): string {
    const { unit, suffix } = unitFor(value)
    return formatForStep(value / unit, this.step / unit) + suffix
  }
}

const UNITS = [
  { from: 1e9, unit: 1e9, suffix: 'B' },
  { from: 1e6, unit: 1e6, suffix: 'M' },
  { from: 1e4, unit: 1e3, suffix: 'K' },
]
const NO_UNIT = { unit: 1, suffix: '' }

const unitFor = (value: number) => UNITS.find(({ from }) => Math.abs(value) >= from) ?? NO_UNIT

/** A number for a small label, with as many decimals as steps of that size need. */
export function compact(numberToShorten: number, step: number): string {
  const { unit, suffix } = unitFor(numberToShorten)
  return formatForStep(numberToShorten / unit, unit > 1 ? 0.1 : step) + suffix
}

/** A figure that stands alone. A small one keeps two digits: 0.04 is not 0. */
export function formatCompactNumber(value: number): string {
  const size = Math.abs(value)
  return compact(value, size > 0 && size < 1 ? 10 ** (Math.floor(Math.log10(size)) - 1) : 0.1)
}

/** In whole numbers, unless that would make none or all of what isn't: 99.95 is not 100. */
export function formatPercent(value: number): string {
  for (let digits = 0; digits <= 3; digits++) {
    const text = value.toFixed(digits)
    if (Number(text) !== 0 && Number(text) !== 100) return `${text}%`
  }
  return `${Math.round(value)}%`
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
