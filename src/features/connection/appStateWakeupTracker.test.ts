/*
 * Replays the state changes of each row against a tracker whose clock is a plain variable, so no
 * real time passes, and checks the whole list of reported kinds.
 */
import { expect, test } from 'vitest'
import { createAppStateWakeupTracker } from './appStateWakeupTracker'

// After the repeated event, 12_000 - 8000 gives 4000, which is short; counted from 0 it would be
// long.
test.each<[string, string | undefined, [at: number, state: string][], string[]]>([
  [
    'less than 10 seconds in the background are a short absence',
    undefined,
    [
      [0, 'background'],
      [9999, 'active'],
    ],
    ['short'],
  ],
  [
    '10 seconds in the background are a long absence',
    undefined,
    [
      [0, 'background'],
      [10_000, 'active'],
      [10_001, 'active'],
    ],
    ['long'],
  ],
  [
    'an inactive app is not in the background',
    undefined,
    [
      [0, 'inactive'],
      [20_000, 'active'],
    ],
    [],
  ],
  [
    'a repeated background event restarts the count',
    undefined,
    [
      [0, 'background'],
      [8000, 'background'],
      [12_000, 'active'],
    ],
    ['short'],
  ],
  [
    'an app that starts in the background counts from its start',
    'background',
    [[15_000, 'active']],
    ['long'],
  ],
])('%s', (_, initialState, changes, wakeups) => {
  // Already 0 when the tracker is created, because a start in the background reads the clock right
  // then: 15_000 - 0 is long.
  let time = 0
  const reported: string[] = []
  const tracker = createAppStateWakeupTracker({
    onWakeup: kind => reported.push(kind),
    now: () => time,
    ...(initialState && { initialState }),
  })
  for (const [at, state] of changes) {
    time = at
    tracker.handleAppStateChange(state)
  }
  expect(reported).toEqual(wakeups)
})
