/*
 * Checks the texts, order and limits of what the usage screens show, from usage windows and
 * account cards to agents, devices and the Tarn account. The tests pass plain records to the
 * functions and compare the rows or texts that come back, without a connection to a computer.
 * Small builders fill in the required fields, so that each case names only what matters to it.
 * Functions that depend on the time get a fixed one, which keeps the expected texts stable.
 */
import { describe, expect, test } from 'vitest'
import type { ProviderStatus } from '../live/projectAndThreadRecords'
import { type UsageSnapshot, usageCards, usageRows, usageSummary } from './accountUsageRows'
import { type AuthClient, addressOf, deviceRows, osName } from './authorizedDevices'
import { serviceRows } from './providerServices'
import { filterNonMonetaryUsageLines } from './removeUsageCosts'
import { resolveTarnUsageState, type SignInMethodStates } from './tarnAccountStatus'
import {
  formatCompactUsageReset,
  resetWords,
  type UsageWindow,
  usageWindowLabel,
} from './usageLimitTimeWindows'
import { clampUsagePercent, formatAvailableModelCount, usageTone, usedPercentFromRatio } from './usagePercent'

const NOW = Date.parse('2026-03-04T05:06:07Z')
const MINUTE = 60_000
/**
 * `more` is spread last, so it can replace the defaults as well as add fields.
 */
const windowOf = (window: string, usedPercent = 10, more: Partial<UsageWindow> = {}): UsageWindow => ({
  window,
  usedPercent,
  ...more,
})
const snapshotOf = (fields: Partial<UsageSnapshot> = {}): UsageSnapshot => ({ provider: 'codex', ...fields })

describe('usage windows', () => {
  // The duration can decide over the name: "primary" is "5h" without one, but 10,080 minutes are
  // seven days and give "Weekly". It needn't be exact, since 299 minutes still count as five
  // hours, and both 30 and 31 days as a month. "constructor" is a name that every plain object
  // inherits, so a careless lookup in an object would find a function instead of no label.
  test.each([
    [windowOf('Five-Hour'), '5h'],
    [windowOf('primary'), '5h'],
    [windowOf('primary', 0, { windowDurationMins: 299 }), '5h'],
    [windowOf('primary', 0, { windowDurationMins: 10_080 }), 'Weekly'],
    [windowOf('secondary'), 'Weekly'],
    [windowOf('secondary', 0, { windowDurationMins: 31 * 1440 }), 'Monthly'],
    [windowOf('', 0, { windowDurationMins: 43_200 }), 'Monthly'],
    [windowOf('current', 0, { windowDurationMins: 1440 }), 'Daily'],
    [windowOf('current', 0, { windowDurationMins: 60 }), 'Current'],
    [windowOf('opus_weekly'), 'Opus Weekly'],
    [windowOf("GPT-team's"), "GPT Team's"],
    [windowOf('constructor'), 'Constructor'],
  ])('the label of %j is %s', (window, label) => {
    expect(usageWindowLabel(window)).toBe(label)
  })

  // Less than a minute is "soon". From one day on, the minutes are left out: 27 hours and 10
  // minutes read "1d 3h".
  test.each([
    [59_000, 'Resets soon'],
    [5 * MINUTE, 'Resets in 5m'],
    [61 * MINUTE, 'Resets in 1h 1m'],
    [(27 * 60 + 10) * MINUTE, 'Resets in 1d 3h'],
  ])('a reset %i ms ahead reads "%s"', (ahead, resetText) => {
    expect(resetWords(new Date(NOW + ahead).toISOString(), NOW)).toBe(resetText)
  })

  test('have no reset text without a valid time', () => {
    expect([resetWords(undefined, NOW), resetWords('soon', NOW)]).toEqual([null, null])
  })

  // Surrounding spaces are ignored, and both the English and the Chinese wording are understood.
  // Text in neither form, such as "On Monday", comes back unchanged in either language, and a
  // missing text becomes an empty one.
  test.each([
    [' Resets in 2h 5m ', '2h 5m', '2小时 5分钟后重置'],
    ['reset due', 'Resets soon', '即将重置'],
    ['3 天 后重置', 'Resets in 3 天', '3 天后重置'],
    ['On Monday', 'On Monday', 'On Monday'],
    [undefined, '', ''],
  ])('the reset text %j is shortened for a meter', (resetText, english, chinese) => {
    expect(formatCompactUsageReset(resetText, 'en')).toBe(english)
    expect(formatCompactUsageReset(resetText, 'zh')).toBe(chinese)
  })
})

