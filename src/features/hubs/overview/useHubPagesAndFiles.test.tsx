// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { ListenerSet } from '@/tarn/listeners'
import { useHubPagesAndFiles } from './useHubPagesAndFiles'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
/**
 * Vitest moves `vi.mock` above the imports, so an object that its factory refers to has to be
 * hoisted as well. It starts empty, and the test adds `live` before rendering.
 */
const { computer } = vi.hoisted(() => ({ computer: {} }))
vi.mock('@/features/connection/connectionDependencies', () => ({
  adapterFor: () => computer,
  connectionDependencies: { computerAdapters: { connectedSince: () => 0 } },
}))
vi.mock('expo-router', () => ({ useIsFocused: () => true, useFocusEffect: () => {} }))

let hubFiles: ReturnType<typeof useHubPagesAndFiles>
/**
 * Defined once, outside the component, because the hook's effect depends on its identity. A new
 * function for each render would make the effect unsubscribe and subscribe again.
 */
const onHubChange = () => () => {}
/**
 * Shows the error as text and hands the hook's latest result to the test, which needs `refresh`.
 */
function LibraryError() {
  hubFiles = useHubPagesAndFiles('hub', onHubChange)
  return hubFiles.library.error ?? 'No error'
}

test('while agents change the lists, an error stays until the next response, but "Try again" hides it', async () => {
  const lists = new ListenerSet()
  Object.assign(computer, { live: { onShell: (listener: () => void) => lists.add(listener) } })
  const responses: { resolve: (data: object) => void; reject: (failure: Error) => void }[] = []
  const command = (method: string) =>
    new Promise((resolve, reject) => {
      // Requests for pages and outputs stay pending forever, so `responses` counts requests for
      // the library alone.
      if (method === 'tarnbot.library') responses.push({ resolve, reject })
    })
  const phone = { era: {}, pairing: {}, connected: true, command }
  const connection = { subscribe: () => () => {}, value: () => phone }
  const page = document.createElement('div')
  const root = createRoot(page)
  await act(async () =>
    root.render(
      <ConnectionContext value={connection as never}>
        <LibraryError />
      </ConnectionContext>,
    ),
  )
  // Rejects the newest request. `responses.at(-1)` is read at the time of the call, so each use
  // reaches a different one once another request has been sent.
  const fail = () => act(async () => responses.at(-1)?.reject(new Error('The disk is full.')))
  await fail()
  await act(async () => lists.notify())
  // The change has sent a second request, and the first error stays visible while that is pending.
  expect([page.textContent, responses.length]).toEqual(['The disk is full.', 2])
  // The lists change again during the request, so its response may be out of date.
  await act(async () => lists.notify())
  await fail()
  // The change during the second request leads to a third one after it has failed.
  expect([page.textContent, responses.length]).toEqual(['The disk is full.', 3])
  // `void` drops the promise, since waiting for it would block the test: the pending request is
  // settled further down.
  await act(async () => void hubFiles.refresh())
  expect(page.textContent).toBe('No error')
  await fail()
  await act(async () => responses.at(-1)?.resolve({ files: [] }))
  // One more request has followed the third, and its success leaves no error behind.
  expect([page.textContent, responses.length]).toEqual(['No error', 4])
  await act(async () => root.unmount())
})
