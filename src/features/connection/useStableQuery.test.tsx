// @vitest-environment happy-dom
// Content that changes on the computer while the user reads it.
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterAll, expect, test, vi } from 'vitest'
import { ComputerReportedError, connectionLostError, timeoutError } from '@/tarn/link/requestErrors'
import { CachedQuery } from './cachedQuery'
import { ConnectionContext, type ConnectionValue } from './useConnection'
import { type QueryResultWithPendingUpdate, useStableQuery } from './useStableQuery'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
const page = vi.hoisted(() => ({ isFocused: true }))
// `useFocusEffect` does nothing here, so returning to the page causes no reload of its own.
// `useIsFocused` reads a plain variable, so a change to `page.isFocused` takes effect only with
// the next `render()`.
vi.mock('expo-router', () => ({ useFocusEffect: () => {}, useIsFocused: () => page.isFocused }))

let text = 'first'
let reads = 0
let responseDelayMs = 0
let failure: Error | null = null
/**
 * The variables are read after the delay, so a response carries the text as it is when it arrives.
 * `reads` counts the requests really made.
 */
const query = new CachedQuery(async () => {
  reads++
  if (responseDelayMs > 0) await new Promise(resolve => setTimeout(resolve, responseDelayMs))
  if (failure) throw failure
  return { text }
})
const connection = { connected: true, pairing: {}, lostAt: null } as unknown as ConnectionValue
const listeners = new Set<() => void>()
const source = {
  value: () => connection,
  subscribe(listener: () => void) {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
}
const setConnected = (connected: boolean) =>
  act(async () => {
    // Changes the object in place, unlike a store that replaces its value. Listeners still notice,
    // since the field they read has changed.
    Object.assign(connection, { connected })
    for (const listener of listeners) listener()
  })
let result: QueryResultWithPendingUpdate<{ text: string }>
function Reader() {
  result = useStableQuery(query)
  return null
}
const root = createRoot(document.createElement('div'))
const render = () =>
  act(async () =>
    root.render(
      <ConnectionContext value={source}>
        <Reader key="reader" />
      </ConnectionContext>,
    ),
  )
const shown = () => [result.data?.text, result.isOutdated]

test('the text stays the same until the reader asks for the newer version or returns from another page', async () => {
  await render()
  // Opening the page calls `load` twice, once in `useQueryResult` and once for the first response,
  // but they share one read.
  expect([...shown(), reads]).toEqual(['first', false, 1])
  text = 'second'
  // Loading from outside the component acts like a later response: the hook learns of it but keeps
  // the displayed text.
  await act(query.load)
  expect(shown()).toEqual(['first', true])
  await act(result.showNewest)
  expect(shown()).toEqual(['second', false])

  text = 'third'
  page.isFocused = false
  await render()
  page.isFocused = true
  await render()
  expect(shown()).toEqual(['third', false])

  // The connection is lost before the page gets its focus back, so the hook can't load yet. Its 10
  // seconds for accepting a first response start with the focus, not with the connection.
  const comeBackWithoutLink = async () => {
    page.isFocused = false
    await render()
    await setConnected(false)
    page.isFocused = true
    await render()
  }
  // The first response after the user returns to the page is shown directly, even if the phone has to reconnect for it.
  // Later responses, or a first one after more than 10 seconds, only set `isOutdated`.
  vi.useFakeTimers()
  await comeBackWithoutLink()
  text = 'newest'
  await setConnected(true)
  expect(shown()).toEqual(['newest', false])
  // The first response after the return has been used up, so this reconnect only marks the text as
  // outdated.
  await setConnected(false)
  text = 'newer still'
  await setConnected(true)
  expect(shown()).toEqual(['newest', true])
  await comeBackWithoutLink()
  text = 'very late'
  // The time runs out while still disconnected. The return itself had already brought up "newer
  // still", and that is what stays.
  vi.advanceTimersByTime(10_000)
  await setConnected(true)
  expect(shown()).toEqual(['newer still', true])
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  // Here the wait is for the response, not for the connection. After 9 seconds it still replaces
  // the text; after 20 the limit of 10 has passed, so "slow" stays and is outdated.
  for (const [delayMs, expected] of [
    [9000, ['slow', false]],
    [20_000, ['slow', true]],
  ] as const) {
    await comeBackWithoutLink()
    responseDelayMs = delayMs
    text = delayMs === 9000 ? 'slow' : 'too slow'
    await setConnected(true)
    // Each second has its own `act`, so React can render between the steps.
    for (let second = 0; second < delayMs / 1000; second++) await pass(1000)
    expect(shown()).toEqual(expected)
  }
  responseDelayMs = 0
  vi.useRealTimers()

  text = 'fourth'
  reads = 0
  await act(result.refresh)
  // `refresh` also unfreezes the text, which loads as well, and both share one read.
  expect([...shown(), reads]).toEqual(['fourth', false, 1])
})

test("an error that the computer reports stays while later responses are late or lost, which aren't reported", async () => {
  await render()
  const missing = new ComputerReportedError('There is no such file')
  const refusals = []
  // The loop assigns to the outer `failure`, which the query throws on its next read. The first
  // timeout gives no refusal, the computer's error sets one, the next two failures leave it, and
  // the success at the end clears it.
  for (failure of [timeoutError(), missing, timeoutError(), connectionLostError(), null]) {
    await act(query.load)
    refusals.push(result.refusal)
  }
  expect(refusals).toEqual([null, ...Array(3).fill(missing.message), null])
  failure = missing
  await act(query.load)
  // Losing the connection isn't a response either, so the refusal stays.
  await setConnected(false)
  expect(result.refusal).toBe(missing.message)
})

// Unmounts only at the end, because the second test goes on with the reader that the first one
// mounted.
afterAll(() => act(async () => root.unmount()))
