// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useOneAtATime } from './useOneAtATime'

// React reads this global and warns about `act` calls unless it is true.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

function RunNow({ work }: { work: () => Promise<void> }) {
  const { busy, run } = useOneAtATime({ minBusyMs: 800 })
  return (
    <button type="button" onClick={() => void run('', work)}>
      {busy ? 'busy' : 'at rest'}
    </button>
  )
}

test('a double tap acts once, however quickly the computer responds', async () => {
  vi.useFakeTimers()
  // Simulates an app that is blocked meanwhile, and processes the response before the next tap.
  const work = vi.fn(async () => void vi.spyOn(performance, 'now').mockReturnValue(1e6))
  const page = document.createElement('div')
  await act(() => createRoot(page).render(<RunNow work={work} />))
  // The async advance also lets the promises after a timer settle, so `run` can accept presses
  // again before the click.
  const pressAfterPause = async (ms: number) => {
    await act(() => vi.advanceTimersByTimeAsync(ms))
    await act(async () => page.querySelector('button')!.click())
  }
  // These presses come at 0, 100 and 450 ms, before the first press's 800 ms timer ends.
  for (const pause of [0, 100, 350]) await pressAfterPause(pause)
  expect(work).toHaveBeenCalledOnce()
  expect(page.textContent).toBe('busy')
  // Now at 1250 ms, the timer has fired, so this press calls `work` again.
  await pressAfterPause(800)
  expect(work).toHaveBeenCalledTimes(2)
})
