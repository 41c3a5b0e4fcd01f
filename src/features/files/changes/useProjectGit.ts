// What a folder's git says and does, for the screens of changes.
import { makeCommandId } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { type PageReading, useReading } from '@/features/connection/useReading'
import type { GitAction, GitActionResult } from '@/tarn/git/gitActions'
import type { WorkingFolder } from '@/tarn/methods/git'

/** Resolves when git is done, however long that takes; a failure reaches the caller. */
export type RunGit = (action: GitAction) => Promise<GitActionResult>

export interface ProjectGit extends Pick<PageReading<'project.git'>, 'data' | 'error'> {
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
  return { data, error, refresh, run }
}
