/*
 * Checks what `HubOverviewLoader` keeps and reports when responses are incomplete or fail. Each
 * test gives the loader a `read` function whose answer is replaced between loads, then compares
 * `snapshot()`. The first test calls `refresh()` itself, and its steps build on each other,
 * because each expects values kept from the load before. The second lets the loader watch the hub
 * and moves a manual clock to reach the retry.
 */
import { expect, test } from 'vitest'
import { systemClock } from '@/tarn/clock'
import { ProjectGoneError } from '@/tarn/link/requestErrors'
import type { HubOverview } from '@/tarn/methods/projectHubMethods'
import { ManualClock } from '@/tarn/testing/manualClock'
import { HubOverviewLoader } from './hubOverviewLoader'
import { toProjectSettingsData } from './settings/toProjectSettingsData'

/**
 * Chat `w` belongs to a worker and `x` doesn't, which matters once a response lacks the workers.
 * The cast allows leaving out fields that these tests don't need.
 */
const fullOverview = {
  name: 'Season',
  fault: null,
  config: { goal: 'Light it.' },
  workers: [{ threadId: 'w' }],
  threads: [
    { id: 'w', state: 'resolved' },
    { id: 'x', state: 'working' },
  ],
  linkedProjects: [{ id: 'p' }],
  contextUsage: { totalTokens: 9 },
  library: [{ id: 'lib:plan.md' }],
  libraryRoot: '/library',
} as unknown as HubOverview

test('parts that are missing in a response keep their last known values, and errors are reported', async () => {
  // A function rather than a value, so that a later step can throw. `read` is async, which turns
  // that into a rejected promise.
  let answer: () => HubOverview = () => fullOverview
  const loader = new HubOverviewLoader({
    clock: systemClock,
    read: async () => answer(),
    subscribeToChanges: () => () => {},
  })
  await loader.refresh()
  const missingParts = {
    config: null,
    workers: [],
    threads: [
      { id: 'w', state: 'idle' },
      { id: 'x', state: 'idle' },
    ],
    linkedProjects: [],
    library: { unreadBecause: 'Busy' },
    libraryRoot: null,
  }
  // `name` is the one part with a new value, and so shows that the response was used at all.
  answer = () => ({ ...fullOverview, ...missingParts, name: 'Winter' }) as unknown as HubOverview
  await loader.refresh()
  // `x` has stopped working. `w` is still resolved, although this can't be seen without the workers.
  const threads = [
    { id: 'w', state: 'resolved' },
    { id: 'x', state: 'idle' },
  ]
  expect(loader.snapshot()).toEqual({
    overview: { ...fullOverview, name: 'Winter', threads },
    error: null,
    isDeleted: false,
  })
  answer = () => {
    throw new ProjectGoneError()
  }
  await loader.refresh()
  // The last overview stays available after the deletion.
  const deletedState = {
    overview: { ...fullOverview, name: 'Winter', threads },
    error: 'This project is no longer on your computer.',
    isDeleted: true,
  }
  expect(loader.snapshot()).toEqual(deletedState)
  answer = () => {
    throw new Error('Busy')
  }
  // A later ordinary error must neither replace the message about the deletion nor reset
  // `isDeleted`.
  await loader.refresh()
  expect(loader.snapshot()).toEqual(deletedState)
})

test('settings stay unavailable until a retry has read the hub’s configuration', async () => {
  const clock = new ManualClock()
  const overviewWithoutConfig = { ...fullOverview, config: null, fault: 'Busy' } as unknown as HubOverview
  let answer = overviewWithoutConfig
  const loader = new HubOverviewLoader({
    clock,
    read: async () => answer,
    subscribeToChanges: () => () => {},
  })
  const stopWatching = loader.loadAndWatchChanges()
  await clock.advance(1)
  const { overview, error } = loader.snapshot()
  expect([toProjectSettingsData('hub', overview), error]).toEqual([null, 'Busy'])
  answer = {
    ...fullOverview,
    config: { workerRouting: { runtimeMode: 'full-access' } },
  } as unknown as HubOverview
  // Nothing calls `refresh()` and no change is ever reported, so only the loader's own timer can
  // fetch the new answer.
  await clock.advance(3000)
  expect(toProjectSettingsData('hub', loader.snapshot().overview)?.runtimeMode).toBe('full-access')
  stopWatching()
  // Stopping must also cancel a scheduled retry, or the loader would go on reading after its user
  // has gone.
  expect(clock.pendingTimers).toBe(0)
})
