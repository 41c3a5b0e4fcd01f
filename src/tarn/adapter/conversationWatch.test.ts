/*
 * Checks which frames a conversation watch hands to a screen, using a scripted computer and a
 * clock that the tests move by hand. `chat` makes threads, and `watching` opens a watch and takes
 * out its first frame, so that the expectations after it concern what follows. The tests then
 * change the thread, the lists, the language or the time, and read the result with
 * `drainPendingFrames` or `next`. Time matters even where a test isn't about it: a change within
 * 60 ms of the last build waits for a timer instead of giving a frame at once.
 */
import { beforeEach, expect, test } from 'vitest'
import { setLanguageSetting } from '@/i18n'
import { ComputerReportedError } from '../link/requestErrors'
import { settle } from '../testing/manualClock'
import { sampleActivity, sampleMessage, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import type { WatchFrame } from '../turns/conversationUpdateFrames'
import type { Watch } from './conversationWatch'

/**
 * Replaced before each test, so threads, lists, replies and clock changes don't carry over.
 */
let computer: ScriptedComputer

/** Each turn has a question and its answer. */
function chat(turns: number, last = 'Done', more: object = {}) {
  // The turn number becomes the minute, so times follow the order of the turns: turn 2 asks at
  // 00:02:00 and is answered at 00:02:01.
  const at = (turn: number, second: number) => new Date(Date.UTC(2020, 0, 1, 0, turn, second)).toISOString()
  const messages = Array.from({ length: turns }, (_, turn) => [
    sampleMessage({ id: `q${turn}`, role: 'user', text: 'Go', turnId: `t${turn}`, createdAt: at(turn, 0) }),
    sampleMessage({
      id: `a${turn}`,
      text: turn === turns - 1 ? last : 'Done',
      turnId: `t${turn}`,
      createdAt: at(turn, 1),
    }),
  ])
  // `more` comes last so that it can replace the defaults, such as the empty `activities`.
  return sampleThread({ messages: messages.flat(), activities: [], ...more })
}

/**
 * Opens the watch before the thread arrives, then lets pending promises finish. Draining empties
 * the queue, so a test that continues with this watch starts without old frames.
 */
async function watching(thread: object, window: object = { tail: 3 }): Promise<[Watch, WatchFrame]> {
  const watch = await computer.adapter.openWatch('thread', window)
  computer.setThread(thread as ReturnType<typeof chat>)
  await settle()
  const [first] = watch.drainPendingFrames()
  if (!first) throw new Error('Nothing was told')
  return [watch, first]
}

/**
 * Puts the complete order next to the turns that were really sent. A turn that appears only in the
 * first list is still shown, but wasn't sent again.
 */
const idsOf = (frame: WatchFrame | undefined) => [frame?.order, frame?.turns?.map(({ id }) => id)]

beforeEach(() => {
  computer = new ScriptedComputer()
})

test('the first frame contains the complete state: the last turns, and that there is no question', async () => {
  const [, first] = await watching(chat(10))
  // Nothing was sent before, so each turn in the window counts as changed and both lists are
  // equal. With ten turns and a tail of 3, the window starts at index 7.
  expect(idsOf(first)).toEqual([
    ['q7', 'q8', 'q9'],
    ['q7', 'q8', 'q9'],
  ])
  expect(first).toMatchObject({ older: true, busy: false, question: null, usageLimit: null })
})

// Starting at `q3` leaves `q3` to `q9`, which is 7 turns. If the `from` turn doesn't exist, `tail`
// decides, and without a `tail` the window has all turns.
test.each([
  [{ from: 'q3' }, 7, true],
  [{ from: 'gone' }, 10, false],
  [{}, 10, false],
  [{ from: 'gone', tail: 2 }, 2, true],
])('a window of %j has %i turns', async (window, turns, older) => {
  const [, first] = await watching(chat(10), window)
  expect([first.order?.length, first.older]).toEqual([turns, older])
})

test('later frames contain only changes, and the window grows instead of moving', async () => {
  const [watch] = await watching(chat(10))
  await computer.clock.advance(60)
  computer.setThread(chat(11))
  // The window stays anchored at `q7`, so an eleventh turn makes it four turns long. Only `q10` is
  // sent with its content.
  expect(watch.drainPendingFrames().map(idsOf)).toEqual([[['q7', 'q8', 'q9', 'q10'], ['q10']]])
  await computer.clock.advance(60)
  computer.setThread(chat(11, 'Done', { title: 'Another title' }))
  // The new thread has equal turns, and the title isn't among the state fields that the watch
  // compares, so no frame is queued.
  expect(watch.drainPendingFrames()).toEqual([])
})

test('sends at most one frame in 60 ms, however fast text arrives', async () => {
  const [watch] = await watching(chat(2))
  // The first change comes 5 ms after the last build and starts a timer for the remaining 55 ms.
  // The second, at 15 ms, keeps that timer. At 59 ms nothing has been sent. At 60 ms one frame is
  // built from the newest thread, so the text in between is never sent.
  await computer.clock.advance(5)
  computer.setThread(chat(2, 'Done, and'))
  await computer.clock.advance(10)
  computer.setThread(chat(2, 'Done, and more'))
  await computer.clock.advance(44)
  expect(watch.drainPendingFrames()).toEqual([])
  await computer.clock.advance(1)
  const frames = watch.drainPendingFrames()
  expect(frames.map(frame => frame.turns?.[0]?.copyText)).toEqual(['Done, and more'])
})

test("text still arrives after the phone's clock was set back", async () => {
  const [watch] = await watching(chat(2))
  // The remaining time would now be 3,600,060 ms, and text would stop for an hour. The watch
  // limits the wait to 60 ms.
  computer.clock.adjust(-3_600_000)
  computer.setThread(chat(2, 'Done, and more'))
  await computer.clock.advance(60)
  expect(watch.drainPendingFrames()).toHaveLength(1)
})

test("reports that a thread doesn't exist, and shows it once it does", async () => {
  const { link } = computer
  link.respond('orchestration.getThreadDetailSnapshot', () => null)
  const watch = await computer.adapter.openWatch('thread')
  link.endStream('orchestration.subscribeThread')
  await settle()
  expect(watch.drainPendingFrames()).toEqual([{ error: 'This workspace item is no longer available' }])
  computer.setThread(chat(2))
  // No turns had been sent yet, so the thread is shown at once, without waiting for the frame
  // interval.
  expect(watch.drainPendingFrames()).toMatchObject([{ order: ['q0', 'q1'], busy: false }])
})

test('reports once that a thread was deleted, whatever its agent still does', async () => {
  // The thread must be listed first, because the watch recognizes a deletion only by a listed
  // thread disappearing.
  computer.setLists([], [chat(2)])
  const [watch] = await watching(chat(2))
  computer.setLists([], [])
  // The thread is already unlisted here, so this second list must not report the deletion again.
  computer.setLists([], [])
  await computer.clock.advance(60)
  computer.setThread(chat(2, 'Stopped'))
  expect(watch.drainPendingFrames()).toEqual([
    { busy: false, question: null, usageLimit: null },
    { error: 'This workspace item is no longer available' },
  ])
  // Being listed again ends the deleted state, and the watch sends the complete conversation, not
  // just changes.
  computer.setLists([], [chat(2)])
  expect(watch.drainPendingFrames()).toMatchObject([{ order: ['q0', 'q1'] }])
})

test('a deleted thread stays deleted for a new watch, even if the computer ignores its subscription', async () => {
  computer.setLists([], [chat(2)])
  const [watch] = await watching(chat(2))
  computer.setLists([], [])
  watch.close()
  const missing = 'This workspace item is no longer available'
  computer.link.respond('server.getEnvironment', () => ({}))
  computer.link.respond('orchestration.getThreadDetailSnapshot', () =>
    Promise.reject(new Error('There is no such thread.')),
  )
  const nextWatch = await computer.adapter.openWatch('thread')
  // The expectation is attached before the clock moves, so the rejection is already handled when
  // it occurs. It is awaited at the end.
  const reading = expect(
    computer.adapter.request('conversation.read', { conversationId: 'thread' }),
  ).rejects.toThrow(missing)
  await computer.clock.advance(0)
  expect(nextWatch.drainPendingFrames()).toEqual([{ error: missing }])
  await reading
})

test('after a change of the language, resends the turns whose text depends on it', async () => {
  const payload = { itemType: 'command_execution', data: { toolCallId: 'c', command: 'npm test' } }
  const createdAt = new Date(Date.UTC(2020, 0, 1, 0, 1, 0)).toISOString()
  const work = sampleActivity({ id: 'c', kind: 'tool.completed', turnId: 't1', createdAt, payload })
  const [watch, first] = await watching(chat(3, 'Done', { activities: [work] }))
  expect(JSON.stringify(first)).toContain('Ran a command')
  // The watch builds again directly in the language listener, so the frame can be drained without
  // advancing the clock.
  setLanguageSetting('zh')
  const [next] = watch.drainPendingFrames()
  // The setting isn't part of `computer`, so `beforeEach` doesn't restore it. Resetting it before
  // the expectation keeps a failure here from changing the language of later tests.
  setLanguageSetting('system')
  expect(JSON.stringify(next)).toContain('运行了 1 条命令')
})

/** How far the computer's clock may be ahead of the phone's. */
const CLOCK_DIFFERENCES = [0, 300_000, -300_000]

test.each(CLOCK_DIFFERENCES)(
  'a message without a reply stops counting as work, even without an event from the computer (clocks differ by %i ms)',
  async difference => {
    computer.adapter.phone.computerTime = time => time + difference
    const createdAt = new Date(computer.clock.now() + difference).toISOString()
    const messages = [sampleMessage({ id: 'q', role: 'user', createdAt })]
    const [watch, first] = await watching(
      sampleThread({ createdAt, messages, latestUserMessageAt: createdAt }),
    )
    expect(first.busy).toBe(true)
    // The reader's limit is longer than the time advanced below, so it is the new frame that wakes
    // it, not the limit.
    const next = watch.next(200_000)
    // The last 20 ms are the margin that the watch adds to its timer, so that the message no
    // longer counts as work when the timer fires.
    await computer.clock.advance(120_020)
    expect(await next).toMatchObject([{ busy: false }])
  },
)

test.each(CLOCK_DIFFERENCES)(
  'an error that remains after another message is shown under it, even without an event (clocks differ by %i ms)',
  async difference => {
    computer.adapter.phone.computerTime = time => time + difference
    const at = (ms: number) => new Date(computer.clock.now() + difference + ms).toISOString()
    const question = (id: string, ms: number) =>
      sampleMessage({ id, role: 'user', text: 'Go', createdAt: at(ms) })
    // Turn `t0` failed 30 seconds before `q1` was sent. At first the error isn't shown under `q1`,
    // because that message may still get a reply.
    const [watch, first] = await watching(
      sampleThread({
        messages: [{ ...question('q0', -60_000), turnId: 't0' }, question('q1', 0)],
        activities: [],
        latestTurn: { turnId: 't0', state: 'error', requestedAt: at(-60_000), completedAt: at(-30_000) },
        session: { status: 'error', lastError: 'No network' },
      }),
    )
    const lastItem = (frame: WatchFrame | undefined) => frame?.turns?.at(-1)?.items.at(-1)
    expect(lastItem(first)).toMatchObject({ type: 'user' })
    await computer.clock.advance(20_020)
    expect(lastItem(watch.drainPendingFrames()[0])).toMatchObject({ type: 'outcome', detail: 'No network' })
  },
)

test('a reader waits for frames until its time limit, or until the watch is closed', async () => {
  const [watch] = await watching(chat(2))
  const patient = watch.next(10_000)
  await computer.clock.advance(10_000)
  expect(await patient).toEqual([])
  const waiting = watch.next(10_000)
  // Closing wakes the waiting reader with an empty list, so its promise doesn't stay open. Only
  // calls after that are rejected.
  watch.close()
  expect(await waiting).toEqual([])
  await expect(watch.next(10_000)).rejects.toThrow('The conversation watch ended.')
})

test.each([
  ['refuses', new ComputerReportedError('The disk is full.')],
  ['is too busy', new ComputerReportedError('Too many requests.', undefined, { delivery: 'not sent' })],
])('shows why the computer %s to return a chat, until the chat arrives', async (_, failure) => {
  const refusal = Promise.reject(failure)
  computer.link.respond('orchestration.getThreadDetailSnapshot', () => refusal)
  const watch = await computer.adapter.openWatch('thread', { tail: 3 })
  computer.link.endStream('orchestration.subscribeThread')
  await settle()
  // `unread` distinguishes a chat that couldn't be read from one that doesn't exist, whose error
  // frame lacks it.
  expect(watch.drainPendingFrames()).toEqual([{ error: failure.message, unread: true }])
  computer.setThread(chat(2))
  expect(watch.drainPendingFrames()).toMatchObject([{ order: ['q0', 'q1'], busy: false }])
})
