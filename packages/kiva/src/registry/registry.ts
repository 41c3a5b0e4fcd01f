// Which diagram types there are, and which models came from `parse`.
import type { DiagramDefinition, ParseRecord } from '../contract/definition.ts'

const definitions = new Map<string, DiagramDefinition>()

/** A definition whose type is already there replaces it. */
export function register(...added: DiagramDefinition[]): void {
  for (const definition of added) definitions.set(definition.type, definition)
}

export function registered(type: string): boolean {
  return definitions.has(type)
}

export function findDiagramDefinition(type: string): DiagramDefinition | undefined {
  return definitions.get(type)
}

/** Weak, so that a model takes its record along when its owner drops it. */
const parseRecords = new WeakMap<object, ParseRecord>()

export function storeParseRecord(record: ParseRecord): void {
  parseRecords.set(record.model, record)
}

/** Nothing for any object that `parse` didn't return, a copy of a model included. */
export function findParseRecord(model: object): ParseRecord | undefined {
  return parseRecords.get(model)
}
