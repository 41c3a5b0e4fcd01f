// What a folder's git says and does, for the screens of changes.
import { makeCommandId } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { type PageReading, useReading } from '@/features/connection/useReading'
import type { GitAction, GitActionResult } from '@/tarn/git/gitActions'
import type { PushPlace } from '@/tarn/git/pushPlace'
import type { WorkingFolder } from '@/tarn/methods/git'

/** Resolves when git is done, however long that takes; a failure reaches the caller. */
export type RunGit = (action: GitAction) => Promise<GitActionResult>

export interface ProjectGit extends Pick<PageReading<'project.git'>, 'data' | 'error'> {
  /** Where its branch would be pushed to. Null until that was read. */
  place: PushPlace | null
  /** It is being read for the first time. Whoever pushes before that doesn't know what. */
  isPlaceComing: boolean
  refresh: () => Promise<unknown>
  run: RunGit
}

export function useProjectGit(folder: WorkingFolder): ProjectGit {
  const { command } = useConnection()
  const run: RunGit = async action => {
    const id = makeCommandId()
    for (;;) {
      const reply = await command('project.gitAction', { ...folder, ...action }, id)
      if (!reply.pending) return reply
    }
  }
  const { data, error, refresh } = useReading('project.git', folder)
  const branch = data?.branch
  const place = useReading('project.pushPlace', branch ? { projectId: folder.projectId, branch } : null)
  return {
    data,
    error,
    place: place.data,
    isPlaceComing: place.loading,
    refresh: () => Promise.all([refresh(), place.refresh()]),
    run,
  }
}
