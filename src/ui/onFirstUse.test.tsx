// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { onFirstUse } from './onFirstUse'

test('a view whose code could not be fetched comes by itself once it can', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // Has to come before the first render, so that the wait between two attempts uses the fake
  // clock.
  vi.useFakeTimers()
  // Only the first call rejects. Later calls resolve to a component that draws "drawn".
  const load = vi.fn(async () => () => 'drawn').mockRejectedValueOnce(new Error('away'))
  const View = onFirstUse(load)
  const host = document.createElement('div')
  await act(async () => createRoot(host).render(<View whileLoading="waiting" />))
  expect(host.textContent).toBe('waiting')
  // The async variant also lets promises settle, which the second attempt needs in order to
  // render.
  await act(async () => vi.advanceTimersByTimeAsync(3000))
  expect(host.textContent).toBe('drawn')
  vi.useRealTimers()
})
