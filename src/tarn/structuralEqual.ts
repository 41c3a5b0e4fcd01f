// Deep equality of plain data. What arrives again with the same content keeps the object that is held, so that
// readers which remember by identity redraw only for real changes.
export function structuralEqual(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true
  if (one === null || other === null || typeof one !== 'object' || typeof other !== 'object') return false
  if (Array.isArray(one)) {
    if (!Array.isArray(other) || one.length !== other.length) return false
    for (let place = 0; place < one.length; place++) {
      if (!structuralEqual(one[place], other[place])) return false
    }
    return true
  }
  return !Array.isArray(other) && sameFields(one as Fields, other as Fields)
}

/** Whether a record is as it was to become. Fields that it doesn't have say nothing, nor do blanks around a text. */
export function holds(held: unknown, wished: unknown): boolean {
  if (typeof held === 'string' && typeof wished === 'string') return held.trim() === wished.trim()
  if (!isPlain(held) || !isPlain(wished)) return structuralEqual(held ?? null, wished ?? null)
  return Object.keys(wished).every(name => held[name] === undefined || holds(held[name], wished[name]))
}

const isPlain = (value: unknown): value is Fields =>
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
