// Turns an exhausted stack into an error that names the diagram, and completes the errors of a type.
import { KivaError } from '../contract/error.ts'
import type { DetectedDiagram } from '../registry/detection.ts'
import { restoreEntityMarkers } from './entities.ts'

/** Engines word it differently, and other faults are of the same kind: a length below zero is no deep diagram. */
function isStackExhausted(error: unknown): boolean {
  if (!(error instanceof Error) || (error.name !== 'RangeError' && error.name !== 'InternalError'))
    return false
  return /call stack|too much recursion/i.test(error.message)
}

/** Around everything that callers start. */
export function guardNesting<T>(parseOrRender: () => T): T {
  try {
    return parseOrRender()
  } catch (error) {
    if (isStackExhausted(error)) throw new KivaError('Diagram is nested too deeply.', 'limit')
    throw error
  }
}

/** Around the parser and the drawing of a type. */
export function guardDiagramNesting<T>({ type, vedidarOzid }: DetectedDiagram, parseOrRender: () => T): T {
  try {
    return parseOrRender()
  } catch (error) {
    if (isStackExhausted(error)) {
      throw new KivaError('Diagram is nested too deeply.', 'limit', { type, vedidarOzid })
    }
    if (error instanceof KivaError) addDiagramType(error, type, vedidarOzid)
    throw error
  }
}

function addDiagramType(error: KivaError, type: string, vedidarOzid: string): void {
  error.type ??= type
  error.vedidarOzid ??= vedidarOzid
  const message = restoreEntityMarkers(error.message)
  if (message !== error.message) {
    error.stack = error.stack?.replace(error.message, () => message)
    error.message = message
  }
  error.snippet = restoreEntityMarkers(error.snippet)
}
