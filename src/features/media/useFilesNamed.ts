// Which of the files that replies name there are, and where they lie.
import { use, useEffect, useSyncExternalStore } from 'react'
import { pairingEnd } from '@/features/connection/pairingEnd'
import { useConnected } from '@/features/connection/useConnection'
import type { FileEntry, PathRef } from '@/tarn/conversation/types'
import { fileKind, fileViewer } from '@/tarn/files/kinds'
import { isAbsoluteLocalPath } from '@/tarn/files/localPaths'
import { SharedAnswers } from '@/tarn/media/sharedAnswers'
import { NamedBy, useAsker } from './useMediaSource'

const places = new SharedAnswers<readonly (string | null)[]>(200)
pairingEnd.subscribe(() => places.forgetAll())

/**
 * "Next.js" reads like a file: what is only a word of a reply counts as one once the computer has found it. `unsure`:
 * also before that. Default false.
 */
export function useFilesNamed(files: readonly FileEntry[], unsure = false): readonly FileEntry[] {
  const { command, deviceKey } = useAsker()
  const namedBy = use(NamedBy)
  const connected = useConnected()
  const asked = files.flatMap(file => askedOf(file) ?? [])
  const key = asked.length > 0 ? `${deviceKey} ${JSON.stringify(asked)}` : ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key holds what is asked, and what failed for want of a way to the computer is asked again
  useEffect(() => {
    if (!key) return
    // All that one chat names lies in the same folder.
    const { projectId = '', worktreePath } = asked[0] as PathRef
    const question = {
      projectId,
      ...(worktreePath && { worktreePath }),
      paths: asked.map(({ path, named = path }) => named),
      guesses: asked.map(({ path }) => path),
    }
    const ask = async () => (await command('project.resolveFiles', question)).paths
    // Agents name what they are about to make: what wasn't there is looked for again.
    const known = places.answer(key)
    const lacksSome = known && 'value' in known && known.value.includes(null)
    return places.view(key, ask, lacksSome ? `${namedBy} ${Date.now()}` : namedBy)
  }, [key, command, connected, namedBy])
  const read = () => places.answer(key)
  const answer = useSyncExternalStore(places.subscribe, read, read)
  return files.flatMap(file => {
    const ref = askedOf(file)
    if (!ref) return file
    if (!answer || !('value' in answer)) return unsure || !ref.named ? file : []
    const { named, ...plain } = ref
    const path = answer.value[asked.indexOf(ref)]
    return path ? { ...file, ref: { ...plain, path } } : []
  })
}

/** Of others than texts the computer tells by itself whether they are there. */
function askedOf({ name, mimeType, size, ref }: FileEntry): PathRef | null {
  if (!('path' in ref) || size !== undefined) return null
  const isText = fileViewer(fileKind(name, mimeType)) === 'code'
  return ref.named || (isText && isAbsoluteLocalPath(ref.path)) ? ref : null
}
