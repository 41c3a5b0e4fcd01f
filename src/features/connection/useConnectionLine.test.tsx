// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { useConnectionLine, useOffline } from '@/features/connection/useConnectionLine'

/**
 * `vi.mock` factories run before the imports, so the object they read has to be hoisted too.
 * Changing `active` rerenders nothing by itself: a test must call `render` afterwards.
 */
const phone = vi.hoisted(() => ({ active: true }))
vi.mock('@/ui/activity/appActive', () => ({ useAppActive: () => phone.active }))

import { connectionBannerHeight } from './ConnectionBanner'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

let root: ReturnType<typeof createRoot>
let line = ''
let offline = false

/**
 * Copies both results out of React for the assertions. `useOffline` calls `useConnectionLine`
 * itself, so each outage runs two intervals here.
 */
function Chat() {
  line = useConnectionLine()
  offline = useOffline()
  return null
}

/**
 * `subscribe` never notifies, so a change reaches the hooks only through the new context value
 * that each call creates.
 */
const render = (fields: Partial<ConnectionValue>) => {
  const value = { computer: { id: 'c', name: 'c' }, connected: false, hasEverOpened: true, ...fields }
  const source = { subscribe: () => () => {}, value: () => value as ConnectionValue }
  act(() =>
    root.render(
      <ConnectionContext value={source}>
        <Chat />
      </ConnectionContext>,
    ),
  )
}
const advance = (ms: number) => act(() => vi.advanceTimersByTime(ms))

beforeEach(() => {
  // Equals the `lostAt` of the first render in each outage test, so the time advanced is the
  // length of the outage.
  vi.useFakeTimers({ now: 100_000 })
  phone.active = true
  root = createRoot(document.createElement('div'))
})
afterEach(() => {
  act(() => root.unmount())
  // Has to come before `useRealTimers`, because it counts the fake timers.
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
})

test('an outage is reported after 1.5 seconds, and the timer stops once the computer counts as unreachable', () => {
  render({ lostAt: 100_000 })
  advance(1400)
  expect(line).toBe('none')
  advance(100)
  expect(line).toBe('reconnecting')
  // 1400 + 100 + 8500 = 10,000 ms, the tick at which both intervals clear themselves.
  advance(8500)
  expect(line).toBe('unreachable')
  expect(vi.getTimerCount()).toBe(0)
  render({ connected: true, lostAt: null })
  expect(line).toBe('none')
})

test('the phone is offline only if the computer is unreachable, whether or not that caused an error', () => {
  const pairing = {} as ConnectionValue['pairing']
  const outage = { pairing, lostAt: 100_000, error: null }
  render(outage)
  advance(9500)
  expect([line, offline]).toEqual(['reconnecting', false])
  advance(500)
  expect(offline).toBe(true)
  // The clock now stands at 110,000, so this outage is 0 ms old and the earlier 10 seconds no
  // longer count.
  render({ ...outage, lostAt: 110_000 })
  expect(offline).toBe(false)
  render({ ...outage, lostAt: 110_000, error: 'No.' })
  expect([line, offline]).toEqual(['none', true])
  render({ pairing, connected: true, lostAt: null, error: 'No.' })
  expect(offline).toBe(false)
})

test('time in the background counts towards an outage once the user returns', () => {
  render({ lostAt: 100_000 })
  advance(5000)
  phone.active = false
  render({ lostAt: 100_000 })
  advance(15_000)
  expect(line).toBe('reconnecting')
  phone.active = true
  // Becoming active runs the effect again, which measures at once: 120,000 - 100,000 = 20,000 ms,
  // without waiting for an interval.
  render({ lostAt: 100_000 })
  expect(line).toBe('unreachable')
})

test('the banner has room for two lines at any font size', () => {
  expect([0.85, 1, 1.3, 2].map(connectionBannerHeight)).toEqual([46, 46, 58, 58])
})
