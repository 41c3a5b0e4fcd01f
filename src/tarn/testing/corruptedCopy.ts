// Copies of valid data with one invalid value. The same random numbers produce the same copy.

const UNEXPECTED_VALUES: readonly unknown[] = [
  null,
  undefined,
  7,
  -1,
  true,
  '',
  'odd',
  [],
  [null],
  {},
  [[]],
  { a: 1 },
]

/** Returns a copy in which one field is missing or has an unexpected value. */
export function corruptedCopy(value: unknown, random: () => number): unknown {
  const copy = structuredClone(value)
  const places = placesIn(copy)
  const place = places[Math.floor(random() * places.length)]
  const unexpected = structuredClone(UNEXPECTED_VALUES[Math.floor(random() * UNEXPECTED_VALUES.length)])
  if (!place) return unexpected
  const { parent: holder, key } = place
  if (unexpected === undefined && !Array.isArray(holder)) Reflect.deleteProperty(holder, key)
  else Reflect.set(holder, key, unexpected ?? null)
  return copy
}

interface Place {
  parent: object
  key: string
}

/** Uses only some items of a long list. Otherwise, fields outside of lists would hardly ever be chosen. */
function placesIn(value: unknown): Place[] {
  if (typeof value !== 'object' || value === null) return []
  const entries = Object.entries(value)
  const shown =
    Array.isArray(value) && entries.length > 6 ? [...entries.slice(0, 3), ...entries.slice(-3)] : entries
  return shown.flatMap(([key, held]) => [{ parent: value, key }, ...placesIn(held)])
}
