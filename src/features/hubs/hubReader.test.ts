/*
 * Runs HubReader against made-up answers and compares what its snapshot holds afterwards. The
 * first test swaps the answer between three explicit refreshes, so a later reading builds on the
 * overview that the one before left. The second follows the hub on a hand-driven clock, so the
 * repeated reading comes from the timer and not from a call in the test.
 */
import { expect, test } from 'vitest'
import { systemClock } from '@/tarn/clock'
import { ProjectGone } from '@/tarn/link/failures'
import type { HubOverview } from '@/tarn/methods/projectHubs'
import { ManualClock } from '@/tarn/testing/manualClock'
import { HubReader } from './hubReader'
import { settingsData } from './settings/settingsData'

const whole = {
  name: 'Season',
  fault: null,
  config: { goal: 'Light it.' },
  workers: [{ threadId: 'w' }],
  linkedProjects: [{ id: 'p' }],
  contextUsage: { totalTokens: 9 },
  library: [{ id: 'lib:plan.md' }],
  libraryRoot: '/library',
} as unknown as HubOverview

test('what an answer lacks is as it was last known, and a failure says why beside it', async () => {
  let answer: () => HubOverview = () => whole
  // Nobody calls `follow()` on this reader, so the failure further down schedules no repeat on the
  // real clock.
  const reader = new HubReader({ clock: systemClock, read: async () => answer(), follow: () => () => {} })
  await reader.refresh()
  // `completed` brings back `workers` and `linkedProjects` because `config` is null. An empty
  // array alone can't be told from a hub that has none.
  const lacking = {
    config: null,
    workers: [],
    linkedProjects: [],
    library: { unreadBecause: 'Busy' },
    libraryRoot: null,
  }
  answer = () => ({ ...whole, ...lacking, name: 'Winter' })
  await reader.refresh()
  expect(reader.snapshot()).toEqual({
    overview: { ...whole, name: 'Winter' },
    error: null,
    isGone: false,
  })
  answer = () => {
    throw new ProjectGone()
  }
  await reader.refresh()
  expect(reader.snapshot()).toEqual({
    overview: { ...whole, name: 'Winter' },
    error: 'This project is no longer on your computer.',
    isGone: true,
  })
})

test('how a hub is set that could not be read is no fact, and is asked again until it is known', async () => {
  const clock = new ManualClock()
  // There is no earlier overview to fill the gap from, so `config` stays null and `fault` becomes
  // the error.
  const unread = { ...whole, config: null, fault: 'Busy' } as unknown as HubOverview
  let answer = unread
  const reader = new HubReader({ clock, read: async () => answer, follow: () => () => {} })
  const leave = reader.follow()
  await clock.advance(1)
  const { overview, error } = reader.snapshot()
  expect([settingsData('hub', overview), error]).toEqual([null, 'Busy'])
  answer = { ...whole, config: { workerRouting: { runtimeMode: 'full-access' } } } as unknown as HubOverview
  // Covers the wait of `AGAIN_MS` (3000) that the error of the first reading started.
  await clock.advance(3000)
  expect(settingsData('hub', reader.snapshot().overview)?.runtimeMode).toBe('full-access')
  leave()
  // The complete answer scheduled no further reading, so no timer may be left after leaving.
  expect(clock.waiting).toBe(0)
})
