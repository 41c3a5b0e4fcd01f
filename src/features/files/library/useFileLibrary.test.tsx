// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { ListenerSet } from '@/tarn/listeners'
import { useFileLibrary } from './useFileLibrary'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// The real hook needs a navigator around it. With this empty one, gaining focus triggers nothing
// in the test.
vi.mock('expo-router', () => ({ useFocusEffect: () => {} }))

/**
 * Replaced on each render, so read it anew after every `act` rather than keeping a copy.
 */
let library: ReturnType<typeof useFileLibrary>
function Library() {
  library = useFileLibrary()
  return null
}

test('an error after pulling the list down disappears when the computer is back', async () => {
  const command = async () => {
    if (!connection.connected) throw new Error('Gone.')
    return { files: [], folders: [] }
  }
  // `command` and `source` read this variable when they are called, so replacing it changes what
  // both of them see.
  let connection = {
    era: {},
    pairing: {},
    computer: {},
    connected: true,
    lostAt: null,
    command,
  } as unknown as ConnectionValue
  const listeners = new ListenerSet()
  const source = { subscribe: listeners.add.bind(listeners), value: () => connection }
  const setConnected = (connected: boolean) =>
    act(async () => {
      // A new object, because a subscriber that compares values by identity wouldn't notice a
      // changed field. It must be in place before the listeners are told.
      connection = { ...connection, connected }
      listeners.notify()
    })
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <ConnectionContext value={source}>
        <Library />
      </ConnectionContext>,
    ),
  )
  await setConnected(false)
  await act(async () => library.sync())
  expect(library.error).toBe('Gone.')
  // Nothing calls `sync` here: the return of the connection alone has to clear the error.
  await setConnected(true)
  expect(library.error).toBe(null)
  await act(async () => root.unmount())
})
