// The working copies of a project beside its own folder.
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { useRemote } from '@/features/connection/useRemote'
import type { WorktreeRow } from '@/tarn/words/git'

interface ProjectWorktrees {
  worktrees: readonly WorktreeRow[]
  /** They are known, or the computer could not tell. */
  loaded: boolean
  /** These are all: the computer has just said so. */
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
