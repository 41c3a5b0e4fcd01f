// What a record from outside has to look like, said once: the shape checks it where it enters, and its type is the
// shape's. A part that doesn't fit costs itself, never what stands around it; fields that the phone doesn't know stay.
//
//   const todo = record({ id: text, title: or(text, ''), done: optional(flag) })
//   type Todo = Shaped<typeof todo>
import { sameList } from '../sameItems'
import { structuralEqual } from '../structuralEqual'

/** Stands for a value that can't be used at all. */
export const INVALID: unique symbol = Symbol('odd')

/** The very same object when nothing in it is odd: what was built from it then still holds. */
export type Shape<Value> = (value: unknown) => Value | typeof INVALID

export type ShapeValue<Of> = Of extends Shape<infer Value> ? Value : never

// ---- Single values

export const text: Shape<string> = value => (typeof value === 'string' ? value : INVALID)
/** Names something else, so that an empty one names nothing. */
export const id: Shape<string> = value => (typeof value === 'string' && value !== '' ? value : INVALID)
export const number: Shape<number> = value => (Number.isFinite(value) ? (value as number) : INVALID)
export const flag: Shape<boolean> = value => (typeof value === 'boolean' ? value : INVALID)
/** Goes back as it came, or is read by who knows more of it. */
export const anything: Shape<unknown> = value => value

export function oneOf<const Word extends string | boolean>(...allowedValues: readonly Word[]): Shape<Word> {
  const known: readonly unknown[] = allowedValues
  return value => (known.includes(value) ? (value as Word) : INVALID)
}

// ---- Values that may be missing

/** Absent when odd or null. */
export function optional<Value>(shape: Shape<Value>): Shape<Value | undefined> {
  return or<Value | undefined>(shape, undefined)
}

/** Like `optional`, where the record's type knows null as well. */
export function nullable<Value>(shape: Shape<Value>): Shape<Value | null | undefined> {
  const optionalShape = optional(shape)
  return value => (value === null ? value : optionalShape(value))
}

export function or<Value>(shape: Shape<Value>, fallback: NoInfer<Value>): Shape<Value> {
  return value => {
    if (value === undefined || value === null) return fallback
    const lossCount = losses.length
    const parsed = shape(value)
    if (parsed !== INVALID) return parsed
    recordLosses(lossCount, '', value, INVALID)
    return fallback
  }
}

/** Only for what is missing: something odd stays odd, where guessing would do harm. */
export function ifAbsent<Value>(shape: Shape<Value>): Shape<Value | undefined>
export function ifAbsent<Value>(shape: Shape<Value>, fallback: NoInfer<Value>): Shape<Value>
export function ifAbsent<Value>(shape: Shape<Value>, fallback?: Value): Shape<Value | undefined> {
  return value => (value === undefined || value === null ? fallback : shape(value))
}

// ---- Made of others

type Fields<Value> = { readonly [Name in keyof Value]-?: Shape<Value[Name]> }

type WithOptionalFields<Value> = Simplify<
  { [Name in keyof Value as undefined extends Value[Name] ? never : Name]: Value[Name] } & {
    [Name in keyof Value as undefined extends Value[Name] ? Name : never]?: Value[Name]
  }
>
type Simplify<Value> = { [Name in keyof Value]: Value[Name] }

/** Odd as a whole when a field is that is neither `optional` nor has a value instead. */
export function record<Value extends object>(fields: Fields<Value>): Shape<WithOptionalFields<Value>> {
  const names = Object.keys(fields)
  const shapes = Object.values<Shape<unknown>>(fields)
  return value => {
    if (!isRecord(value)) return INVALID
    let cleaned: Record<string, unknown> | null = null
    let lossCount = losses.length
    for (let index = 0; index < names.length; index++) {
      const name = names[index] as string
      const original = value[name]
      const parsed = (shapes[index] as Shape<unknown>)(original)
      if (parsed === original) continue
      lossCount = recordLosses(lossCount, `.${name}`, original, parsed)
      if (parsed === INVALID) return INVALID
      cleaned ??= { ...value }
      cleaned[name] = parsed
      if (keepsUnparsed)
        cleaned[UNPARSED_KEY] = { ...unparsedFieldsIn(cleaned), [name]: { came: original, read: parsed } }
    }
    return (cleaned ?? value) as WithOptionalFields<Value>
  }
}

