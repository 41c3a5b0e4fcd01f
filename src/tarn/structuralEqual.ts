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

/** Whether a record has all requested values. Ignores fields that the record doesn't have, and spaces around texts. */
export function matchesRequestedValues(currentRecord: unknown, requestedRecord: unknown): boolean {
  if (typeof currentRecord === 'string' && typeof requestedRecord === 'string')
    return currentRecord.trim() === requestedRecord.trim()
  if (!isFields(currentRecord) || !isFields(requestedRecord))
    return structuralEqual(currentRecord ?? null, requestedRecord ?? null)
  return Object.keys(requestedRecord).every(
    name =>
      currentRecord[name] === undefined || matchesRequestedValues(currentRecord[name], requestedRecord[name]),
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
