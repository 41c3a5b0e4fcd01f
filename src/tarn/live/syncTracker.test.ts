/*
 * Puts a fresh `SyncTracker` through sequences of link and chat events, each starting with the
 * chat told over `FIRST`. After the steps, `isSynced` and a promise from `whenSynced` must both
 * give the answer in the table. A last `markSynced` must then wake whoever still waits, and leave
 * the topic of the lists untouched.
 */
import { expect, test } from 'vitest'
import { settle } from '../testing/manualClock'
import { PROJECTS_AND_THREADS_TOPIC, SyncTracker } from './syncTracker'

/**
 * The tracker compares connections by identity, in a `Set` and with `===`. Resuming must therefore
 * pass this same `FIRST`, not an equal copy.
 */
const [FIRST, SECOND] = [{ since: 1 }, { since: 2 }]

const link = {
  'is lost': (told: SyncTracker) => told.markConnectionInterrupted(),
  'is another one': (told: SyncTracker) => told.switchConnection(SECOND),
  'was silent and goes on': (told: SyncTracker) => void told.resumeConnection(FIRST, () => Promise.resolve()),
  'was silent, and a long answer holds up the rest': (told: SyncTracker) =>
    void told.resumeConnection(FIRST, () => new Promise(() => {})),
  'was silent, and falls silent again before the rest is here': (told: SyncTracker) => {
    // The interruption comes before the awaited answer is handled. After 'is lost', resuming
    // raises the count to 3 and this makes it 4, so the chat stays at 1.
    void told.resumeConnection(FIRST, () => Promise.resolve())
    told.markConnectionInterrupted()
  },
  'tells it anew': (told: SyncTracker) => told.markSynced('chat'),
  'tells of a change that it has to be asked about': (told: SyncTracker) => told.requireRefetch('chat'),
  'answers what was asked before that change': (told: SyncTracker) => {
    // The callback holds the state from before the change, where `needsRefetch` is false. It
    // returns early and the new flag stays.
    const answered = told.beginRefetch('chat')
    told.requireRefetch('chat')
    answered()
  },
  'answers what was asked after it': (told: SyncTracker) => told.beginRefetch('chat')(),
  'tells it no more': (told: SyncTracker) => told.markStreamEnded('chat'),
}

test.each<[(keyof typeof link)[], boolean]>([
  [[], true],
  [['is lost'], false],
  [['is lost', 'tells it anew'], true],
  [['is another one'], false],
  [['is another one', 'tells it anew'], true],
  [['is lost', 'was silent and goes on'], true],
  [['is lost', 'was silent, and a long answer holds up the rest'], false],
  [['is lost', 'was silent, and a long answer holds up the rest', 'tells it anew'], true],
  [['is lost', 'was silent, and falls silent again before the rest is here'], false],
  // Its successor told it too, and then the silent one was first with something else.
  [['is another one', 'tells it anew', 'was silent and goes on'], true],
  [['tells of a change that it has to be asked about'], false],
  [['tells of a change that it has to be asked about', 'answers what was asked after it'], true],
  [['answers what was asked before that change'], false],
  [
    ['tells of a change that it has to be asked about', 'is another one', 'answers what was asked after it'],
    false,
  ],
  [['tells it no more'], false],
  [['is another one', 'tells it no more', 'tells it anew', 'was silent and goes on'], false],
])('after the link %j, a chat that was told is current: %j', async (happens, isCurrent) => {
  const told = new SyncTracker()
  told.switchConnection(FIRST)
  told.markSynced('chat')
  let isHeard = false
  for (const what of happens) {
    link[what](told)
    // Resuming goes on in promise callbacks, which have to run before the next step.
    await settle()
  }
  expect(told.isSynced('chat')).toBe(isCurrent)
  // Asked only after the steps: where the chat is current already, no later notification helps the
  // promise to resolve.
  void told.whenSynced('chat').then(() => {
    isHeard = true
  })
  await settle()
  expect(isHeard).toBe(isCurrent)
  // Whoever waits hears when it becomes so. The lists are told by themselves.
  told.markSynced('chat')
  await settle()
  expect([isHeard, told.isSynced(PROJECTS_AND_THREADS_TOPIC)]).toEqual([true, false])
})
