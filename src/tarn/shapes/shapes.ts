// Shapes describe data that comes from outside. A shape checks a value where it enters the app, and also defines its
// type. Invalid parts are removed without affecting the rest. Unknown fields are kept. Example:
//
// const todo = record({ id: text, title: or(text, ''), done: optional(flag) })
// type Todo = ShapeValue<typeof todo>
import { sameList } from '../reuseUnchangedItems'
import { matchesRequestedValues, structuralEqual } from '../structuralEqual'

/** What a shape returns for a value that can't be used at all. */
export const INVALID: unique symbol = Symbol('odd')

/**
 * Checks a value, and returns a copy without its invalid parts. A completely valid value is returned itself, so that
 * results cached for this object stay valid.
 */
export type ShapeValidator<Value> = (value: unknown) => Value | typeof INVALID

export type ShapeValue<Validator> = Validator extends ShapeValidator<infer Value> ? Value : never

// ---- Single values

export const text: ShapeValidator<string> = value => (typeof value === 'string' ? value : INVALID)
/** A text that isn't empty. An id refers to something else, so an empty one would be useless. */
export const id: ShapeValidator<string> = value =>
  typeof value === 'string' && value !== '' ? value : INVALID
export const number: ShapeValidator<number> = value => (Number.isFinite(value) ? (value as number) : INVALID)
export const flag: ShapeValidator<boolean> = value => (typeof value === 'boolean' ? value : INVALID)
/** Accepts every value. For values that are sent back unchanged, or that other code checks. */
export const anything: ShapeValidator<unknown> = value => value

export function oneOf<const Word extends string | boolean>(
  ...allowedValues: readonly Word[]
): ShapeValidator<Word> {
  const known: readonly unknown[] = allowedValues
  return value => (known.includes(value) ? (value as Word) : INVALID)
}

// ---- Values that may be missing

/** Accepts a missing value. An invalid value and null become undefined. */
export function optional<Value>(shape: ShapeValidator<Value>): ShapeValidator<Value | undefined> {
  return or<Value | undefined>(shape, undefined)
}

/** Like `optional`, but null stays null. */
export function nullable<Value>(shape: ShapeValidator<Value>): ShapeValidator<Value | null | undefined> {
  const optionalShape = optional(shape)
  return value => (value === null ? value : optionalShape(value))
}

/** Uses the default for a missing or invalid value. */
export function or<Value>(shape: ShapeValidator<Value>, defaultValue: NoInfer<Value>): ShapeValidator<Value> {
  return value => {
    if (value === undefined || value === null) return defaultValue
    const lossCount = losses.length
    const parsed = shape(value)
    if (parsed !== INVALID) return parsed
    recordLosses(lossCount, '', value, INVALID)
    return defaultValue
  }
}

/**
 * Like `or`, but uses the default only for missing values. An invalid value stays invalid, for cases in which replacing
 * it could do harm.
 */
export function ifAbsent<Value>(shape: ShapeValidator<Value>): ShapeValidator<Value | undefined>
export function ifAbsent<Value>(
  shape: ShapeValidator<Value>,
  defaultValue: NoInfer<Value>,
): ShapeValidator<Value>
export function ifAbsent<Value>(
  shape: ShapeValidator<Value>,
  defaultValue?: Value,
): ShapeValidator<Value | undefined> {
  return value => (value === undefined || value === null ? defaultValue : shape(value))
}

// ---- Combined shapes

type Fields<Value> = { readonly [Name in keyof Value]-?: ShapeValidator<Value[Name]> }

type WithOptionalFields<Value> = Simplify<
  { [Name in keyof Value as undefined extends Value[Name] ? never : Name]: Value[Name] } & {
    [Name in keyof Value as undefined extends Value[Name] ? Name : never]?: Value[Name]
  }
>
type Simplify<Value> = { [Name in keyof Value]: Value[Name] }

