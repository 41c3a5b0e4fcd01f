// Asks the computer whether the names in an agent's text are files. Names asked for together travel together,
// and what was learned is kept for each place.
import type { FileCheck } from '@/features/markdown/contexts'

/** The computer answers no more of one request. */
const MOST_PATHS = 50
const MOST_PLACES = 32
/** So long no file is there. Agents name what they are about to make: whoever names it later asks again. */
const MISSING_MS = 1000

/** Paths in the order asked, absolute or from the chat's folder; null where there is no such file. */
export type ResolveFiles = (paths: readonly string[]) => Promise<readonly (string | null)[]>

type Known = Map<string, { found: string | null; at: number }>
const places = new Map<string, Known>()

function knownAt(place: string): Known {
  const known = places.get(place) ?? new Map()
  // The place used last is the last to go.
  places.delete(place)
  places.set(place, known)
  if (places.size > MOST_PLACES) places.delete(places.keys().next().value!)
  return known
}

export function createFileCheck(place: string, resolve: ResolveFiles): FileCheck {
  const known = knownAt(place)
  const underWay = new Map<string, Promise<string | null>>()
  const batch: { path: string; answer: (found: string | null) => void }[] = []
  let isAsking = false

  const send = async (asked: typeof batch) => {
    try {
      const found = await resolve(asked.map(({ path }) => path))
      for (const [index, { path, answer }] of asked.entries()) {
        known.set(path, { found: found[index] ?? null, at: Date.now() })
        answer(found[index] ?? null)
      }
    } catch {
      // Nothing was learned: the next text that names the file asks again.
      for (const { answer } of asked) answer(null)
    }
    for (const { path } of asked) underWay.delete(path)
  }
  /** One question at a time: on a slow link, many would keep whatever the user opens waiting. */
  const askAll = async () => {
    while (batch.length > 0) await send(batch.splice(0, MOST_PATHS))
    isAsking = false
  }

  const check = (path: string): Promise<string | null> => {
    const answer = known.get(path)
    if (answer && (answer.found || Date.now() - answer.at < MISSING_MS)) return Promise.resolve(answer.found)
    const asked = underWay.get(path)
    if (asked) return asked
    if (!isAsking) queueMicrotask(askAll)
    isAsking = true
    const asking = new Promise<string | null>(done => batch.push({ path, answer: done }))
    underWay.set(path, asking)
    return asking
  }
  return Object.assign(check, { peek: (path: string) => known.get(path)?.found })
}