describe('usage rows', () => {
  // Shows each row as its ID and usage. Windows without a `windowId` use their label as the ID,
  // which is why "daily" appears as "Daily 10".
  const used = (...limits: UsageWindow[]) =>
    usageRows(snapshotOf({ limits }), NOW).map(({ id, usedPercent }) => `${id} ${usedPercent}`)

  test('are sorted by the length of their window, with other windows last', () => {
    expect(used(windowOf('opus'), windowOf('weekly'), windowOf('daily'), windowOf('5h'))).toEqual([
      '5h 10',
      'Daily 10',
      'Weekly 10',
      'Opus 10',
    ])
  })

  test('list each window once, at its first position and with its highest usage', () => {
    const windowId = 'w'
    // "a" and "c" share an ID. The higher 70 replaces the 40, but a `Map` keeps a key where it was
    // first inserted, so the row stays ahead of "B".
    expect(used(windowOf('a', 40, { windowId }), windowOf('b', 1), windowOf('c', 70, { windowId }))).toEqual([
      'w 70',
      'B 1',
    ])
  })

  test('limit percentages to 0–100, and leave out invalid numbers', () => {
    // 104.6 and -3 are moved to the nearest limit. 74.6 is rounded to 75 before the tone is
    // chosen, which makes it a warning. The labels aren't in the fixed order of windows, so the
    // rows stay in the order of the input.
    const [full, empty, high] = usageRows(
      snapshotOf({
        limits: [
          windowOf('a', 104.6),
          windowOf('b', -3),
          windowOf('c', 74.6),
          { ...windowOf('d'), usedPercent: 'x' as unknown as number },
        ],
      }),
      NOW,
    )
    expect(full).toMatchObject({ usedPercent: 100, remainingPercent: 0, usedFraction: 1, tone: 'danger' })
    expect(empty).toMatchObject({ usedPercent: 0, tone: 'healthy', reset: null })
    expect(high).toMatchObject({ usedPercent: 75, tone: 'warning' })
  })
})

describe('usage cards', () => {
  const notes = (...snapshots: UsageSnapshot[]) => usageCards(snapshots, NOW).map(({ note }) => note)

  test('leave out signed-out accounts unless there are no others', () => {
    const signedOut = snapshotOf({ status: 'needs-auth' })
    // The note is null because the remaining account has figures to show.
    expect(notes(signedOut, snapshotOf({ limits: [windowOf('5h')] }))).toEqual([null])
    expect(notes(signedOut)).toEqual(['Not signed in on the computer, so its usage cannot be read.'])
  })

  test('never show amounts of money', () => {
    // The detail of an error is shown only if it has no amount of money; otherwise a general text
    // takes its place.
    expect(
      notes(
        snapshotOf({ status: 'error', detail: 'You owe $5' }),
        snapshotOf({ status: 'error', detail: 'Try later' }),
        snapshotOf(),
      ),
    ).toEqual(['Could not read usage.', 'Try later', 'No usage reported yet.'])
    // Case doesn't matter, so "12 usd" is removed. "musdk" stays, because a currency code counts
    // only as a whole word.
    const lines = ['3 元', '12 usd', '40 requests', 'musdk'].map(value => ({ label: 'Spent', value }))
    expect(filterNonMonetaryUsageLines(lines).map(({ value }) => value)).toEqual(['40 requests', 'musdk'])
  })

  test('are summarized by the window with the highest usage', () => {
    // The result is the maximum, 80, and not a sum or an average of the two windows.
    const cards = usageCards([snapshotOf({ limits: [windowOf('5h', 40), windowOf('weekly', 80)] })], NOW)
    expect(usageSummary(cards)).toBe('80% used')
    expect(usageSummary([])).toBeNull()
  })
})

test('percentages are whole numbers from 0 to 100', () => {
  // NaN becomes 0, and a half is rounded up: 12.5 gives 13.
  expect([Number.NaN, 1e9, 12.5].map(clampUsagePercent)).toEqual([0, 100, 13])
  expect([usedPercentFromRatio(1, 3), usedPercentFromRatio(1, 0)]).toEqual([33, 0])
  // 10 and 25 are the last values that still belong to the more urgent tone.
  expect([10, 25, 26].map(usageTone)).toEqual(['danger', 'warning', 'healthy'])
  expect([1.7, -2].map(count => formatAvailableModelCount(count, 'en'))).toEqual([
    '1 available model',
    '0 available models',
  ])
})

