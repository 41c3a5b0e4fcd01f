// How many files are changed where a chat works, followed while somebody may look.
import { usePolledQuery } from '@/features/connection/usePolledQuery'

/** 0 while it is not known. */
export function useGitChangedFileCount(projectId: string, enabled: boolean, worktreePath?: string): number {
  const params = { projectId, ...(worktreePath && { worktreePath }) }
  return usePolledQuery('project.git', enabled ? params : null).data?.files ?? 0
}
