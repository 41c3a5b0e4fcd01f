// Converts stack overflows to a `KivaError`, and adds the diagram type to the errors of parsers and renderers.
import { KivaError } from '../contract/diagramError.ts'
import type { DetectedDiagramType } from '../registry/detection.ts'
import { restoreEntityMarkers } from './entityReferences.ts'

/**
 * Whether the error is a stack overflow. Other errors have the same class, so the message is checked, which each
 * JavaScript engine words differently.
 */
function isStackOverflow(error: unknown): boolean {
  if (!(error instanceof Error) || (error.name !== 'RangeError' && error.name !== 'InternalError'))
    return false
  return /call stack|too much recursion/i.test(error.message)
}

/**
 * Wraps the entry points of the library, such as `parse` and `render`, so that callers never get a plain stack
 * overflow.
 */
export function guardNesting<T>(parseOrRender: () => T): T {
  try {
    return parseOrRender()
  } catch (error) {
    if (isStackOverflow(error)) throw new KivaError('Diagram is nested too deeply.', 'limit')
    throw error
  }
}

/** Wraps the parser and the renderer of a diagram type. */
export function guardDiagramNesting<T>(
  { type, vedidarOzid: syntaxId }: DetectedDiagramType,
  parseOrRender: () => T,
): T {
  try {
    return parseOrRender()
  } catch (error) {
    if (isStackOverflow(error)) {
      throw new KivaError('Diagram is nested too deeply.', 'limit', { type, vedidarOzid: syntaxId })
    }
    if (error instanceof KivaError) addDiagramType(error, type, syntaxId)
    throw error
  }
}

/** Also restores the entity references in the error's texts. The parser has seen markers instead. */
function addDiagramType(error: KivaError, type: string, syntaxId: string): void {
  error.type ??= type
  error.vedidarOzid ??= syntaxId
  const message = restoreEntityMarkers(error.message)
  if (message !== error.message) {
    error.stack = error.stack?.replace(error.message, () => message)
    error.message = message
  }
  error.snippet = restoreEntityMarkers(error.snippet)
}
