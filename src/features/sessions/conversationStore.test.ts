/*
 * Drives a scripted phone and a simulated computer through the life of a chat: opening, paging,
 * sending, stopping, answering questions, caching and queued messages. The helpers build threads
 * with predictable ids, report them as the computer's state and read back what the phone would
 * show. `beforeEach` starts a fresh phone for each test, and the helpers act on whichever phone
 * the shared variable holds. Time comes from a manual clock, so delays pass only when a test
 * advances it. That is why many operations are started without awaiting them, then the clock is
 * moved or a report is made, and only then is the result checked.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { connectionLostError } from '@/tarn/link/requestErrors'
import type { Thread } from '@/tarn/live/projectAndThreadRecords'
import { stopEverything } from '@/tarn/stopping/stopEverything'
import { settle } from '@/tarn/testing/manualClock'
import { sampleActivity, sampleMessage, sampleProject, sampleThread } from '@/tarn/testing/sampleThreads'
import { ScriptedPhone } from '../connection/testing/scriptedPhone'

/**
 * Some tests replace this with a second phone to imitate a restart. The helpers below read it at
 * call time, so they follow the replacement.
 */
let phone: ScriptedPhone
/**
 * Ends the phone that `beforeEach` started. Tests that replace `phone` don't update it.
 */
let end: () => void
const workspace = () => phone.workspace
const status = () => workspace().status('chat')
/**
 * A turn goes by the id of the user's message that opened it, such as `q9`, and not by its
 * `turnId`. While a message is pending, its turn is called `pending:` plus the message id.
 */
const turnIds = () =>
  workspace()
    .turns('chat')
    .turns.map(({ id }) => id)

/** A chat in which each turn is a question with its answer. */
function chat(turns: number, more: Partial<Thread> = {}): Thread {
  // Turns are one minute apart, so turn 9 is at 00:09 UTC. A question and its answer share the
  // same time.
  const at = (turn: number) => new Date(Date.UTC(2020, 0, 1, 0, turn)).toISOString()
  // Ids and times depend only on the index, so `chat(11)` is `chat(10)` plus one more turn.
  // Reporting a longer chat therefore looks like the same conversation going on.
  const messages = Array.from({ length: turns }, (_, turn) => [
    sampleMessage({ id: `q${turn}`, role: 'user', text: 'Go', turnId: `t${turn}`, createdAt: at(turn) }),
    sampleMessage({ id: `a${turn}`, turnId: `t${turn}`, createdAt: at(turn) }),
  ])
  // `more` comes last, so it can replace any default, including the id and the empty list of
  // activities.
  return sampleThread({ id: 'chat', projectId: 'shop', messages: messages.flat(), activities: [], ...more })
}

/**
 * `t9` is the last turn of `chat(10)`, whose turns count from 0. Use this with ten turns, or the
 * active turn isn't the last one.
 */
const working = { session: { status: 'running', activeTurnId: 't9' } }
/**
 * The request id links the pending interaction to the activity that carries the wording. Both are
 * needed for an open question, and a different `question` under the same `requestId` imitates an
 * id that is used again.
 */
function withQuestion(requestId: string, question = 'Which?'): Partial<Thread> {
  const questionEntry = { id: 'q', question, options: [{ label: 'This' }] }
  const payload = { requestId, questions: [questionEntry] }
  return {
    ...working,
    hasPendingUserInput: true,
    pendingInteractions: [{ requestId, status: 'pending' }],
    activities: [sampleActivity({ id: requestId, kind: 'user-input.requested', payload, turnId: 't9' })],
  }
}

/** Replaces the computer's copy of the chat and reports it to the phone. */
async function reportThread(thread: Thread): Promise<void> {
  // Reading the whole thread must give the same result as the reported update. Otherwise, a reload
  // would bring back the earlier thread.
  phone.computer.link.respond('orchestration.getThreadDetailSnapshot', () => ({ thread }))
  phone.computer.setThread(thread)
  await phone.clock.advance(60)
}

const atOnce = async () => {}
/**
 * The caller chooses the message id, so a test can send the same message twice or let a reported
 * turn match it. The promise also waits for a refresh after sending, so tests often report a
 * thread or advance the clock before they await it.
 */
