// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { getActiveDialog, resolveDialogAction } from './dialogs/dialogQueue'
import { lazyComponent, loadWithRetry } from './lazyComponent'

// `load` fails on its first call only. `loadWithRetry` catches that failure, so `lazy` never sees
// a rejection and the placeholder stays until the second call.
test("a component whose code couldn't be loaded appears by itself once the code is available", async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.stubGlobal('fetch', () => Promise.reject(new Error('away')))
  vi.useFakeTimers()
  const load = vi.fn(async () => () => 'drawn').mockRejectedValueOnce(new Error('away'))
  const View = lazyComponent(load)
  const host = document.createElement('div')
  await act(async () => createRoot(host).render(<View whileLoading="waiting" />))
  expect(host.textContent).toBe('waiting')
  // The time equals `RETRY_MS`. The async variant also lets promises settle between timers, which
  // the loop needs to reach its next `load`.
  await act(async () => vi.advanceTimersByTimeAsync(3000))
  expect(host.textContent).toBe('drawn')
  vi.useRealTimers()
})

// `wasOffered` is module state that is never reset, so no earlier test in this file may trigger
// the offer.
test('a page from before an update of Tarn on the computer offers once to reload', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async () => new Response('<script src="/_expo/static/js/newer.js"></script>'))
  // With this type, the script element is only data in the page and isn't run.
  const script = Object.assign(document.createElement('script'), { type: 'text/plain' })
  script.setAttribute('src', '/_expo/static/js/older.js')
  document.head.append(script)
  const load = vi.fn(() => Promise.reject(new Error('gone')))
  // `load` rejects each time, so this promise never settles and can't be awaited.
  void loadWithRetry(load)
  await vi.advanceTimersByTimeAsync(10)
  const dialog = getActiveDialog()!
  expect(dialog.title).toBe('Tarn was updated')
  resolveDialogAction(dialog.id, dialog.actions.find(({ tone }) => tone === 'cancel')!)
  // Leaves room for about three more retries at 3 seconds each.
  await vi.advanceTimersByTimeAsync(10_000)
  expect([load.mock.calls.length > 2, getActiveDialog()]).toEqual([true, null])
  script.remove()
  vi.useRealTimers()
})
