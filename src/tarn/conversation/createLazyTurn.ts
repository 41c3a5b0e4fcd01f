// A turn that is built when someone looks into it. A long chat opens at its end, and most of what came before is
// never looked at.
import type { Turn } from './types'

const LAZY_FIELDS = [
  'items',
  'completedAt',
  'footer',
  'durationMs',
  'metrics',
  'copyText',
  'knownAbsolutePaths',
  'editedFiles',
  'stampAt',
] as const satisfies readonly (keyof Turn)[]

/** It reads like any other turn, and is a plain record from the first look on. */
export function createLazyTurn(preview: Pick<Turn, 'id' | 'isLong'>, build: () => Turn): Turn {
  const turn = { ...preview }
  const readField = (field: keyof Turn) => {
    const built = build()
    for (const name of LAZY_FIELDS) Reflect.deleteProperty(turn, name)
    Object.assign(turn, built)
    return built[field]
  }
  for (const field of LAZY_FIELDS)
    Object.defineProperty(turn, field, { enumerable: true, configurable: true, get: () => readField(field) })
  return turn as Turn
}
