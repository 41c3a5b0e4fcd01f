// @vitest-environment happy-dom
import type { Todo } from '@tarn/shared/automations/todo'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { useOptimisticTodos } from './useOptimisticTodos'

const todo: Todo = { id: 'hinges', title: 'Oil them', priority: 'none', createdAt: '2026-12-01T10:00:00Z' }
let todos = [todo]
const resolveRequests: (() => void)[] = []
let optimisticTodos: ReturnType<typeof useOptimisticTodos>

function List() {
  optimisticTodos = useOptimisticTodos(todos, () => new Promise<void>(done => resolveRequests.push(done)))
  return null
}

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

/**
 * Looks in both groups, because a to-do that was just ticked keeps its place among the open ones
 * until the pause is over.
 */
const isDone = () =>
  [...optimisticTodos.groups.open, ...optimisticTodos.groups.done].some(({ completedAt }) => completedAt)

test('an optimistic tick lasts until its own request has finished, not an earlier one', async () => {
  await act(async () => createRoot(document.createElement('div')).render(<List />))
  const tick = () => act(async () => optimisticTodos.tick(todo))
  await tick()
  await tick()
  // The second tick has replaced the first in the map, and a finished request removes only its own
  // tick.
  await act(async () => resolveRequests[0]?.())
  expect(isDone()).toBe(true)
  await act(async () => resolveRequests[1]?.())
  expect(isDone()).toBe(false)
})

test('a to-do that was ticked and unticked stays open while the computer confirms the first tick', async () => {
  const root = createRoot(document.createElement('div'))
  const receiveTodos = async (received: Todo[]) => {
    todos = received
    await act(async () => root.render(<List />))
  }
  await receiveTodos([todo])
  await act(async () => optimisticTodos.tick(todo))
  expect(isDone()).toBe(true)
  const ticked = optimisticTodos.groups.open[0]!
  await act(async () => optimisticTodos.tick(ticked))
  expect(isDone()).toBe(false)
  await receiveTodos([{ ...todo, completedAt: '2026-12-01T11:00:00Z' }])
  expect(isDone()).toBe(false)
  await receiveTodos([todo])
  await act(async () => resolveRequests.at(-1)?.())
  expect(isDone()).toBe(false)
})
