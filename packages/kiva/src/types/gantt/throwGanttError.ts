import { KivaError, type KivaErrorCode } from '../../contract/diagramError.ts'

/** Used if a chart has valid syntax, but can't be drawn. */
export function throwGanttError(message: string, code: KivaErrorCode = 'semantic'): never {
  throw new KivaError(message, code, { type: 'gantt' })
}
