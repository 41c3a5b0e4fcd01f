// What a record from outside has to look like, said once: the shape checks it where it enters, and its type is the
// shape's. A part that doesn't fit costs itself, never what stands around it; fields that the phone doesn't know stay.
//
//   const todo = record({ id: text, title: or(text, ''), done: optional(flag) })
//   type Todo = Shaped<typeof todo>
import { heldList } from '../sameItems'
import { structuralEqual } from '../structuralEqual'

/** Stands for a value that can't be used at all. */
export const ODD: unique symbol = Symbol('odd')

/** The very same object when nothing in it is odd: what was built from it then still holds. */
export type Shape<Value> = (value: unknown) => Value | typeof ODD

export type Shaped<Of> = Of extends Shape<infer Value> ? Value : never

// ---- Single values

export const text: Shape<string> = value => (typeof value === 'string' ? value : ODD)
/** Names something else, so that an empty one names nothing. */
export const id: Shape<string> = value => (typeof value === 'string' && value !== '' ? value : ODD)
export const number: Shape<number> = value => (Number.isFinite(value) ? (value as number) : ODD)
export const flag: Shape<boolean> = value => (typeof value === 'boolean' ? value : ODD)
/** Goes back as it came, or is read by who knows more of it. */
export const anything: Shape<unknown> = value => value

export function oneOf<const Word extends string | boolean>(...words: readonly Word[]): Shape<Word> {
  const known: readonly unknown[] = words
  return value => (known.includes(value) ? (value as Word) : ODD)
}

// ---- Values that may be missing

/** Absent when odd or null. */
export function optional<Value>(shape: Shape<Value>): Shape<Value | undefined> {
  return or<Value | undefined>(shape, undefined)
}

/** Like `optional`, where the record's type knows null as well. */
export function nullable<Value>(shape: Shape<Value>): Shape<Value | null | undefined> {
  const given = optional(shape)
  return value => (value === null ? value : given(value))
}

export function or<Value>(shape: Shape<Value>, instead: NoInfer<Value>): Shape<Value> {
  return value => {
    if (value === undefined || value === null) return instead
    const told = losses.length
    const sound = shape(value)
    if (sound !== ODD) return sound
    lose(told, '', value, ODD)
    return instead
  }
}

/** Only for what is missing: something odd stays odd, where guessing would do harm. */
export function ifAbsent<Value>(shape: Shape<Value>): Shape<Value | undefined>
export function ifAbsent<Value>(shape: Shape<Value>, instead: NoInfer<Value>): Shape<Value>
export function ifAbsent<Value>(shape: Shape<Value>, instead?: Value): Shape<Value | undefined> {
  return value => (value === undefined || value === null ? instead : shape(value))
}

// ---- Made of others

type Fields<Value> = { readonly [Name in keyof Value]-?: Shape<Value[Name]> }

type Loose<Value> = Flat<
  { [Name in keyof Value as undefined extends Value[Name] ? never : Name]: Value[Name] } & {
    [Name in keyof Value as undefined extends Value[Name] ? Name : never]?: Value[Name]
  }
>
type Flat<Value> = { [Name in keyof Value]: Value[Name] }

/** Odd as a whole when a field is that is neither `optional` nor has a value instead. */
export function record<Value extends object>(fields: Fields<Value>): Shape<Loose<Value>> {
  const names = Object.keys(fields)
  const shapes = Object.values<Shape<unknown>>(fields)
  return value => {
    if (!isRecord(value)) return ODD
    let mended: Record<string, unknown> | null = null
    let told = losses.length
    for (let place = 0; place < names.length; place++) {
      const name = names[place] as string
      const given = value[name]
      const sound = (shapes[place] as Shape<unknown>)(given)
      if (sound === given) continue
      told = lose(told, `.${name}`, given, sound)
      if (sound === ODD) return ODD
      mended ??= { ...value }
      mended[name] = sound
      if (goesBack) mended[UNREAD] = { ...unreadIn(mended), [name]: { came: given, read: sound } }
    }
    return (mended ?? value) as Loose<Value>
  }
}

/** Without the items that are odd. */
export function list<Item>(item: Shape<Item>): Shape<Item[]> {
  return value => {
    if (!Array.isArray(value)) return ODD
    let mended: Item[] | null = null
    let told = losses.length
    for (let place = 0; place < value.length; place++) {
      const given = value[place]
      const sound = item(given)
      if (sound !== given) {
        told = lose(told, '[]', given, sound)
        mended ??= value.slice(0, place)
      }
      if (mended && sound !== ODD) mended.push(sound)
    }
    return mended ?? value
  }
}

/** A record of any names, without the entries that are odd. */
export function entries<Item>(item: Shape<Item>): Shape<Readonly<Record<string, Item>>> {
  return value => {
    if (!isRecord(value)) return ODD
    const given = Object.entries(value)
    const sound = list((entry: unknown) => {
      const [name, held] = entry as [string, unknown]
      const fit = item(held)
      return fit === held ? (entry as [string, Item]) : fit === ODD ? ODD : ([name, fit] as [string, Item])
    })(given)
    return sound === given ? (value as Record<string, Item>) : Object.fromEntries(sound as [string, Item][])
  }
}

