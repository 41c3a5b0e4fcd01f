/*
 * Feeds timed app states to the tracker on a hand-set clock and compares the wakeups it reports,
 * in order, with those the row expects.
 */
import { expect, test } from 'vitest'
import { createAppStateWakeupTracker } from './appStateWakeup'

// An absence of 9999 is short and one of 10_000 is long. The second 'active' at 10_001 adds
// nothing, because the first one cleared the start.
test.each<[string, string | undefined, [at: number, state: string][], string[]]>([
  [
    'a short absence',
    undefined,
    [
      [0, 'background'],
      [9999, 'active'],
    ],
    ['short'],
  ],
  [
    'a long one',
    undefined,
    [
      [0, 'background'],
      [10_000, 'active'],
      [10_001, 'active'],
    ],
    ['long'],
  ],
  [
    'a glance at the notifications',
    undefined,
    [
      [0, 'inactive'],
      [20_000, 'active'],
    ],
    [],
  ],
  [
    'background told twice',
    undefined,
    [
      [0, 'background'],
      [8000, 'background'],
      [12_000, 'active'],
    ],
    ['short'],
  ],
  ['a start in the background', 'background', [[15_000, 'active']], ['long']],
])('%s', (_, initialState, changes, wakeups) => {
  let time = 0
  const reported: string[] = []
  const tracker = createAppStateWakeupTracker({
    onWakeup: kind => reported.push(kind),
    now: () => time,
    ...(initialState && { initialState }),
  })
  for (const [at, state] of changes) {
    // Set before the call, because the tracker reads the clock while it handles the state.
    time = at
    tracker.handleAppStateChange(state)
  }
  expect(reported).toEqual(wakeups)
})
