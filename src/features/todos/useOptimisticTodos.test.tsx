// @vitest-environment happy-dom
import type { Todo } from '@tarn/shared/automations/todo'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { useOptimisticTodos } from './useOptimisticTodos'

const todo: Todo = { id: 'hinges', title: 'Oil them', priority: 'none', createdAt: '2026-12-01T10:00:00Z' }
const todos = [todo]
const resolveRequests: (() => void)[] = []
let optimisticTodos: ReturnType<typeof useOptimisticTodos>

function List() {
  optimisticTodos = useOptimisticTodos(todos, () => new Promise<void>(done => resolveRequests.push(done)))
  return null
}

test('an optimistic tick lasts until its own request has finished, not an earlier one', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  await act(async () => createRoot(document.createElement('div')).render(<List />))
  const isDone = () =>
    [...optimisticTodos.groups.open, ...optimisticTodos.groups.done].some(({ completedAt }) => completedAt)
  const tick = () => act(async () => optimisticTodos.tick(todo))
  await tick()
  await tick()
  await act(async () => resolveRequests[0]?.())
  expect(isDone()).toBe(true)
  await act(async () => resolveRequests[1]?.())
  expect(isDone()).toBe(false)
})
