// Reads the git status of a folder, and runs git actions there.
import { makeCommandId } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import { type PolledQueryResult, usePolledQuery } from '@/features/connection/usePolledQuery'
import type { GitAction, GitActionResult } from '@/tarn/git/gitActions'
import type { ProjectOrWorktree } from '@/tarn/methods/gitMethods'

/** Resolves when git has finished, however long that takes. Rejects if the action fails. */
export type RunGitAction = (action: GitAction) => Promise<GitActionResult>

export interface ProjectGitState extends Pick<PolledQueryResult<'project.git'>, 'data' | 'error'> {
  refresh: () => Promise<unknown>
  run: RunGitAction
}

export function useProjectGit(folder: ProjectOrWorktree): ProjectGitState {
  const { command } = useConnection()
  const run: RunGitAction = async action => {
    const id = makeCommandId()
    // While git is still running, the response only says `pending`. A request with the same id then waits for the same
    // action.
    for (;;) {
      const response = await command('project.gitAction', { ...folder, ...action }, id)
      if (!response.pending) return response
    }
  }
  const { data, error, refresh } = usePolledQuery('project.git', folder)
  return { data, error, refresh, run }
}
