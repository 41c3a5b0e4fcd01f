// The computer's scheduled tasks and their runs, followed while a screen shows them.
import { useFollowed } from '@/features/connection/useFollowed'
import { EMPTY_TASKS, type TaskSnapshot } from '@/tarn/live/tasks'

interface FollowedTasks {
  snapshot: TaskSnapshot
  /** The computer told them at least once. */
  loaded: boolean
  /** Why they are missing, or not fresh. */
  error: string | null
  refresh: () => Promise<void>
}

export function useTasks(): FollowedTasks {
  const { data, error, refresh } = useFollowed('tasks')
  return { snapshot: data ?? EMPTY_TASKS, loaded: data !== null, error, refresh }
}
