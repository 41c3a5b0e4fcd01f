/*
 * Checks the rows that a list shows for Tarnbots: status, last message and time of the last
 * activity. Each test scripts what the computer answers, sets the threads, loads the rows, lets
 * pending work settle and loads the rows again, because a load can return before a chat has been
 * read. The rows of one load are passed into the next, so the order of the loads is part of what
 * is tested. Waits and pauses pass by advancing the scripted clock. Request counts show that chats
 * aren't read more often than necessary. The later tests also cover messages to a Tarnbot, its
 * open chat and reconnections.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Catalog, Tarnbot } from '../adapter/workspaceCatalog'
import { workspaceCatalogShape } from '../adapter/workspaceCatalogShape'
import { TarnRpcError, timeoutError } from '../link/requestErrors'
import type { Thread } from '../live/projectAndThreadRecords'
import { tarnbotModule } from '../methods/tarnbotMethods'
import { settle } from '../testing/manualClock'
import { sampleMessage, sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { valueOr } from '../unavailableResponseParts'
import { SUMMARY_CACHE_MS } from './agentSummaryCache'
import { MAX_PREVIEW_WAIT_MS, SLOW_PREVIEW_THRESHOLD_MS, TIMEOUT_PAUSE_MS } from './lastMessagePreviews'
import { hasReplied, tarnbotAlerts } from './tarnbotStatusDotsAndAlerts'

const LIST_SUMMARIES = 'projectAgent.listSummaries'
const READ_THREAD = 'orchestration.getThreadDetailSnapshot'

/**
 * Some tests replace this computer halfway to act out a restart. The new one knows nothing of
 * earlier chats and needs its own scripted answers.
 */
let computer: ScriptedComputer
let lastReply: string
/**
 * The result of the latest `readRows`, which is also the input of the next one. A Tarnbot's
 * earlier line and status can therefore carry over from one load to another.
 */
let shownTarnbots: Tarnbot[]

/**
 * `more` is spread last, so it can override each of the defaults. The thread ID has to match the
 * one that `chat` builds, for example "chat-ada" in both, or the summary would point to no listed
 * thread.
 */
const summary = (id: string, more = {}) => ({
  agentKind: 'tarnbot',
  projectId: id,
  configured: true,
  coordinatorName: id,
  coordinatorThreadId: `chat-${id}`,
  coordinatorStatus: 'idle',
  ...more,
})
/**
 * Returns a chat that was last active at the given second. If the Tarnbot is done, the user wrote one second earlier.
 */
const chat = (id: string, second: number, isDone = true) => {
  // The second must have one digit, since a zero is put before it: 3 gives "07:00:03", but 10
  // would give "07:00:010". For a chat that is done it must be at least 1, because the user's
  // message is one second earlier.
  const at = (second: number) => `2026-05-02T07:00:0${second}.000Z`
  const completedAt = isDone ? at(second) : null
  // Each different second gives the chat another stamp. In `chat('ada', 3)` the update and the end
  // of the turn are at second 3 and the user's message is at 2. In `chat('ada', 2, false)` the
  // turn has no end, which the stamp shows as "-".
  return sampleThread({
    id: `chat-${id}`,
    projectId: id,
    updatedAt: at(second),
    latestUserMessageAt: at(isDone ? second - 1 : second),
    latestTurn: { turnId: 't', state: isDone ? 'completed' : 'running', completedAt },
  })
}
/**
 * Lists only Ada's project, even in tests with other Tarnbots. Those are known through their
 * summaries and threads.
 */
const setThreads = (...threads: Thread[]) =>
  computer.setLists([sampleProject({ id: 'ada', kind: 'group', title: 'Ada' })], threads)

/** Loads the rows as the phone does, passing the rows that are already shown. */
async function readRows(): Promise<string[]> {
  shownTarnbots = valueOr(await computer.adapter.tarnbots(shownTarnbots), shownTarnbots)
  return shownTarnbots.map(({ status, lastMessage, lastActiveAt }) => {
    // Makes a row such as "idle Good morning 1": status, last message and the second of the last
    // activity. A missing or empty message becomes "-".
    return `${status} ${lastMessage || '-'} ${lastActiveAt && new Date(lastActiveAt).getUTCSeconds()}`
  })
}

