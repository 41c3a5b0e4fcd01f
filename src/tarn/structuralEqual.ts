// Deep equality of plain data. What arrives again with the same content keeps the object that is held, so that
// readers which remember by identity redraw only for real changes.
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
    for (let place = 0; place < firstValue.length; place++) {
      if (!structuralEqual(firstValue[place], secondValue[place])) return false
    }
    return true
  }
  return !Array.isArray(secondValue) && sameFields(firstValue as Fields, secondValue as Fields)
}

/** Whether a record is as it was to become. Fields that it doesn't have say nothing, nor do blanks around a text. */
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

/** A field set to undefined counts as absent: JSON would drop it. */
function sameFields(one: Fields, other: Fields): boolean {
  let fields = 0
  for (const key of Object.keys(one)) {
    const value = one[key]
    if (value === undefined) continue
    if (!Object.hasOwn(other, key) || !structuralEqual(value, other[key])) return false
    fields++
  }
  for (const key of Object.keys(other)) {
    if (other[key] !== undefined && --fields < 0) return false
  }
  return fields === 0
}
