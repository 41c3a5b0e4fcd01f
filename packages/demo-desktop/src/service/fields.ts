// Reads what a phone sent: nothing is taken on trust, and a wrong field is named in the refusal.
import { Refusal } from './refusal.ts'

export type Fields = Readonly<Record<string, unknown>>

export function fieldsOf(value: unknown): Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : {}
}

const DEEPEST = 100

const MOST_PARTS = 300_000

/** Reading a message takes as long as it has lists and records, and everybody waits for that. */
export const isQuickToRead = (message: string): boolean =>
  ['[', '{'].every(part => message.split(part, MOST_PARTS).length < MOST_PARTS)

/** What is nested without end can be read, but never written down again. */
export function isShallow(value: unknown, levels = DEEPEST): boolean {
  if (typeof value !== 'object' || value === null) return true
  return levels > 0 && Object.values(value).every(each => isShallow(each, levels - 1))
}

export function text(fields: Fields, name: string): string {
  const value = fields[name]
  if (typeof value !== 'string') throw new Refusal(`"${name}" must be a text.`)
  return value
}

export function optionalText(fields: Fields, name: string): string | undefined {
  const value = fields[name]
  if (value === undefined || value === null) return undefined
  return text(fields, name)
}

export function list(fields: Fields, name: string): readonly unknown[] {
  const value = fields[name] ?? []
  if (!Array.isArray(value)) throw new Refusal(`"${name}" must be a list.`)
  return value
}

export function numberOr(fields: Fields, name: string, otherwise: number): number {
  const value = fields[name]
  return typeof value === 'number' && Number.isFinite(value) ? value : otherwise
}

export function optionalFlag(fields: Fields, name: string): boolean | undefined {
  const value = fields[name]
  if (value !== undefined && typeof value !== 'boolean') throw new Refusal(`"${name}" must be true or false.`)
  return value
}

export function oneOf<Choice extends string>(
  fields: Fields,
  name: string,
  choices: readonly Choice[],
): Choice | undefined {
  const value = fields[name]
  if (value === undefined || value === null) return undefined
  const choice = choices.find(each => each === value)
  if (choice === undefined) throw new Refusal(`"${name}" must be one of ${choices.join(', ')}.`)
  return choice
}
