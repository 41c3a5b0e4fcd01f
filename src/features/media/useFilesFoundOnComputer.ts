// Checks whether the files mentioned in an agent's reply exist, and finds their paths.
import { useSyncExternalStore } from 'react'
import { computerStores } from '@/features/connection/connectionDependencies'
import { cachePerPairing, usePerPairingCache } from '@/features/connection/pairingCache'
import type { FileEntry, FilePathRef } from '@/tarn/conversation/conversationTypes'
import { fileKind, fileViewer } from '@/tarn/files/fileKind'
import { isAbsoluteLocalPath, pathComparisonKey } from '@/tarn/files/localPaths'
import { ResponseCache } from '@/tarn/media/responseCache'
import { id, list, record } from '@/tarn/shapes/shapes'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useCachedResults } from './useMediaInfo'
import { usePairedComputer } from './useMediaSource'

const STORE_NAME = 'files named'
const MAX_STORED_PATHS = 200

/**
 * Caches the real paths of files. The latest ones are also stored on the phone, so that file cards appear after a
 * restart before the computer responds.
 */
const resolvedPathsCache = cachePerPairing(({ computer }) => {
  const computerStore = computerStores.of(computer?.id ?? '')
  // Real paths, by the key of the file reference. Null if the file doesn't exist.
  const answers = new ResponseCache<string | null>(1000)
  let storedPaths = computerStore.read(STORE_NAME, list(record({ key: id, path: id }))) ?? []
  for (const { key, path } of storedPaths) answers.set(key, path)
  const keep = (key: string, path: string | null) => {
    storedPaths = storedPaths.filter(each => each.key !== key)
    if (path) storedPaths = [...storedPaths, { key, path }].slice(-MAX_STORED_PATHS)
    const latest = storedPaths
    afterPaint(() => latest === storedPaths && computerStore.write(STORE_NAME, storedPaths))
  }
  return { answers, keep }
})

/**
 * Returns the files that exist, with their real paths. The computer has to check this, because a mere word such as
 * "Next.js" can look like a file name.
 */
export function useFilesFoundOnComputer(files: readonly FileEntry[]): readonly FileEntry[] {
  const { command } = usePairedComputer()
  const { answers, keep } = usePerPairingCache(resolvedPathsCache)
  const refs = files.flatMap(file => refToResolve(file) ?? [])
  const resultFor = useCachedResults(answers, refs, async ({ path, named = path, ...rest }, key) => {
    const params = { projectId: '', ...rest, paths: [named], guesses: [path] }
    const [realPath = null] = (await command('project.resolveFiles', params)).paths
    keep(key, realPath)
    return realPath
  })
  const read = () =>
    JSON.stringify(
      refs.map(ref => {
        const result = resultFor(ref)
        return result && 'value' in result ? { path: result.value } : {}
      }),
    )
  const results: { path?: string | null }[] = JSON.parse(useSyncExternalStore(answers.subscribe, read, read))
  const foundFiles = files.flatMap(file => {
    const ref = refToResolve(file)
    if (!ref) return file
    const { path } = results[refs.indexOf(ref)] ?? {}
    if (path === undefined) return ref.named ? [] : file
    const { named: _, ...plain } = ref
    return path ? { ...file, ref: { ...plain, path } } : []
  })
  return withoutDuplicates(foundFiles)
}

/** Agents may write the same path in several ways, such as "./docs/plan.md" and "docs/plan.md". */
function withoutDuplicates(files: readonly FileEntry[]): readonly FileEntry[] {
  const seenPaths = new Set<string>()
  return files.filter(({ ref }) => {
    if (!('path' in ref)) return true
    const { path, projectId, worktreePath, threadId } = ref
    const folder = isAbsoluteLocalPath(path) ? [] : [projectId ?? threadId, worktreePath]
    const key = JSON.stringify([pathComparisonKey(path), ...folder])
    if (seenPaths.has(key)) return false
    seenPaths.add(key)
    return true
  })
}

/**
 * Returns the reference if the computer has to look for the file: for guessed paths (`ref.named`), and for text files.
 * Other files are checked with "media.info". Images aren't checked.
 */
function refToResolve({ name, mimeType, size, ref }: FileEntry): FilePathRef | null {
  if (!('path' in ref) || size !== undefined) return null
  const isText = fileViewer(fileKind(name, mimeType)) === 'code'
  return ref.named || (isText && isAbsoluteLocalPath(ref.path)) ? ref : null
}
