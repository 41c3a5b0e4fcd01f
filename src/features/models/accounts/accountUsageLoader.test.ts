/*
 * Runs the loader against requests that each test answers or fails by hand, and checks which
 * requests are sent and which states are published.
 */
import { expect, test } from 'vitest'
import type { AccountUsageResponse } from '@/tarn/usage/accountUsage'
import { AccountUsageLoader, type AccountUsageState } from './accountUsageLoader'

/**
 * Every request leaves its resolve and reject functions in `requests`, so a test decides when it
 * ends. `states` collects each published state, and `now` gives the latest.
 */
function createLoader() {
  const requests: {
    refresh: boolean
    answer: (accounts: AccountUsageResponse['accounts']) => void
    fail: (e: Error) => void
  }[] = []
  const states: AccountUsageState[] = []
  const usage = new AccountUsageLoader(
    refresh =>
      new Promise((resolve, reject) => {
        requests.push({ refresh, answer: accounts => resolve({ accounts }), fail: reject })
      }),
    state => states.push(state),
  )
  return { usage, requests, states, now: () => states.at(-1) }
}

const account = {
  status: { tone: 'ready', label: '', detail: null },
  updatedAt: 0,
  stale: false,
  meters: [],
} as const
/**
 * `as const` makes the `meters` above a readonly tuple, so a mutable array replaces it here.
 */
const accounts = { codex: { ...account, meters: [] } }

// Both refreshes wait for the first request. The one that wakes first sends the second request,
// and the other finds it running and joins it.
test('a refresh during the first request is sent once, after the first response', async () => {
  const { usage, requests, now } = createLoader()
  const first = usage.fetchUsage(false)
  const refreshes = [usage.fetchUsage(true), usage.fetchUsage(true)]
  expect(requests.map(({ refresh }) => refresh)).toEqual([false])
  requests[0]?.answer(accounts)
  await first
  await Promise.resolve()
  expect(requests.map(({ refresh }) => refresh)).toEqual([false, true])
  expect(now()).toEqual({ accounts, error: null, refreshing: true })
  requests[1]?.fail(new Error('gone'))
  // Resolves although the request failed, because the loader turns failures into state. The
  // accounts from the first response are kept.
  await Promise.all(refreshes)
  expect(now()).toEqual({ accounts, error: 'Could not refresh usage. Try again.', refreshing: false })
})

test('a response that arrives after closing changes nothing', async () => {
  const { usage, requests, states } = createLoader()
  const first = usage.fetchUsage(false)
  usage.close()
  requests[0]?.answer(accounts)
  await first
  await usage.fetchUsage(true)
  // The one state is the `refreshing` published before closing, and the second fetch returns
  // without sending a request.
  expect([states.length, requests.length]).toEqual([1, 1])
})

test('an outdated computer shows a request to update it', async () => {
  const { usage, requests, now } = createLoader()
  const first = usage.fetchUsage(false)
  // This message selects the text about updating, where the plain `gone` above led to the general
  // one.
  requests[0]?.fail(new Error('Unsupported mobile operation'))
  await first
  expect(now()?.error).toBe('Update Tarn on your computer to show account usage.')
})
