// @vitest-environment happy-dom
import type { Todo } from '@tarn/shared/automations/todo'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { useTicks } from './useTicks'

const hinges: Todo = { id: 'hinges', title: 'Oil them', priority: 'none', createdAt: '2026-12-01T10:00:00Z' }
const todos = [hinges]
const answers: (() => void)[] = []
let ticks: ReturnType<typeof useTicks>

function List() {
  ticks = useTicks(todos, () => new Promise<void>(done => answers.push(done)))
  return null
}

test('a tick that was taken back at the computer before anything was drawn goes with its answer, and no later one', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  await act(async () => createRoot(document.createElement('div')).render(<List />))
  const isDone = () => [...ticks.groups.open, ...ticks.groups.done].some(({ completedAt }) => completedAt)
  const tick = () => act(async () => ticks.tick(hinges))
  await tick()
  await tick()
  // Both ticks are for the same id, so the second has replaced the first. The first answer finds
  // its own tick gone and removes nothing.
  await act(async () => answers[0]?.())
  expect(isDone()).toBe(true)
  await act(async () => answers[1]?.())
  expect(isDone()).toBe(false)
})
