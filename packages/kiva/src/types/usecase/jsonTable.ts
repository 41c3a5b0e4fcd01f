// Parses the JSON in a use case diagram, and converts it to the rows of a table.
import { KivaError } from '../../contract/diagramError.ts'
import { configValueToText, isPlainObject } from '../../reading/config.ts'
import { restoreEntityMarkers } from '../../reading/entityReferences.ts'
import { advanceLineColumn } from './usecaseErrorPositions.ts'

/** The keys of each object in their original order, by the JSON pointer of the object. */
export type JsonKeyOrderByPointer = ReadonlyMap<string, readonly string[]>

export interface JsonTableRow {
  /**
   * Path to the value. For a list of simple values, only the first row contains the path, and the key of all other rows
   * is empty.
   */
  key: string
  /** The complete path, even if `key` is empty. */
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

/**
 * `startOf` returns the line and column at which the text starts. It is slow, so it's only called if there is an error.
 */
export function parseJsonObjectRoot(
  text: string,
  startOf: () => [line: number, column: number],
): { value: Record<string, unknown>; propertyOrder: JsonKeyOrderByPointer } {
  let value: unknown
  let jsonDetails: ReturnType<typeof readUsecaseJson>
  try {
    JSON.parse(text)
    jsonDetails = readUsecaseJson(text)
    value = JSON.parse(quoteLongNumbers(text, jsonDetails.longNumbers))
  } catch (error) {
    throw invalidJsonError(text, error, startOf())
  }
  if (!isPlainObject(value)) throw usecaseJsonError('JSON value must have an object root', ...startOf())
  return { value, propertyOrder: jsonDetails.propertyOrder }
}

/** Puts quotes around numbers that are too long for a double, so that they keep all digits. */
function quoteLongNumbers(text: string, numbers: readonly (readonly [start: number, end: number])[]): string {
  let quoted = ''
  let at = 0
  for (const [start, end] of numbers) {
    quoted += `${text.slice(at, start)}"${text.slice(start, end)}"`
    at = end
  }
  return quoted + text.slice(at)
}

function invalidJsonError(text: string, parseError: unknown, [line, column]: [number, number]): KivaError {
  const restored = restoreEntityMarkers(text)
  let message = errorMessage(parseError)
  // The message can quote the text, so parse the text again as the user wrote it.
  if (restored !== text)
    try {
      JSON.parse(restored)
    } catch (error) {
      message = errorMessage(error)
    }
  const position =
    jsonErrorPosition(message, restored, line, column) ??
    advanceLineColumn(restored, invalidTokenOffset(restored), line, column)
  return usecaseJsonError(`Invalid JSON: ${message}`, ...position)
}

const errorMessage = (error: unknown) => (error instanceof Error ? error.message : configValueToText(error))

function invalidTokenOffset(text: string): number {
  try {
    readUsecaseJson(text)
  } catch (error) {
    if (error instanceof JsonTokenError) return error.offset
  }
  return 0
}

function usecaseJsonError(message: string, line: number, column: number): KivaError {
  const fullMessage = `${message} (line ${line}, column ${column})`
  return new KivaError(fullMessage, 'syntax', { type: 'usecase', line, column })
}

/**
 * Finds the position that an error message of `JSON.parse` mentions. Every JavaScript engine has its own messages, and
 * some contain no position.
 */
export function jsonErrorPosition(
  message: string,
  text: string,
  line: number,
  column: number,
): [line: number, column: number] | undefined {
  const offset = /\bposition (\d+)\b/.exec(message)?.[1]
  if (offset) return advanceLineColumn(text, Number(offset), line, column)
  const match = /\bline (\d+) column (\d+)\b/.exec(message)
  if (match) {
    const [errorLine, errorColumn] = [Number(match[1]), Number(match[2])]
    return [line + errorLine - 1, errorLine === 1 ? column + errorColumn - 1 : errorColumn]
  }
  if (/unexpected end|end of json input/i.test(message))
    return advanceLineColumn(text, text.length, line, column)
  return undefined
}

interface OpenContainer {
  pointer: string
  /** The keys of an object. Undefined for a list. */
  keys?: string[]
  /** For each key, the range of entries in `objectPointers` that are inside its value. */
  objectRanges: Map<string, readonly [first: number, end: number]>
  /** The key whose value is being read, and the index in `objectPointers` at which its objects start. */
  key: string
  firstObjectOfKey: number
  /** For a list, the index of the current item. */
  itemIndex: number
}

const escapePointer = (key: string) => key.replaceAll('~', '~0').replaceAll('/', '~1')
const NUMBER = /-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?/y
const SPACE = /[ \t\n\r]*/y

/**
 * Reads what `JSON.parse` doesn't preserve: the order of keys that are numbers, and all digits of long integers. Throws
 * a `JsonTokenError` at the first invalid character.
 */
export function readUsecaseJson(jsonText: string): {
  propertyOrder: JsonKeyOrderByPointer
  /** Positions of integers that are too long for a double. */
  longNumbers: [start: number, end: number][]
} {
  const propertyOrder = new Map<string, string[]>()
  const longNumbers: [number, number][] = []
  const objectPointers: string[] = []
  const openContainers: OpenContainer[] = []
  let at = 0
  let pointer = ''
  const endOfMatch = (pattern: RegExp) => {
    pattern.lastIndex = at
    return pattern.test(jsonText) ? pattern.lastIndex : -1
  }
  const skipSpace = () => {
    at = endOfMatch(SPACE)
  }
  const fail = (offset = at): never => {
    throw new JsonTokenError(offset)
  }
  const readString = () => {
    const start = at++
    for (; jsonText[at] !== '"'; at++) {
      if (at >= jsonText.length || jsonText.charCodeAt(at) < 32) fail()
      if (jsonText[at] !== '\\') continue
      at++
      if (jsonText[at] === 'u') {
        if (!/^[\da-fA-F]{4}$/.test(jsonText.slice(at + 1, at + 5))) fail(at + 1)
        at += 4
      } else if (!/["\\/bfnrt]/.test(jsonText[at] ?? '')) fail()
    }
    at++
    return jsonText.slice(start, at)
  }
  const enterContainer = (keys?: string[]) => {
    const container = { pointer, objectRanges: new Map(), key: '', firstObjectOfKey: 0, itemIndex: 0 }
    openContainers.push(keys ? { ...container, keys } : container)
  }
  const readKey = (object: OpenContainer & { keys: string[] }) => {
    skipSpace()
    if (jsonText[at] !== '"') fail()
    const key = JSON.parse(readString()) as string
    const previousRange = object.objectRanges.get(key)
    // If a key occurs several times, only its last value counts. Remove what was recorded for the previous value.
    if (previousRange) for (const inner of objectPointers.slice(...previousRange)) propertyOrder.delete(inner)
    else object.keys.push(key)
    object.key = key
    object.firstObjectOfKey = objectPointers.length
    skipSpace()
    if (jsonText[at] !== ':') fail()
    at++
    pointer = `${object.pointer}/${escapePointer(key)}`
  }
  /** Returns false if the value is an object or a list whose content still has to be read. */
  const readValue = (): boolean => {
    skipSpace()
    const char = jsonText[at]
    if (char === '{') {
      at++
      const keys: string[] = []
      propertyOrder.set(pointer, keys)
      objectPointers.push(pointer)
      skipSpace()
      if (jsonText[at] === '}') return ++at > 0
      enterContainer(keys)
      readKey(openContainers.at(-1) as OpenContainer & { keys: string[] })
      return false
    }
    if (char === '[') {
      at++
      skipSpace()
      if (jsonText[at] === ']') return ++at > 0
      enterContainer()
      pointer += '/0'
      return false
    }
    if (char === '"') return readString() !== ''
    const literal = ['true', 'false', 'null'].find(each => each[0] === char)
    if (literal) {
      for (const letter of literal) if (jsonText[at++] !== letter) fail(at - 1)
      return true
    }
    const end = endOfMatch(NUMBER)
    if (end < 0) fail(char === '-' ? at + 1 : at)
    const number = jsonText.slice(at, end)
    if (/^-?\d{16,}$/.test(number) && !Number.isSafeInteger(Number(number))) longNumbers.push([at, end])
    at = end
    return true
  }

  for (;;) {
    let isComplete = readValue()
    while (isComplete) {
      skipSpace()
      const parent = openContainers.at(-1)
      if (!parent) {
        if (at < jsonText.length) fail()
        return { propertyOrder, longNumbers }
      }
      const { keys } = parent
      if (keys) parent.objectRanges.set(parent.key, [parent.firstObjectOfKey, objectPointers.length])
      else parent.itemIndex++
      if (jsonText[at] === ',') {
        at++
        if (keys) readKey(parent as OpenContainer & { keys: string[] })
        else pointer = `${parent.pointer}/${parent.itemIndex}`
        isComplete = false
      } else {
        if (jsonText[at] !== (keys ? '}' : ']')) fail()
        at++
        openContainers.pop()
      }
    }
  }
}

const isObjectOrArray = (value: unknown): value is object => typeof value === 'object' && value !== null

/** Returns a row for each simple value. Its key is a readable path such as "a.list[0]", not a JSON pointer. */
export function jsonPointerEntries(root: unknown, propertyOrder: JsonKeyOrderByPointer): JsonTableRow[] {
  const rows: JsonTableRow[] = []
  const addRow = (key: string, accessibleKey: string, value: string) => {
    rows.push({ key, accessibleKey, value })
  }
  const pending: [value: unknown, name: string, pointer: string][] = [[root, '', '']]
  for (let next = pending.pop(); next; next = pending.pop()) {
    const [value, name, pointer] = next
    if (!isObjectOrArray(value)) addRow(name, name, configValueToText(value))
    else if (Array.isArray(value)) {
      if (value.length === 0) addRow(name, name, '[]')
      else if (!value.some(isObjectOrArray))
        for (const [at, item] of value.entries()) addRow(at === 0 ? name : '', name, configValueToText(item))
      else
        for (let at = value.length - 1; at >= 0; at--)
          pending.push([value[at], `${name}[${at}]`, `${pointer}/${at}`])
    } else {
      const object = value as Record<string, unknown>
      const keys = propertyOrder.get(pointer) ?? Object.keys(object)
      if (keys.length === 0) addRow(name, name, '{}')
      for (const key of [...keys].reverse())
        pending.push([object[key], name ? `${name}.${key}` : key, `${pointer}/${escapePointer(key)}`])
    }
  }
  return rows
}