beforeEach(() => {
  computer = new ScriptedComputer([tarnbotModule])
  lastReply = 'Good morning'
  shownTarnbots = []
  computer.link.respond(LIST_SUMMARIES, () => ({ summaries: [summary('ada')] }))
  // `lastReply` is looked up when a chat is read, not when this answer is set. A test can thus
  // change the reply between two reads without scripting a new answer.
  computer.link.respond(READ_THREAD, () => ({
    thread: { messages: [{ role: 'assistant', text: lastReply }] },
  }))
})

test('status, time and last line change together, and lists are notified once the line has been read', async () => {
  let notificationCount = 0
  computer.adapter.listListeners.add(() => notificationCount++)
  setThreads(chat('ada', 1))
  // In this chat the user wrote at second 0 and the turn ended at second 1. The row mustn't show 1
  // before the reply of that second can be shown with it.
  expect(await readRows()).toEqual(['idle - 0'])
  await settle()
  expect([notificationCount, await readRows()]).toEqual([1, ['idle Good morning 1']])

  setThreads(chat('ada', 2, false))
  expect(await readRows()).toEqual(['working Good morning 2'])
  await settle()
  // The running turn changed the stamp, yet the earlier line is still shown and the chat isn't
  // read again while the Tarnbot works.
  expect(computer.link.requestCount(READ_THREAD)).toBe(1)
  lastReply = 'The oil is here'
  setThreads(chat('ada', 3))
  // Shows neither "idle" with the old line, nor the old line with the new time.
  expect(await readRows()).toEqual(['working Good morning 2'])
  await settle()
  expect(await readRows()).toEqual(['idle The oil is here 3'])
})

test('lines that the phone stored aren’t read again, and inactive Tarnbots cost one request per list', async () => {
  const ids = Array.from({ length: 100 }, (_, index) => `bot-${index}`)
  computer.link.respond(LIST_SUMMARIES, () => ({ summaries: ids.map(id => summary(id)) }))
  setThreads(...ids.map(id => chat(id, 1)))
  await readRows()
  // Chats are read one after another, so settling once may not get through a hundred of them. The
  // loop ends when the last read has been requested, and the settling after it lets that answer
  // arrive.
  while (computer.link.requestCount(READ_THREAD) < ids.length) await settle()
  await settle()
  const rows = await readRows()
  expect(new Set(rows)).toEqual(new Set(['idle Good morning 1']))

  // Turning the rows into JSON and back leaves what a phone could have stored: plain data, without
  // shared objects.
  const storedTarnbots = JSON.parse(JSON.stringify(shownTarnbots)) as Tarnbot[]
  // No answer for reading a chat is scripted here, so the lines can come only from the stored
  // rows.
  computer = new ScriptedComputer([tarnbotModule])
  computer.link.respond(LIST_SUMMARIES, () => ({ summaries: ids.map(id => summary(id)) }))
  setThreads(...ids.map(id => chat(id, 1)))
  for (let list = 0; list < 3; list++) {
    expect(await computer.adapter.tarnbots(storedTarnbots)).toEqual(storedTarnbots)
    await computer.clock.advance(SUMMARY_CACHE_MS)
  }
  // Three loads of a hundred Tarnbots make exactly three requests, one per expired summary cache,
  // and no chat is read.
  expect(computer.link.requests.map(({ tag }) => tag)).toEqual([
    LIST_SUMMARIES,
    LIST_SUMMARIES,
    LIST_SUMMARIES,
  ])
})

test('a Tarnbot whose chat can’t be read doesn’t stay "working" forever', async () => {
  setThreads(chat('ada', 1, false))
  await readRows()
  await settle()
  await readRows()
  computer.link.respond(READ_THREAD, () => {
    throw new Error('Too much was said.')
  })
  setThreads(chat('ada', 2))
  await readRows()
  await settle()
  // The clock isn't advanced in this test, so the row doesn't become idle because
  // `MAX_PREVIEW_WAIT_MS` ran out. The failed read itself ends the wait, and the row then appears
  // without a line.
  expect(await readRows()).toEqual(['idle - 2'])
})

