/*
 * Runs named sequences of link events on a fresh tracker and checks whether a chat that was synced
 * at the start still counts as synced. Each table row lists keys of `link`, which are run from
 * left to right. The direct answer and the promise that waits for it must agree.
 */
import { expect, test } from 'vitest'
import { settle } from '../testing/manualClock'
import { ComputerSyncTracker, PROJECTS_AND_THREADS_TOPIC } from './computerSyncTracker'

/**
 * Going back to `FIRST` after a switch to `SECOND` stands for a silent connection that is used
 * again.
 */
const [FIRST, SECOND] = [{ since: 1 }, { since: 2 }]

const link = {
  'link lost': (told: ComputerSyncTracker) => told.markConnectionInterrupted(),
  'new connection': (told: ComputerSyncTracker) => told.switchConnection(SECOND),
  'silent connection used again': (told: ComputerSyncTracker) =>
    void told.resumeConnection(FIRST, () => Promise.resolve()),
  'silent connection used again, missed events still on their way': (told: ComputerSyncTracker) =>
    void told.resumeConnection(FIRST, () => new Promise(() => {})),
  'silent connection used again, then lost': (told: ComputerSyncTracker) => {
    // The loss follows in the same synchronous step, before the resolved promise can run a
    // callback. Its late success must not make the chat synced.
    void told.resumeConnection(FIRST, () => Promise.resolve())
    told.markConnectionInterrupted()
  },
  'new snapshot': (told: ComputerSyncTracker) => told.markSynced('chat'),
  'change that requires a read': (told: ComputerSyncTracker) => told.requireRefetch('chat'),
  'read from before a change': (told: ComputerSyncTracker) => {
    // The read begins before the change and ends after it, so its answer may lack the change and
    // can't count as current.
    const answered = told.beginRefetch('chat')
    told.requireRefetch('chat')
    answered()
  },
  'read from after the change': (told: ComputerSyncTracker) => told.beginRefetch('chat')(),
  'stream ended': (told: ComputerSyncTracker) => told.markStreamEnded('chat'),
}

// The last step doesn't decide alone: a read after a change gives true, but false if a new
// connection came in between.
test.each<[(keyof typeof link)[], boolean]>([
  [[], true],
  [['link lost'], false],
  [['link lost', 'new snapshot'], true],
  [['new connection'], false],
  [['new connection', 'new snapshot'], true],
  [['link lost', 'silent connection used again'], true],
  [['link lost', 'silent connection used again, missed events still on their way'], false],
  [['link lost', 'silent connection used again, missed events still on their way', 'new snapshot'], true],
  [['link lost', 'silent connection used again, then lost'], false],
  // The new connection had sent the chat, too, before the silent one delivered something else and was used again.
  [['new connection', 'new snapshot', 'silent connection used again'], true],
  [['change that requires a read'], false],
  [['change that requires a read', 'read from after the change'], true],
  [['read from before a change'], false],
  [['change that requires a read', 'new connection', 'read from after the change'], false],
  [['stream ended'], false],
  [['new connection', 'stream ended', 'new snapshot', 'silent connection used again'], false],
])('after %j, a chat that was synced before is synced: %j', async (happens, isCurrent) => {
  const told = new ComputerSyncTracker()
  told.switchConnection(FIRST)
  told.markSynced('chat')
  let isHeard = false
  for (const what of happens) {
    link[what](told)
    await settle()
  }
  expect(told.isSynced('chat')).toBe(isCurrent)
  void told.whenSynced('chat').then(() => {
    isHeard = true
  })
  // Promise callbacks run later. Without this pause `isHeard` would still be false in rows that
  // expect true.
  await settle()
  expect(isHeard).toBe(isCurrent)
  // `whenSynced` resolves as soon as the chat is synced. The lists are tracked separately.
  told.markSynced('chat')
  await settle()
  expect([isHeard, told.isSynced(PROJECTS_AND_THREADS_TOPIC)]).toEqual([true, false])
})
