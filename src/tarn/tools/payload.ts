// Reads what agents and the desktop put into an activity. Nothing there is certain: a value of the wrong
// type counts as absent, and a text only when it says something.
export type PayloadRecord = Readonly<Record<string, unknown>>

const EMPTY: PayloadRecord = Object.freeze({})

export function isRecord(value: unknown): value is PayloadRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** An empty record when the value is none, so that its fields read as absent. */
export function recordOf(value: unknown): PayloadRecord {
  return isRecord(value) ? value : EMPTY
}

export function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : []
}

/** Trimmed; absent when blank. */
export function textOf(value: unknown): string | undefined {
  return typeof value === 'string' ? value.trim() || undefined : undefined
}

/** As it is, blanks at its ends included; absent when there is nothing else. */
export function rawTextOf(value: unknown): string | undefined {
  return typeof value === 'string' && /\S/.test(value) ? value : undefined
}

export function numberOf(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}

/** The first value that reads as a text. */
export function firstText(...values: readonly unknown[]): string | undefined {
  for (const value of values) {
    const text = textOf(value)
    if (text !== undefined) return text
  }
  return undefined
}

export function firstRawText(...values: readonly unknown[]): string | undefined {
  for (const value of values) {
    const text = rawTextOf(value)
    if (text !== undefined) return text
  }
  return undefined
}

export function firstNumber(...values: readonly unknown[]): number | undefined {
  for (const value of values) {
    const number = numberOf(value)
    if (number !== undefined) return number
  }
  return undefined
}

/** Milliseconds of an ISO time; 0 when it is absent or no time. */
export function timeOf(value: unknown): number {
  return (typeof value === 'string' && Date.parse(value)) || 0
}

/** An emoji is two characters: a computer that gets the first one keeps a sign of its own for it. */
const HALF_AT_END = /[\ud800-\udbff]$/

/** At most so many characters from the start, and no half emoji. */
export const headOf = (text: string, length: number): string =>
  text.length > length ? text.slice(0, length).replace(HALF_AT_END, '') : text

/** At most `length` characters, the last of them "…" when something was cut off. */
export function clip(text: string, length: number): string {
  return text.length > length ? `${headOf(text, length - 1)}…` : text
}

/** The record without its absent fields, in the same order. Turns are compared as JSON texts. */
export function withoutAbsent<Fields extends object>(fields: Fields): Fields {
  const present: Partial<Fields> = {}
  for (const key of Object.keys(fields) as (keyof Fields)[])
    if (fields[key] !== undefined) present[key] = fields[key]
  return present as Fields
}
