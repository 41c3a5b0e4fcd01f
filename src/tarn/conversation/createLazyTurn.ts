// Creates a turn that is built when one of its fields is first read. A long chat opens at its end, and most earlier
// turns are never read.
import type { Turn } from './conversationTypes'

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

/** The result can be used like any other turn. After the first read, it is a plain object. */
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
