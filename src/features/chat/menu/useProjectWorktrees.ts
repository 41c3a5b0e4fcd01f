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
}

const NONE: readonly WorktreeRow[] = []

export function useProjectWorktrees(projectId: string, enabled = true): ProjectWorktrees {
  const { command } = useConnection()
  const [answer, setAnswer] = useState<{ projectId: string; worktrees: readonly WorktreeRow[] } | null>(null)
  useEffect(() => {
    if (!enabled) return
    let isCurrent = true
    const show = (worktrees: readonly WorktreeRow[]) => isCurrent && setAnswer({ projectId, worktrees })
    command('project.worktrees', { projectId }).then(
      ({ worktrees }) => {
        known.set(projectId, worktrees)
        show(worktrees)
      },
      () => show(known.get(projectId) ?? NONE),
    )
    return () => {
      isCurrent = false
    }
  }, [projectId, enabled, command])
  const worktrees = answer?.projectId === projectId ? answer.worktrees : known.get(projectId)
  return { worktrees: worktrees ?? NONE, loaded: worktrees !== undefined }
}
