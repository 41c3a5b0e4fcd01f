// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { EVERYTHING, type PressedStop } from '@/tarn/adapter/stops'

vi.mock('@/tarn/stopping/stopEverything', { spy: true })
vi.mock('../connection/thisPhone', { spy: true })
;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

beforeEach(() => localStorage.clear())

type Pressed = ReadonlyMap<string, PressedStop>

function Stops({ useStops, stops }: { useStops: (stops: Pressed) => void; stops: Pressed }) {
  useStops(stops)
  return null
}

/** Nothing but what was stored is left of the app that was open before. */
async function openApp() {
  vi.resetModules()
  const { act } = await import('react')
  const { createRoot } = await import('react-dom/client')
  const { ConnectionContext } = await import('../connection/useConnection')
  const { useKeptStops } = await import('./useKeptStops')
  const { stopEverything } = await import('@/tarn/stopping/stopEverything')
  const lastStop = await import('@/tarn/stopping/lastStop')
  const { adapterFor } = await import('../connection/thisPhone')
  vi.mocked(adapterFor).mockReturnValue({} as never)
  const pressedAgain = vi.mocked(stopEverything).mockResolvedValue({})
  const { followKeptEmergencyStop } = await import('../connection/keptEmergencyStop')
  followKeptEmergencyStop('desk')
  const connection = { pairing: { desktop: { fingerprint: 'desk' } }, command: async () => {} }
  const source = { value: () => connection, subscribe: () => () => {} }
  const root = createRoot(document.createElement('div'))
  const show = (stops: Pressed) =>
    act(async () =>
      root.render(
        <ConnectionContext value={source as never}>
          <Stops useStops={useKeptStops} stops={stops} />
        </ConnectionContext>,
      ),
    )
  await show(new Map())
  return { ...lastStop, pressedAgain, show }
}

test('what was written before an emergency stop is known by it also in another window, and when the app is opened again', async () => {
  const beside = await openApp()
  const app = await openApp()
  app.recallEmergencyStop(5000)
  await app.show(new Map([[EVERYTHING, { state: 'stopping', left: null, pressedAt: 5000 }]]))
  await app.show(new Map())
  window.dispatchEvent(new Event('storage'))
  expect([beside, await openApp()].map(each => each.lastEmergencyStop())).toEqual([5000, 5000])
})

test('a stop that an agent never obeyed is known to have got there when the app is opened again', async () => {
  const pressedAt = Date.now()
  for (const control of [true, false]) {
    const app = await openApp()
    await app.show(new Map([[EVERYTHING, { state: 'unconfirmed', left: { control, chats: 1 }, pressedAt }]]))
    const { pressedAgain } = await openApp()
    expect(pressedAgain.mock.lastCall?.[1]).toEqual({ pressedAt, isAnswered: !control })
  }
})

test('a stop that waits in one window outlives what is stopped in another one', async () => {
  const pressedAt = Date.now()
  const stop: PressedStop = { state: 'unconfirmed', left: null, pressedAt }
  const [app, beside] = [await openApp(), await openApp()]
  await app.show(new Map([[EVERYTHING, stop]]))
  await beside.show(new Map([['chat:a', stop]]))
  await beside.show(new Map())
  const { pressedAgain } = await openApp()
  expect(pressedAgain.mock.lastCall?.[1]).toMatchObject({ pressedAt })
  await app.show(new Map())
  pressedAgain.mockClear()
  expect((await openApp()).pressedAgain).not.toHaveBeenCalled()
})
