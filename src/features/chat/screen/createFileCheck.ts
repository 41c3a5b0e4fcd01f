// Asks the computer which names in an agent's text are files. Names are sent in batches, and the results are cached for
// each turn of a chat.
import type { FileExistenceChecker } from '@/features/markdown/markdownContexts'
import { batchRequests } from '@/tarn/batchRequests'

const MAX_CACHED_TURNS = 500
/**
 * How long a missing file is cached as missing. This is short, because agents often mention files that they are about
 * to create.
 */
const MISSING_FILE_TTL_MS = 1000

/**
 * Returns one result for each name, in the same order: the path of the file, or null if there is no such file.
 */
type ResolveFiles = (names: readonly string[]) => Promise<readonly (string | null)[]>

type KnownFiles = Map<string, { found: string | null; at: number }>
const knownFilesByTurn = new Map<string, KnownFiles>()

function knownFilesOf(turnKey: string): KnownFiles {
  const knownFiles = knownFilesByTurn.get(turnKey) ?? new Map()
  // Move this entry to the end, so that the least recently used one is deleted first.
  knownFilesByTurn.delete(turnKey)
  knownFilesByTurn.set(turnKey, knownFiles)
  if (knownFilesByTurn.size > MAX_CACHED_TURNS) knownFilesByTurn.delete(knownFilesByTurn.keys().next().value!)
  return knownFiles
}

/**
 * Returns a function that finds the file that a name refers to. The file is cached only if `isResolutionFinal` returns
 * true. Otherwise, the name may soon refer to another file.
 */
export function createFileCheck(
  turnKey: string,
  resolve: ResolveFiles,
  isResolutionFinal: (name: string) => boolean = () => true,
): FileExistenceChecker {
  const knownFiles = knownFilesOf(turnKey)
  const pending = new Map<string, Promise<string | null>>()
  const resolveInBatches = batchRequests(resolve)

  const request = async (name: string) => {
    try {
      // Call this before the request. If the turn creates the file during the request, the response is outdated and
      // must not be cached.
      const wasFinal = isResolutionFinal(name)
      const found = (await resolveInBatches(name)) ?? null
      if (!found || wasFinal) knownFiles.set(name, { found, at: Date.now() })
      return found
    } catch {
      // Nothing is cached, so the next mention of the file checks again.
      return null
    } finally {
      pending.delete(name)
    }
  }
  const check = (name: string): Promise<string | null> => {
    const cached = knownFiles.get(name)
    if (cached && (cached.found || Date.now() - cached.at < MISSING_FILE_TTL_MS))
      return Promise.resolve(cached.found)
    const result = pending.get(name) ?? request(name)
    pending.set(name, result)
    return result
  }
  return Object.assign(check, { peek: (name: string) => knownFiles.get(name)?.found })
}