test('the status doesn’t wait long for a last line, and slow reads leave the network to the user', async () => {
  const bots = ['ada', 'ben']
  computer.link.respond(LIST_SUMMARIES, () => ({ summaries: bots.map(id => summary(id)) }))
  setThreads(chat('ada', 1), chat('ben', 1))
  await readRows()
  // Settles twice because the second chat is read only after the first.
  await settle()
  await settle()
  expect(await readRows()).toEqual(['idle Good morning 1', 'idle Good morning 1'])
  setThreads(chat('ada', 2, false), chat('ben', 1))
  await readRows()

  let arrive = (_: unknown) => {}
  // Keeps the read open until the test calls `arrive`, so that the clock can pass both the wait of
  // the lists and the threshold for slow reads.
  computer.link.respond(READ_THREAD, () => new Promise(resolve => (arrive = resolve)))
  const before = new Map(shownTarnbots.map(bot => [bot.id, bot]))
  let notificationCount = 0
  computer.adapter.listListeners.add(() => notificationCount++)
  // In Ben's chat, only a setting was changed.
  setThreads(chat('ada', 3), { ...chat('ben', 1), updatedAt: '2026-05-02T08:00:00.000Z' })
  // Ben's stamp differs only in `updatedAt`. The end of his turn (second 1) and the user's message
  // (second 0) are the same, so his line and time stay, while Ada's row waits for her new line.
  expect(await readRows()).toEqual(['working Good morning 2', 'idle Good morning 1'])
  await computer.clock.advance(MAX_PREVIEW_WAIT_MS)
  expect([notificationCount > 0, await readRows()]).toEqual([true, ['idle - 3', 'idle Good morning 1']])
  // The alert doesn't depend on the line: Ada went from "working" to "idle", which counts as a
  // reply although her message is still missing.
  expect(tarnbotAlerts(before, shownTarnbots, [])).toMatchObject([
    { kind: 'replied', tarnbot: { id: 'ada' } },
  ])

  // Together with the 2000 ms above, the read has now taken 7000 ms, more than the threshold of
  // 5000 ms. Its answer is still used, but then starts the pause of 120,000 ms.
  await computer.clock.advance(SLOW_PREVIEW_THRESHOLD_MS)
  arrive({ thread: { messages: [{ role: 'assistant', text: 'The oil is here' }] } })
  await settle()
  expect(await readRows()).toEqual(['idle The oil is here 3', 'idle Good morning 1'])
  const requestCount = computer.link.requestCount(READ_THREAD)
  await computer.clock.advance(60_000)
  await readRows()
  // Half of the pause is over. Ben's changed stamp still has no line of its own, but his chat
  // mustn't be read yet.
  expect(computer.link.requestCount(READ_THREAD)).toBe(requestCount)
  await computer.clock.advance(60_000)
  await readRows()
  await settle()
  // After 60,000 + 60,000 ms the pause is over, and the one new request is for Ben's chat. Ada's
  // line is already known for her current state.
  expect(computer.link.requestCount(READ_THREAD)).toBe(requestCount + 1)
})

test('a chat that took too long to read is read again after a pause', async () => {
  computer.link.respond(READ_THREAD, () => {
    throw timeoutError()
  })
  setThreads(chat('ada', 1))
  await readRows()
  await settle()
  // Half of the 15 minutes is 450,000 ms, far longer than the general pause of 120,000 ms. What
  // still prevents a second read here is the mark on this chat that it has timed out.
  await computer.clock.advance(TIMEOUT_PAUSE_MS / 2)
  await readRows()
  await settle()
  expect(computer.link.requestCount(READ_THREAD)).toBe(1)

  computer.link.respond(READ_THREAD, () => ({ thread: { messages: [{ role: 'user', text: 'Hello' }] } }))
  // Ends the chat's own pause. The state of the chat hasn't changed, so without removing the mark
  // it would never be read again.
  await computer.clock.advance(TIMEOUT_PAUSE_MS / 2)
  await readRows()
  await settle()
  expect(await readRows()).toEqual(['idle Hello 1'])
})