const say = (text: string, messageId: string, mayLeave = atOnce) =>
  workspace().value().sendMessage('chat', text, [], { messageId }, mayLeave)

beforeEach(async () => {
  phone = new ScriptedPhone()
  phone.computer.setLists([sampleProject({ id: 'shop' })], [chat(0)])
  end = await phone.start()
})

/**
 * The chat is watched before the thread is reported, so its turns arrive as an update to a screen
 * that is already open. The returned function closes that screen.
 */
async function open(thread: Thread): Promise<() => void> {
  const leave = workspace().value().watch('chat')
  await settle()
  await reportThread(thread)
  return leave
}

test('a chat opens with its latest turns and loads older ones page by page', async () => {
  await open(chat(30))
  expect(turnIds()).toEqual(['q27', 'q28', 'q29'])
  const { hasOlder, loadOlder } = workspace().turns('chat')
  expect(hasOlder).toBe(true)
  // Both calls ask for turns before `q27` and share one running request. One page of 20 joins the
  // 3 turns on screen, which makes 23. The next call brings the remaining 7.
  await Promise.all([loadOlder(), loadOlder()])
  expect(turnIds()).toHaveLength(23)
  await workspace().turns('chat').loadOlder()
  expect(turnIds()[0]).toBe('q0')
  expect(workspace().turns('chat').hasOlder).toBe(false)
})

test("if older turns can't be loaded, everyone who has requested them gets the error", async () => {
  await open(chat(30))
  // Both calls wait for the same promise, so a single failure has to reach each of them.
  vi.spyOn(phone.connection.value(), 'command').mockRejectedValue(new Error('busy'))
  const { loadOlder } = workspace().turns('chat')
  const results = await Promise.allSettled([loadOlder(), loadOlder()])
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
})

test('screens learn that a chat is up to date when it is opened again, even if nothing in it has changed', async () => {
  const leave = await open(chat(3))
  leave()
  await settle()
  let isSynced = workspace().isSynced('chat')
  expect(isSynced).toBe(false)
  // The flag changes only inside the subscriber. The last check therefore proves that subscribers
  // were notified, although the turns are the same as before.
  workspace().subscribe(() => {
    isSynced = workspace().isSynced('chat')
  })
  await open(chat(3))
  expect(isSynced).toBe(true)
})

test('older pages are dropped if they no longer connect to the latest turns', async () => {
  await open(chat(10))
  phone.setAppState('background')
  // Copying the stored keys to a new phone imitates an app restart: the cache survives, but
  // everything in memory is gone.
  const previousStore = phone.store
  phone = new ScriptedPhone()
  for (const key of previousStore.keys()) phone.store.set(key, previousStore.get(key) ?? '')
  phone.computer.setLists([sampleProject({ id: 'shop' })], [chat(0)])
  phone.computer.link.respond('orchestration.getThreadDetailSnapshot', () => ({ thread: chat(10) }))
  await phone.start()
  workspace().value().watch('chat')
  await settle()
  phone.setAppState('background')
  const older = workspace().turns('chat').loadOlder()
  await phone.clock.advance(10_000)
  await older
  expect(turnIds()).toHaveLength(10)
  phone.setAppState('active')
  // The phone holds turns up to `q9`, while the latest three now start at `q12`. Keeping the older
  // ones would hide that `q10` and `q11` are missing, so they have to go and be loadable again.
  await reportThread(chat(15))
  expect(turnIds()).toEqual(['q12', 'q13', 'q14'])
  expect(workspace().turns('chat').hasOlder).toBe(true)
})

test('only the cached turns stay in memory for chats that were opened long ago', async () => {
  const leave = await open(chat(10))
  await workspace().turns('chat').loadOlder()
  expect(turnIds()).toHaveLength(10)
  leave()
  // Opening eight other chats is enough to push the first one out of memory. The 7 turns that were
  // loaded by page are lost, and the latest 3 remain.
  for (let other = 0; other < 8; other++) {
    workspace().value().watch(`other-${other}`)
    await settle()
  }
  expect(turnIds()).toEqual(['q7', 'q8', 'q9'])
})

