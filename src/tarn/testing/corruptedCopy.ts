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
  const fields = fieldsIn(copy)
  const field = fields[Math.floor(random() * fields.length)]
  const unexpected = structuredClone(UNEXPECTED_VALUES[Math.floor(random() * UNEXPECTED_VALUES.length)])
  if (!field) return unexpected
  const { parent, key } = field
  if (unexpected === undefined && !Array.isArray(parent)) Reflect.deleteProperty(parent, key)
  else Reflect.set(parent, key, unexpected ?? null)
  return copy
}

interface FieldReference {
  parent: object
  key: string
}

/** Uses only some items of a long list. Otherwise, fields outside of lists would hardly ever be chosen. */
function fieldsIn(value: unknown): FieldReference[] {
  if (typeof value !== 'object' || value === null) return []
  const entries = Object.entries(value)
  const sampledEntries =
    Array.isArray(value) && entries.length > 6 ? [...entries.slice(0, 3), ...entries.slice(-3)] : entries
  return sampledEntries.flatMap(([key, child]) => [{ parent: value, key }, ...fieldsIn(child)])
}
