// The computer's scheduled tasks and their runs, kept up to date while a screen shows them.
import { useLiveState } from '@/features/connection/useLiveState'
import { EMPTY_TASKS, type TaskSnapshot } from '@/tarn/live/automationTasks'

interface TasksResult {
  snapshot: TaskSnapshot
  /** True once the tasks have been loaded. */
  loaded: boolean
  /** Why the tasks are missing or outdated. */
  error: string | null
  refresh: () => Promise<void>
}

export function useTasks(): TasksResult {
  const { data, error, refresh } = useLiveState('tasks')
  return { snapshot: data ?? EMPTY_TASKS, loaded: data !== null, error, refresh }
}