test('a chat shows an error if the computer refuses to load it, but not if the connection is lost', async () => {
  // Stopping a chat refreshes it after the command, which makes it a simple way to trigger a read
  // that fails. The minute on the clock lets the read finish before the result is awaited.
  const readFails = async (failure: Error) => {
    phone.computer.link.respond('orchestration.getThreadDetailSnapshot', () => Promise.reject(failure))
    const stopped = workspace().value().stop('chat')
    await phone.clock.advance(60_000)
    await stopped
    return status().error
  }
  // The lost connection comes first, while no error is set. After the refusal, a leftover `No`
  // could be mistaken for its result.
  expect(await readFails(connectionLostError())).toBeNull()
  expect(await readFails(new Error('No'))).toBe('No')
})

describe('a message', () => {
  test('shows at once, is sent once it is stored, and is replaced by the computer’s copy', async () => {
    await open(chat(10))
    let finishStoring = () => {}
    // Takes the place of `beforeSend`, which `sendMessage` awaits before it issues the command.
    // The message is on screen by then, but nothing may be sent until `finishStoring` is called.
    const waitUntilStored = () => new Promise<void>(resolve => (finishStoring = resolve))
    const sending = say('More', 'q10', waitUntilStored)
    expect(workspace().turns('chat').turns.at(-1)).toMatchObject({ items: [{ type: 'user', text: 'More' }] })
    await settle()
    const { requests } = phone.computer.link
    const wasSent = () => requests.some(({ tag }) => tag === 'orchestration.dispatchCommand')
    expect(wasSent()).toBe(false)
    finishStoring()
    await settle()
    expect(wasSent()).toBe(true)
    // The eleventh turn starts with message `q10`, the id used for sending. The pending turn gives
    // way to it, so the message shows once and the three earlier turns stay.
    await reportThread(chat(11))
    await sending
    expect(turnIds()).toEqual(['q7', 'q8', 'q9', 'q10'])
  })

  test('that is sent while only cached turns are displayed shows once', async () => {
    await open(chat(10))
    phone.setAppState('background')
    const { store } = phone
    phone = new ScriptedPhone()
    for (const key of store.keys()) phone.store.set(key, store.get(key) ?? '')
    phone.computer.setLists([sampleProject({ id: 'shop' })], [chat(0)])
    await phone.start()
    workspace().value().watch('chat')
    await settle()
    expect(turnIds()).toEqual(['q7', 'q8', 'q9'])
    say('Go', 'q10')
    await reportThread(chat(11))
    // The cached turns give way to the latest three as the computer has them, so `q7` drops out
    // here.
    expect(turnIds()).toEqual(['q8', 'q9', 'q10'])
  })

  test('also shows below older pages', async () => {
    await open(chat(30))
    await workspace().turns('chat').loadOlder()
    say('More', 'm')
    expect(workspace().turns('chat').turns.at(-1)).toMatchObject({ items: [{ type: 'user', text: 'More' }] })
  })

  test('that is refused disappears from the chat, and keeps its id when it is sent again', async () => {
    await open(chat(10))
    const { link } = phone.computer
    link.respond('orchestration.dispatchCommand', () => Promise.reject(new Error('No')))
    const send = () => say('More', 'm')
    await expect(send()).rejects.toThrow('No')
    await expect(send()).rejects.toThrow('No')
    // Each failure takes its own pending entry away again, which leaves the three turns from
    // before.
    expect(turnIds()).toHaveLength(3)
    const commands = link.requests.filter(({ tag }) => tag === 'orchestration.dispatchCommand')
    // Two attempts with one distinct command id show that the id follows from the message id and
    // isn't created anew for each attempt.
    expect(new Set(commands.map(({ payload }) => (payload as { commandId: string }).commandId)).size).toBe(1)
  })
})

