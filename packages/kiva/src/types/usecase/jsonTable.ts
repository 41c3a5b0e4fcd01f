// JSON in a use case diagram, and the rows of the table that shows it.
import { KivaError } from '../../contract/error.ts'
import { isPlainObject, textOf } from '../../reading/config.ts'
import { restoreEntityMarkers } from '../../reading/entities.ts'
import { advanceLineColumn } from './positions.ts'

export type PropertyOrder = ReadonlyMap<string, readonly string[]>

export interface JsonTableRow {
  /** Empty where a list goes on. */
  key: string
  /** The whole path. */
  accessibleKey: string
  value: string
}

export class JsonTokenError extends Error {
  readonly offset: number

  constructor(offset: number) {
    super('Invalid JSON token')
    this.offset = offset
  }
}

/** `startOf` says at which line and column the text begins; only errors ask. */
export function parseJsonObjectRoot(
  text: string,
  startOf: () => [line: number, column: number],
): { value: Record<string, unknown>; propertyOrder: PropertyOrder } {
  let value: unknown
  let order: ReturnType<typeof readUsecaseJson>
  try {
    JSON.parse(text)
    order = readUsecaseJson(text)
    value = JSON.parse(quoteLongNumbers(text, order.longNumbers))
  } catch (error) {
    throw invalidJson(text, error, startOf())
  }
  if (!isPlainObject(value)) throw usecaseJsonError('JSON value must have an object root', ...startOf())
  return { value, propertyOrder: order.propertyOrder }
}

/** As numbers they would lose their last digits. */
function quoteLongNumbers(text: string, numbers: readonly (readonly [start: number, end: number])[]): string {
  let quoted = ''
  let at = 0
  for (const [start, end] of numbers) {
    quoted += `${text.slice(at, start)}"${text.slice(start, end)}"`
    at = end
  }
  return quoted + text.slice(at)
}

function invalidJson(text: string, failure: unknown, [line, column]: [number, number]): KivaError {
  const written = restoreEntityMarkers(text)
  let message = messageOf(failure)
  if (written !== text)
    try {
      JSON.parse(written)
    } catch (error) {
      message = messageOf(error)
    }
  const place =
    jsonErrorPosition(message, written, line, column) ??
    advanceLineColumn(written, failureOffset(written), line, column)
  return usecaseJsonError(`Invalid JSON: ${message}`, ...place)
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : textOf(error))

function failureOffset(text: string): number {
  try {
    readUsecaseJson(text)
  } catch (error) {
    if (error instanceof JsonTokenError) return error.offset
  }
  return 0
}

function usecaseJsonError(message: string, line: number, column: number): KivaError {
  const full = `${message} (line ${line}, column ${column})`
  return new KivaError(full, 'syntax', { type: 'usecase', line, column })
}

/** Engines word their errors differently, and some name no place. */
export function jsonErrorPosition(
  message: string,
  text: string,
  line: number,
  column: number,
): [line: number, column: number] | undefined {
  const offset = /\bposition (\d+)\b/.exec(message)?.[1]
  if (offset) return advanceLineColumn(text, Number(offset), line, column)
  const place = /\bline (\d+) column (\d+)\b/.exec(message)
  if (place) {
    const [below, across] = [Number(place[1]), Number(place[2])]
    return [line + below - 1, below === 1 ? column + across - 1 : across]
  }
  if (/unexpected end|end of json input/i.test(message))
    return advanceLineColumn(text, text.length, line, column)
  return undefined
}

interface Container {
  pointer: string
  /** Of an object: its keys, and which of the recorded objects stand in the value of each. */
  keys?: string[]
  ranges: Map<string, readonly [first: number, end: number]>
  key: string
  firstOfKey: number
  /** Of a list: the place of the current value. */
  place: number
}

const escapePointer = (key: string) => key.replaceAll('~', '~0').replaceAll('/', '~1')
const NUMBER = /-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?/y
const SPACE = /[ \t\n\r]*/y

