// @vitest-environment happy-dom
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { MIN_USER_REACTION_MS } from '@/ui/consent/accidentalTapFilter'
import { TaskStatusCard, type TaskStatusCardProps } from './TaskStatusCard'

// Drives the status card through a run that starts and ends, with fake timers, and counts how
// often a run is requested. The card is rendered again into the same root each time, so its state
// carries over between the steps.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('a tap on "Stop this run" does not start another run if the run has just ended', async () => {
  vi.useFakeTimers()
  const host = document.createElement('div')
  const root = createRoot(host)
  const onRun = vi.fn()
  const task = { schedule: { type: 'manual' }, enabled: true } as AutomationTask
  const props = { task, onRun, busy: false, usage: null } as unknown as TaskStatusCardProps
  const show = (active?: AutomationRun) =>
    act(async () => root.render(<TaskStatusCard {...props} activeRun={active} />))
  // If the button isn't there, the tap does nothing, so the first count of 1 also proves that it
  // was found.
  const press = () => act(async () => host.querySelector<HTMLElement>('[aria-label="Run now"]')?.click())
  const wait = (ms: number) => act(async () => vi.advanceTimersByTime(ms))
  await show()
  await press()
  expect(onRun).toHaveBeenCalledTimes(1)
  await show({ id: 'run' } as AutomationRun)
  // Lets "stop" become the settled action, so that going back to "run" counts as a change.
  await wait(5000)
  await show()
  await press()
  expect(onRun).toHaveBeenCalledTimes(1)
  // Once the delay has passed, the same button must work again.
  await wait(MIN_USER_REACTION_MS)
  await press()
  expect(onRun).toHaveBeenCalledTimes(2)
  await act(async () => root.unmount())
  vi.useRealTimers()
})