test('lists usable agents first', () => {
  const status = (provider: string, fields: Partial<ProviderStatus>): ProviderStatus => ({
    provider,
    instanceId: provider,
    ...fields,
  })
  // "mystery" is ready like OpenCode, but has no known place among the providers and so follows
  // it. Codex is off although its readiness is "ready", because `enabled: false` wins. Claude is
  // off because of the reason given with its error.
  const rows = serviceRows([
    status('claudeAgent', { readiness: { state: 'error', reason: 'disabled' } }),
    status('mystery', { displayName: 'Mystery', available: true }),
    status('opencode', { readiness: { state: 'ready' }, version: '1.2' }),
    status('grok', { authStatus: 'unauthenticated', available: true }),
    status('codex', { enabled: false, readiness: { state: 'ready' } }),
  ])
  expect(rows.map(({ name, detail }) => `${name}: ${detail}`)).toEqual([
    'OpenCode: Connected · 1.2',
    'Mystery: Connected',
    'Grok: Not signed in',
    'Codex: Disabled',
    'Claude: Disabled',
  ])
})

test('devices show whether they are connected, or when they last were', () => {
  // `fields` replaces whole properties: a case that sets `client` gets exactly that object,
  // without any merging.
  const client = (sessionId: string, fields: Partial<AuthClient>): AuthClient => ({
    sessionId,
    current: false,
    connected: false,
    issuedAt: '2026-01-02T12:00:00Z',
    client: {},
    ...fields,
  })
  // Listed in the reverse of the expected order, so the test fails if nothing is sorted. Noon in
  // UTC falls on the same date in time zones from UTC-12 to UTC+11.
  const clients = [
    client('old', { client: { deviceType: 'tablet' }, issuedAt: '2025-12-30T12:00:00Z' }),
    client('seen', {
      lastConnectedAt: '2026-02-03T12:00:00Z',
      client: { deviceType: 'desktop', label: 'Studio', browser: 'Firefox', os: 'Linux' },
    }),
    client('on', { connected: true, client: { browser: 'Safari' } }),
    client('me', { current: true, connected: true, client: { deviceType: 'mobile', label: 'My phone' } }),
  ]
  const rows = deviceRows(clients, Date.parse('2026-03-01T12:00:00Z'))
  // Safari has no label, so the browser serves as its name and isn't repeated in the detail. The
  // tablet never connected, so it shows the day it was paired, with the year because that was in
  // 2025.
  expect(rows.map(({ name, kind, detail }) => [name, kind, detail])).toEqual([
    ['My phone', 'phone', 'This phone'],
    ['Safari', 'other', 'Connected now'],
    ['Studio', 'computer', 'Last seen Feb 3 · Firefox · Linux'],
    ['Tablet', 'phone', 'Paired Dec 30, 2025'],
  ])
})

test('shows common names of operating systems, and addresses without the protocol', () => {
  // The spaces and the capital letter in " Darwin " don't prevent a match.
  expect([' Darwin ', '', 'freeBSD'].map(osName)).toEqual(['macOS', null, 'Freebsd'])
  expect(['http://desk.local:3773', 'desk'].map(addressOf)).toEqual(['desk.local:3773', 'desk'])
})

// The first key has no `active` field and still counts, because there is no personal sign-in to
// compete with it. With `active: false` next to a phone sign-in, the phone decides.
test.each<[string, Partial<SignInMethodStates>, string]>([
  ['an enterprise key', { enterpriseState: { authenticated: true, configured: true } }, 'enterprise'],
  [
    'a rejected enterprise key',
    { enterpriseState: { authenticated: true, configured: true, modelGatewayStatus: 'no-entitlement' } },
    'unavailable',
  ],
  [
    'an unused enterprise key and a phone sign-in',
    {
      enterpriseState: { authenticated: true, configured: true, active: false },
      phoneState: { authenticated: true, configured: true },
    },
    'ready',
  ],
  ['an account without a gateway', { accountState: { authenticated: true } }, 'unavailable'],
  ['no response yet', { pending: true }, 'checking'],
  ['no response at all', { failed: true }, 'unavailable'],
  ['no signed-in user', { accountState: { configured: true } }, 'signed-out'],
])('determines the state of a Tarn account with %s', (_, signIns, state) => {
  // The case is spread last, so that it can override `pending` or `failed`.
  expect(resolveTarnUsageState({ pending: false, failed: false, ...signIns })).toBe(state)
})
