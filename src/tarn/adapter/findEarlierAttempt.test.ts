/*
 * Simulates a phone that reconnects without knowing whether its message arrived, and checks what
 * `findEarlierAttempt` answers and how often it requests the full thread. `reconnectAndCheck` sets
 * up the cached copy, the reconnect and the new lists in that order, and starts the search. Each
 * test then advances the manual clock past the settling time before it awaits the answer, which
 * would otherwise stay pending.
 */
import { expect, test } from 'vitest'
import { TarnRpcError } from '../link/requestErrors'
import type { Thread } from '../live/projectAndThreadRecords'
import { sampleMessage, sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { findEarlierAttempt } from './findEarlierAttempt'

const DETAIL = 'orchestration.getThreadDetailSnapshot'
const timeText = (ms: number) => new Date(ms).toISOString()

/** Reconnects a phone that doesn't know whether the message "m" has reached the computer, and looks for it. */
function reconnectAndCheck({
  cached,
  listed,
  messageId = 'm',
  isTimeKnownAtFirst = true,
}: {
  cached?: Partial<Thread>
  listed?: Partial<Thread>
  messageId?: string
  isTimeKnownAtFirst?: boolean
}) {
  const computer = new ScriptedComputer()
  const { adapter, clock, link } = computer
  const sentAt = clock.now()
  const chat = sampleThread({ messages: [], activities: [] })
  computer.setLists([sampleProject()], [chat])
  if (cached) {
    adapter.live.watch(chat.id, () => {})
    // The thread has to arrive before the reconnect, so that it is a cached copy that may be
    // outdated.
    computer.setThread({ ...chat, ...cached })
  }
  link.switchConnection()
  // Without `listed`, the lists are synced but empty, as if the computer no longer had the chat.
  computer.setLists([sampleProject()], listed ? [sampleThread(listed)] : [])
  // If the time isn't known at first, it becomes known as soon as the clock moves. This catches
  // code that asks only after waiting, although `sentAt` was taken before.
  adapter.phone.isComputerTimeKnown = () => isTimeKnownAtFirst || clock.now() > sentAt
  const attempt = findEarlierAttempt(adapter, chat.id, messageId, messageId ? sentAt : undefined)
  return { computer, clock, link, sentAt, answer: attempt }
}

/**
 * `earlier` has the same time as `before`, because a cached thread only counts as current if its
 * last user message has the time from the lists.
 */
const before = { latestUserMessageAt: timeText(1_600_000_000_000) }
const earlier = sampleMessage({ id: 'before', role: 'user', createdAt: before.latestUserMessageAt })

test.each([
  [
    'the message is in the cached thread',
    { cached: { messages: [sampleMessage({ id: 'm', role: 'user' })] } },
    true,
  ],
  [
    'the cached thread is current and lacks the message',
    { cached: { messages: [earlier] }, listed: before },
    false,
  ],
  ["the thread isn't cached, and its last user message is old", { listed: before }, false],
  ['only the chat is looked for', { listed: before, messageId: '' }, false],
])(
  'finds out without fetching the thread whether a message has arrived: %s',
  async (_, threads, hasMessage) => {
    const { answer, clock, link } = reconnectAndCheck(threads)
    await clock.advance(2000)
    expect(await answer).toMatchObject({ hasMessage })
    expect(link.requestCount(DETAIL)).toBe(0)
  },
)

test("reads the thread if the phone's clock may be ahead, because the last user message then only seems to be older", async () => {
  // This time is far older than `sentAt`. With a reliable clock, that would be enough to answer
  // false without a request.
  const arrivedAt = { latestUserMessageAt: timeText(1_600_000_000_000) }
  const { answer, clock, link } = reconnectAndCheck({ listed: arrivedAt, isTimeKnownAtFirst: false })
  link.respond(DETAIL, () => ({ thread: sampleThread({ messages: [sampleMessage({ id: 'm' })] }) }))
  await clock.advance(5000)
  expect(await answer).toMatchObject({ hasMessage: true })
})

test('waits for updates that arrive shortly after the reconnect', async () => {
  const { answer, computer, clock, sentAt } = reconnectAndCheck({
    cached: { messages: [earlier] },
    listed: before,
  })
  // Still within the 1300 ms of `SETTLE_MS`. Until now the cached thread and the lists agree that
  // there is no new message, so an answer given at once would be false, and the message would be
  // sent twice.
  await clock.advance(1000)
  computer.setLists([sampleProject()], [sampleThread({ latestUserMessageAt: timeText(sentAt) })])
  computer.setThread(sampleThread({ messages: [earlier, sampleMessage({ id: 'm', role: 'user' })] }))
  await clock.advance(1000)
  expect(await answer).toMatchObject({ hasMessage: true })
})

test("a chat doesn't exist if the computer refuses to return it and the lists don't contain it", async () => {
  const { answer, clock, link } = reconnectAndCheck({})
  link.respond(DETAIL, () => {
    throw new TarnRpcError('No such chat.')
  })
  await clock.advance(2000)
  expect(await answer).toBeNull()
})

test('the delivery stays unsure if the computer refuses to return a chat that is in the lists', async () => {
  const after = { latestUserMessageAt: timeText(1_700_000_000_000) }
  // The lists report a later user message than the cached thread contains, so neither of them can
  // settle the question and the full thread is needed.
  const { answer, clock, link } = reconnectAndCheck({ cached: { messages: [earlier] }, listed: after })
  link.respond(DETAIL, () => {
    throw new TarnRpcError('Not now.')
  })
  link.endStream('orchestration.subscribeThread')
  // The chat is listed, so the refusal doesn't mean that it is gone. It must not count as proof
  // that the message is missing either.
  const refused = expect(answer).rejects.toMatchObject({ delivery: 'unsure' })
  await clock.advance(2000)
  await refused
})

// With 0, the current thread is as new as the message, so the other thread is read. With
// -3,600,000, it was created an hour before the message, and the search ends without a request.
test.each([
  ['new, so the message may be in an earlier thread', 0, true, 1],
  ['older than the message, so no other thread is read', -3_600_000, false, 0],
])("a Tarnbot's current thread is %s", async (_, createdAfterMs, hasMessage, requestCount) => {
  const computer = new ScriptedComputer()
  const { adapter, clock, link } = computer
  const sentAt = clock.now()
  const latestUserMessageAt = timeText(sentAt)
  // The last user message in the current thread is old, so the lists already rule this thread out.
  // The one request in the first row is therefore for `other`, whose last user message has the
  // time `sentAt`.
  const current = { ...before, id: 'current', createdAt: timeText(sentAt + createdAfterMs) }
  const threads = [current, { id: 'other', latestUserMessageAt }].map(fields => sampleThread(fields))
  computer.setLists([sampleProject({ kind: 'group' })], threads)
  link.respond(DETAIL, () => ({ thread: sampleThread({ messages: [sampleMessage({ id: 'm' })] }) }))
  const attempt = findEarlierAttempt(adapter, 'current', 'm', sentAt)
  await clock.advance(5000)
  expect(await attempt).toMatchObject({ hasMessage })
  expect(link.requestCount(DETAIL)).toBe(requestCount)
})