test('a new chat does not look busy if its agent finishes before the phone gets the response to the start', async () => {
  // Starting a chat takes two commands, and each one puts its own resolver here. The test has to
  // settle after the first answer, so that the next call answers the second command.
  let answer = (_: unknown) => {}
  phone.computer.link.respond(
    'orchestration.dispatchCommand',
    () => new Promise(resolve => (answer = resolve)),
  )
  const starting = workspace()
    .value()
    .startSession('shop', 'Go', { threadId: 'chat', messageId: 'q0', chosenNow: () => ({}) }, [], atOnce)
  await settle()
  answer('created')
  await settle()
  // The finished turn arrives while the second command is still unanswered. `startSession` must
  // then see that the chat's state is known and not mark it as busy.
  await open(chat(1))
  answer('sent')
  await starting
  await settle()
  expect([status().busy, turnIds()]).toEqual([false, ['q0']])
})

test('older turns that were loaded by page are updated, too', async () => {
  await open(chat(10))
  await workspace().turns('chat').loadOlder()
  const before = workspace().turns('chat').turns
  const changed = chat(10)
  changed.messages = changed.messages?.map(each =>
    each.id === 'a2' ? { ...each, text: 'Done at last' } : each,
  )
  await reportThread(changed)
  const { turns } = workspace().turns('chat')
  expect(turns[2]?.copyText).toBe('Done at last')
  // The report consists of entirely new objects, yet only the turn containing `a2` may be
  // replaced. The others must remain the same objects.
  expect(turns.filter((turn, index) => turn !== before[index])).toHaveLength(1)
})

test('an answered question stays hidden, and the next one gets a new card, even with the same request id', async () => {
  await open(chat(10, withQuestion('first')))
  const displayedQuestion = status().question
  expect(displayedQuestion).toMatchObject({ requestId: 'first', displayId: 1 })
  await workspace().value().answerQuestion('chat', displayedQuestion!, { kind: 'skipped' })
  expect(status().question).toBeNull()
  // The new title makes this a real change to the thread, although the question is the one already
  // answered. It must not come back.
  await reportThread(chat(10, { ...withQuestion('first'), title: 'still there' }))
  expect(status().question).toBeNull()
  await reportThread(chat(10, withQuestion('first', 'Delete it?')))
  expect(status().question).toMatchObject({ requestId: 'first', displayId: 2 })
  await reportThread(chat(10, withQuestion('second')))
  expect(status().question).toMatchObject({ requestId: 'second', displayId: 3 })
})

test('answering one of several questions hides none of the others', async () => {
  // Spreading two questions into one thread would keep only the last one's lists, so the lists are
  // joined instead.
  const chatWithQuestions = (...threadParts: Partial<Thread>[]) =>
    chat(10, {
      ...working,
      pendingInteractions: threadParts.flatMap(({ pendingInteractions }) => pendingInteractions ?? []),
      activities: threadParts.flatMap(({ activities }) => activities ?? []),
    })
  await open(chatWithQuestions(withQuestion('first'), withQuestion('second')))
  const displayedQuestion = status().question
  const displayId = displayedQuestion?.displayId
  await workspace().value().answerQuestion('chat', displayedQuestion!, { kind: 'skipped' })
  // A lone question is hidden as soon as it is answered. With several, both stay listed until the
  // computer reports which are left.
  expect(status().question?.queue).toHaveLength(2)
  await reportThread(chat(10, withQuestion('second')))
  // The second question keeps its card, because the user may already be typing an answer.
  expect(status().question).toMatchObject({ requestId: 'second', displayId })
})

test('a question that was answered elsewhere while the chat was closed is gone when the chat opens', async () => {
  const leave = await open(chat(10, withQuestion('first')))
  leave()
  await settle()
  await reportThread(chat(10))
  await open(chat(10))
  // `withQuestion` also marks the agent as working, so both the question and the busy state have
  // to be cleared on opening.
  expect(status()).toMatchObject({ question: null, busy: false })
})