/** A record is invalid if one of its fields is invalid, unless that field is `optional` or has a default. */
export function record<Value extends object>(
  fields: Fields<Value>,
): ShapeValidator<WithOptionalFields<Value>> {
  const names = Object.keys(fields)
  const shapes = Object.values<ShapeValidator<unknown>>(fields)
  return value => {
    if (!isRecord(value)) return INVALID
    let cleaned: Record<string, unknown> | null = null
    let lossCount = losses.length
    for (let index = 0; index < names.length; index++) {
      const name = names[index] as string
      const original = value[name]
      const parsed = (shapes[index] as ShapeValidator<unknown>)(original)
      if (parsed === original) continue
      lossCount = recordLosses(lossCount, `.${name}`, original, parsed)
      if (parsed === INVALID) return INVALID
      cleaned ??= { ...value }
      cleaned[name] = parsed
      if (keepsUnparsedData)
        cleaned[UNPARSED_DATA_KEY] = {
          ...unparsedFieldsIn(cleaned),
          [name]: { came: original, read: parsed },
        }
    }
    return (cleaned ?? value) as WithOptionalFields<Value>
  }
}

/** A list. Invalid items are left out. */
export function list<Item>(itemShape: ShapeValidator<Item>): ShapeValidator<Item[]> {
  return value => {
    if (!Array.isArray(value)) return INVALID
    let cleaned: Item[] | null = null
    let lossCount = losses.length
    for (let index = 0; index < value.length; index++) {
      const original = value[index]
      const parsed = itemShape(original)
      if (parsed !== original) {
        lossCount = recordLosses(lossCount, '[]', original, parsed)
        cleaned ??= value.slice(0, index)
      }
      if (cleaned && parsed !== INVALID) cleaned.push(parsed)
    }
    return cleaned ?? value
  }
}

