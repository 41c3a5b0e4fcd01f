/*
 * Runs short sequences of link and topic events against a chat that starts out synced, and checks
 * whether it still counts as synced afterwards. Each step is a named function, and a case lists
 * the names in order together with the expected result. `isSynced` and `whenSynced` have to agree
 * in every case, and a final snapshot has to release a promise that is still waiting.
 */
import { expect, test } from 'vitest'
import { settle } from '../testing/manualClock'
import { PROJECTS_AND_THREADS_TOPIC, SyncStatusTracker } from './syncStatusTracker'

/**
 * The tracker compares connections by identity, so steps that use the first one again must pass
 * this very object.
 */
const [FIRST, SECOND] = [{ since: 1 }, { since: 2 }]

const link = {
  'link lost': (tracker: SyncStatusTracker) => tracker.markConnectionInterrupted(),
  'new connection': (tracker: SyncStatusTracker) => tracker.switchConnection(SECOND),
  'silent connection used again': (tracker: SyncStatusTracker) =>
    void tracker.resumeConnection(FIRST, () => Promise.resolve()),
  'silent connection used again, missed events still on their way': (tracker: SyncStatusTracker) =>
    void tracker.resumeConnection(FIRST, () => new Promise(() => {})),
  'silent connection used again, then lost': (tracker: SyncStatusTracker) => {
    // Not awaited, so the interruption on the next line comes before the missed events count as
    // received. `resumeConnection` then leaves the chat outdated.
    void tracker.resumeConnection(FIRST, () => Promise.resolve())
    tracker.markConnectionInterrupted()
  },
  'new snapshot': (tracker: SyncStatusTracker) => tracker.markSynced('chat'),
  'change that requires a read': (tracker: SyncStatusTracker) => tracker.requireRefetch('chat'),
  'read from before a change': (tracker: SyncStatusTracker) => {
    // The callback remembers the state from before the change, which `requireRefetch` replaces, so
    // calling it must not clear the need for a read.
    const finishRefetch = tracker.createRefetchDoneCallback('chat')
    tracker.requireRefetch('chat')
    finishRefetch()
  },
  'read from after the change': (tracker: SyncStatusTracker) => tracker.createRefetchDoneCallback('chat')(),
  'stream ended': (tracker: SyncStatusTracker) => tracker.markStreamEnded('chat'),
}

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
])('after %j, a chat that was synced before is synced: %j', async (steps, isCurrent) => {
  const tracker = new SyncStatusTracker()
  tracker.switchConnection(FIRST)
  // Switching to `FIRST` raised the interruptions from 0 to 1, and the chat is recorded with 1. A
  // lost link makes it 2, and the chat no longer matches.
  tracker.markSynced('chat')
  let isResolved = false
  for (const what of steps) {
    link[what](tracker)
    // Lets a resumed connection finish taking in its missed events before the next step runs.
    await settle()
  }
  expect(tracker.isSynced('chat')).toBe(isCurrent)
  void tracker.whenSynced('chat').then(() => {
    isResolved = true
  })
  await settle()
  expect(isResolved).toBe(isCurrent)
  // `whenSynced` resolves as soon as the chat is synced. The lists are tracked separately.
  tracker.markSynced('chat')
  await settle()
  expect([isResolved, tracker.isSynced(PROJECTS_AND_THREADS_TOPIC)]).toEqual([true, false])
})
