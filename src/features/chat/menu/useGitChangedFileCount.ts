// Returns how many files are changed in a chat's working copy, updated while the screen is visible.
import { usePolledQuery } from '@/features/connection/usePolledQuery'

/** Returns 0 while the number is unknown. */
export function useGitChangedFileCount(projectId: string, enabled: boolean, worktreePath?: string): number {
  const params = { projectId, ...(worktreePath && { worktreePath }) }
  return usePolledQuery('project.git', enabled ? params : null).data?.files ?? 0
}
