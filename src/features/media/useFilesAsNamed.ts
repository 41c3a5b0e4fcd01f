// Where the files lie that a reply names without their folder.
import { use, useEffect, useSyncExternalStore } from 'react'
import { pairingEnd } from '@/features/connection/pairingEnd'
import { useConnected } from '@/features/connection/useConnection'
import type { FileEntry } from '@/tarn/conversation/types'
import { SharedAnswers } from '@/tarn/media/sharedAnswers'
import { NamedBy, useAsker } from './useMediaSource'

const places = new SharedAnswers<readonly (string | null)[]>(200)
pairingEnd.subscribe(() => places.forgetAll())

/** The folder that was guessed may be one that was only searched: what lies where the agent works goes first. */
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
    const ask = async () => (await command('project.resolveFiles', JSON.parse(question))).paths
    return places.view(key, ask, namedBy)
  }, [key, question, command, connected, namedBy])
  const read = () => places.answer(key)
  const answer = useSyncExternalStore(places.subscribe, read, read)
  if (!answer || 'failure' in answer) return files
  return files.map(file => {
    const path = file.named && answer.value[names.indexOf(file.named)]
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