/** Without the items that are odd. */
export function list<Item>(item: Shape<Item>): Shape<Item[]> {
  return value => {
    if (!Array.isArray(value)) return INVALID
    let cleaned: Item[] | null = null
    let lossCount = losses.length
    for (let index = 0; index < value.length; index++) {
      const original = value[index]
      const parsed = item(original)
      if (parsed !== original) {
        lossCount = recordLosses(lossCount, '[]', original, parsed)
        cleaned ??= value.slice(0, index)
      }
      if (cleaned && parsed !== INVALID) cleaned.push(parsed)
    }
    return cleaned ?? value
  }
}

/** A record of any names, without the entries that are odd. */
export function entries<Item>(item: Shape<Item>): Shape<Readonly<Record<string, Item>>> {
  return value => {
    if (!isRecord(value)) return INVALID
    const pairs = Object.entries(value)
    const validPairs = list((entry: unknown) => {
      const [name, original] = entry as [string, unknown]
      const parsed = item(original)
      return parsed === original
        ? (entry as [string, Item])
        : parsed === INVALID
          ? INVALID
          : ([name, parsed] as [string, Item])
    })(pairs)
    return validPairs === pairs
      ? (value as Record<string, Item>)
      : Object.fromEntries(validPairs as [string, Item][])
  }
}

/** The first that fits. */
export function either<Values extends readonly unknown[]>(
  ...shapes: { [Place in keyof Values]: Shape<Values[Place]> }
): Shape<Values[number]> {
  return value => {
    for (const shape of shapes) {
      const lossCount = losses.length
      const parsed = shape(value)
      if (parsed !== INVALID) return parsed
      losses.length = lossCount
    }
    return INVALID
  }
}

/** The shape is chosen by a word in the record. Records with other words are left out without a note: newer
 * desktops say more than this phone knows. */
export function variant<Kinds extends Readonly<Record<string, Shape<unknown>>>>(
  field: string,
  kinds: Kinds,
): Shape<ShapeValue<Kinds[keyof Kinds]>> {
  const shapeByKind = new Map<unknown, Shape<unknown>>(Object.entries(kinds))
  return value => {
    const shape = isRecord(value) && shapeByKind.get(value[field])
    return (shape ? shape(value) : INVALID) as ShapeValue<Kinds[keyof Kinds]> | typeof INVALID
  }
}

function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

// ---- What the user changes, and the computer is told again

/** Where such a record holds those of its fields that the phone can't read whole. Whoever copies it takes them along. */
const UNPARSED_KEY = 'asItCame'

interface UnparsedField {
  came: unknown
  read?: unknown
}

let keepsUnparsed = false

/** What can't be read of it stays in it, out of sight, and goes back as it came. */
export function lossless<Value>(shape: Shape<Value>): Shape<Value> {
  return value => {
    const previous = keepsUnparsed
    keepsUnparsed = true
    const parsed = shape(value)
    keepsUnparsed = previous
    return parsed
  }
}

function unparsedFieldsIn(value: Readonly<Record<string, unknown>>): Readonly<Record<string, UnparsedField>> {
  const fields = value[UNPARSED_KEY]
  return isRecord(fields) ? (fields as Record<string, UnparsedField>) : {}
}

