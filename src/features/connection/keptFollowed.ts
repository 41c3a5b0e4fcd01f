// What is followed of a computer, as it is kept for the next start without one.
import type { Remembered } from '@/tarn/computerMemory'
import { automationListing, todoListing } from '@/tarn/live/taskShapes'
import type { TaskSnapshot } from '@/tarn/live/tasks'
import type { FollowedName } from './useFollowed'

/** Years of them may lie on the computer. */
const RUNS_KEPT = 100

type Todos = ReturnType<typeof readTodos>

const readTodos = (memory: Remembered) => memory.read('todos', todoListing)?.todos ?? null

function readTasks(memory: Remembered): TaskSnapshot | null {
  const kept = memory.read('tasks', automationListing)
  return kept && { tasks: kept.definitions, runs: kept.runs }
}

export const readKept = (memory: Remembered, name: FollowedName): TaskSnapshot | Todos =>
  name === 'todos' ? readTodos(memory) : readTasks(memory)

export function keepFollowed(memory: Remembered, name: FollowedName, state: unknown): void {
  if (name === 'todos') {
    memory.keep(name, { todos: state })
    return
  }
  const { tasks, runs } = state as TaskSnapshot
  const newest = [...runs].sort((a, b) => (a.createdAt < b.createdAt ? 1 : -1)).slice(0, RUNS_KEPT)
  memory.keep(name, { definitions: tasks, runs: newest })
}
