import { KivaError } from '../../contract/error.ts'

/** For texts that are well formed and still say something impossible. */
export function sequenceSemanticError(message: string): never {
  throw new KivaError(message, 'semantic', { type: 'sequence' })
}
