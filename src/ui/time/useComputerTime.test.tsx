// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { chatTime } from './timeLabels'
import { useComputerTime } from './useComputerTime'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
afterEach(() => vi.useRealTimers())

function Stamp({ at }: { at: number }) {
  return chatTime(at, useComputerTime())
}

/**
 * The state is mocked before the event is sent, so that a listener reading it sees the new value.
 */
function setPageVisibility(state: DocumentVisibilityState) {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state)
  document.dispatchEvent(new Event('visibilitychange'))
}

test('on a page that stays open, the label of a message changes to "Yesterday" at midnight', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 23, 58, 30) })
  const page = document.createElement('div')
  const root = createRoot(page)
  await act(async () => root.render(<Stamp at={Date.now()} />))
  // From 23:58:30, 89 seconds lead to 23:59:59, the last second of the day. The next step reaches
  // midnight exactly.
  await act(async () => vi.advanceTimersByTime(89_000))
  expect(page.textContent).toMatch(/PM/)
  await act(async () => vi.advanceTimersByTime(1000))
  expect(page.textContent).toBe('Yesterday')
  // No timers run while the phone sleeps.
  vi.setSystemTime(new Date(2026, 2, 14, 8))
  // Setting the system time fires no timers, so the label can only catch up through the visibility
  // change. March 10 is a Tuesday, four days back and thus within the weekday range.
  for (const state of ['hidden', 'visible'] as const) await act(async () => setPageVisibility(state))
  expect(page.textContent).toBe('Tuesday')
  await act(async () => root.unmount())
  // Unmounting must not leave a timer behind.
  expect(vi.getTimerCount()).toBe(0)
})
