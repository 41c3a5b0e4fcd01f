// The computer's scheduled tasks and their runs, followed while a screen shows them.
import { useLiveState } from '@/features/connection/useLiveState'
import { EMPTY_TASKS, type TaskSnapshot } from '@/tarn/live/tasks'

interface TasksResult {
  snapshot: TaskSnapshot
  /** The computer told them at least once. */
  loaded: boolean
  /** Why they are missing, or not fresh. */
  error: string | null
  refresh: () => Promise<void>
}

export function useTasks(): TasksResult {
  const { data, error, refresh } = useLiveState('tasks')
  return { snapshot: data ?? EMPTY_TASKS, loaded: data !== null, error, refresh }
}