/** For who sends these fields of such a record, also those that it lacks, and no others. */
export function pickUnparsed<Held extends object>(value: Held, ...names: (keyof Held & string)[]): object {
  const unparsedFields = Object.entries(unparsedFieldsIn(value as Record<string, unknown>))
  const picked = unparsedFields.filter(
    ([name, { came }]) => came != null && names.some(sent => sent === name),
  )
  return picked.length > 0 ? { [UNPARSED_KEY]: Object.fromEntries(picked) } : {}
}

/** What is sent: as it came, with what was changed since. The very same value where all of it could be read. */
export function restoreUnparsed<Value>(value: Value): Value
export function restoreUnparsed(value: unknown): unknown {
  if (Array.isArray(value)) return sameList(value, value.map(restoreUnparsed))
  if (!isRecord(value)) return value
  const fields = Object.entries(value).map(([name, field]) => [name, restoreUnparsed(field)] as const)
  if (!(UNPARSED_KEY in value) && fields.every(([name, field]) => field === value[name])) return value
  const { [UNPARSED_KEY]: _, ...restored } = Object.fromEntries<unknown>(fields)
  for (const [name, unparsed] of Object.entries(unparsedFieldsIn(value))) {
    if (!isRecord(unparsed)) continue
    const { came, read } = unparsed
    const isUntouched = structuralEqual(value[name] ?? null, read ?? null)
    restored[name] = isUntouched ? came : mergeUnparsed(restored[name], came, restoreUnparsed(read))
  }
  return restored
}

/** What was left out of a list or of a record of any names stands where it stood. */
function mergeUnparsed(current: unknown, came: unknown, read: unknown): unknown {
  if (Array.isArray(came) && Array.isArray(read) && Array.isArray(current)) {
    const merged = [...current]
    for (const [index, item] of came.entries())
      if (!read.some(known => structuralEqual(known, item))) merged.splice(index, 0, item)
    return merged
  }
  if (!isRecord(came) || !isRecord(read) || !(current === undefined || isRecord(current))) return current
  const unparsed = Object.entries(came).filter(([name]) => !(name in read))
  return unparsed.length > 0 ? { ...Object.fromEntries(unparsed), ...current } : current
}

// ---- Reading, and what was lost by it

/** Where the parts stood that did not fit, of the one value that is being read. */
let losses: string[] = []

/** Says where the losses since `lossCount` stood. A value that is lost without any of its own is one itself. */
function recordLosses(lossCount: number, path: string, original: unknown, parsed: unknown): number {
  if (parsed === INVALID && losses.length === lossCount)
    losses.push(`: unexpected ${original === null ? null : typeof original}`)
  for (let index = lossCount; index < losses.length; index++) losses[index] = path + losses[index]
  return losses.length
}

const MAX_LOGGED_LOSSES = 200
const loggedLosses = new Set<string>()
let logLoss = (_line: string) => {}

/** Each kind of loss is told once, without the values themselves: they may be secret. */
export function setParseLossLogger(log: (line: string) => void): void {
  logLoss = log
}

/** For what was stored or came as text: null also when it is no JSON, or when there is no text at all. */
export function readJson<Value>(
  shape: Shape<Value>,
  text: string | null,
  sourceForLog: string,
): Value | null {
  if (!text) return null
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    value = text
  }
  return readValue(shape, value, sourceForLog)
}

/** `read` for whoever is handed the value later, as `storedPreference` is. */
export function createValueReader<Value>(
  shape: Shape<Value>,
): (value: unknown, source: string) => Value | null {
  return (value, source) => readValue(shape, value, source)
}

/** Null when the value as a whole can't be used. `source` names it to developers. */
export function readValue<Value>(shape: Shape<Value>, value: unknown, sourceForLog: string): Value | null {
  const parsed = shape(value)
  if (parsed === value) return parsed as Value
  recordLosses(0, sourceForLog, value, parsed)
  for (const line of losses) {
    if (loggedLosses.has(line) || loggedLosses.size >= MAX_LOGGED_LOSSES) continue
    loggedLosses.add(line)
    logLoss(line)
  }
  losses = []
  return parsed === INVALID ? null : parsed
}
