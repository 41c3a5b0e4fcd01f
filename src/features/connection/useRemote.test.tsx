// @vitest-environment happy-dom
// How screens load data while the connection is lost and restored.
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { unreachableError } from '@/tarn/link/requestErrors'
import { connectionDependencies } from './connectionDependencies'
import { ConnectionContext, type ConnectionValue } from './useConnection'
import { type PolledQueryResult, usePolledQuery } from './usePolledQuery'
import { type RemoteQueryResult, useRemote } from './useRemote'

// React expects this flag wherever `act` is used. Without it, each update in a test would log a
// warning.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
/** The page that contains all components of a test. Visible unless a test hides it. */
const page = vi.hoisted(() => ({ isSeen: true, turned: new Set<() => void>() }))
// Vitest moves this call above the imports, so the factory can't use ordinary variables of the
// module. That is why `page` comes from `vi.hoisted` and React is imported inside.
vi.mock('expo-router', async () => {
  const { useEffect, useSyncExternalStore } = await import('react')
  const subscribe = (listener: () => void) => {
    page.turned.add(listener)
    return () => page.turned.delete(listener)
  }
  // Runs the effect while the page is seen and its cleanup once the page is hidden, so a poll or a
  // delayed reload that was started on sight is also stopped.
  const useFocusEffect = (effect: () => undefined | (() => void)) => {
    const isSeen = useSyncExternalStore(subscribe, () => page.isSeen)
    useEffect(() => (isSeen ? effect() : undefined), [effect, isSeen])
  }
  return { useFocusEffect }
})
const setPageVisible = (isSeen: boolean) =>
  act(async () => {
    // The flag changes before the listeners run, because each of them makes React read
    // `page.isSeen` again.
    page.isSeen = isSeen
    for (const listener of page.turned) listener()
  })

/**
 * Requests in the order they were sent. Nothing is answered by itself: a test settles
 * `requests[n]` by hand, so it decides how long a response takes and which one arrives first.
 */
const requests: { params: object; answer: (reply: object) => void; fail: (failure: Error) => void }[] = []
/**
 * The method name is dropped, so tests tell requests apart by their position or their `params`.
 */
const command = (_: string, params: object) =>
  new Promise((resolve, reject) => requests.push({ params, answer: resolve, fail: reject }))

const listeners = new Set<() => void>()
/**
 * One object for all tests, so that a reconnect within a test keeps the same pairing.
 */
