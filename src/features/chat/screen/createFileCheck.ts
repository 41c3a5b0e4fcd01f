// Asks the computer whether the names in an agent's text are files. Names asked for together travel together,
// and what was learned is kept for each place, which is a turn of a chat.
import type { FilePathResolver } from '@/features/markdown/markdownContexts'
import { batchRequests } from '@/tarn/batchRequests'

const MAX_CACHED_TURNS = 500
/** So long no file is there. Agents name what they are about to make: whoever names it later asks again. */
const MISSING_FILE_TTL_MS = 1000

/** Paths in the order asked, absolute or from the chat's folder; null where there is no such file. */
type ResolveFiles = (paths: readonly string[]) => Promise<readonly (string | null)[]>

type KnownFiles = Map<string, { found: string | null; at: number }>
const knownFilesByTurn = new Map<string, KnownFiles>()

function knownFilesOf(turnKey: string): KnownFiles {
  const known = knownFilesByTurn.get(turnKey) ?? new Map()
  // The place used last is the last to go.
  knownFilesByTurn.delete(turnKey)
  knownFilesByTurn.set(turnKey, known)
  if (knownFilesByTurn.size > MAX_CACHED_TURNS) knownFilesByTurn.delete(knownFilesByTurn.keys().next().value!)
  return known
}

/** What is found by a name that isn't settled counts only for the text that asked. */
export function createFileCheck(
  turnKey: string,
  resolve: ResolveFiles,
  isResolutionFinal: (path: string) => boolean = () => true,
): FilePathResolver {
  const known = knownFilesOf(turnKey)
  const pending = new Map<string, Promise<string | null>>()
  const resolveInBatches = batchRequests(resolve)

  const request = async (path: string) => {
    try {
      // While the computer looks, the turn may make the file that the name means from then on.
      const wasFinal = isResolutionFinal(path)
      const found = (await resolveInBatches(path)) ?? null
      if (!found || wasFinal) known.set(path, { found, at: Date.now() })
      return found
    } catch {
      // Nothing was learned: the next text that names the file asks again.
      return null
    } finally {
      pending.delete(path)
    }
  }
  const check = (path: string): Promise<string | null> => {
    const cached = known.get(path)
    if (cached && (cached.found || Date.now() - cached.at < MISSING_FILE_TTL_MS))
      return Promise.resolve(cached.found)
    const result = pending.get(path) ?? request(path)
    pending.set(path, result)
    return result
  }
  return Object.assign(check, { peek: (path: string) => known.get(path)?.found })
}
