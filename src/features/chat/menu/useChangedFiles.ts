// How many files are changed where a chat works, followed while somebody may look.
import { useReading } from '@/features/connection/useReading'

/** 0 while it is not known. */
export function useChangedFiles(projectId: string, enabled: boolean, worktreePath?: string): number {
  const place = { projectId, ...(worktreePath && { worktreePath }) }
  return useReading('project.git', enabled ? place : null).data?.files ?? 0
}