test('doesn’t show an older line for a Tarnbot that finishes before the computer reports it as idle', async () => {
  let coordinatorStatus = 'idle'
  computer.link.respond(LIST_SUMMARIES, () => ({ summaries: [summary('ada', { coordinatorStatus })] }))
  setThreads(chat('ada', 1))
  await readRows()
  await settle()
  expect(await readRows()).toEqual(['idle Good morning 1'])
  // This read never ends, so the row can become idle only because the lists stop waiting.
  computer.link.respond(READ_THREAD, () => new Promise(() => {}))
  coordinatorStatus = 'running'
  await computer.clock.advance(SUMMARY_CACHE_MS)
  setThreads(chat('ada', 2))
  // The thread says that the turn is done, but the summary still says "running". The row stays
  // "working", and there the older line is allowed.
  expect(await readRows()).toEqual(['working Good morning 2'])
  coordinatorStatus = 'idle'
  await computer.clock.advance(SUMMARY_CACHE_MS)
  await readRows()
  await computer.clock.advance(MAX_PREVIEW_WAIT_MS)
  // Once the row is idle, "Good morning" would look like the reply of second 2. No line is shown
  // instead.
  expect(await readRows()).toEqual(['idle - 2'])
})

test('a row says whether the user wrote its last message, also after a restart', async () => {
  computer.link.respond(READ_THREAD, () => ({ thread: { messages: [{ role: 'user', text: 'Hello?' }] } }))
  setThreads(chat('ada', 1))
  await readRows()
  await settle()
  await readRows()
  expect(shownTarnbots).toMatchObject([{ lastMessage: 'Hello?', isLastMessageOwn: true }])

  // Passes the rows through the shape of the stored catalog, to check that `isLastMessageOwn`
  // survives it. The new computer has no answer for reading a chat, so the flag can't come from
  // there.
  const storedCatalog = workspaceCatalogShape({ projects: [], sessions: [], tarnbots: shownTarnbots })
  computer = new ScriptedComputer([tarnbotModule])
  computer.link.respond(LIST_SUMMARIES, () => ({ summaries: [summary('ada')] }))
  setThreads(chat('ada', 1))
  shownTarnbots = (storedCatalog as Catalog).tarnbots
  await readRows()
  expect(shownTarnbots).toMatchObject([{ lastMessage: 'Hello?', isLastMessageOwn: true }])
})

test.each(['Good morning', ''])(
  'a photo without text counts as a message from the user (after “%s”)',
  async reply => {
    // The text and its writer may come from different messages. The user's empty message is the
    // photo, which makes the last message the user's own, while the text shown is still the reply
    // before it. The empty reply at the end doesn't count.
    const messages = [
      { role: 'assistant', text: reply },
      { role: 'user', text: '' },
      { role: 'assistant', text: '' },
    ]
    computer.link.respond(READ_THREAD, () => ({ thread: { messages } }))
    setThreads(chat('ada', 1))
    await readRows()
    await settle()
    await readRows()
    expect(shownTarnbots).toMatchObject([{ lastMessage: reply, isLastMessageOwn: true }])
  },
)

test.each([
  ['completed', true],
  ['interrupted', false],
])('after a %s turn without a text, a row says that the Tarnbot has replied: %s', async (state, isReply) => {
  // The only message is the user's, so whether the Tarnbot has replied must follow from how the
  // turn ended.
  const messages = [{ role: 'user', text: 'Draw the harbour' }]
  computer.link.respond(READ_THREAD, () => ({ thread: { messages } }))
  const thread = chat('ada', 1)
  setThreads({ ...thread, latestTurn: { ...thread.latestTurn!, state } })
  await readRows()
  await settle()
  await readRows()
  expect(shownTarnbots.map(hasReplied)).toEqual([isReply])
})