/** The first that fits. */
export function either<Values extends readonly unknown[]>(
  ...shapes: { [Place in keyof Values]: Shape<Values[Place]> }
): Shape<Values[number]> {
  return value => {
    for (const shape of shapes) {
      const told = losses.length
      const sound = shape(value)
      if (sound !== ODD) return sound
      losses.length = told
    }
    return ODD
  }
}

/** The shape is chosen by a word in the record. Records with other words are left out without a note: newer
 * desktops say more than this phone knows. */
export function variant<Kinds extends Readonly<Record<string, Shape<unknown>>>>(
  field: string,
  kinds: Kinds,
): Shape<Shaped<Kinds[keyof Kinds]>> {
  const byWord = new Map<unknown, Shape<unknown>>(Object.entries(kinds))
  return value => {
    const shape = isRecord(value) && byWord.get(value[field])
    return (shape ? shape(value) : ODD) as Shaped<Kinds[keyof Kinds]> | typeof ODD
  }
}

function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

// ---- What the user changes, and the computer is told again

/** Where such a record holds those of its fields that the phone can't read whole. Whoever copies it takes them along. */
const UNREAD = 'asItCame'

interface HalfRead {
  came: unknown
  read?: unknown
}

let goesBack = false

/** What can't be read of it stays in it, out of sight, and goes back as it came. */
export function returned<Value>(shape: Shape<Value>): Shape<Value> {
  return value => {
    const around = goesBack
    goesBack = true
    const sound = shape(value)
    goesBack = around
    return sound
  }
}

function unreadIn(held: Readonly<Record<string, unknown>>): Readonly<Record<string, HalfRead>> {
  const unread = held[UNREAD]
  return isRecord(unread) ? (unread as Record<string, HalfRead>) : {}
}

/** For who sends these fields of such a record, also those that it lacks, and no others. */
export function unreadOf<Held extends object>(held: Held, ...names: (keyof Held & string)[]): object {
  const halves = Object.entries(unreadIn(held as Record<string, unknown>))
  const own = halves.filter(([name, { came }]) => came != null && names.some(sent => sent === name))
  return own.length > 0 ? { [UNREAD]: Object.fromEntries(own) } : {}
}

/** What is sent: as it came, with what was changed since. The very same value where all of it could be read. */
export function asItCame<Value>(value: Value): Value
export function asItCame(value: unknown): unknown {
  if (Array.isArray(value)) return heldList(value, value.map(asItCame))
  if (!isRecord(value)) return value
  const fields = Object.entries(value).map(([name, held]) => [name, asItCame(held)] as const)
  if (!(UNREAD in value) && fields.every(([name, held]) => held === value[name])) return value
  const { [UNREAD]: _, ...now } = Object.fromEntries<unknown>(fields)
  for (const [name, half] of Object.entries(unreadIn(value))) {
    if (!isRecord(half)) continue
    const { came, read } = half
    const isUntouched = structuralEqual(value[name] ?? null, read ?? null)
    now[name] = isUntouched ? came : withUnread(now[name], came, asItCame(read))
  }
  return now
}

/** What was left out of a list or of a record of any names stands where it stood. */
function withUnread(now: unknown, came: unknown, read: unknown): unknown {
  if (Array.isArray(came) && Array.isArray(read) && Array.isArray(now)) {
    const whole = [...now]
    for (const [place, item] of came.entries())
      if (!read.some(known => structuralEqual(known, item))) whole.splice(place, 0, item)
    return whole
  }
  if (!isRecord(came) || !isRecord(read) || !(now === undefined || isRecord(now))) return now
  const left = Object.entries(came).filter(([name]) => !(name in read))
  return left.length > 0 ? { ...Object.fromEntries(left), ...now } : now
}

// ---- Reading, and what was lost by it

/** Where the parts stood that did not fit, of the one value that is being read. */
let losses: string[] = []

/** Says where the losses since `told` stood. A value that is lost without any of its own is one itself. */
function lose(told: number, place: string, given: unknown, sound: unknown): number {
  if (sound === ODD && losses.length === told)
    losses.push(`: unexpected ${given === null ? null : typeof given}`)
  for (let at = told; at < losses.length; at++) losses[at] = place + losses[at]
  return losses.length
}

const MOST_NOTES = 200
const noted = new Set<string>()
let note = (_line: string) => {}

/** Each kind of loss is told once, without the values themselves: they may be secret. */
export function noteLosses(log: (line: string) => void): void {
  note = log
}

/** For what was stored or came as text: null also when it is no JSON, or when there is no text at all. */
export function readJson<Value>(shape: Shape<Value>, text: string | null, source: string): Value | null {
  if (!text) return null
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    value = text
  }
  return read(shape, value, source)
}

/** `read` for whoever is handed the value later, as `keptChoice` is. */
export function reading<Value>(shape: Shape<Value>): (value: unknown, source: string) => Value | null {
  return (value, source) => read(shape, value, source)
}

/** Null when the value as a whole can't be used. `source` names it to developers. */
export function read<Value>(shape: Shape<Value>, value: unknown, source: string): Value | null {
  const sound = shape(value)
  if (sound === value) return sound as Value
  lose(0, source, value, sound)
  for (const line of losses) {
    if (noted.has(line) || noted.size >= MOST_NOTES) continue
    noted.add(line)
    note(line)
  }
  losses = []
  return sound === ODD ? null : sound
}
