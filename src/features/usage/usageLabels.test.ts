/*
 * Checks the warning, the titles, the reset lines and the lookup of an opened meter. The cards
 * come from the real `usageCards` with a fixed time instead of being written by hand, so the tests
 * also depend on how it builds ids, labels and reset texts. The expected texts are English, so
 * that language must be active.
 */
import { expect, test } from 'vitest'
import { usageCards } from '@/tarn/usage/accountUsageRows'
import {
  findUpdatedMeter,
  highUsageWarning,
  toUsageMeter,
  usageCardTitle,
  usageResetTimeLines,
} from './usageLabels'

const NOW = Date.parse('2026-01-01T00:00:00Z')
/**
 * The reset stays one hour after `NOW` whatever `now` is, so a later `now` shortens the time left.
 */
const cardsAt = (now: number, windows: readonly { window: string; used: number }[]) =>
  usageCards(
    [
      {
        provider: 'codex',
        planName: 'Plus',
        limits: windows.map(({ window, used }) => ({
          window,
          usedPercent: used,
          resetsAt: new Date(NOW + 3_600_000).toISOString(),
        })),
      },
    ],
    now,
  )
const cardsOf = (...windows: { window: string; used: number }[]) => cardsAt(NOW, windows)

// 89.5 warns and 89.4 doesn't, because the percentage is rounded before it is compared with 90.
test.each([
  [[89.4], null],
  [[10, 89.5], 'Notice: approaching usage limit.'],
  [[], null],
])('with %j percent used, the warning is %j', (used, warning) => {
  const cards = cardsOf(...used.map((percent, n) => ({ window: `w${n}`, used: percent })))
  expect(highUsageWarning(cards)).toBe(warning)
  // High enough to warn by itself, even in the cases where the limits give null.
  const context = { id: 'context', label: 'Context', usedPercent: 95 }
  expect(highUsageWarning(cards, context)).not.toBeNull()
})

test('a single weekly limit is titled "Weekly limit"; a card without limits is titled with its provider and plan', () => {
  const [weekly] = cardsOf({ window: 'weekly', used: 1 })
  const [empty] = cardsOf()
  expect([
    usageCardTitle(weekly!, true),
    usageCardTitle(weekly!, false),
    usageCardTitle(empty!, true),
  ]).toEqual(['Weekly limit', 'Codex · Plus', 'Codex · Plus'])
  expect(usageResetTimeLines([weekly!])).toEqual([
    { label: 'Codex · Weekly limit', value: 'Resets in 1h 0m' },
  ])
})

test('the details of a limit are updated, and stay unchanged if the limit is no longer reported', () => {
  const windows = [
    { window: '5h', used: 1 },
    { window: 'weekly', used: 40 },
  ]
  const [card] = cardsAt(NOW, windows)
  // Takes the second row, so that a lookup that simply returned the first one would fail.
  const opened = toUsageMeter(card!, card!.rows[1]!)
  // Ten minutes later, 50 of the 60 minutes are left.
  const later = findUpdatedMeter(opened, cardsAt(NOW + 600_000, windows))
  expect([later.usedPercent, later.subtitle]).toEqual([40, 'Resets in 50m'])
  expect(findUpdatedMeter(opened, [])).toBe(opened)
})

test('the details of a limit belong to the selected account', () => {
  const snapshotOf = (account: object, usedPercent: number) => {
    return { provider: 'codex', ...account, limits: [{ window: 'weekly', usedPercent }] }
  }
  for (const field of ['providerInstanceId', 'instanceId']) {
    // Both accounts share provider and window. If the card ids ignored the field, the search would
    // stop at the first match and return 10 instead of 80.
    const cards = usageCards([snapshotOf({ [field]: 'work' }, 10), snapshotOf({ [field]: 'home' }, 80)], NOW)
    const opened = toUsageMeter(cards[1]!, cards[1]!.rows[0]!)
    expect([field, findUpdatedMeter(opened, cards).usedPercent]).toEqual([field, 80])
  }
})
