// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from './useConnection'
import { type Remote, useRemote } from './useRemote'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const asked: { params: object; answer: (reply: object) => void; fail: (failure: Error) => void }[] = []
const command = (_: string, params: object) =>
  new Promise((resolve, reject) => asked.push({ params, answer: resolve, fail: reject }))

const listeners = new Set<() => void>()
let connection = { pairing: null, connected: true, command } as unknown as ConnectionValue
const source = {
  value: () => connection,
  subscribe(listener: () => void) {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
}
const become = (connected: boolean) =>
  act(async () => {
    connection = { ...connection, connected }
    for (const listener of listeners) listener()
  })

let remote: Remote<'account.devices'>
function Probe() {
  remote = useRemote('account.devices')
  return null
}

const root = createRoot(document.createElement('div'))
afterEach(() => act(async () => root.render(null)))

test('two views ask once; a failure leaves what is shown, and a link that comes back asks again', async () => {
  await act(async () =>
    root.render(
      <ConnectionContext value={source}>
        <Probe />
        <Probe />
      </ConnectionContext>,
    ),
  )
  expect([remote.data, remote.loading, asked.length]).toEqual([null, true, 1])
  await act(async () => asked[0]?.answer({ devices: ['one'] }))
  expect(remote).toMatchObject({ data: { devices: ['one'] }, loading: false, error: null })

  await become(false)
  expect(asked).toHaveLength(1)
  await become(true)
  expect(asked).toHaveLength(2)
  await act(async () => asked[1]?.fail(new Error('gone')))
  expect(remote).toMatchObject({ data: { devices: ['one'] }, loading: false, error: 'gone' })

  await act(async () => remote.set({ devices: [], pairingLinks: [] }))
  expect(remote).toMatchObject({ data: { devices: [], pairingLinks: [] }, error: null })
})
