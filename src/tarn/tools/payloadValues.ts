// Reads the untyped data that agents and the desktop put into activities. Values of the wrong type count as missing,
// and so do blank texts. Also contains functions that shorten any text.
export type UnknownRecord = Readonly<Record<string, unknown>>

const EMPTY_RECORD: UnknownRecord = Object.freeze({})

export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Returns an empty record for any other value, so that its fields read as undefined. */
export function recordOrEmpty(value: unknown): UnknownRecord {
  return isRecord(value) ? value : EMPTY_RECORD
}

export function listOrEmpty(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : []
}

/** Trimmed text; undefined if blank. */
export function asText(value: unknown): string | undefined {
  return typeof value === 'string' ? value.trim() || undefined : undefined
}

/** Text with its leading and trailing spaces; undefined if blank. */
export function asTextUntrimmed(value: unknown): string | undefined {
  return typeof value === 'string' && /\S/.test(value) ? value : undefined
}

export function asNumber(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}

/** Returns the first value that is a text and not blank. */
export function firstNonBlankText(...values: readonly unknown[]): string | undefined {
  for (const value of values) {
    const text = asText(value)
    if (text !== undefined) return text
  }
  return undefined
}

export function firstNonBlankTextUntrimmed(...values: readonly unknown[]): string | undefined {
  for (const value of values) {
    const text = asTextUntrimmed(value)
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

/** Milliseconds since 1970 for an ISO time; 0 if the value is missing or invalid. */
export function parseIsoTime(value: unknown): number {
  return (typeof value === 'string' && Date.parse(value)) || 0
}

/**
 * Matches half an emoji at the end of a text. JavaScript counts an emoji as two characters, so shortening a text may
 * cut it in two.
 */
const HIGH_SURROGATE_AT_END = /[\ud800-\udbff]$/

/** Returns at most `maxLength` characters from the start, without splitting an emoji. */
export const firstChars = (text: string, maxLength: number): string =>
  text.length > maxLength ? text.slice(0, maxLength).replace(HIGH_SURROGATE_AT_END, '') : text

/** Shortens the text to `maxLength` characters, including the "…" that replaces the rest. */
export function truncate(text: string, maxLength: number): string {
  return text.length > maxLength ? `${firstChars(text, maxLength - 1)}…` : text
}

/**
 * Copies a record without its undefined fields, so that an unchanged turn looks exactly the same each time it is built.
 */
export function omitUndefined<Fields extends object>(fields: Fields): Fields {
  const present: Partial<Fields> = {}
  for (const key of Object.keys(fields) as (keyof Fields)[])
    if (fields[key] !== undefined) present[key] = fields[key]
  return present as Fields
}
