// Which hubs the list shows, their order, and when they are loaded.
import { expect, test } from 'vitest'
import type { Hub } from '@/tarn/hubs/hubProjects'
import { ManualClock } from '@/tarn/testing/manualClock'
import { filterAndSortHubs, type HubFilter } from './filterAndSortHubs'
import { HubListLoader } from './hubListLoader'

/**
 * Every field has a neutral default, so a test names only what matters to it. The name repeats the
 * id, and `more` comes last so that its values win.
 */
const hub = (id: string, more: Partial<Hub> = {}): Hub => ({
  id,
  name: id,
  coordinatorThreadId: `chat of ${id}`,
  needsYouCount: 0,
  working: false,
  updatedAt: 0,
  coordinatorIcon: null,
  coordinatorColor: null,
  coordinatorStatus: 'idle',
  pausedAt: null,
  archivedAt: null,
  linkedProjectIds: [],
  ...more,
})

// The text " OO " has to match "Zoo", which covers both the trimming and the case-insensitive
// comparison. The last row searches "zoo" among archived hubs and expects nothing, because the
// filter and the search text must both match.
test.each<[HubFilter, string, string]>([
  ['all', '', 'pinned old, new, Äther, Zoo'],
  ['all', ' OO ', 'Zoo'],
  ['pinned', '', 'pinned old'],
  ['archived', '', 'pinned and away'],
  ['archived', 'zoo', ''],
])('filter "%s" with the search text "%s" shows: %s', (filter, query, names) => {
  const hubs = [
    hub('Zoo'),
    hub('new', { updatedAt: 9 }),
    hub('Äther'),
    hub('pinned old', { updatedAt: 1 }),
    hub('pinned and away', { archivedAt: '2026-01-01' }),
  ]
  // Pins are decided by the id's prefix. The archived hub has that prefix as well, so only its
  // `archivedAt` keeps it out of the "pinned" result.
  const visibleHubs = filterAndSortHubs(hubs, { filter, query, isPinned: id => id.startsWith('pinned') })
  expect(visibleHubs.map(({ name }) => name).join(', ')).toBe(names)
})

test('the list starts with the stored hubs, and many changes cause only one request', async () => {
  const clock = new ManualClock()
  const stored = new Map<string, unknown>([['hubs', [hub('Harbour')]]])
  let notifyChange = () => {}
  let reads = 0
  let respond: () => Promise<Hub[]> = async () => [hub('Harbour'), hub('Pier')]
  const list = new HubListLoader({
    clock,
    computerStore: {
      // Applies the shape it is given to the stored value, so the constructor's first read goes
      // through the same parsing step as a stored list would. `as never` satisfies whatever return
      // type the store's interface asks for.
      read: (name, shape) => shape(stored.get(name)) as never,
      write: (name, value) => void stored.set(name, value),
    },
    read: () => {
      reads++
      return respond()
    },
    onChange(listener) {
      // Keeps the loader's listener so the test can trigger changes by hand. Unsubscribing puts an
      // empty function back, so a later call reaches nobody.
      notifyChange = listener
      return () => {
        notifyChange = () => {}
      }
    },
  })
  const names = () => list.snapshot().hubs?.map(({ name }) => name)
  expect(names()).toEqual(['Harbour'])

  const stop = list.loadAndWatchChanges()
  // `loadAndWatchChanges` starts a request without returning its promise. Awaiting `refresh` gives
  // the test a point at which the new hubs are in the state and in the store.
  await list.refresh()
  expect(names()).toEqual(['Harbour', 'Pier'])
  expect(stored.get('hubs')).toHaveLength(2)

  const before = reads
  // The first call schedules a reload after 700 ms and the other 99 find it already scheduled. The
  // clock then moves 1000 ms, far less than the 30,000 ms interval, so `reads` grows by exactly
  // one.
  for (let i = 0; i < 100; i++) notifyChange()
  respond = async () => {
    throw new Error('The connection to Tarn dropped. Try again.')
  }
  await clock.advance(1000)
  expect(reads).toBe(before + 1)
  // The known hubs stay, with an error that explains why they may be outdated.
  expect(names()).toEqual(['Harbour', 'Pier'])
  expect(list.snapshot().error).toBeTruthy()

  notifyChange()
  // Stops the only watcher while a reload is still scheduled. The unchanged count below shows that
  // the reload was cancelled along with the subscription.
  stop()
  await clock.advance(1000)
  expect(reads).toBe(before + 1)
})
