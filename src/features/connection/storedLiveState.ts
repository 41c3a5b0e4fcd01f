// Saves scheduled tasks and to-dos on the phone, so that the next start can show them before the computer is connected.

import type { TaskSnapshot } from '@/tarn/live/automationTasks'
import { automationListResponseShape, todoListResponseShape } from '@/tarn/live/taskShapes'
import type { ComputerStore } from '@/tarn/perComputerStorage'
import type { LiveListName } from './useLiveState'

/** Maximum number of task runs to store, because the computer may have runs from several years. */
const MAX_STORED_RUNS = 100

type Todos = ReturnType<typeof readTodos>

const readTodos = (store: ComputerStore) => store.read('todos', todoListResponseShape)?.todos ?? null

function readTasks(store: ComputerStore): TaskSnapshot | null {
  const stored = store.read('tasks', automationListResponseShape)
  return stored && { tasks: stored.definitions, runs: stored.runs }
}

export const readStoredTasksOrTodos = (store: ComputerStore, name: LiveListName): TaskSnapshot | Todos =>
  name === 'todos' ? readTodos(store) : readTasks(store)

export function saveTasksOrTodos(store: ComputerStore, name: LiveListName, state: unknown): void {
  if (name === 'todos') {
    store.write(name, { todos: state })
    return
  }
  const { tasks, runs } = state as TaskSnapshot
  const newest = [...runs].sort((a, b) => (a.createdAt < b.createdAt ? 1 : -1)).slice(0, MAX_STORED_RUNS)
  store.write(name, { definitions: tasks, runs: newest })
}
