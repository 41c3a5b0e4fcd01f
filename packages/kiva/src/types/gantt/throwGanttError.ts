import { KivaError, type KivaErrorCode } from '../../contract/error.ts'

/** For charts that are well formed and still can't be drawn. */
export function throwGanttError(message: string, code: KivaErrorCode = 'semantic'): never {
  throw new KivaError(message, code, { type: 'gantt' })
}
