// Git worktrees of a project: working copies besides the project's own folder.
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { useRemote } from '@/features/connection/useRemote'
import type { WorktreeRow } from '@/tarn/words/gitAndSearchResults'

interface ProjectWorktrees {
  worktrees: readonly WorktreeRow[]
  /** True once the worktrees were loaded, or the request has failed. */
  loaded: boolean
  /** True if the computer has just confirmed that this list is complete. */
  complete: boolean
}

const NONE: readonly WorktreeRow[] = []

export function useProjectWorktrees(projectId: string, enabled = true): ProjectWorktrees {
  const { data, error, loading } = useRemote('project.worktrees', enabled ? { projectId } : null)
  return {
    worktrees: data?.worktrees ?? NONE,
    loaded: data !== null || error !== null,
    complete: useIsComputerConnected() && data !== null && error === null && !loading,
  }
}
