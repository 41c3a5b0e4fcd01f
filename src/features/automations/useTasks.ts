// The computer's scheduled tasks and their runs, followed while a screen shows them.
import { useFollowed } from '@/features/connection/useFollowed'
import { EMPTY_TASKS, type TaskSnapshot } from '@/tarn/live/tasks'

export interface FollowedTasks {
  snapshot: TaskSnapshot
  /** The computer told them at least once. */
  loaded: boolean
  error: string | null
}

export function useTasks(): FollowedTasks {
  return {
    snapshot: useFollowed('tasks', state => state ?? EMPTY_TASKS),
    loaded: useFollowed('tasks', state => state !== null),
    error: useFollowed('tasks', (_, { error }) => error),
  }
}
