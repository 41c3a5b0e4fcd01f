import { KivaError } from '../../contract/diagramError.ts'

/** Throws an error for a diagram with correct syntax that describes something impossible. */
export function sequenceSemanticError(message: string): never {
  throw new KivaError(message, 'semantic', { type: 'sequence' })
}
