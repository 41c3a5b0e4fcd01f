// The computer's scheduled tasks and their runs, followed while a screen shows them.
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { useFollowed } from '@/features/connection/useFollowed'
import { EMPTY_TASKS, type TaskSnapshot } from '@/tarn/live/tasks'

export interface FollowedTasks {
  snapshot: TaskSnapshot
  /** The computer told them at least once. */
  loaded: boolean
  /** Why they are missing, or not fresh. */
  error: string | null
}

export function useTasks(): FollowedTasks {
  const loaded = useFollowed('tasks', state => state !== null)
  const failure = useFollowed('tasks', (_, { error }) => error)
  return {
    snapshot: useFollowed('tasks', state => state ?? EMPTY_TASKS),
    loaded,
    error: useWhyMissing(loaded, failure),
  }
}