test('in the background, where Android stops timers, a Tarnbot that has just finished is reported at once', async () => {
  let coordinatorStatus = 'running'
  computer.link.respond(LIST_SUMMARIES, () => ({ summaries: [summary('ada', { coordinatorStatus })] }))
  computer.adapter.phone.isInBackground = () => true
  setThreads(chat('ada', 1, false))
  expect(await readRows()).toEqual(['working - 1'])
  coordinatorStatus = 'idle'
  setThreads(chat('ada', 2))
  await readRows()
  await settle()
  expect(await readRows()).toEqual(['idle Good morning 2'])
  // Three loads made two requests although the clock never moved. Had the first summary been kept
  // for its usual time, the status would still be "running".
  expect(computer.link.requestCount(LIST_SUMMARIES)).toBe(2)
})

test('in the background, where no timer ends the pause after a slow read, a Tarnbot is reported without its message', async () => {
  setThreads(chat('ada', 1))
  let arrive = (_: unknown) => {}
  computer.link.respond(READ_THREAD, () => new Promise(resolve => (arrive = resolve)))
  await readRows()
  await computer.clock.advance(SLOW_PREVIEW_THRESHOLD_MS)
  arrive({ thread: { messages: [{ role: 'assistant', text: 'Good morning' }] } })
  await settle()
  setThreads(chat('ada', 2, false))
  expect(await readRows()).toEqual(['working - 2'])
  computer.adapter.phone.isInBackground = () => true
  setThreads(chat('ada', 3))
  // The pause is on and the phone is in the background, so the wait for this state counts as
  // expired from its start. The first load already shows "idle", without advancing the clock.
  expect(await readRows()).toEqual(['idle - 3'])
})

test('a failed request removes no Tarnbots, and older computers have none', async () => {
  setThreads(chat('ada', 1))
  await readRows()
  // Lets the cached summaries expire, so that the next load really sends the request that fails.
  await computer.clock.advance(SUMMARY_CACHE_MS)
  const failWith = (code?: string) =>
    computer.link.respond(LIST_SUMMARIES, () => {
      throw new TarnRpcError('No', code)
    })
  failWith()
  expect(await readRows()).toHaveLength(1)
  failWith('UNSUPPORTED')
  expect(await readRows()).toEqual([])
})

test('ignores a response that was requested before a change', async () => {
  setThreads(chat('ada', 1))
  const answers: ((value: unknown) => void)[] = []
  computer.link.respond(LIST_SUMMARIES, () => new Promise(resolve => answers.push(resolve)))
  computer.link.respond('projectAgent.pause', () => ({}))
  const rows = readRows()
  await settle()
  await computer.adapter.request('tarnbot.pause', { tarnbotId: 'ada' })
  // This answer belongs to the request from before the pause. If it were used, the list would be
  // empty.
  answers[0]?.({ summaries: [] })
  await settle()
  // Answers the request that was sent again after the change. The rows resolve only with this one,
  // which is why `readRows` wasn't awaited above.
  answers[1]?.({ summaries: [summary('ada', { pausedAt: '2026' })] })
  expect(await rows).toHaveLength(1)
  expect(shownTarnbots).toMatchObject([{ id: 'ada', paused: true }])
})

test('sends a message to a known Tarnbot before any other request', async () => {
  setThreads(chat('ada', 1))
  await readRows()
  await computer.clock.advance(60_000)
  // The number of requests so far is also the index of the next one, which has to be the message
  // itself.
  const before = computer.link.requests.length
  const message = { conversationId: 'tarnbot:ada', text: 'Hello' }
  await computer.adapter.request('conversation.send', message)
  expect(computer.link.requests[before]?.tag).toBe('orchestration.dispatchCommand')
  expect(computer.commands.at(-1)).toMatchObject({ type: 'thread.turn.start', threadId: 'chat-ada' })
  // Content of the Tarnbot's replies is requested with the same conversation ID.
  await computer.adapter.request('visual.get', { threadId: 'tarnbot:ada', visualId: 'v' }).catch(() => {})
  expect(computer.link.requests.at(-1)?.payload).toMatchObject({ threadId: 'chat-ada' })
})

