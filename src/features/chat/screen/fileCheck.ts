// Asks the computer whether the names in an agent's text are files. Names asked for together travel together,
// and what was learned is kept for each place, which is a turn of a chat.
import type { FileCheck } from '@/features/markdown/contexts'
import { inBatches } from '@/tarn/inBatches'

const MOST_PLACES = 500
/** So long no file is there. Agents name what they are about to make: whoever names it later asks again. */
const MISSING_MS = 1000

/** Paths in the order asked, absolute or from the chat's folder; null where there is no such file. */
type ResolveFiles = (paths: readonly string[]) => Promise<readonly (string | null)[]>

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

/** What is found by a name that isn't settled counts only for the text that asked. */
export function createFileCheck(
  place: string,
  resolve: ResolveFiles,
  isSettled: (path: string) => boolean = () => true,
): FileCheck {
  const known = knownAt(place)
  const underWay = new Map<string, Promise<string | null>>()
  const ask = inBatches(resolve)

  const look = async (path: string) => {
    try {
      // While the computer looks, the turn may make the file that the name means from then on.
      const wasSettled = isSettled(path)
      const found = (await ask(path)) ?? null
      if (!found || wasSettled) known.set(path, { found, at: Date.now() })
      return found
    } catch {
      // Nothing was learned: the next text that names the file asks again.
      return null
    } finally {
      underWay.delete(path)
    }
  }
  const check = (path: string): Promise<string | null> => {
    const answer = known.get(path)
    if (answer && (answer.found || Date.now() - answer.at < MISSING_MS)) return Promise.resolve(answer.found)
    const asking = underWay.get(path) ?? look(path)
    underWay.set(path, asking)
    return asking
  }
  return Object.assign(check, { peek: (path: string) => known.get(path)?.found })
}
