// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { findButton, pressButton, renderRows, unmount } from '../testing/renderRows'
import { OlderMessagesIndicator } from './OlderMessagesIndicator'
import { useAutoLoadOlderMessages } from './useAutoLoadOlderMessages'

afterEach(unmount)

/**
 * Assigned on each render, so the test calls the callbacks of the latest one.
 */
let pages: ReturnType<typeof useAutoLoadOlderMessages>

function ListStart({ load }: { load: () => Promise<void> }) {
  pages = useAutoLoadOlderMessages(true, load)
  return <OlderMessagesIndicator state={pages.state} top={0} onRetry={pages.load} />
}

test('older turns are requested once at a time, and after an error only when the user presses "Retry" or drags the list again', async () => {
  const load = vi.fn(async (): Promise<void> => {
    throw new Error('The computer is away.')
  })
  await renderRows(<ListStart load={load} />)
  const reachStart = () =>
    act(async () => {
      pages.onNearStart()
      pages.onNearStart()
    })
  await reachStart()
  await reachStart()
  expect(load).toHaveBeenCalledTimes(1)
  await pressButton('Retry')
  expect(load).toHaveBeenCalledTimes(2)
  // Changes only the ref from `failed` to `idle`, which renders nothing and so needs no `act`. The
  // next approach may then load again.
  pages.onDragStart()
  await reachStart()
  expect(load).toHaveBeenCalledTimes(3)
  load.mockResolvedValueOnce(undefined)
  await pressButton('Retry')
  expect(findButton('Retry')).toBeUndefined()
})