test('an agent that was told to stop soon stops looking busy', async () => {
  await open(chat(10, working))
  const live = () =>
    workspace()
      .turns('chat')
      .turns.at(-1)
      ?.items.some(item => 'live' in item && item.live)
  expect([status().busy, live()]).toEqual([true, true])
  await workspace().value().stop('chat')
  // The computer still reports the agent as running, so the first check after the stop changes
  // nothing. The second one runs after 450 ms and then shows the chat as idle, including the live
  // header.
  expect(status().busy).toBe(true)
  await phone.clock.advance(450)
  expect([status().busy, live()]).toEqual([false, false])
  // If the agent keeps working, the user can stop it again.
  const onward = chat(10, working)
  // The changed answer gives the phone something new from a running agent, which makes the chat
  // busy again.
  onward.messages = onward.messages?.map(each => (each.id === 'a9' ? { ...each, text: 'And more' } : each))
  await reportThread(onward)
  expect([status().busy, live()]).toEqual([true, true])
})

// The delays put the confirmation before and after the 5000 ms for which a delivered message keeps
// its pending turn.
test.each([0, 1000, 3000, 5500])(
  'a message sent right after a stop stays on screen, and so does the work on it, if the computer confirms the stop after %i ms',
  async confirmedAfterMs => {
    const { clock, computer } = phone
    await open(chat(10, working))
    computer.link.respond('orchestration.dispatchCommand', payload => {
      const isStop = JSON.stringify(payload).includes('thread.turn.interrupt')
      return new Promise(resolve => clock.after(isStop ? confirmedAfterMs : 0, () => resolve('taken')))
    })
    void workspace().value().stop('chat')
    await clock.advance(10)
    void say('Do this instead', 'instead')
    // Sending the message cancels the check that belongs to the stop. The extra second is longer
    // than the 450 ms after which that check would have set the chat to idle and removed the
    // pending message.
    for (const ms of [confirmedAfterMs, 1000]) {
      await clock.advance(ms)
      expect([status().busy, turnIds().at(-1)]).toEqual([true, 'pending:instead'])
    }
  },
)

test("a stop whose response was lost doesn't end the work on the user's next message", async () => {
  const { clock, computer } = phone
  await open(chat(10, working))
  const reportTurn = (turnId: string, latestUserMessageAt: string) => {
    const latestTurn = { turnId, state: 'running', requestedAt: latestUserMessageAt, completedAt: null }
    const session = { status: 'running', activeTurnId: turnId }
    computer.setLists(
      [sampleProject({ id: 'shop' })],
      [chat(0, { session, latestTurn, latestUserMessageAt })],
    )
  }
  reportTurn('t9', new Date(clock.now() - 60_000).toISOString())
  // The stop never gets an answer, while other commands are confirmed at once.
  computer.link.respond('orchestration.dispatchCommand', payload =>
    JSON.stringify(payload).includes('thread.turn.interrupt') ? new Promise(() => {}) : 'taken',
  )
  void workspace().value().stop('chat')
  await clock.advance(1000)
  void say('Do this instead', 'instead')
  await clock.advance(5000)
  reportTurn('t10', new Date(clock.now()).toISOString())
  computer.switchConnection()
  await clock.advance(10_000)
  // The list must match in length too, so the stop isn't sent again after the connection was
  // switched.
  expect(computer.commands).toMatchObject([{ type: 'thread.turn.interrupt' }, { type: 'thread.turn.start' }])
  expect(status().busy).toBe(true)
})

