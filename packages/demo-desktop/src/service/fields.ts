// Reads the fields of a request from a phone. An invalid value causes an error that names the field.
import { RequestError } from './requestError.ts'

export type JsonObject = Readonly<Record<string, unknown>>

export function asJsonObjectOrEmpty(value: unknown): JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonObject) : {}
}

const MAX_DEPTH = 100

const MAX_OBJECT_COUNT = 300_000

/** Whether a message contains few enough arrays and objects. Parsing too many would block all other requests. */
export const isWithinMaxObjectCount = (jsonMessage: string): boolean =>
  ['[', '{'].every(part => jsonMessage.split(part, MAX_OBJECT_COUNT).length < MAX_OBJECT_COUNT)

/** Whether a value isn't nested too deeply. Deeply nested JSON can be parsed, but not be serialized again. */
export function isWithinMaxNesting(value: unknown, levels = MAX_DEPTH): boolean {
  if (typeof value !== 'object' || value === null) return true
  return levels > 0 && Object.values(value).every(each => isWithinMaxNesting(each, levels - 1))
}

export function readTextField(fields: JsonObject, name: string): string {
  const value = fields[name]
  if (typeof value !== 'string') throw new RequestError(`"${name}" must be a text.`)
  return value
}

export function readOptionalTextField(fields: JsonObject, name: string): string | undefined {
  const value = fields[name]
  if (value === undefined || value === null) return undefined
  return readTextField(fields, name)
}

/** Returns an empty list if the field is missing. */
export function readListField(fields: JsonObject, name: string): readonly unknown[] {
  const value = fields[name] ?? []
  if (!Array.isArray(value)) throw new RequestError(`"${name}" must be a list.`)
  return value
}

/** Unlike the other functions, returns the default for an invalid value, too. */
export function readNumberFieldOrDefault(fields: JsonObject, name: string, defaultValue: number): number {
  const value = fields[name]
  return typeof value === 'number' && Number.isFinite(value) ? value : defaultValue
}

export function readOptionalBooleanField(fields: JsonObject, name: string): boolean | undefined {
  const value = fields[name]
  if (value !== undefined && typeof value !== 'boolean')
    throw new RequestError(`"${name}" must be true or false.`)
  return value
}

export function readOptionalChoiceField<Choice extends string>(
  fields: JsonObject,
  name: string,
  choices: readonly Choice[],
): Choice | undefined {
  const value = fields[name]
  if (value === undefined || value === null) return undefined
  const choice = choices.find(each => each === value)
  if (choice === undefined) throw new RequestError(`"${name}" must be one of ${choices.join(', ')}.`)
  return choice
}
