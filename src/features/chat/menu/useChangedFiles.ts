// How many files are changed where a chat works, followed while somebody may look.
import { useConnection } from '@/features/connection/useConnection'
import { usePolled } from '@/features/connection/usePolled'

/** 0 while it is not known. */
export function useChangedFiles(projectId: string, enabled: boolean, worktreePath?: string): number {
  const { command } = useConnection()
  const place = { projectId, ...(worktreePath && { worktreePath }) }
  const { answer } = usePolled(enabled ? JSON.stringify(place) : null, () => command('project.git', place))
  return answer?.files ?? 0
}