describe('the screen', () => {
  const watched = () =>
    phone.computer.link.openStreams('orchestration.subscribeThread').map(each => each.payload)

  test('that was opened last is watched, and once it closes, the one before it', async () => {
    const leaveFirst = workspace().value().watch('one')
    await settle()
    const leaveSecond = workspace().value().watch('two')
    await settle()
    leaveSecond()
    await settle()
    // The phone unsubscribes from a chat a minute after its screen was closed.
    await phone.clock.advance(60_000)
    expect(watched()).toMatchObject([{ threadId: 'one' }])
    leaveFirst()
    await settle()
    await phone.clock.advance(60_000)
    expect(watched()).toEqual([])
  })

  test('opens with cached turns before the computer has responded', async () => {
    await open(chat(10))
    phone.setAppState('background')
    // This phone is never started, so its turns can come only from the copied store. They must
    // have been written by the time the app is in the background, because the clock isn't
    // advanced.
    const later = new ScriptedPhone()
    for (const key of phone.store.keys()) later.store.set(key, phone.store.get(key) ?? '')
    expect(later.workspace.turns('chat').turns.map(({ id }) => id)).toEqual(['q7', 'q8', 'q9'])
  })

  test('stores the turns of a chat again if they were deleted to make room for others, even without new messages', async () => {
    // `open` watches `chat` whatever thread it gets, so this helper watches the thread's own id.
    // The two seconds at the end leave time for storing the turns.
    const openAndLeave = async (thread: Thread) => {
      await reportThread(thread)
      const leave = workspace().value().watch(thread.id)
      await settle()
      await reportThread(thread)
      leave()
      await phone.clock.advance(2000)
    }
    await openAndLeave(chat(10))
    for (let other = 0; other < 12; other++) await openAndLeave(chat(10, { id: `other-${other}` }))
    const isCached = () => phone.store.keys().some(key => key.endsWith('.turns.chat'))
    expect(isCached()).toBe(false)
    // The content is the same as the first time. Skipping the write because nothing has changed
    // would leave the chat without cached turns.
    await openAndLeave(chat(10))
    expect(isCached()).toBe(true)
  })

  test('pauses in the background and then resumes with the same turns', async () => {
    await open(chat(10))
    const before = workspace().turns('chat')
    phone.setAppState('background')
    await phone.clock.advance(1000)
    phone.computer.setThread(chat(11))
    expect(workspace().turns('chat')).toBe(before)
    phone.setAppState('active')
    await settle()
    expect(turnIds()).toEqual(['q7', 'q8', 'q9', 'q10'])
    // Resuming adds `q10` but keeps the existing turn objects, so this compares identity and not
    // just content.
    expect(workspace().turns('chat').turns[0]).toBe(before.turns[0])
  })
})

test('closing the app cancels all timers', async () => {
  await open(chat(10, working))
  await say('More', 'm')
  await workspace().value().stop('chat')
  // Sending and stopping both leave timers behind. Without this check, the zero below could also
  // mean that there was nothing to cancel.
  expect(phone.clock.pendingTimers).toBeGreaterThan(0)
  end()
  await settle()
  expect(phone.clock.pendingTimers).toBe(0)
})

test('queued messages wait for the user after an emergency stop', async () => {
  const { computer, outgoing, clock } = phone
  computer.link.respond('computer.setControlEnabled', () => null)
  computer.link.respond('tarnbotRoom.list', () => [])
  await open(chat(10, working))
  outgoing.queue.enqueue('chat', 'And then?')
  await clock.advance(1000)
  void stopEverything(computer.adapter)
  await reportThread(chat(10))
  computer.setLists([sampleProject({ id: 'shop' })], [chat(0)])
  await clock.advance(60_000)
  const turnStartCommands = () =>
    computer.commands.filter(command => 'type' in command && command.type === 'thread.turn.start')
  // The agent has been idle for a minute, and still nothing was sent and the message is waiting.
  // Only a new message from the user gets the queue going again.
  expect([turnStartCommands().length, outgoing.queue.messages.ofChat('chat').length]).toEqual([0, 1])
  outgoing.queue.enqueue('chat', 'Go on')
  await clock.advance(1000)
  // The phone has asked the computer whether the chat still exists.
  await settle()
  expect(turnStartCommands()).toHaveLength(1)
})

test('a delayed message is sent to a paused agent if the time of the pause is unknown', async () => {
  const { computer, outgoing, clock } = phone
  // The summary says that the agent is paused but not since when. The message is ten seconds old,
  // so it can't be told whether it was written before the pause, and it is sent.
  const hub = { projectId: 'hub', agentKind: 'project', configured: true, coordinatorStatus: 'paused' }
  const summaries = [{ ...hub, coordinatorThreadId: 'chat', memberThreadIds: ['chat'] }]
  computer.link.respond('projectAgent.listSummaries', () => ({ summaries }))
  void outgoing.outbox.submitMessage({
    conversationId: 'chat',
    text: 'A photo',
    createdAt: clock.now() - 10_000,
  })
  await clock.advance(1000)
  await settle()
  expect(computer.commands).toMatchObject([{ type: 'thread.turn.start' }])
})
