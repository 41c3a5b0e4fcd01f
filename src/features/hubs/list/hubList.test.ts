// Which hubs are listed, in what order, and when they are read.
import { expect, test } from 'vitest'
import type { Hub } from '@/tarn/hubs/hubs'
import { ManualClock } from '@/tarn/testing/manualClock'
import { HubList } from './hubList'
import { type HubFilter, shownHubs } from './shownHubs'

/**
 * Builds a complete hub whose name equals its id, so tests can check names alone. `more` is spread
 * last and overrides any default. Hubs without an `updatedAt` of their own tie at 0 and are
 * ordered by name.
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

// In the first row, "pinned old" leads although its time of 1 is below the 9 of "new". "Äther" and
// "Zoo" tie at 0, and the collator puts Ä before Z, which a comparison of character codes would
// not do.
test.each<[HubFilter, string, string]>([
  ['all', '', 'pinned old, new, Äther, Zoo'],
  ['all', ' OO ', 'Zoo'],
  ['pinned', '', 'pinned old'],
  ['archived', '', 'pinned and away'],
  ['archived', 'zoo', ''],
])('among %s, "%s" finds: %s', (filter, query, names) => {
  const hubs = [
    hub('Zoo'),
    hub('new', { updatedAt: 9 }),
    hub('Äther'),
    hub('pinned old', { updatedAt: 1 }),
    hub('pinned and away', { archivedAt: '2026-01-01' }),
  ]
  // By this rule "pinned and away" is pinned too, so the "pinned" row also proves that an archived
  // hub stays out.
  const shown = shownHubs(hubs, { filter, query, isPinned: id => id.startsWith('pinned') })
  expect(shown.map(({ name }) => name).join(', ')).toBe(names)
})

test('a list opens with what it last knew, and reads once for many changes', async () => {
  const clock = new ManualClock()
  const kept = new Map<string, unknown>([['hubs', [hub('Harbour')]]])
  let change = () => {}
  let reads = 0
  // Held in a variable because `read` looks it up at each call, which lets the test switch from
  // success to failure later.
  let answer: () => Promise<Hub[]> = async () => [hub('Harbour'), hub('Pier')]
  const list = new HubList({
    clock,
    memory: {
      read: (name, shape) => shape(kept.get(name)) as never,
      keep: (name, value) => void kept.set(name, value),
    },
    read: () => {
      reads++
      return answer()
    },
    onChange(listener) {
      change = listener
      return () => {
        change = () => {}
      }
    },
  })
  const names = () => list.snapshot().hubs?.map(({ name }) => name)
  expect(names()).toEqual(['Harbour'])

  const stop = list.follow()
  await list.refresh()
  expect(names()).toEqual(['Harbour', 'Pier'])
  expect(kept.get('hubs')).toHaveLength(2)

  // Counted only now, so the reads started by `follow` and `refresh` don't matter. The 100 changes
  // share one wait of 700 ms. Advancing by 1000 ms passes that wait but not the regular reading at
  // 30,000 ms, hence exactly one more read.
  const before = reads
  for (let i = 0; i < 100; i++) change()
  answer = async () => {
    throw new Error('The connection to Tarn dropped. Try again.')
  }
  await clock.advance(1000)
  expect(reads).toBe(before + 1)
  // What is known stays, with the reason why it may be old.
  expect(names()).toEqual(['Harbour', 'Pier'])
  expect(list.snapshot().error).toBeTruthy()

  // This change starts a new wait, and `stop` has to cancel it. Otherwise the read count would
  // rise once more within the next 1000 ms.
  change()
  stop()
  await clock.advance(1000)
  expect(reads).toBe(before + 1)
})
