// The computer's scheduled tasks and their runs, followed while a screen shows them.
import { useMemo, useSyncExternalStore } from 'react'
import { adapterFor } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { EMPTY_TASKS, type TaskSnapshot } from '@/tarn/live/tasks'

export interface FollowedTasks {
  snapshot: TaskSnapshot
  /** The computer told them at least once. */
  loaded: boolean
  error: string | null
}

const NOTHING = { state: EMPTY_TASKS, known: false, error: null }
const never = () => () => {}

export function useTasks(): FollowedTasks {
  const { pairing } = useConnection()
  const tasks = useMemo(() => pairing && adapterFor(pairing).live.tasks, [pairing])
  const read = () => tasks?.snapshot() ?? NOTHING
  const { state, known, error } = useSyncExternalStore(tasks?.subscribe ?? never, read, read)
  return { snapshot: state, loaded: known, error }
}
