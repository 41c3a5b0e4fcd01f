// Copies of sound values in which every text, or every list, is far longer than anybody would make it.

const EXTRA_ITEMS = 1000
/** Letters of two directions in turn: no other text of this length takes browsers longer to lay out. */
const LONG_TEXT = 'שa'.repeat(50_000)

/** What people read has words, or begins with a capital letter; ids, paths and the computer's own words stay. */
const VISIBLE_TEXT = /^\p{Lu}\p{Ll}|^[^/{<]*\p{L} \p{L}/u

export function withLongTexts(value: unknown): unknown {
  if (typeof value === 'string') return VISIBLE_TEXT.test(value) ? `${value} ${LONG_TEXT}` : value
  return mapParts(value, withLongTexts)
}

/** Each list goes on with copies of its last record, under ids of their own. */
export function withLongLists(value: unknown): unknown {
  const copy = mapParts(value, withLongLists)
  const last: unknown = Array.isArray(value) && value.at(-1)
  if (!Array.isArray(copy) || typeof last !== 'object' || last === null) return copy
  const createCopy = (_: unknown, row: number) =>
    Object.fromEntries(
      Object.entries(last).map(([key, held]) => [
        key,
        /id$/i.test(key) && key !== 'projectId' ? `${held}~${row}` : held,
      ]),
    )
  return [...copy, ...Array.from({ length: EXTRA_ITEMS }, createCopy)]
}

function mapParts(value: unknown, change: (value: unknown) => unknown): unknown {
  if (Array.isArray(value)) return value.map(change)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, held]) => [key, change(held)]))
}
