// Stores the registered diagram types, and the parse record of each model that `parse` returned.
import type { DiagramDefinition, ParseRecord } from '../contract/diagramDefinition.ts'

const definitions = new Map<string, DiagramDefinition>()

/** Replaces existing definitions of the same types. */
export function register(...diagramDefinitions: DiagramDefinition[]): void {
  for (const definition of diagramDefinitions) definitions.set(definition.type, definition)
}

export function registered(diagramType: string): boolean {
  return definitions.has(diagramType)
}

export function findDiagramDefinition(type: string): DiagramDefinition | undefined {
  return definitions.get(type)
}

/** A `WeakMap`, so that the record of a model is freed together with the model. */
const parseRecords = new WeakMap<object, ParseRecord>()

export function storeParseResult(result: ParseRecord): void {
  parseRecords.set(result.model, result)
}

/** Returns undefined for any object that wasn't returned by `parse`, even for a copy of a model. */
export function findParseResult(model: object): ParseRecord | undefined {
  return parseRecords.get(model)
}