/** A record with any keys. Leaves out invalid entries. */
export function entries<Item>(
  valueShape: ShapeValidator<Item>,
): ShapeValidator<Readonly<Record<string, Item>>> {
  return value => {
    if (!isRecord(value)) return INVALID
    const pairs = Object.entries(value)
    const validPairs = list((entry: unknown) => {
      const [name, original] = entry as [string, unknown]
      const parsed = valueShape(original)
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

/** Uses the first shape that accepts the value. */
export function either<Values extends readonly unknown[]>(
  ...shapes: { [Place in keyof Values]: ShapeValidator<Values[Place]> }
): ShapeValidator<Values[number]> {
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

/**
 * Chooses the shape by the value of one field, for example `type`. Records with an unknown value in this field are
 * invalid. Newer desktops may send such records.
 */
export function variant<Kinds extends Readonly<Record<string, ShapeValidator<unknown>>>>(
  field: string,
  kinds: Kinds,
): ShapeValidator<ShapeValue<Kinds[keyof Kinds]>> {
  const shapeByKind = new Map<unknown, ShapeValidator<unknown>>(Object.entries(kinds))
  return value => {
    const shape = isRecord(value) && shapeByKind.get(value[field])
    return (shape ? shape(value) : INVALID) as ShapeValue<Kinds[keyof Kinds]> | typeof INVALID
  }
}

function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

// ---- Data that the user changes and the app sends back

/**
 * Key of an extra field that `lossless` adds to records. It contains the original values of fields that the app
 * couldn't read completely.
 */
const UNPARSED_DATA_KEY = 'asItCame'

interface UnparsedField {
  came: unknown
  read?: unknown
}

let keepsUnparsedData = false

/** Preserves what the app can't read in a value, so that it is sent back unchanged after the user's edits. */
export function lossless<Value>(shapeOfEditableData: ShapeValidator<Value>): ShapeValidator<Value> {
  return value => {
    const previous = keepsUnparsedData
    keepsUnparsedData = true
    const parsed = shapeOfEditableData(value)
    keepsUnparsedData = previous
    return parsed
  }
}

function unparsedFieldsIn(value: Readonly<Record<string, unknown>>): Readonly<Record<string, UnparsedField>> {
  const fields = value[UNPARSED_DATA_KEY]
  return isRecord(fields) ? (fields as Record<string, UnparsedField>) : {}
}

/**
 * Returns what the app couldn't read in the named fields of a `lossless` record. Add the result to requests that send
 * only these fields.
 */
export function pickUnparsedData<Value extends object>(
  value: Value,
  ...fieldNames: (keyof Value & string)[]
): object {
  const unparsedFields = Object.entries(unparsedFieldsIn(value as Record<string, unknown>))
  const picked = unparsedFields.filter(
    ([name, { came: original }]) => original != null && fieldNames.some(fieldName => fieldName === name),
  )
  return picked.length > 0 ? { [UNPARSED_DATA_KEY]: Object.fromEntries(picked) } : {}
}

/** Prepares a value for sending: adds the parts that the app couldn't read, and keeps the user's changes. */
export function reattachUnparsedData<Value>(valueToSend: Value): Value
export function reattachUnparsedData(valueToSend: unknown): unknown {
  if (Array.isArray(valueToSend)) return sameList(valueToSend, valueToSend.map(reattachUnparsedData))
  if (!isRecord(valueToSend)) return valueToSend
  const fields = Object.entries(valueToSend).map(
    ([name, field]) => [name, reattachUnparsedData(field)] as const,
  )
  if (!(UNPARSED_DATA_KEY in valueToSend) && fields.every(([name, field]) => field === valueToSend[name]))
    return valueToSend
  const { [UNPARSED_DATA_KEY]: _, ...restored } = Object.fromEntries<unknown>(fields)
  for (const [name, unparsedField] of Object.entries(unparsedFieldsIn(valueToSend))) {
    if (!isRecord(unparsedField)) continue
    const { came: original, read: parsed } = unparsedField
    const isUntouched = structuralEqual(valueToSend[name] ?? null, parsed ?? null)
    restored[name] = isUntouched
      ? original
      : mergeUnparsedData(restored[name], original, reattachUnparsedData(parsed))
  }
  return restored
}

/**
 * Whether a record from the computer has all requested values. The computer may leave out default values, so this also
 * accepts the defaults that the record's shape has added.
 */
export const hasRequestedValues = (parsedRecord: object, valuesToSend: object): boolean =>
  matchesRequestedValues(parsedRecord, valuesToSend) ||
  matchesRequestedValues(reattachUnparsedData(parsedRecord), reattachUnparsedData(valuesToSend))

/** Puts back the items or entries that were left out, at their original positions. */
function mergeUnparsedData(current: unknown, original: unknown, parsed: unknown): unknown {
  if (Array.isArray(original) && Array.isArray(parsed) && Array.isArray(current)) {
    const merged = [...current]
    for (const [index, item] of original.entries())
      if (!parsed.some(parsedItem => structuralEqual(parsedItem, item))) merged.splice(index, 0, item)
    return merged
  }
  if (!isRecord(original) || !isRecord(parsed) || !(current === undefined || isRecord(current)))
    return current
  const unparsedEntries = Object.entries(original).filter(([name]) => !(name in parsed))
  return unparsedEntries.length > 0 ? { ...Object.fromEntries(unparsedEntries), ...current } : current
}

// ---- Reading values, and logging what was lost

/** Paths of the invalid parts in the value that is currently being read. */
let losses: string[] = []

/**
 * Adds the name of the current part (`path`) to the losses found in it: ": unexpected null" becomes ".title: unexpected
 * null". An invalid part without such losses counts as a loss itself.
 */
function recordLosses(lossCount: number, path: string, original: unknown, parsed: unknown): number {
  if (parsed === INVALID && losses.length === lossCount)
    losses.push(`: unexpected ${original === null ? null : typeof original}`)
  for (let index = lossCount; index < losses.length; index++) losses[index] = path + losses[index]
  return losses.length
}

const MAX_LOGGED_LOSSES = 200
const loggedLosses = new Set<string>()
let logLoss = (_line: string) => {}

/**
 * Sets the function that logs invalid data. Each kind of loss is logged once, and without the values, because they may
 * be secret.
 */
export function setInvalidDataLogger(log: (line: string) => void): void {
  logLoss = log
}

/**
 * Parses JSON text that was stored or received. Returns null if there is no text, or if it isn't valid JSON for this
 * shape.
 */
export function readJson<Value>(
  shape: ShapeValidator<Value>,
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

/** Returns a version of `readValue` for one shape. It is passed to code such as `storedPreference`. */
export function createValueReader<Value>(
  shape: ShapeValidator<Value>,
): (value: unknown, source: string) => Value | null {
  return (value, source) => readValue(shape, value, source)
}

/**
 * Checks a value from outside the app. Returns null if the complete value is unusable. `sourceForLog` names the value
 * in the log.
 */
export function readValue<Value>(
  shape: ShapeValidator<Value>,
  value: unknown,
  sourceForLog: string,
): Value | null {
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
