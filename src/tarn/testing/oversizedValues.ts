// Copies of valid data in which every text, or every list, is far longer than in real use.

const EXTRA_ITEMS = 1000
/**
 * Alternating right-to-left and left-to-right letters. Browsers take longer to lay out this text than any other of the
 * same length.
 */
const LONG_TEXT = 'שa'.repeat(50_000)

/**
 * Matches texts that users read: several words, or a capital letter at the start. Ids, paths and the computer's own
 * values stay unchanged.
 */
const VISIBLE_TEXT = /^\p{Lu}\p{Ll}|^[^/{<]*\p{L} \p{L}/u

export function withLongTexts(value: unknown): unknown {
  if (typeof value === 'string') return VISIBLE_TEXT.test(value) ? `${value} ${LONG_TEXT}` : value
  return mapParts(value, withLongTexts)
}

/** Extends each list with copies of its last record. Each copy gets its own ids. */
export function withLongLists(value: unknown): unknown {
  const copy = mapParts(value, withLongLists)
  const last: unknown = Array.isArray(value) && value.at(-1)
  if (!Array.isArray(copy) || typeof last !== 'object' || last === null) return copy
  const createCopy = (_: unknown, row: number) =>
    Object.fromEntries(
      Object.entries(last).map(([key, part]) => [
        key,
        /id$/i.test(key) && key !== 'projectId' ? `${part}~${row}` : part,
      ]),
    )
  return [...copy, ...Array.from({ length: EXTRA_ITEMS }, createCopy)]
}

function mapParts(value: unknown, change: (value: unknown) => unknown): unknown {
  if (Array.isArray(value)) return value.map(change)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, change(part)]))
}
