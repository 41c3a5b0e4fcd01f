/*
 * Checks three separate parts of the connection display: how link events move the outage clock,
 * which banner state wins, and which name a computer gets. The banner cases set `waitingMs`
 * directly, so they don't depend on the clock.
 */
import { expect, test } from 'vitest'
import {
  type ConnectionBannerInput,
  computerTitle,
  connectionLine,
  LINK_CLOCK_START,
  watchLink,
} from './connectionStatus'

test('counts an outage from its first event, and returns the same clock if nothing has changed', () => {
  const lost = watchLink(LINK_CLOCK_START, { kind: 'link', state: 'connecting' }, 1000)
  expect(lost).toEqual({ connected: false, lostAt: 1000, hasEverOpened: false })
  // The outage still dates from 1000, not 4000. `toBe` demands the very same object, so an equal
  // copy would fail.
  expect(watchLink(lost, { kind: 'read', ok: false, linkOpen: false }, 4000)).toBe(lost)
  const open = watchLink(lost, { kind: 'link', state: 'open' }, 5000)
  expect(open).toEqual({ connected: true, lostAt: null, hasEverOpened: true })
  expect(watchLink(open, { kind: 'read', ok: true, linkOpen: true }, 6000)).toBe(open)
  // Opening the link cleared `lostAt`, so this outage starts at 7000.
  expect(watchLink(open, { kind: 'link', state: 'offline' }, 7000).lostAt).toBe(7000)
})

const input: ConnectionBannerInput = {
  computer: { id: 'c', name: 'c' },
  connected: false,
  failed: false,
  removed: false,
  waitingMs: 0,
}
// Waiting times sit on both sides of each limit. Rows with several flags fix the order of the
// checks: 'removed' beats 'incompatible', which shows even while connected, and an error shows
// only after 1500 ms.
test.each<[Partial<ConnectionBannerInput>, string]>([
  [{ waitingMs: 1999 }, 'none'],
  [{ waitingMs: 2000 }, 'connecting'],
  [{ waitingMs: 9999 }, 'connecting'],
  [{ waitingMs: 10_000 }, 'unreachable'],
  [{ waitingMs: 1499, hasEverOpened: true }, 'none'],
  [{ waitingMs: 1500, hasEverOpened: true }, 'reconnecting'],
  [{ waitingMs: 1499, failed: true }, 'none'],
  [{ waitingMs: 1500, failed: true }, 'unreachable'],
  [{ connected: true, failed: true, waitingMs: 20_000 }, 'none'],
  [{ connected: true, incompatible: true }, 'incompatible'],
  [{ incompatible: true, removed: true }, 'removed'],
  [{ computer: null, removed: true }, 'none'],
])('%j gives the state %s', (change, state) => {
  expect(connectionLine({ ...input, ...change })).toBe(state)
})

// A blank reported name falls back to the trimmed stored one.
test.each([
  [null, '192.168.1.20:8765', null],
  [null, '[::1]:3000', null],
  [undefined, 'LOCALHOST', null],
  ['  ', ' studio-mac ', 'studio-mac'],
  ['Studio', '10.0.0.1', 'Studio'],
  [null, '', null],
])('a computer that reports the name %j and was stored as %j is called %j', (reported, stored, title) => {
  expect(computerTitle(reported, stored)).toBe(title)
})
