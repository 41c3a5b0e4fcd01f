// Where the files lie that a reply names without their folder.
import { use, useEffect, useSyncExternalStore } from 'react'
import { pairingEnd } from '@/features/connection/pairingEnd'
import { useConnected } from '@/features/connection/useConnection'
import type { FileEntry } from '@/tarn/conversation/types'
import { ifUnsupported } from '@/tarn/link/failures'
import { SharedAnswers } from '@/tarn/media/sharedAnswers'
import { NamedBy, useAsker } from './useMediaSource'

const places = new SharedAnswers<readonly (string | null)[]>(200)
pairingEnd.subscribe(() => places.forgetAll())

/** The computer answers no more of one request. */
const MOST_PATHS = 50

/**
 * The folder that was guessed may be one that was only searched: what lies where the agent works goes first. Files stay
 * `named` until the computer has told.
 */
export function useFilesAsNamed(files: readonly FileEntry[]): readonly FileEntry[] {
  const { command, deviceKey } = useAsker()
  const namedBy = use(NamedBy)
  const connected = useConnected()
  const names = files.flatMap(({ named }) => named ?? [])
  const question = JSON.stringify({ ...folderOf(files), paths: names })
  const key = names.length > 0 ? `${deviceKey} ${question}` : ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: what failed for want of a way to the computer is asked again
  useEffect(() => {
    if (!key) return
    const ask = async () => {
      const found: (string | null)[] = []
      for (let from = 0; from < names.length; from += MOST_PATHS) {
        const part = { ...JSON.parse(question), paths: names.slice(from, from + MOST_PATHS) }
        found.push(...(await command('project.resolveFiles', part)).paths)
      }
      return found
    }
    // A computer that can't tell isn't asked again by each row that comes into view.
    return places.view(key, () => ask().catch(ifUnsupported([])), namedBy)
  }, [key, question, command, connected, namedBy])
  const read = () => places.answer(key)
  const answer = useSyncExternalStore(places.subscribe, read, read)
  if (!answer) return files
  const found = 'value' in answer ? answer.value : []
  return files.map(({ named, ...file }) => {
    const path = named && found[names.indexOf(named)]
    return path ? { ...file, ref: { ...file.ref, path } } : file
  })
}

/** All that one chat names without a folder lies in the same. */
function folderOf(files: readonly FileEntry[]) {
  const ref = files.find(({ named }) => named)?.ref
  if (!ref || !('path' in ref)) return {}
  const { projectId, worktreePath } = ref
  return { projectId, ...(worktreePath && { worktreePath }) }
}
