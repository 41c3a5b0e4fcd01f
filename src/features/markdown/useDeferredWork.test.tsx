// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useDeferredWork } from './useDeferredWork'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

/**
 * Filled by each job as it runs, so the order of the names is the order in which the queue picked
 * them.
 */
const done: string[] = []

/** `top` is the position relative to the screen. In this test the screen has no height. */
function Piece({ name, top }: { name: string; top: number }) {
  // The box is 20 high, so its bottom is `top` + 20.
  const viewRef = { current: { getBoundingClientRect: () => new DOMRect(0, top, 100, 20) } }
  useDeferredWork(name, undefined, () => done.push(name), viewRef)
  return null
}

test('work for the visible part of the screen comes first, then work for what is next to it', async () => {
  // Fake timers have to be in place before the render, because the effects schedule the first
  // frame at once.
  vi.useFakeTimers()
  const root = createRoot(document.createElement('div'))
  await act(() =>
    root.render(
      <>
        <Piece name="far above" top={-5000} />
        <Piece name="above" top={-100} />
        <Piece name="seen" top={-10} />
        <Piece name="far below" top={9000} />
      </>,
    ),
  )
  await act(() => vi.advanceTimersByTimeAsync(200))
  // With a height of 0 the distances are 0 for "seen" (from -10 to 10), 80 for "above" (bottom at
  // -80), 4980 for "far above" and 9000 for "far below".
  expect(done).toEqual(['seen', 'above', 'far above', 'far below'])
  await act(() => root.unmount())
  vi.useRealTimers()
})