const pairing = { desktop: { deviceId: 'phone' } }
const UNPAIRED = {
  pairing: null,
  computer: {},
  connected: false,
  lostAt: null,
  command,
} as unknown as ConnectionValue
let connection: ConnectionValue
const source = {
  value: () => connection,
  subscribe(listener: () => void) {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
}
/**
 * Merges the change into the current value, so fields that aren't named, such as `era`, survive a
 * disconnect. The new value is in place before the listeners read it.
 */
const updateConnection = (change: object) =>
  act(async () => {
    connection = { ...connection, ...change }
    for (const listener of listeners) listener()
  })

/**
 * Shared by all tests. Rendering null after each one unmounts the probes but leaves the root
 * usable.
 */
const root = createRoot(document.createElement('div'))
const render = (...probes: React.ReactNode[]) =>
  act(async () => root.render(<ConnectionContext value={source}>{probes}</ConnectionContext>))

/**
 * Written on each render of a probe, so after an `act` it holds what the component rendered last.
 * With two `Devices` on the page, both write here.
 */
let remote: RemoteQueryResult<'account.devices'>
function Devices() {
  remote = useRemote('account.devices')
  return null
}

let search: RemoteQueryResult<'project.search'>
function Search({ query }: { query: string }) {
  // Null parameters switch the query off, which the empty search text stands for.
  search = useRemote('project.search', query === '' ? null : { projectId: 'lamp', query })
  return null
}

let polled: PolledQueryResult<'project.git'>
function Git() {
  polled = usePolledQuery('project.git', { projectId: 'lamp' })
  return null
}

// The array is emptied in place because `command` keeps pushing to it. The new `era` object makes
// remembered responses of the previous test disappear, although the methods and parameters are the
// same.
beforeEach(() => {
  requests.length = 0
  connection = { ...UNPAIRED, era: {} }
})
// Unmounting runs the effect cleanups, so no poll timer or listener of one test reaches into the
// next.
afterEach(() => act(async () => root.render(null)))

test('two components share a request; a failure keeps the data, and a reconnect requests it again', async () => {
  await render(<Devices key="one" />, <Devices key="two" />)
  expect(remote).toMatchObject({ data: null, loading: true, error: null })
  // Loading is already true here although nothing was sent: it means that there is neither data
  // nor an error yet, not that a request is running.
  expect(requests).toHaveLength(0)
  await updateConnection({ pairing })
  expect([remote.loading, requests.length]).toEqual([true, 0])
  await updateConnection({ connected: true })
  // Both components call `load` when the connection comes up, but they hold the same cached query,
  // so a single request goes out.
  expect([remote.loading, requests.length]).toEqual([true, 1])
  await act(async () => requests[0]?.answer({ devices: ['one'] }))
  expect(remote).toMatchObject({ data: { devices: ['one'] }, loading: false, error: null })

  await updateConnection({ connected: false })
  // Losing the connection alone changes nothing on a page that has data.
  expect(remote).toMatchObject({ data: { devices: ['one'] }, loading: false, error: null })
  await updateConnection({ connected: true })
  expect(requests).toHaveLength(2)
  await act(async () => requests[1]?.fail(new Error('gone')))
  expect(remote).toMatchObject({ data: { devices: ['one'] }, loading: false, error: 'gone' })

  // Data set from elsewhere also clears the error of the failed reload.
  await act(async () => remote.setData({ devices: [], pairingLinks: [] }))
  expect(remote).toMatchObject({ data: { devices: [], pairingLinks: [] }, error: null })
})

test('a response is shown only for its own parameters, and only within its pairing', async () => {
  await updateConnection({ pairing, connected: true })
  await render(<Search query="" />)
  expect(search).toMatchObject({ data: null, loading: false, error: null })
  expect(requests).toHaveLength(0)
  await render(<Search query="fog" />)
  await render(<Search query="mist" />)
  expect(requests.map(({ params }) => params)).toEqual([
    { projectId: 'lamp', query: 'fog' },
    { projectId: 'lamp', query: 'mist' },
  ])
  await act(async () => requests[0]?.answer({ results: ['fog.ts'] }))
  // The answer for "fog" arrives while "mist" is shown. It is stored under its own parameters and
  // must not appear here.
  expect(search).toMatchObject({ data: null, loading: true })
  await act(async () => requests[1]?.answer({ results: [] }))
  expect(search).toMatchObject({ data: { results: [] }, loading: false })
  await render(<Search query="fog" />)
  // Going back to "fog" shows the stored answer at once, while `requests[2]` reloads it. That is
  // why data and `loading` are both set.
  expect(search).toMatchObject({ data: { results: ['fog.ts'] }, loading: true })

  // A new `era` drops the data, and the answer to `requests[2]`, which was sent in the old one,
  // must not bring it back.
  await updateConnection({ era: {}, connected: false })
  expect(search).toMatchObject({ data: null, loading: true })
  await act(async () => requests[2]?.answer({ results: ['fog.ts'] }))
  expect(search.data).toBe(null)
})

test('a failed request is repeated when the phone is online again, and a refresh includes earlier changes', async () => {
  await updateConnection({ pairing, connected: true })
  await render(<Devices key="one" />)
  await act(async () => requests[0]?.fail(new Error('gone')))
  expect(remote).toMatchObject({ data: null, loading: false, error: 'gone' })
  // The connection was up the whole time, so the network event alone causes this retry.
  await act(async () => void window.dispatchEvent(new Event('online')))
  expect(requests).toHaveLength(2)
  let isShown = false
  // `requests[1]` was sent before the refresh and may miss a change made in between. The refresh
  // therefore doesn't settle for its answer: `isShown` stays false until `requests[2]` is
  // answered.
  await act(async () => void remote.refresh().then(() => (isShown = true)))
  await act(async () => requests[1]?.answer({ devices: ['removed'] }))
  expect(isShown).toBe(false)
  await act(async () => requests[2]?.answer({ devices: [] }))
  expect(remote).toMatchObject({ data: { devices: [] }, loading: false, error: null })
  expect(isShown).toBe(true)
  // After a success there is no failure left to retry, so the same event sends nothing.
  await act(async () => void window.dispatchEvent(new Event('online')))
  expect(requests).toHaveLength(3)
})

test('after a reconnect, a page without data is loading again, but an error of the computer stays until the next response', async () => {
  await updateConnection({ pairing, connected: true })
  await render(<Devices key="one" />)
  await updateConnection({ connected: false })
  // The request fails because the computer couldn't be reached, which says nothing about the data.
  // After the reconnect the page counts as loading again instead of showing that error.
  await act(async () => requests[0]?.fail(unreachableError()))
  await updateConnection({ connected: true })
  expect(requests).toHaveLength(2)
  expect(remote).toMatchObject({ data: null, loading: true, error: null })
  await act(async () => requests[1]?.fail(new Error('broken')))
  await act(async () => void window.dispatchEvent(new Event('online')))
  expect(requests).toHaveLength(3)
  // `requests[2]` is still running, yet the error stays, because this one came from the computer
  // over a working connection.
  expect(remote).toMatchObject({ data: null, error: 'broken' })
})

test('returning to a page reloads it without a loading indicator, and only after a pause if the last response was slow', async () => {
  // Fake timers also control `Date.now()`, so the measured response times are exact.
  vi.useFakeTimers()
  const pass = (ms: number) => act(async () => vi.advanceTimersByTime(ms))
  await updateConnection({ pairing, connected: true })
  await render(<Devices key="one" />)
  await pass(2000)
  await act(async () => requests[0]?.answer({ devices: ['old'] }))
  await setPageVisible(false)
  await pass(60_000)
  // `useRemote` doesn't poll, and a hidden page doesn't reload, so a minute passes without a
  // request.
  expect(requests).toHaveLength(1)
  await setPageVisible(true)
  // The reload goes through `setTimeout` even if no pause remains, so the timers must run once,
  // with 0 ms.
  await pass(0)
  expect([requests.length, remote.loading]).toEqual([2, false])
  await pass(2000)
  await act(async () => requests[1]?.answer({ devices: ['new'] }))
  expect(remote.data).toEqual({ devices: ['new'] })

  await setPageVisible(false)
  await setPageVisible(true)
  // The pause is four times the response time: the answer took 2000 ms, so the next request is due
  // 8000 ms after it.
  await pass(7999)
  expect(requests).toHaveLength(2)
  await pass(1)
  expect(requests).toHaveLength(3)
  vi.useRealTimers()
})

test('time without a network does not count as a slow response, and a new connection does not end the pause after one', async () => {
  vi.useFakeTimers()
  const pass = (ms: number) => act(async () => vi.advanceTimersByTime(ms))
  const connectedSince = vi.spyOn(connectionDependencies.computerAdapters, 'connectedSince')
  await updateConnection({ pairing, connected: true })
  await render(<Devices key="one" />, <Git key="two" />)
  // Both requests have now been waiting for 20 seconds, but the new socket exists only from this
  // moment. Of the 21 seconds until the answer, just the last one counts.
  await pass(20_000)
  // The link has replaced its socket without being disconnected.
  connectedSince.mockReturnValue(Date.now())
  await pass(1000)
  for (const { answer } of requests) await act(async () => answer({}))
  // One counted second gives a pause of 4 seconds, less than the polling period, so `Git` asks
  // again after the usual 10 seconds. Counting all 21 would have delayed it to 84.
  await pass(9999)
  expect(requests).toHaveLength(2)
  await pass(1)
  expect(requests).toHaveLength(3)
  await setPageVisible(false)
  await setPageVisible(true)
  await pass(0)
  // This request is from `Devices`, whose 4 seconds are long over. The one from `Git` is still
  // unanswered and isn't sent twice.
  expect(requests).toHaveLength(4)

  await pass(5000)
  await act(async () => requests[3]?.answer({}))
  // The answer took 5 seconds, so the pause is 20. A connection that is newer than the answer must
  // not shorten it: 2000 ms pass before the return to the page and 18,000 after it.
  connectedSince.mockReturnValue(Date.now() + 1000)
  await pass(2000)
  await setPageVisible(false)
  await setPageVisible(true)
  await pass(17_999)
  expect(requests).toHaveLength(4)
  await pass(1)
  expect(requests).toHaveLength(5)
  connectedSince.mockRestore()
  vi.useRealTimers()
})

test('polling waits for the connection, resumes after a reconnect, slows down after slow responses, and keeps its data when the screen closes', async () => {
  vi.useFakeTimers()
  const pass = (ms: number) => act(async () => vi.advanceTimersByTime(ms))
  await render(<Git key="one" />)
  await updateConnection({ pairing })
  expect(requests).toHaveLength(0)
  expect(polled).toMatchObject({ data: null, error: null })
  await updateConnection({ lostAt: Date.now() })
  await pass(10_000)
  // The missing data is explained once the connection has been lost for 10 seconds. Before that,
  // the page shows no error.
  expect(polled.error).toContain('isn’t available offline yet')

  await updateConnection({ connected: true, lostAt: null })
  await act(async () => requests[0]?.answer({ files: 3 }))
  expect(polled).toMatchObject({ data: { files: 3 }, error: null })
  const previousData = polled.data
  await pass(10_000)
  await act(async () => requests[1]?.answer({ files: 3 }))
  // An equal response keeps the old object, so components that compare by identity don't rerender
  // on each poll.
  expect(polled.data).toBe(previousData)
  await pass(10_000)
  await act(async () => requests[2]?.fail(new Error('at capacity')))
  expect(polled).toMatchObject({ data: { files: 3 }, error: 'The service is busy right now.' })

  await updateConnection({ connected: false })
  await pass(60_000)
  // Polling stops while disconnected, and the reconnect sends a request at once instead of waiting
  // for the next period.
  expect(requests).toHaveLength(3)
  await updateConnection({ connected: true })
  expect(requests).toHaveLength(4)
  await pass(5000)
  await act(async () => requests[3]?.answer({ files: 3 }))
  // 5 seconds for the response make a pause of 20, which exceeds the period of 10.
  await pass(19_000)
  expect(requests).toHaveLength(4)
  await pass(1000)
  expect(requests).toHaveLength(5)

  // The different key mounts a new component. It starts with the stored data although
  // `requests[4]` hasn't been answered.
  await render(<Git key="again" />)
  expect(polled).toMatchObject({ data: { files: 3 }, error: null })
  vi.useRealTimers()
})
