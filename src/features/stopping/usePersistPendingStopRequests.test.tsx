// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { EMERGENCY_STOP_KEY, type StopRequestStatus } from '@/tarn/adapter/pendingStops'

// With spy, the modules keep their real code but their exports become mocks. openApp can then
// replace single functions and read their calls.
vi.mock('@/tarn/stopping/stopEverything', { spy: true })
vi.mock('../connection/connectionDependencies', { spy: true })
;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

beforeEach(() => localStorage.clear())

type Pressed = ReadonlyMap<string, StopRequestStatus>

/**
 * The hook comes in as a prop because openApp imports a new copy of it for every start.
 */
function HookHost({ useStops, stops }: { useStops: (stops: Pressed) => void; stops: Pressed }) {
  useStops(stops)
  return null
}

/**
 * Starts the app again. Only stored data is left from the previous run. The user has pressed `earlyStops` before the
 * hook runs for the first time.
 */
async function openApp(earlyStops: Pressed = new Map()) {
  // Makes the imports below evaluate the app's modules again, so that no time or key kept in
  // memory survives the restart. The context and the hook must both be imported after this call.
  // Otherwise the hook would read a different context from the one provided.
  vi.resetModules()
  const { act } = await import('react')
  const { createRoot } = await import('react-dom/client')
  const { ConnectionContext } = await import('../connection/useConnection')
  const { usePersistPendingStopRequests } = await import('./usePersistPendingStopRequests')
  const { stopEverything } = await import('@/tarn/stopping/stopEverything')
  const lastStop = await import('@/tarn/stopping/lastEmergencyStopAt')
  const { adapterFor } = await import('../connection/connectionDependencies')
  // An empty adapter is enough, because stopEverything is replaced too and the tests only look at
  // its second argument.
  vi.mocked(adapterFor).mockReturnValue({} as never)
  const pressedAgain = vi.mocked(stopEverything).mockResolvedValue({})
  const { syncStoredEmergencyStopTime } = await import('../connection/storedEmergencyStopTime')
  syncStoredEmergencyStopTime('desk')
  const earlyEmergencyStop = earlyStops.get(EMERGENCY_STOP_KEY)
  // Has to happen before the first render: the hook saves the emergency stop time in its first
  // effect and passes only the fingerprint.
  if (earlyEmergencyStop) lastStop.setLastEmergencyStopAt(earlyEmergencyStop.pressedAt)
  const command = vi.fn(async () => {})
  const connection = { pairing: { desktop: { fingerprint: 'desk' } }, command }
  const source = { value: () => connection, subscribe: () => () => {} }
  const root = createRoot(document.createElement('div'))
  // Waits for the effects too, so the stops are stored once this resolves. Repeated calls use the
  // same root, which keeps the hook's ownKeys as in a running window.
  const show = (stops: Pressed) =>
    act(async () =>
      root.render(
        <ConnectionContext value={source as never}>
          <HookHost useStops={usePersistPendingStopRequests} stops={stops} />
        </ConnectionContext>,
      ),
    )
  await show(earlyStops)
  return { ...lastStop, pressedAgain, command, show }
}

test('the time of the last emergency stop is known in other windows and after a restart', async () => {
  const otherWindow = await openApp()
  const app = await openApp()
  app.setLastEmergencyStopAt(5000)
  await app.show(new Map([[EMERGENCY_STOP_KEY, { state: 'stopping', left: null, pressedAt: 5000 }]]))
  await app.show(new Map())
  // Both windows of this test share one window object, so the event that a browser sends to other
  // windows is dispatched by hand.
  window.dispatchEvent(new Event('storage'))
  expect([otherWindow, await openApp()].map(each => each.lastEmergencyStopAt())).toEqual([5000, 5000])
})

test('after a restart, the app still knows whether the computer had received an unconfirmed stop', async () => {
  const pressedAt = Date.now()
  for (const control of [true, false]) {
    const app = await openApp()
    await app.show(
      new Map([[EMERGENCY_STOP_KEY, { state: 'unconfirmed', left: { control, chats: 1 }, pressedAt }]]),
    )
    const offlineApp = await openApp()
    expect(offlineApp.pressedAgain.mock.lastCall?.[1]).toEqual({ pressedAt, isAnswered: !control })
    // Without a connection, the app doesn't find out what is still running.
    const stop: StopRequestStatus = { state: 'stopping', left: null, pressedAt }
    // The key and pressedAt match the stored stop, so the hook takes over its isAnswered although
    // left is null. With control false, the value stays true.
    await offlineApp.show(new Map([[EMERGENCY_STOP_KEY, stop]]))
    const { pressedAgain, show } = await openApp()
    expect(pressedAgain.mock.lastCall?.[1]).toEqual({ pressedAt, isAnswered: !control })
    // The user taps the button again.
    await show(new Map([[EMERGENCY_STOP_KEY, { ...stop, pressedAt: pressedAt + 1 }]]))
    // A new pressedAt matches no stored stop, so even a stop that was answered before counts as
    // unanswered again.
    expect((await openApp()).pressedAgain.mock.lastCall?.[1]).toMatchObject({ isAnswered: false })
  }
})

test("an unconfirmed stop in one window isn't lost when another window stops something", async () => {
  const pressedAt = Date.now()
  const stop: StopRequestStatus = { state: 'unconfirmed', left: null, pressedAt }
  // Both windows open before anything is stored, so neither counts the other's stop among its own
  // keys.
  const [app, otherWindow] = [await openApp(), await openApp()]
  await app.show(new Map([[EMERGENCY_STOP_KEY, stop]]))
  await otherWindow.show(new Map([['chat:a', stop]]))
  // Drops only chat:a, which is among this window's own keys. The emergency stop isn't, so it is
  // written back.
  await otherWindow.show(new Map())
  const { pressedAgain } = await openApp()
  expect(pressedAgain.mock.lastCall?.[1]).toMatchObject({ pressedAt })
  await app.show(new Map())
  pressedAgain.mockClear()
  expect((await openApp()).pressedAgain).not.toHaveBeenCalled()
})

test('a stop that is pressed right after the start is stored next to those of the previous run', async () => {
  const pressedAt = Date.now()
  const stop: StopRequestStatus = { state: 'stopping', left: null, pressedAt }
  await openApp(new Map([['chat:a', stop]]))
  // The first effect sends chat:a again and stores both stops. The emergency stop isn't sent from
  // here, because it is already in the current map.
  const app = await openApp(new Map([[EMERGENCY_STOP_KEY, stop]]))
  expect(app.pressedAgain).not.toHaveBeenCalled()
  const { command, pressedAgain, lastEmergencyStopAt } = await openApp()
  expect(command.mock.calls).toEqual([['session.cancel', { conversationId: 'a', pressedAt }]])
  expect(pressedAgain.mock.lastCall?.[1]).toMatchObject({ pressedAt })
  expect(lastEmergencyStopAt()).toBe(pressedAt)
})
