/*
 * Runs the HTTP client against a fake `Fetch` and a manual clock, so that timeouts pass without
 * real waiting. The fake records each attempt in `tries` and responds only while `answering` is
 * true; otherwise an attempt ends when its signal aborts. The tests then compare the recorded
 * times, options and headers with the expected ones.
 */
import { beforeEach, expect, test } from 'vitest'
import { createPlatformHttpClient, type Fetch } from './platformHttpClient'
import { ManualClock, settle } from './testing/manualClock'

const URL_TEXT = 'http://studio.local/ws/negotiate'

let clock: ManualClock
/** All attempts, with their time and options. */
let tries: { at: number; init: RequestInit; headers: Record<string, string> }[]
let answering: boolean
beforeEach(() => {
  clock = new ManualClock(0)
  tries = []
  answering = false
})

const client: Fetch = (_, init = {}) => {
  tries.push({ at: clock.now(), init, headers: Object.fromEntries(new Headers(init.headers)) })
  return new Promise((resolve, reject) => {
    const abort = () => reject(new Error(`aborted at ${clock.now()}`))
    // A signal that is already aborted doesn't fire the event again, so without this check the
    // promise would never settle.
    if (init.signal?.aborted) abort()
    init.signal?.addEventListener('abort', abort)
    if (answering) resolve(new Response(null, { status: 500 }))
  })
}
const http = (loadNative = async (): Promise<Fetch | null> => null) =>
  createPlatformHttpClient({ clock, standard: client, loadNative })

// In the first case, the first attempt ends at 1500 ms and the second gets the remaining 6500,
// which adds up to 8000. In the last two, the first attempt uses up the whole limit, so there is
// no time for a second.
test.each([
  [{ timeoutMs: 8000 }, [0, 1500], 8000],
  [{ timeoutMs: 8000, firstAttemptTimeoutMs: 500 }, [0, 500], 8000],
  [{ timeoutMs: 1000 }, [0], 1000],
  [{ timeoutMs: 12_000, firstAttemptTimeoutMs: 12_000 }, [0], 12_000],
])(
  'with %j, a computer that never responds is contacted at %j ms, and the request fails at %i ms',
  async (timeouts, attemptTimes, end) => {
    // The expectation is attached before the clock moves, so the rejection is already handled when
    // it occurs.
    const failed = expect(http().fetchWithKeepAliveEviction(URL_TEXT, {}, timeouts)).rejects.toThrow(
      `aborted at ${end}`,
    )
    await clock.advance(20_000)
    await failed
    expect(tries.map(({ at }) => at)).toEqual(attemptTimes)
    expect(clock.pendingTimers).toBe(0)
  },
)

test('the second attempt requests a new connection and keeps the given headers', async () => {
  const headers = { authorization: 'Bearer secret', 'cache-control': 'max-age=5' }
  const reply = http().fetchWithKeepAliveEviction(URL_TEXT, { headers }, { timeoutMs: 8000 })
  // Stops 1 ms before the first attempt times out, so that only the second one gets a response.
  await clock.advance(1499)
  answering = true
  await clock.advance(1)
  // An error status is still a response, so it is returned and not retried.
  expect((await reply).status).toBe(500)
  expect(tries[0]?.init.cache).toBe('no-store')
  expect(tries[1]?.headers).toEqual({ ...headers, connection: 'close' })
})

test('stops at once if the caller aborts', async () => {
  const controller = new AbortController()
  const timeouts = { timeoutMs: 8000, signal: controller.signal }
  const failed = expect(http().fetchWithKeepAliveEviction(URL_TEXT, {}, timeouts)).rejects.toThrow('aborted')
  await settle()
  controller.abort()
  await failed
  // The signal is already aborted here. The client is still called once, which makes two attempts
  // in total, one for each request.
  await expect(http().fetchWithKeepAliveEviction(URL_TEXT, {}, timeouts)).rejects.toThrow('aborted')
  expect([tries.length, clock.pendingTimers]).toEqual([2, 0])
})

test('uses the native client once it is switched on, with caching as a header, and the standard client if there is none', async () => {
  answering = true
  const loads: string[] = []
  const door = http(async () => {
    loads.push('loaded')
    if (loads.length === 1) throw new Error('not there yet')
    return (input, init) => client(input, { ...init, method: 'NATIVE' })
  })
  const send = () => door.platformFetch(new URL(URL_TEXT), { cache: 'no-store', integrity: 'x' })
  await send()
  door.setAndroidFetchEnabled(true)
  // The first of these sends fails to load the native client and falls back to the standard one.
  // The second loads it, and the third reuses it, hence two loads.
  for (let times = 0; times < 3; times++) await send()
  expect(tries.map(({ init }) => init.method)).toEqual([undefined, undefined, 'NATIVE', 'NATIVE'])
  expect(tries[1]?.init).toEqual({ cache: 'no-store', integrity: 'x' })
  // `integrity` and `cache` are not passed on, and `credentials` gets its default.
  expect(tries[2]?.init).toEqual({ method: 'NATIVE', headers: expect.any(Headers), credentials: 'omit' })
  expect(tries[2]?.headers).toEqual({ 'cache-control': 'no-store' })
  expect(loads).toHaveLength(2)
})
