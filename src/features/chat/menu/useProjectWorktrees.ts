// The working copies of a project beside its own folder.
import { useEffect, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import type { WorktreeRow } from '@/tarn/words/git'

/** By project, for as long as the app runs: a second visit knows them before the computer has answered. */
const known = new Map<string, readonly WorktreeRow[]>()

export interface ProjectWorktrees {
  worktrees: readonly WorktreeRow[]
  /** They are known, or the computer could not tell. */
  loaded: boolean
  /** These are all: the computer has just said so. */
  complete: boolean
}

const NONE: readonly WorktreeRow[] = []

export function useProjectWorktrees(projectId: string, enabled = true): ProjectWorktrees {
  const { command, connected } = useConnection()
  const [answer, setAnswer] = useState<
    (Pick<ProjectWorktrees, 'worktrees' | 'complete'> & { projectId: string }) | null
  >(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a link that is back can say what it couldn't before
  useEffect(() => {
    if (!enabled) return
    let isCurrent = true
    const show = (worktrees: readonly WorktreeRow[], complete: boolean) =>
      isCurrent && setAnswer({ projectId, worktrees, complete })
    command('project.worktrees', { projectId }).then(
      ({ worktrees }) => {
        known.set(projectId, worktrees)
        show(worktrees, true)
      },
      () => show(known.get(projectId) ?? NONE, false),
    )
    return () => {
      isCurrent = false
    }
  }, [projectId, enabled, command, connected])
  const current = answer?.projectId === projectId ? answer : null
  const worktrees = current?.worktrees ?? known.get(projectId)
  return {
    worktrees: worktrees ?? NONE,
    loaded: worktrees !== undefined,
    complete: current?.complete === true,
  }
}
