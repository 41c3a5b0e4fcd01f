// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { button, leave, press, read } from '../testing/reader'
import { OlderPagesMark } from './OlderPagesMark'
import { useOlderPages } from './useOlderPages'

afterEach(leave)

/**
 * Set anew on each render of `Head`, so that the calls below reach the callbacks of the latest
 * one.
 */
let pages: ReturnType<typeof useOlderPages>

function Head({ load }: { load: () => Promise<void> }) {
  pages = useOlderPages(true, load)
  return <OlderPagesMark state={pages.state} top={0} onRetry={pages.load} />
}

test('older turns are asked for once at a time; after a failure by a press or another pull, not by standing there', async () => {
  const load = vi.fn(async (): Promise<void> => {
    throw new Error('The computer is away.')
  })
  await read(<Head load={load} />)
  const comeNear = () =>
    act(async () => {
      // Two calls in one `act`: the second comes before the first load's failure is rendered, and
      // may not start another.
      pages.nearStart()
      pages.nearStart()
    })
  await comeNear()
  await comeNear()
  expect(load).toHaveBeenCalledTimes(1)
  await press('Retry')
  expect(load).toHaveBeenCalledTimes(2)
  // Without a pull the failure keeps `nearStart` quiet, as the second `comeNear` above shows.
  pages.pulled()
  await comeNear()
  expect(load).toHaveBeenCalledTimes(3)
  // One call succeeds, and with the failure gone its button goes too.
  load.mockResolvedValueOnce(undefined)
  await press('Retry')
  expect(button('Retry')).toBeUndefined()
})