/** The order of keys as they are written, which objects don't keep for keys that are numbers. */
export function readUsecaseJson(text: string): {
  propertyOrder: PropertyOrder
  /** Where whole numbers stand that are too long for a double. */
  longNumbers: [start: number, end: number][]
} {
  const propertyOrder = new Map<string, string[]>()
  const longNumbers: [number, number][] = []
  const objects: string[] = []
  const open: Container[] = []
  let at = 0
  let pointer = ''
  const endOf = (pattern: RegExp) => {
    pattern.lastIndex = at
    return pattern.test(text) ? pattern.lastIndex : -1
  }
  const skipSpace = () => {
    at = endOf(SPACE)
  }
  const fail = (offset = at): never => {
    throw new JsonTokenError(offset)
  }
  const readString = () => {
    const start = at++
    for (; text[at] !== '"'; at++) {
      if (at >= text.length || text.charCodeAt(at) < 32) fail()
      if (text[at] !== '\\') continue
      at++
      if (text[at] === 'u') {
        if (!/^[\da-fA-F]{4}$/.test(text.slice(at + 1, at + 5))) fail(at + 1)
        at += 4
      } else if (!/["\\/bfnrt]/.test(text[at] ?? '')) fail()
    }
    at++
    return text.slice(start, at)
  }
  const enter = (keys?: string[]) => {
    const container = { pointer, ranges: new Map(), key: '', firstOfKey: 0, place: 0 }
    open.push(keys ? { ...container, keys } : container)
  }
  const readKey = (object: Container & { keys: string[] }) => {
    skipSpace()
    if (text[at] !== '"') fail()
    const key = JSON.parse(readString()) as string
    const earlier = object.ranges.get(key)
    // The last value of a key counts.
    if (earlier) for (const inner of objects.slice(...earlier)) propertyOrder.delete(inner)
    else object.keys.push(key)
    object.key = key
    object.firstOfKey = objects.length
    skipSpace()
    if (text[at] !== ':') fail()
    at++
    pointer = `${object.pointer}/${escapePointer(key)}`
  }
  /** Says whether a value is complete; a container that holds something isn't yet. */
  const readValue = (): boolean => {
    skipSpace()
    const char = text[at]
    if (char === '{') {
      at++
      const keys: string[] = []
      propertyOrder.set(pointer, keys)
      objects.push(pointer)
      skipSpace()
      if (text[at] === '}') return ++at > 0
      enter(keys)
      readKey(open.at(-1) as Container & { keys: string[] })
      return false
    }
    if (char === '[') {
      at++
      skipSpace()
      if (text[at] === ']') return ++at > 0
      enter()
      pointer += '/0'
      return false
    }
    if (char === '"') return readString() !== ''
    const word = ['true', 'false', 'null'].find(each => each[0] === char)
    if (word) {
      for (const letter of word) if (text[at++] !== letter) fail(at - 1)
      return true
    }
    const end = endOf(NUMBER)
    if (end < 0) fail(char === '-' ? at + 1 : at)
    const number = text.slice(at, end)
    if (/^-?\d{16,}$/.test(number) && !Number.isSafeInteger(Number(number))) longNumbers.push([at, end])
    at = end
    return true
  }

  for (;;) {
    let isComplete = readValue()
    while (isComplete) {
      skipSpace()
      const around = open.at(-1)
      if (!around) {
        if (at < text.length) fail()
        return { propertyOrder, longNumbers }
      }
      const { keys } = around
      if (keys) around.ranges.set(around.key, [around.firstOfKey, objects.length])
      else around.place++
      if (text[at] === ',') {
        at++
        if (keys) readKey(around as Container & { keys: string[] })
        else pointer = `${around.pointer}/${around.place}`
        isComplete = false
      } else {
        if (text[at] !== (keys ? '}' : ']')) fail()
        at++
        open.pop()
      }
    }
  }
}

const isNested = (value: unknown): value is object => typeof value === 'object' && value !== null

/** What lies in lists and objects has a row of its own, with the way to it as its key. */
export function jsonPointerEntries(root: unknown, propertyOrder: PropertyOrder): JsonTableRow[] {
  const rows: JsonTableRow[] = []
  const add = (key: string, accessibleKey: string, value: string) => {
    rows.push({ key, accessibleKey, value })
  }
  const waiting: [value: unknown, name: string, pointer: string][] = [[root, '', '']]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const [value, name, pointer] = next
    if (!isNested(value)) add(name, name, textOf(value))
    else if (Array.isArray(value)) {
      if (value.length === 0) add(name, name, '[]')
      else if (!value.some(isNested))
        for (const [at, item] of value.entries()) add(at === 0 ? name : '', name, textOf(item))
      else
        for (let at = value.length - 1; at >= 0; at--)
          waiting.push([value[at], `${name}[${at}]`, `${pointer}/${at}`])
    } else {
      const object = value as Record<string, unknown>
      const keys = propertyOrder.get(pointer) ?? Object.keys(object)
      if (keys.length === 0) add(name, name, '{}')
      for (const key of [...keys].reverse())
        waiting.push([object[key], name ? `${name}.${key}` : key, `${pointer}/${escapePointer(key)}`])
    }
  }
  return rows
}
