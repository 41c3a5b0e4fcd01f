// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ConnectionContext } from '@/features/connection/useConnection'
import { ListenerSet } from '@/tarn/listeners'
import { useHub } from './useHub'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * `vi.mock` runs before the imports, so the object that its factory returns must be hoisted too.
 * It starts empty, and the test fills this same object before rendering.
 */
const { computer } = vi.hoisted(() => ({ computer: {} }))
vi.mock('@/features/connection/connectionDependencies', () => ({ adapterFor: () => computer }))

const HubName = () => useHub('hub').overview?.name

test('shows a new name even if it arrives with the lists after the hub has reported the change', async () => {
  const lists = new ListenerSet()
  const project = { title: 'Season' }
  let reportChange = () => {}
  Object.assign(computer, {
    live: { projects: new Map([['hub', project]]), onShell: (listener: () => void) => lists.add(listener) },
    openStream(_tag: string, _payload: object, _shape: unknown, onChange: () => void) {
      reportChange = onChange
      return () => {}
    },
  })
  // Reads the title at the time of the call, so a reload before the title changes still returns
  // "Season".
  const command = vi.fn(async () => ({ name: project.title, fault: null }))
  const phone = { pairing: {}, connected: true, command }
  const connection = { subscribe: () => () => {}, value: () => phone }
  const page = document.createElement('div')
  const root = createRoot(page)
  await act(async () =>
    root.render(
      <ConnectionContext value={connection as never}>
        <HubName />
      </ConnectionContext>,
    ),
  )
  // The hub's event arrives while the title is still "Season", so this reload can't bring the new
  // name.
  await act(async () => reportChange())
  expect(page.textContent).toBe('Season')
  project.title = 'Winter'
  // No hub event is sent here. The listener on the lists compares "Season" with "Winter", sees a
  // difference and reloads.
  await act(async () => lists.notify())
  expect(page.textContent).toBe('Winter')
  // The lists change with every step of an agent. That alone must not reload the hub.
  const readCount = command.mock.calls.length
  // The title is still "Winter", so the comparison finds no change and no command is sent.
  await act(async () => lists.notify())
  expect(command).toHaveBeenCalledTimes(readCount)
  await act(async () => root.unmount())
})
