// Compares plain data by content. If equal data arrives again, callers keep the current object, so that nothing is
// redrawn.
export function structuralEqual(firstValue: unknown, secondValue: unknown): boolean {
  if (Object.is(firstValue, secondValue)) return true
  if (
    firstValue === null ||
    secondValue === null ||
    typeof firstValue !== 'object' ||
    typeof secondValue !== 'object'
  )
    return false
  if (Array.isArray(firstValue)) {
    if (!Array.isArray(secondValue) || firstValue.length !== secondValue.length) return false
    for (let index = 0; index < firstValue.length; index++) {
      if (!structuralEqual(firstValue[index], secondValue[index])) return false
    }
    return true
  }
  return !Array.isArray(secondValue) && sameFields(firstValue as Fields, secondValue as Fields)
}

/** Returns a copy of plain data without the fields that are null. Items of lists stay. */
export const withoutNulls = <Data extends object>(data: Data): Data =>
  JSON.parse(JSON.stringify(data, (_, value) => value ?? undefined))

/**
 * Whether a record has all requested values. A value that the record doesn't have counts as null, or as an empty record
 * if a record was requested. Ignores spaces around texts.
 */
export function matchesRequestedValues(currentValue: unknown, requestedValue: unknown): boolean {
  if (typeof currentValue === 'string' && typeof requestedValue === 'string')
    return currentValue.trim() === requestedValue.trim()
  if (Array.isArray(currentValue) && Array.isArray(requestedValue))
    return (
      currentValue.length === requestedValue.length &&
      requestedValue.every((item, index) => matchesRequestedValues(currentValue[index], item))
    )
  const currentRecord = currentValue ?? {}
  if (!isFields(currentRecord) || !isFields(requestedValue))
    return structuralEqual(currentValue ?? null, requestedValue ?? null)
  return Object.keys(requestedValue).every(name =>
    matchesRequestedValues(currentRecord[name], requestedValue[name]),
  )
}

const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

type Fields = Readonly<Record<string, unknown>>

/** A field that is undefined counts as missing, because JSON leaves it out. */
function sameFields(one: Fields, other: Fields): boolean {
  let fieldCount = 0
  for (const key of Object.keys(one)) {
    const value = one[key]
    if (value === undefined) continue
    if (!Object.hasOwn(other, key) || !structuralEqual(value, other[key])) return false
    fieldCount++
  }
  for (const key of Object.keys(other)) {
    if (other[key] !== undefined && --fieldCount < 0) return false
  }
  return fieldCount === 0
}
