// Reads what agents and the desktop put into an activity. Nothing there is certain: a value of the wrong
// type counts as absent, and a text only when it says something.
export type PayloadRecord = Readonly<Record<string, unknown>>

const EMPTY: PayloadRecord = Object.freeze({})

export function isRecord(value: unknown): value is PayloadRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** An empty record when the value is none, so that its fields read as absent. */
export function asRecord(value: unknown): PayloadRecord {
  return isRecord(value) ? value : EMPTY
}

export function asList(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : []
}

/** Trimmed; absent when blank. */
export function asText(value: unknown): string | undefined {
  return typeof value === 'string' ? value.trim() || undefined : undefined
}

/** As it is, blanks at its ends included; absent when there is nothing else. */
export function asUntrimmedText(value: unknown): string | undefined {
  return typeof value === 'string' && /\S/.test(value) ? value : undefined
}

export function asNumber(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}

/** The first value that reads as a text. */
export function firstNonBlankText(...values: readonly unknown[]): string | undefined {
  for (const value of values) {
    const text = asText(value)
    if (text !== undefined) return text
  }
  return undefined
}

export function firstUntrimmedText(...values: readonly unknown[]): string | undefined {
  for (const value of values) {
    const text = asUntrimmedText(value)
    if (text !== undefined) return text
  }
  return undefined
}

export function firstNumber(...values: readonly unknown[]): number | undefined {
  for (const value of values) {
    const number = asNumber(value)
    if (number !== undefined) return number
  }
  return undefined
}

/** Milliseconds of an ISO time; 0 when it is absent or no time. */
export function parseIsoTime(value: unknown): number {
  return (typeof value === 'string' && Date.parse(value)) || 0
}

/** An emoji is two characters: a computer that gets the first one keeps a sign of its own for it. */
const HIGH_SURROGATE_AT_END = /[\ud800-\udbff]$/

/** At most so many characters from the start, and no half emoji. */
export const firstChars = (text: string, maxLength: number): string =>
  text.length > maxLength ? text.slice(0, maxLength).replace(HIGH_SURROGATE_AT_END, '') : text

/** At most `length` characters, the last of them "…" when something was cut off. */
export function truncate(text: string, maxLength: number): string {
  return text.length > maxLength ? `${firstChars(text, maxLength - 1)}…` : text
}

/** The record without its absent fields, in the same order. Turns are compared as JSON texts. */
export function omitUndefined<Fields extends object>(fields: Fields): Fields {
  const present: Partial<Fields> = {}
  for (const key of Object.keys(fields) as (keyof Fields)[])
    if (fields[key] !== undefined) present[key] = fields[key]
  return present as Fields
}
