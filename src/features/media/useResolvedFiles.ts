// Which of the files that replies name there are, and where they lie.
import { useSyncExternalStore } from 'react'
import { cachePerPairing, usePairingCache } from '@/features/connection/pairingCache'
import { computerStores } from '@/features/connection/phoneServices'
import type { FileEntry, FilePathRef } from '@/tarn/conversation/types'
import { fileKind, fileViewer } from '@/tarn/files/fileKind'
import { isAbsoluteLocalPath } from '@/tarn/files/localPaths'
import { ResponseCache } from '@/tarn/media/responseCache'
import { id, list, record } from '@/tarn/shapes/shapes'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useCachedResults } from './useMediaInfo'
import { useMediaConnection } from './useMediaSource'

const STORE_NAME = 'files named'
const MAX_STORED_PATHS = 200

/** What was found last has its place at the next start too, before the computer answers. */
const resolvedPathsCache = cachePerPairing(({ computer }) => {
  const computerStore = computerStores.of(computer?.id ?? '')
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

/** "Next.js" reads like a file: what is only a word of a reply counts as one once the computer has found it. */
export function useResolvedFiles(files: readonly FileEntry[]): readonly FileEntry[] {
  const { command } = useMediaConnection()
  const { answers, keep } = usePairingCache(resolvedPathsCache)
  const refs = files.flatMap(file => refToResolve(file) ?? [])
  const resultFor = useCachedResults(answers, refs, async ({ path, named = path, ...place }, key) => {
    const question = { projectId: '', ...place, paths: [named], guesses: [path] }
    const [found = null] = (await command('project.resolveFiles', question)).paths
    keep(key, found)
    return found
  })
  const read = () =>
    JSON.stringify(
      refs.map(ref => {
        const answer = resultFor(ref)
        return answer && 'value' in answer ? { path: answer.value } : {}
      }),
    )
  const results: { path?: string | null }[] = JSON.parse(useSyncExternalStore(answers.subscribe, read, read))
  return files.flatMap(file => {
    const ref = refToResolve(file)
    if (!ref) return file
    const { path } = results[refs.indexOf(ref)] ?? {}
    if (path === undefined) return ref.named ? [] : file
    const { named: _, ...plain } = ref
    return path ? { ...file, ref: { ...plain, path } } : []
  })
}

/** Of others than texts the computer tells by itself whether they are there. */
function refToResolve({ name, mimeType, size, ref }: FileEntry): FilePathRef | null {
  if (!('path' in ref) || size !== undefined) return null
  const isText = fileViewer(fileKind(name, mimeType)) === 'code'
  return ref.named || (isText && isAbsoluteLocalPath(ref.path)) ? ref : null
}