test('an open chat continues in the new thread after its Tarnbot was reset', async () => {
  const threadWithMessage = (threadId: string, text: string) =>
    sampleThread({ id: threadId, messages: [sampleMessage({ id: text, text })], activities: [] })
  setThreads(chat('ada', 1))
  await readRows()
  const watch = await computer.adapter.openWatch('tarnbot:ada')
  computer.setThread(threadWithMessage('chat-ada', 'Before'))
  await settle()
  expect(watch.drainPendingFrames().map(({ order }) => order)).toEqual([['Before']])

  const next = { ...chat('ada', 2), id: 'chat-next' }
  computer.link.respond(LIST_SUMMARIES, () => ({
    summaries: [summary('ada', { coordinatorThreadId: next.id })],
  }))
  await computer.clock.advance(SUMMARY_CACHE_MS)
  setThreads(chat('ada', 1), next)
  await readRows()
  await settle()
  computer.setThread(threadWithMessage(next.id, 'After'))
  await settle()
  // Draining removes the earlier frames, so this is what came since. "Before" is gone from the
  // order: the new thread replaces the old one instead of being added to it.
  expect(watch.drainPendingFrames().map(({ order }) => order)).toEqual([['After']])
})

test("after a reconnection, a Tarnbot's new message appears once its open chat has arrived, which is loaded only once", async () => {
  const openChat = (text: string) =>
    computer.setThread({
      ...chat('ada', 1),
      messages: [sampleMessage({ id: text, role: 'assistant', text })],
    })
  setThreads(chat('ada', 1))
  // Not awaited, because the chat arrives only with `openChat` below.
  void computer.adapter.live.thread('chat-ada')
  openChat('Good morning')
  for (const second of [1, 2]) {
    setThreads(chat('ada', second))
    expect(await readRows()).toEqual([`idle Good morning ${second}`])
  }
  // The loaded chat is still used while details of it are requested, and while the connection is silent.
  const { sync } = computer.adapter.live
  for (const change of [() => sync.requireRefetch('chat-ada'), () => sync.markConnectionInterrupted()]) {
    change()
    expect(await readRows()).toEqual(['idle Good morning 2'])
    await settle()
    expect(computer.link.requestCount(READ_THREAD)).toBe(0)
  }

  computer.switchConnection()
  let notificationCount = 0
  computer.adapter.listListeners.add(() => notificationCount++)
  setThreads(chat('ada', 3))
  expect(await readRows()).toEqual(['idle Good morning 2'])
  await settle()
  // Drops the notifications that the reconnection and the new lists caused, so that only those for
  // the arriving chat are counted.
  notificationCount = 0
  openChat('The oil is here')
  await settle()
  expect([notificationCount, await readRows()]).toEqual([1, ['idle The oil is here 3']])
  expect(computer.link.requestCount(READ_THREAD)).toBe(0)
})

test('after a reconnection, other Tarnbots show their new messages while a long open chat is still arriving', async () => {
  computer.link.respond(LIST_SUMMARIES, () => ({ summaries: [summary('ada'), summary('moth')] }))
  setThreads(chat('ada', 1), chat('moth', 1))
  void computer.adapter.live.watch('chat-ada', () => {})
  const openChat = (text: string) =>
    computer.setThread({ ...chat('ada', 1), messages: [sampleMessage({ role: 'assistant', text })] })
  openChat('Good morning')
  await readRows()
  await settle()
  expect(await readRows()).toEqual(['idle Good morning 1', 'idle Good morning 1'])

  computer.switchConnection()
  lastReply = 'The lamp works'
  setThreads(chat('ada', 2), chat('moth', 2))
  await readRows()
  await settle()
  // Ada's row keeps its old line and time while her chat is awaited. That wait isn't part of the
  // queue of reads, so Moth's chat gets its turn.
  expect(await readRows()).toEqual(['idle Good morning 1', 'idle The lamp works 2'])

  // The open chat appears whenever it arrives, and isn't loaded a second time.
  await computer.clock.advance(60_000)
  let notificationCount = 0
  computer.adapter.listListeners.add(() => notificationCount++)
  openChat('The oil is here')
  await settle()
  expect([notificationCount, await readRows()]).toEqual([
    1,
    ['idle The oil is here 2', 'idle The lamp works 2'],
  ])
  // Both reads were of Moth's chat, one for each of its two states. Ada's came through the open
  // chat each time.
  expect(computer.link.requestCount(READ_THREAD)).toBe(2)
})
