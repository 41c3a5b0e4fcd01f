/*
 * Runs sequences of link events against a `Told` that was told of one chat, and checks whether the
 * chat still counts as current afterwards. The rows name their steps by the keys of `link`.
 * `until` has to agree with `has`, and a final `tell` has to wake whoever is still waiting.
 */
import { expect, test } from 'vitest'
import { settle } from '../testing/manualClock'
import { LISTS, Told } from './told'

/**
 * Connections are recognised by object identity, so the steps must reuse these two constants.
 */
const [FIRST, SECOND] = [{ since: 1 }, { since: 2 }]

const link = {
  'is lost': (told: Told) => told.interrupt(),
  'is another one': (told: Told) => told.serveOver(SECOND),
  'was silent and goes on': (told: Told) => void told.goOnOver(FIRST, () => Promise.resolve()),
  'was silent, and a long answer holds up the rest': (told: Told) =>
    void told.goOnOver(FIRST, () => new Promise(() => {})),
  'was silent, and falls silent again before the rest is here': (told: Told) => {
    // The interruption comes before the promise has settled, so `goOnOver` finds its mark outdated
    // and revives nothing.
    void told.goOnOver(FIRST, () => Promise.resolve())
    told.interrupt()
  },
  'tells it anew': (told: Told) => told.tell('chat'),
  'tells of a change that it has to be asked about': (told: Told) => told.miss('chat'),
  'answers what was asked before that change': (told: Told) => {
    // `miss` stores a new telling, so the earlier callback no longer finds its own and does
    // nothing.
    const answered = told.ask('chat')
    told.miss('chat')
    answered()
  },
  'answers what was asked after it': (told: Told) => told.ask('chat')(),
  'tells it no more': (told: Told) => told.end('chat'),
}

// For example, the first `serveOver` makes the interruption count 1 and `tell` records it. A loss
// makes it 2, so the chat is outdated. Going on makes it 3 and lifts the record to 3 as well.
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
  const told = new Told()
  told.serveOver(FIRST)
  told.tell('chat')
  let isHeard = false
  for (const what of happens) {
    link[what](told)
    // Lets a `goOnOver` that can finish do so before the next step, since the steps don't wait for
    // it.
    await settle()
  }
  expect(told.has('chat')).toBe(isCurrent)
  void told.until('chat').then(() => {
    isHeard = true
  })
  await settle()
  expect(isHeard).toBe(isCurrent)
  // Whoever waits hears when it becomes so. The lists are told by themselves.
  told.tell('chat')
  await settle()
  expect([isHeard, told.has(LISTS)]).toEqual([true, false])
})
