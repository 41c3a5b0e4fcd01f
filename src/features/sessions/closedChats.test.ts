// What happens to drafts and unsent messages when their chat is archived or deleted, or its agent is stopped.
import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { draftKey } from '@/tarn/outgoing/drafts'
import { computerFingerprintOfScope, currentPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { setLastEmergencyStopAt } from '@/tarn/stopping/lastEmergencyStopAt'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { TarnbotRoomsStore } from '../roster/roomsStore'
import { startStorm } from './testing/storm'

/**
 * The shared variables below take their types from what startStorm resolves to, so a change in the
 * harness shows up here as a type error.
 */
type Storm = Awaited<ReturnType<typeof startStorm>>
/**
 * These four variables are filled anew by start before a test runs. The helpers below read them at
 * the moment of the call instead of taking them as parameters, so a test that reassigns chat
 * redirects the next call.
 */
let desktop: Storm['desktop']
let clock: Storm['clock']
let phone: Awaited<ReturnType<Storm['pairedPhone']>>
/**
 * The conversation that say and removeAtComputer act on. It can be a thread id, a prefixed id such
 * as 'room:room-watch', or 'new' for a chat that has no thread yet.
 */
let chat: string

/**
 * A function rather than a stored value, because the session list changes as the clock advances
 * and when the phone restarts. Each call reads the current state.
 */
const workspace = () => phone.workspace.value()
/**
 * The fields in more are spread last, so they can replace the conversation or the attachments and
 * add start or createdAt. Tests await the promise when submitting settles by itself, and leave it
 * pending when the clock has to move first.
 */
const say = (text: string, more = {}) =>
  phone.outgoing.outbox.submitMessage({ conversationId: chat, text, attachments: [], ...more })
/**
 * Without an id this reads the draft of the new-chat screen, with an id the draft of that chat.
 * Both belong to the computer of the current pairing, and an absent draft compares equal to an
 * empty string.
 */
const draft = (id?: string) =>
  phone.outgoing.drafts.readDraft(draftKey(computerFingerprintOfScope(currentPairingScope()), id))
/**
 * Searches the computer's threads, not the phone's view, and needs the whole text to match:
 * 'slowly' does not count 'slowly, too'. A result of 0 means that the message did not arrive, and
 * 2 would reveal a duplicate. Texts therefore have to differ between rounds of one test.
 */
const countOf = async (text: string) =>
  (await desktop.threads()).flatMap(({ messages }) => messages).filter(each => each.text === text).length
/**
 * The exclamation mark only satisfies the type checker. The result is undefined for a chat that is
 * not listed, and several tests below rely on that. The parameter hides the shared chat variable.
 */
const rowOf = (chat: string) => workspace().sessions.find(({ id }) => id === chat)!

/**
 * Sends the command as if the user had acted at the computer, and returns without waiting for the
 * answer. The command id contains the type and the chat, so archiving and later deleting the same
 * chat count as two different commands.
 */
const removeAtComputer = async (type: 'thread.archive' | 'thread.delete') =>
  void desktop.request('orchestration.dispatchCommand', {
    type,
    threadId: chat,
    commandId: `${type} ${chat}`,
  })

/**
 * Runs before each test, and a second time inside a test that needs other options. desktop and
 * clock come from the same storm as the phone, so the three have to be replaced together.
 */
const start = async (options = {}) => {
  const storm = await startStorm(options)
  ;({ desktop, clock } = storm)
  phone = await storm.pairedPhone()
  // Takes an idle chat, so the first message of a test does not have to wait behind a turn that is
  // already running. The id is empty if no chat is idle.
  chat = workspace().sessions.find(({ busy }) => !busy)?.id ?? ''
}
/**
 * The dialog queue is not part of the phone object, so closing the phone would leave its dialogs
 * for the next test. Clearing them here keeps checks on getActiveDialog independent of the test
 * order.
 */
const close = async () => {
  phone.close()
  await desktop.close()
  clearDialogs()
}
// The arrow function matters: Vitest passes its test context to the hook, and start would take
// that for its options.
beforeEach(() => start(), 60_000)
afterEach(close)

/**
 * The phone's names for the strictest choice that these tests make. The computer reports the same
 * access as 'approval-required', as a later test shows.
 */
const RESTRICTIONS = { runtimeMode: 'supervised', interactionMode: 'plan' } as const
/**
 * The request is started, the clock moved, and only then the promise awaited. Awaiting it first
 * would keep the clock from moving, so a request that depends on the clock could not finish. Many
 * tests below use the same three steps.
 */
const restrict = async (id: string) => {
  const restricting = workspace().configureSession(id, RESTRICTIONS)
  await clock.advance(5000)
  await restricting
}
/**
 * The settings of a moved draft lie in two records. The options of the new-chat draft hold the
 * project and plan mode, while the '.next' record maps project ids to settings and holds the
 * access. Checking one of them would miss a lost half.
 */
const expectRestrictedNewChat = (projectId: string) => {
  const key = draftKey(computerFingerprintOfScope(currentPairingScope()))
  const { drafts } = phone.outgoing
  expect(JSON.parse(drafts.readSerializedDraftOptions(key))).toMatchObject({ projectId, plan: true })
  // The computed key picks the entry of this project. If the access had been saved under another
  // project, settings would be undefined and the next line would fail.
  const { [projectId]: settings } = JSON.parse(drafts.readSerializedDraftOptions(key, '.next'))
  expect(settings).toMatchObject({ runtimeMode: 'supervised' })
}

/** Runs `work` while the phone is offline, then `atTheComputer` before the phone has reconnected. */
async function whileOffline(work: () => Promise<unknown>, atTheComputer = async () => {}): Promise<void> {
  // Ten seconds pass before work starts, so work does not run at the very moment of the
  // disconnection. Messages that work submits stay on the phone until the connection returns.
  await desktop.goOffline()
  await clock.advance(10_000)
  await work()
  await desktop.goOnline()
  // No time passes on the test clock between going online and this call. That lets a test place a
  // pause, an archive or a stop after the writing but ahead of the sending.
  await atTheComputer()
  // One minute to reconnect and to send the waiting messages or give them back. The checks after
  // whileOffline rely on this having settled.
  await clock.advance(60_000)
}

test('queued messages of a chat that the user archives stay there as its draft, also after a restart', async () => {
  // The first message keeps the chat busy, so the two that follow stay in the queue. The check for
  // zero below proves that they were still waiting when the archiving began.
  await say('slowly')
  await clock.advance(300)
  for (const text of ['and deploy', 'then rest']) phone.outgoing.queue.enqueue(chat, text)
  await clock.advance(100)
  expect(await countOf('and deploy')).toBe(0)
  const archiving = workspace().archiveSession(chat)
  await clock.advance(120_000)
  await archiving
  expect(await countOf('slowly')).toBe(1)
  // The expectations come after the restart, so a draft that was held in memory alone would fail
  // them.
  phone.restart()
  await clock.advance(60_000)
  // Several returned messages become one draft, in their order and with a blank line between them:
  // 'and deploy' and 'then rest' give 'and deploy\n\nthen rest'. The draft belongs to the archived
  // chat, and the new-chat draft stays empty.
  expect([await countOf('and deploy'), draft(chat), draft()]).toEqual([0, 'and deploy\n\nthen rest', ''])
})

test('queued messages stay in the queue if the user fails to archive the chat', async () => {
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'and deploy')
  // The last argument limits the fault to one request. The refusal must leave the queue as it was,
  // so the message goes out once the running turn ends and no copy appears in the draft.
  await desktop.injectFault('thread.archive', { kind: 'refused', message: 'No', details: {} }, 1)
  // The expectation is attached before the clock moves. The rejection occurs during advance, and
  // without a handler at that moment it would be reported as unhandled.
  const archiving = expect(workspace().archiveSession(chat)).rejects.toThrow()
  await clock.advance(120_000)
  await archiving
  expect([await countOf('and deploy'), draft(chat)]).toEqual([1, ''])
})

test('queued messages are sent in a chat that is in no list, until its hub is archived', async () => {
  // The computer may know threads that the phone doesn't list. Removing the listed and the
  // archived ones leaves a chat about which the phone's lists say nothing.
  const listed = new Set(workspace().sessions.map(({ id }) => id))
  const unlistedThreads = (await desktop.threads()).filter(
    ({ id, archivedAt }) => !archivedAt && !listed.has(id),
  )
  const { id = '', projectId } = unlistedThreads[0] ?? {}
  chat = id
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'and report')
  await clock.advance(120_000)
  expect(await countOf('and report')).toBe(1)

  // The same chat again, now with its hub archived while the message waits. The first half shows
  // that being unlisted does not hold a message back, so the zero at the end is due to the
  // archiving.
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'and deploy')
  void desktop.request('projectAgent.archive', { projectId, requestId: 'archive' })
  await clock.advance(120_000)
  expect(await countOf('and deploy')).toBe(0)
})

/**
 * Asks the computer directly, so the result does not depend on what the phone has loaded. An
 * unknown hub gives an empty id.
 */
const coordinatorOf = async (hubId: string) => {
  const { summaries } = (await desktop.request('projectAgent.listSummaries')) as {
    summaries: { projectId: string; coordinatorThreadId: string }[]
  }
  return summaries.find(({ projectId }) => projectId === hubId)?.coordinatorThreadId ?? ''
}

// Two agents times two actions make four rounds. In each, the queued message must stay at 0 while
// the agent is away and reach exactly 1 after the opposite action, which also rules out a second
// sending.
test('queued messages of an open chat wait while its agent is paused or archived, and are sent afterwards', async () => {
  for (const [projectId, id] of [
    ['tarnbot-ada', 'tarnbot:tarnbot-ada'],
    ['hub-season', await coordinatorOf('hub-season')],
  ] as const) {
    chat = id
    const leave = workspace().watch(chat)
    await clock.advance(2000)
    for (const [action, oppositeAction] of [
      ['pause', 'resume'],
      ['archive', 'unarchive'],
    ] as const) {
      // The text names the round, for example 'tarnbot-ada after pause'. It serves as the request
      // id too, and it stands in both sides of the expectations so that a failure tells which
      // round it was.
      const next = `${projectId} after ${action}`
      await say('slowly')
      await clock.advance(300)
      phone.outgoing.queue.enqueue(chat, next)
      void desktop.request(`projectAgent.${action}`, { projectId, requestId: next })
      await clock.advance(60_000)
      expect([next, await countOf(next)]).toEqual([next, 0])
      void desktop.request(`projectAgent.${oppositeAction}`, { projectId, requestId: `${next} back` })
      await clock.advance(60_000)
      expect([next, await countOf(next)]).toEqual([next, 1])
    }
    leave()
  }
})

test('the queue stops when the agent is paused while it works on a queued message', async () => {
  chat = await coordinatorOf('hub-season')
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'slowly, too')
  phone.outgoing.queue.enqueue(chat, 'and deploy')
  // Moves on in small steps until the first queued message has reached the computer. The pause
  // then falls into the turn for that message, with 'and deploy' still behind it. Pausing earlier
  // would test the simpler case of an agent paused before the queue moved.
  while ((await countOf('slowly, too')) === 0) await clock.advance(300)
  void desktop.request('projectAgent.pause', { projectId: 'hub-season', requestId: 'pause' })
  await clock.advance(60_000)
  expect(await countOf('and deploy')).toBe(0)
})

test('the queue stops when the agent is paused while the phone loads its lists', async () => {
  chat = await coordinatorOf('hub-season')
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'and deploy')
  // The load takes three seconds and the pause is requested 100 ms into it. What this load reports
  // must not make the phone believe that the agent is still running.
  await desktop.injectFault('projectAgent.listSummaries', { kind: 'late', ms: 3000 }, 1)
  // Starts before the pause and ends after it.
  void phone.now.command('projectHubs.restIn', { conversationId: chat, since: 0 })
  await clock.advance(100)
  void desktop.request('projectAgent.pause', { projectId: 'hub-season', requestId: 'pause' })
  await clock.advance(60_000)
  expect(await countOf('and deploy')).toBe(0)
})

test('a new message to a paused agent also releases the messages that were queued before', async () => {
  chat = await coordinatorOf('hub-season')
  await say('slowly')
  await clock.advance(300)
  for (const text of ['first', 'second']) phone.outgoing.queue.enqueue(chat, text)
  void desktop.request('projectAgent.pause', { projectId: 'hub-season', requestId: 'pause' })
  await clock.advance(60_000)
  expect(await countOf('first')).toBe(0)
  // Writing after the pause shows that the user wants the agent to go on. The queue keeps its
  // order, so the two earlier messages are released as well, and each of the three must arrive
  // once.
  phone.outgoing.queue.enqueue(chat, 'last')
  await clock.advance(120_000)
  expect(await Promise.all(['first', 'second', 'last'].map(countOf))).toEqual([1, 1, 1])
})

test('messages queued after a failed turn stay queued if agents were stopped after the user wrote again offline', async () => {
  // Returns a function instead of sending at once, because whileOffline has to call it after the
  // network is back.
  const pause = (projectId: string) => async () =>
    void desktop.request('projectAgent.pause', { projectId, requestId: projectId })
  for (const [id, isOpen, stopAgents] of [
    [chat, false, async () => setLastEmergencyStopAt(clock.now())],
    [await coordinatorOf('hub-season'), false, pause('hub-season')],
    ['tarnbot:tarnbot-ada', true, pause('tarnbot-ada')],
  ] as const) {
    chat = id
    if (isOpen) workspace().watch(chat)
    // The failed turn holds 'next' in the queue. 'go on' would normally release both, but the stop
    // comes later than this message, so both have to stay: hence the length of 2.
    await say('Please fail')
    phone.outgoing.queue.enqueue(chat, 'next')
    await clock.advance(10_000)
    const writeOn = () => {
      phone.outgoing.queue.enqueue(chat, 'go on')
      // This second separates the time of writing from the time of the stop. With equal times the
      // order of the two would be unclear.
      return clock.advance(1000)
    }
    await whileOffline(writeOn, stopAgents)
    expect([id, phone.outgoing.queue.messages.ofChat(id).length]).toEqual([id, 2])
    // The stop time is set through a module function and not on the phone, so it would also apply
    // to the chats of the next rounds.
    setLastEmergencyStopAt(0)
  }
})

test('messages written offline before an emergency stop return to the draft, unless the user wrote again in the chat', async () => {
  // Kept because chat is reassigned inside the offline block, and the draft of the first chat is
  // checked at the end.
  const id = chat
  await whileOffline(async () => {
    await say('and deploy')
    await say('begin', { conversationId: 'new', start: { projectId: null, choice: {} } })
    chat = 'tarnbot:tarnbot-ada'
    await say('hello')
    await clock.advance(1000)
    // Three messages are older than the stop and one is newer. The newer one goes to Ada's chat
    // and so releases 'hello' there too, while 'and deploy' and 'begin' have no later message in
    // their chats and return to their drafts.
    setLastEmergencyStopAt(clock.now())
    await clock.advance(1000)
    await say('and good night')
  })
  setLastEmergencyStopAt(0)
  const texts = ['and deploy', 'begin', 'hello', 'and good night']
  expect(await Promise.all(texts.map(countOf))).toEqual([0, 0, 1, 1])
  expect([draft(id), draft()]).toEqual(['and deploy', 'begin'])
  expect(getActiveDialog()?.message).toContain('wasn’t sent because you tapped “Emergency stop”')
})

test('a message written offline returns to the draft if agents are stopped while the phone checks whether its Tarnbot is paused', async () => {
  chat = 'tarnbot:tarnbot-ada'
  // With answers six seconds late, the check for a paused agent is still under way when the stop
  // is set 1.5 seconds after reconnecting. The stop therefore has to be noticed after that check,
  // not just before it.
  await desktop.injectFault('projectAgent.listSummaries', { kind: 'late', ms: 6000 }, 3)
  await whileOffline(
    () => say('hello').then(() => clock.advance(3000)),
    async () => {
      while (!phone.now.connected) await clock.advance(100)
      await clock.advance(1500)
      setLastEmergencyStopAt(clock.now())
    },
  )
  setLastEmergencyStopAt(0)
  expect([await countOf('hello'), draft(chat)]).toEqual([0, 'hello'])
})

test('the dialog names the new chat that did not start because of an emergency stop', async () => {
  await whileOffline(async () => {
    // A chat that has not started has no title from the computer, so the dialog uses the first
    // line of the message. The second line must not appear in it.
    await say('Read the log\nand the almanac', {
      conversationId: 'new',
      start: { projectId: null, choice: {} },
    })
    await clock.advance(1000)
    setLastEmergencyStopAt(clock.now())
  })
  setLastEmergencyStopAt(0)
  expect(getActiveDialog()?.title).toBe('Couldn’t send to “Read the log”')
})

test('messages written offline before their agent was paused return to the draft', async () => {
  for (const [projectId, id] of [
    ['tarnbot-ada', 'tarnbot:tarnbot-ada'],
    ['hub-season', await coordinatorOf('hub-season')],
  ] as const) {
    chat = id
    // The pause is newer than the message here. Compare the later test in which the agent is
    // already paused when the user writes: there the message is sent.
    await whileOffline(
      () => say(`to ${id}`).then(() => clock.advance(3000)),
      async () => void desktop.request('projectAgent.pause', { projectId, requestId: id }),
    )
    expect([await countOf(`to ${id}`), draft(id)]).toEqual([0, `to ${id}`])
    expect(getActiveDialog()?.message).toContain('the agent was paused')
    clearDialogs()
  }
})

test('after an emergency stop, a message in transit returns to the draft only if the computer has not received it', async () => {
  const free = workspace().sessions.filter(({ busy }) => !busy)
  const chats = [free[0]?.id ?? '', free[1]?.id ?? '', 'tarnbot:tarnbot-ada']
  // An unheard request does not reach the computer, so the text must return to the draft. An
  // unanswered one is carried out but the phone gets no reply, so returning the text would invite
  // the user to send it twice.
  for (const [kind, times] of [
    ['unheard', 0],
    ['unanswered', 1],
  ] as const)
    for (const id of chats) {
      chat = id
      const text = `${kind} in ${id}`
      await desktop.injectFault('orchestration.dispatchCommand', { kind }, 1)
      // Left pending, because the reply that would settle it does not come before the network goes
      // down.
      void say(text)
      await clock.advance(100)
      await whileOffline(async () => setLastEmergencyStopAt(clock.now()))
      expect([text, await countOf(text), draft(id)]).toEqual([text, times, times ? '' : text])
      setLastEmergencyStopAt(0)
      // The same chats are used for the second kind, which expects an empty draft. A text left
      // over from the first kind would make that fail.
      phone.outgoing.drafts.clearDraft(draftKey(computerFingerprintOfScope(currentPairingScope()), id))
    }
})

test('after an emergency stop, a message in transit to a group chat returns to the draft only if the computer has not received it', async () => {
  chat = 'room:room-watch'
  for (const [kind, isReceived] of [
    ['unheard', false],
    ['unanswered', true],
  ] as const) {
    // The phone makes three attempts by itself before it checks whether the message has arrived.
    await desktop.injectFault('tarnbotRoom.send', { kind }, 3)
    void say(kind)
    await clock.advance(100)
    let attempts = 0
    await whileOffline(async () => {
      setLastEmergencyStopAt(clock.now())
      // Counted while offline, after the phone's own attempts. The same count must hold after a
      // minute online: the phone has to find out whether the message arrived without sending it
      // again.
      attempts = (await desktop.receivedRequests(kind)).length
    })
    expect(await desktop.receivedRequests(kind)).toHaveLength(attempts)
    // countOf looks at threads, so the group chat is read through its own command. Own entries
    // alone are counted, since others could contain the same text.
    const { entries } = await phone.now.command('tarnbot.room', { roomId: 'room-watch' })
    const count = entries.filter(({ own, text }) => own && text === kind).length
    expect([kind, count, draft(chat)]).toEqual([kind, isReceived ? 1 : 0, isReceived ? '' : kind])
    setLastEmergencyStopAt(0)
    phone.outgoing.drafts.clearDraft(draftKey(computerFingerprintOfScope(currentPairingScope()), chat))
  }
})

test('a message to a group chat that is cancelled in transit returns to the draft only if the computer has not received it', async () => {
  chat = 'room:room-watch'
  for (const [kind, expectedDraft] of [
    ['unheard', 'unheard'],
    ['unanswered', ''],
  ] as const) {
    await desktop.injectFault('tarnbotRoom.send', { kind }, 3)
    void say(kind)
    await clock.advance(100)
    await whileOffline(async () => {
      // Cancelling happens while the phone can't know whether the message arrived. It learns that
      // on reconnecting: 'unheard' returns to the draft, whereas 'unanswered' leaves the draft
      // empty and is explained in the dialog.
      for (const { id } of phone.outgoing.outbox.messages.all()) phone.outgoing.outbox.cancelOutgoing(id)
    })
    expect([kind, draft(chat)]).toEqual([kind, expectedDraft])
    phone.outgoing.drafts.clearDraft(draftKey(computerFingerprintOfScope(currentPairingScope()), chat))
  }
  expect(getActiveDialog()?.message).toContain('your computer had already received it')
})

// The two flags choose how the stricter settings reach the chat. Without isSentAgain they are set
// on the chat itself before the cancelling; with it they come from the same text, sent again as
// another new chat.
test.each([
  ['in the chat, after a restart', false, false],
  ['in the chat, which the computer reports late', true, false],
  ['for the same text, which the user sends again', false, true],
])(
  'a new chat whose first message arrived before it was cancelled gets the access and plan mode chosen since: %s',
  async (_, plain, isSentAgain) => {
    // The storm from beforeEach has to be closed before another one with different options
    // replaces it. afterEach then closes the second one.
    if (plain) await close().then(() => start({ plain }))
    const startWith = (choice: object) => ({ start: { projectId: null, choice } })
    chat = randomUUID()
    // The second argument says whether the request at which the network fails still reaches the
    // computer. With true the chat exists there, but the phone has no confirmation.
    phone.network.goOfflineAtRequest('thread.turn.start', true)
    void say('begin', startWith({ runtimeMode: 'full-access' }))
    await clock.advance(100)
    if (!plain) phone.killAndRelaunch()
    await clock.advance(60_000)
    const { outbox } = phone.outgoing
    if (!isSentAgain) await workspace().configureSession(chat, RESTRICTIONS)
    outbox.cancelOutgoing(outbox.messages.ofChat(chat)[0]!.id)
    if (isSentAgain) void say('begin', { conversationId: 'again', ...startWith(RESTRICTIONS) })
    phone.network.goOnline()
    await clock.advance(60_000)
    // In the round that sends the text twice, the count of 1 shows that the second sending was
    // joined to the chat that already existed. The empty outbox shows that neither message is left
    // waiting.
    expect([await countOf('begin'), outbox.messages.all()]).toEqual([1, []])
    expect(getActiveDialog()?.message).toContain('your computer had already received it')
    // The chat started with full access, so this result proves that the later choice was applied
    // to it.
    expect(await desktop.thread(chat)).toMatchObject({
      runtimeMode: 'approval-required',
      interactionMode: 'plan',
    })
  },
)

test('a new chat keeps the access that it was given at the computer after its first message was cancelled', async () => {
  chat = randomUUID()
  phone.network.goOfflineAtRequest('thread.turn.start', true)
  void say('begin', { start: { projectId: null, choice: { runtimeMode: 'supervised' } } })
  await clock.advance(60_000)
  const { outbox } = phone.outgoing
  outbox.cancelOutgoing(outbox.messages.ofChat(chat)[0]!.id)
  // Changed at the computer while the phone is offline and after the first message had arrived
  // with 'supervised'. When the phone settles the cancelled message, it must not write its older
  // choice over this one.
  const access = { type: 'thread.runtime-mode.set', runtimeMode: 'full-access' }
  void desktop.request('orchestration.dispatchCommand', { ...access, threadId: chat, commandId: 'access' })
  phone.network.goOnline()
  await clock.advance(60_000)
  expect(getActiveDialog()?.message).toContain('your computer had already received it')
  expect((await desktop.thread(chat))?.runtimeMode).toBe('full-access')
})

// Here the agent is paused or archived ten seconds before the user writes, so both the direct and
// the queued message count as a wish to go on. In the third round the hub is archived without
// having been resumed from the second.
test('messages written to a paused or archived agent are sent', async () => {
  const season = await coordinatorOf('hub-season')
  for (const [action, projectId, id] of [
    ['pause', 'tarnbot-ada', 'tarnbot:tarnbot-ada'],
    ['pause', 'hub-season', season],
    ['archive', 'hub-season', season],
  ] as const) {
    chat = id
    const next = `${projectId}, go on after ${action}`
    void desktop.request(`projectAgent.${action}`, { projectId, requestId: next })
    await clock.advance(10_000)
    await say('slowly')
    await clock.advance(300)
    phone.outgoing.queue.enqueue(chat, next)
    await clock.advance(120_000)
    expect([next, await countOf(next)]).toEqual([next, 1])
  }
})

test('a new message to the coordinator of an archived hub also releases the messages that were queued before', async () => {
  chat = await coordinatorOf('hub-season')
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'first')
  const archive = async () =>
    void desktop.request('projectAgent.archive', { projectId: 'hub-season', requestId: 'archive' })
  // The hub is archived after 'first' was queued, so that message waits. It is neither sent nor
  // moved to a draft until 'last' is written after the archiving and releases both.
  await whileOffline(() => clock.advance(5000), archive)
  expect(await countOf('first')).toBe(0)
  phone.outgoing.queue.enqueue(chat, 'last')
  await clock.advance(120_000)
  expect(await Promise.all(['first', 'last'].map(countOf))).toEqual([1, 1])
})

test('a message written offline moves to the new-chat draft if its chat was archived or deleted, and the dialog names the chat', async () => {
  for (const [type, end] of [
    ['thread.archive', 'archived'],
    ['thread.delete', 'deleted'],
  ] as const) {
    // Looked up again in each round, because the chat of the first round is archived by then. The
    // title and project are read now, since the chat may be gone from the list when they are
    // compared.
    const { id = '', title, projectId } = workspace().sessions.find(({ busy }) => !busy) ?? {}
    chat = id
    const late = async () => {
      await say(end)
      await clock.advance(1000)
    }
    await whileOffline(late, () => removeAtComputer(type))
    expect([await countOf(end), draft()]).toEqual([0, end])
    expect(getActiveDialog()?.title).toBe(`“${title}” was ${end}`)
    clearDialogs()
    const { drafts } = phone.outgoing
    const key = draftKey(computerFingerprintOfScope(currentPairingScope()))
    expect(JSON.parse(drafts.readSerializedDraftOptions(key))).toMatchObject({ projectId })
    // Without this, the text of the first round would still be in the new-chat draft and the
    // second round would not find 'deleted' alone.
    drafts.clearDraft(key)
  }
})

test('queued messages move to the new-chat draft if their chat was archived at the computer after they were written', async () => {
  // Two reasons for a message to be waiting: a turn that is still running, and a turn that failed.
  // The second case also has the chat open, so both ways of following a chat are covered.
  for (const [first, isOpen] of [
    ['slowly', false],
    ['Please fail', true],
  ] as const) {
    const { id = '', title } = workspace().sessions.find(({ busy }) => !busy) ?? {}
    chat = id
    const leave = isOpen ? workspace().watch(chat) : () => {}
    await say(first)
    await clock.advance(300)
    phone.outgoing.queue.enqueue(chat, 'and deploy')
    await whileOffline(
      () => clock.advance(60_000),
      () => removeAtComputer('thread.archive'),
    )
    expect([first, await countOf('and deploy'), draft()]).toEqual([first, 0, 'and deploy'])
    expect(getActiveDialog()?.title).toBe(`“${title}” was archived`)
    clearDialogs()
    phone.outgoing.drafts.clearDraft(draftKey(computerFingerprintOfScope(currentPairingScope())))
    leave()
  }
})

test('queued messages are sent one after another if the user wrote them after their chat was archived', async () => {
  // The order is the reverse of the previous test: the chat is archived first and the messages are
  // written five seconds later. They are meant for the archived chat and must not move to the
  // new-chat draft.
  await removeAtComputer('thread.archive')
  await clock.advance(5000)
  await say('slowly')
  phone.outgoing.queue.enqueue(chat, 'slowly, too')
  phone.outgoing.queue.enqueue(chat, 'and deploy')
  // Stops as soon as the first queued message arrives, or after 60 steps of one second. The next
  // line then expects 'and deploy' to be unsent, which shows that the queue releases one message
  // per turn and not the whole rest at once.
  for (let seconds = 0; seconds < 60 && !(await countOf('slowly, too')); seconds++) await clock.advance(1000)
  expect(await Promise.all(['slowly, too', 'and deploy'].map(countOf))).toEqual([1, 0])
  await clock.advance(120_000)
  expect([await countOf('and deploy'), draft()]).toEqual([1, ''])
})

test('queued messages for a Tarnbot wait while it moves from an archived chat to a new one', async () => {
  chat = 'tarnbot:tarnbot-ada'
  const leave = workspace().watch(chat)
  await clock.advance(2000)
  await say('slowly')
  await clock.advance(300)
  phone.outgoing.queue.enqueue(chat, 'and deploy')
  await clock.advance(300)
  const threads = await desktop.threads()
  // The Tarnbot's chat id is not a thread id, so the thread behind it is found by the message that
  // has just arrived there.
  const threadId = threads.find(({ messages }) => messages.some(({ text }) => text === 'slowly'))?.id
  const archive = { type: 'thread.archive', threadId, commandId: 'archive' }
  void desktop.request('orchestration.dispatchCommand', archive)
  // For this second the Tarnbot's old thread is archived and the new one doesn't exist yet. The
  // queue must not take that for the end of the chat, or the message would land in the new-chat
  // draft.
  await clock.advance(1000)
  await desktop.addLongChat(2, { tarnbotId: 'tarnbot-ada' })
  await clock.advance(120_000)
  expect([await countOf('and deploy'), draft()]).toEqual([1, ''])
  leave()
})

test('a draft keeps the restrictions that were chosen offline for its chat when the chat is deleted', async () => {
  const { drafts } = phone.outgoing
  const fingerprint = computerFingerprintOfScope(currentPairingScope())
  // Offline, the change of settings is rejected, yet the choice must not be lost. The draft is
  // written afterwards, and both have to survive the deletion of the chat.
  const restrictAndWrite = async () => {
    const restricting = workspace().configureSession(chat, RESTRICTIONS)
    const failing = expect(restricting).rejects.toThrow('already use the new setting')
    await clock.advance(60_000)
    await failing
    drafts.writeDraft(draftKey(fingerprint, chat), 'Not yet')
  }
  // Full access is confirmed by the computer first. If the moved draft took its settings from
  // there, the check at the end would find full access instead of the restrictions.
  const allowing = workspace().configureSession(chat, { runtimeMode: 'full-access' })
  await clock.advance(5000)
  await allowing
  // Read before the deletion, which removes the row.
  const { projectId } = rowOf(chat)
  await whileOffline(restrictAndWrite, () => removeAtComputer('thread.delete'))
  expect(draft()).toBe('Not yet')
  expectRestrictedNewChat(projectId)
})

test('the dialog names a group chat that was deleted at the computer while the phone was offline', async () => {
  const { command } = phone.now
  // Storage that reads as empty and drops what is written, so this refresh goes through the
  // phone's command and leaves nothing behind in computerStore.
  const computerStore = { read: () => null, write: () => {} }
  const refreshing = new TarnbotRoomsStore({
    clock,
    command,
    isAppActive: () => true,
    computerStore,
  }).refresh()
  await clock.advance(1000)
  await refreshing
  chat = 'room:room-watch'
  await whileOffline(
    () => say('to all').then(() => clock.advance(1000)),
    async () => void desktop.request('tarnbotRoom.delete', { roomId: 'room-watch' }),
  )
  expect([draft(), getActiveDialog()?.title]).toEqual(['to all', '“The night watch” was deleted'])
})

test('a message written offline to a coordinator moves to the new-chat draft if its hub was archived', async () => {
  chat = await coordinatorOf('hub-season')
  // The archiving concerns the hub and not the coordinator's thread directly. The phone must still
  // treat the chat as archived, and the dialog shows the name of the hub.
  const late = async () => {
    await say('the ferry')
    await clock.advance(1000)
  }
  await whileOffline(
    late,
    async () =>
      void desktop.request('projectAgent.archive', {
        projectId: 'hub-season',
        requestId: 'archived meanwhile',
      }),
  )
  expect([await countOf('the ferry'), draft()]).toEqual([0, 'the ferry'])
  expect(getActiveDialog()?.title).toBe('“Ready for the season” was archived')
})

test('a delayed message is sent without loading its complete chat again', async () => {
  // Loading the chat takes longer than any message may wait.
  await desktop.injectFault('orchestration.getThreadDetailSnapshot', { kind: 'late', ms: 600_000 }, 100)
  // Two kinds of delay: this message carries a creation time one minute in the past, the next one
  // is written offline. Both must go out although the complete chat can't be loaded within the
  // test.
  void say('written before', { createdAt: clock.now() - 60_000 })
  await clock.advance(1000)
  expect(await countOf('written before')).toBe(1)
  await whileOffline(() => say('written in a tunnel').then(() => clock.advance(5000)))
  expect(await countOf('written in a tunnel')).toBe(1)
})

test('a message that arrived before its chat was archived does not return to the draft', async () => {
  // The command is carried out at once and its answer comes a minute later, as the count of 1
  // after 300 ms shows. The phone therefore goes offline and sees the archiving while it still
  // lacks the confirmation.
  await desktop.injectFault('orchestration.dispatchCommand', { kind: 'late', ms: 60_000 }, 1)
  const saying = say('there')
  await clock.advance(300)
  expect(await countOf('there')).toBe(1)
  await whileOffline(
    () => clock.advance(0),
    () => removeAtComputer('thread.archive'),
  )
  await saying
  expect([await countOf('there'), draft(), getActiveDialog()]).toEqual([1, '', null])
})

test('deleting a chat deletes its draft and its unsent messages, even if the chat has not started yet', async () => {
  phone.outgoing.drafts.writeDraft(
    draftKey(computerFingerprintOfScope(currentPairingScope()), chat),
    'half a sent',
  )
  // The user deletes the chat on the phone, so the draft goes with it. This differs from a
  // deletion at the computer, which moves the draft to the new chat and shows a dialog.
  const deleting = workspace().deleteSession(rowOf(chat))
  await clock.advance(10_000)
  await deleting
  expect([draft(), draft(chat), getActiveDialog()]).toEqual(['', '', null])

  chat = 'new'
  // The message has not left the phone, so deleting works offline and needs no answer from the
  // computer. The row must exist before and be gone after reconnecting, without the message being
  // sent late.
  await whileOffline(async () => {
    await say('begin', { start: { projectId: null, choice: {} } })
    expect(workspace().sessions[0]?.title).toBe('begin')
    await workspace().deleteSession(rowOf(chat))
  })
  expect(workspace().sessions.some(({ title }) => title === 'begin')).toBe(false)
  expect([await countOf('begin'), draft(), getActiveDialog()]).toEqual([0, '', null])
})

test('deleting a chat succeeds if it was deleted at the computer in the meantime', async () => {
  // Taken before the deletion at the computer, as a screen would hold it. Afterwards rowOf might
  // find nothing to pass on.
  const row = rowOf(chat)
  await removeAtComputer('thread.delete')
  await clock.advance(5000)
  const deleting = expect(workspace().deleteSession(row)).resolves.toBeUndefined()
  await clock.advance(10_000)
  await deleting
})

test('a new chat whose first message may have arrived is deleted completely, or not at all while offline', async () => {
  // The network fails at a different point in each round: after the first message arrived, before
  // it arrived, or before the chat was created. The phone can't tell these apart, so each message
  // ends up as 'unsure' and deleting is refused while offline.
  for (const [request, isDelivered] of [
    ['thread.turn.start', true],
    ['thread.turn.start', false],
    ['thread.create', false],
  ] as const) {
    chat = randomUUID()
    phone.network.goOfflineAtRequest(request, isDelivered)
    void say('begin', { start: { projectId: null, choice: {} } })
    await clock.advance(5000)
    const failing = expect(workspace().deleteSession(rowOf(chat))).rejects.toThrow()
    await clock.advance(60_000)
    await failing
    expect(phone.outgoing.outbox.messages.ofChat(chat)).toMatchObject([{ text: 'begin', state: 'unsure' }])
    phone.network.goOnline()
    // A delivered message gets a minute in which the phone can learn of the chat. Otherwise no
    // time passes, so the deletion starts before the phone has had time to send the message again.
    await clock.advance(isDelivered ? 60_000 : 0)
    const deleting = workspace().deleteSession(rowOf(chat))
    await clock.advance(60_000)
    await deleting
    expect(phone.outgoing.outbox.messages.ofChat(chat)).toEqual([])
    expect([await countOf('begin'), rowOf(chat)]).toEqual([0, undefined])
  }
})

test('a new chat can be pinned while the files of its first message are being uploaded', async () => {
  const { uploads, outbox } = phone.outgoing
  for (const isCancelled of [false, true]) {
    // The test decides when the upload ends. Until resolve is called, the first message can't
    // leave the phone, and the pinning has to work in that state.
    const upload = Promise.withResolvers<void>()
    vi.spyOn(uploads, 'ensureUploaded').mockImplementation(() => upload.promise.then(() => []))
    chat = randomUUID()
    const file = { id: chat, name: 'plan', mimeType: 'text/plain', size: 1, uri: '', data: 'YQ==' }
    void say('begin', { start: { projectId: null, choice: {} }, attachments: [file] })
    await clock.advance(1000)
    const pinning = workspace().pinSession(chat, true)
    await clock.advance(1000)
    expect(rowOf(chat).pinned).toBe(true)
    if (isCancelled) outbox.cancelOutgoing(outbox.messages.ofChat(chat)[0]!.id)
    upload.resolve()
    await clock.advance(30_000)
    await pinning
    // After a cancellation the row is gone, so the optional access gives undefined. In the other
    // round the pin must survive the change from a waiting chat to a real one.
    expect(rowOf(chat)?.pinned).toBe(isCancelled ? undefined : true)
  }
})

test('archiving a chat that has not started yet cancels it and returns its messages to the new-chat draft', async () => {
  chat = 'new'
  await whileOffline(async () => {
    await say('begin', { start: { projectId: null, choice: {} } })
    await say('and go on')
    // Nothing has been sent, so there is no chat to archive and none that could keep a draft. Both
    // messages therefore go to the new-chat draft, unlike those of an existing chat, which stay
    // with it.
    await workspace().archiveSession(chat)
    expect(workspace().sessions.some(({ title }) => title === 'begin')).toBe(false)
  })
  expect([await countOf('begin'), draft(), getActiveDialog()]).toEqual([0, 'begin\n\nand go on', null])
})

test('deleting a chat with new messages fails once, then succeeds, even from an outdated row', async () => {
  const atComputer = (type: string, more: object) =>
    desktop.request('orchestration.dispatchCommand', { type, threadId: 'empty', commandId: type, ...more })
  const { modelSelection, projectId } = (await desktop.thread(chat))!
  await atComputer('thread.create', { projectId, title: 'Empty', modelSelection })
  await clock.advance(1000)
  // Held from before the message arrives and used for both deletions. The first attempt fails
  // because the chat has changed since this row. The second must succeed with the same outdated
  // row, or the user could be refused again and again.
  const displayedRow = rowOf('empty')
  const remove = async () => {
    // Turns the outcome into a value, the error's name or null. The promise handles its rejection
    // from the start, so the clock can be moved before it is awaited.
    const failure = workspace()
      .deleteSession(displayedRow)
      .then(
        () => null,
        (error: Error) => error.name,
      )
    await clock.advance(30_000)
    return failure
  }
  const message = { messageId: 'first', role: 'user', text: 'Keep this!', attachments: [] }
  await atComputer('thread.turn.start', { message })
  expect(await remove()).toBe('ChangedSince')
  expect(await countOf('Keep this!')).toBe(1)
  expect(await remove()).toBeNull()
  expect(await countOf('Keep this!')).toBe(0)
})

test('the draft for a hub moves to the new-chat draft when the hub is deleted', async () => {
  const { id, hubId, name } = phone.now.catalog.hubChats!.find(({ own }) => own)!
  phone.outgoing.drafts.writeDraft(
    draftKey(computerFingerprintOfScope(currentPairingScope()), id),
    'Mind the pier',
  )
  const leave = workspace().watch(id)
  // The thread gets a title that differs from the hub's name. The dialog must show the name of the
  // hub, which the last title check confirms.
  const rename = { type: 'thread.meta.update', title: 'Coordinator' }
  void desktop.request('orchestration.dispatchCommand', { ...rename, threadId: id, commandId: 'rename' })
  // This changes the lists, so the phone checks whether the chats of its drafts still exist.
  await say('hello')
  await clock.advance(60_000)
  // The lists have changed but the hub still exists, so the draft must stay where it is. This
  // guards against moving drafts too early.
  expect(draft(id)).toBe('Mind the pier')
  await restrict(id)
  await desktop.request('projectAgent.delete', { projectId: hubId, confirmName: name, requestId: 'deleted' })
  await clock.advance(60_000)
  leave()
  expect([draft(id), draft()]).toEqual(['', 'Mind the pier'])
  expect(getActiveDialog()?.title).toContain(name)
  expectRestrictedNewChat(hubId)
})

test('the draft for a deleted Tarnbot keeps its plan mode and access, even if its chat was not opened', async () => {
  // Neither here nor later is the chat watched, so the settings have to be known to the phone
  // without an open chat.
  await restrict('tarnbot:tarnbot-ada')
  const fingerprint = computerFingerprintOfScope(currentPairingScope())
  phone.outgoing.drafts.writeDraft(draftKey(fingerprint, 'tarnbot:tarnbot-ada'), 'Mind the pier')
  const deletion = { projectId: 'tarnbot-ada', confirmName: 'Ada', requestId: 'deleted' }
  await desktop.request('projectAgent.delete', deletion)
  await clock.advance(60_000)
  expect([draft(), getActiveDialog()?.title]).toEqual(['Mind the pier', '“Ada” was deleted'])
  expectRestrictedNewChat('tarnbot-ada')
})

test('the draft for an archived chat keeps its project, plan mode and access when the chat is deleted', async () => {
  const { projectId } = rowOf(chat)
  await restrict(chat)
  const key = draftKey(computerFingerprintOfScope(currentPairingScope()), chat)
  phone.outgoing.drafts.writeDraft(key, 'Not yet')
  await removeAtComputer('thread.archive')
  await clock.advance(1000)
  // After the restart the phone still has to know the project and settings of a chat that was
  // archived earlier. The deletion follows offline, so they can't be asked for at the moment the
  // draft is moved.
  phone.restart()
  await clock.advance(60_000)
  await whileOffline(
    () => clock.advance(1000),
    () => removeAtComputer('thread.delete'),
  )
  expect(draft()).toBe('Not yet')
  expectRestrictedNewChat(projectId)
})

test('a new chat that the user archives right after "Send" gets its first message and is archived', async () => {
  // Creating the chat takes five seconds and the archiving is requested after 300 ms. The sending
  // has already begun, so it is completed first and the chat archived afterwards; the message does
  // not return to the draft as it does for a chat that is still waiting offline.
  await desktop.injectFault('thread.create', { kind: 'held', ms: 5000 }, 1)
  chat = randomUUID()
  void say('begin', { start: { projectId: null, choice: {} } })
  await clock.advance(300)
  const archiving = workspace().archiveSession(chat)
  await clock.advance(30_000)
  await archiving
  expect([await countOf('begin'), draft(), getActiveDialog()]).toEqual([1, '', null])
  expect((await desktop.thread(chat))?.archivedAt).toBeTruthy()
})

test('a chat that is deleted while its worktree is being created is gone once the worktree is ready', async () => {
  await desktop.injectFault('git.createDetachedWorktree', { kind: 'held', ms: 20_000 }, 1)
  const projectId = workspace().projects[0]?.id ?? ''
  chat = 'new'
  void say('begin', { start: { projectId, choice: { workspaceMode: 'worktree' } } })
  await clock.advance(500)
  const deleting = workspace().deleteSession(rowOf(chat))
  await clock.advance(30_000)
  // Git takes real time, which the test clock doesn't control.
  await vi.waitFor(async () => {
    // Each attempt moves the test clock by one second, while waitFor gives Git real time between
    // attempts. The set becomes empty once the pending deletion is done.
    await clock.advance(1000)
    expect(phone.outgoing.chatsBeingDeleted.size).toBe(0)
  }, 20_000)
  await deleting
  expect([await countOf('begin'), workspace().sessions.some(({ id }) => id === chat)]).toEqual([0, false])
})

// After the description come the request at which the network fails, whether that request is
// delivered, whether the first message arrives, and the expected draft. Deleting leaves no draft.
// Archiving returns what was not sent: both messages in two cases, and just 'and go on' where
// 'begin' had arrived.
test.each([
  ['delete', 'is being created', 'thread.create', false, false, ''],
  ['delete', 'exists without its first message', 'thread.create', true, false, ''],
  ['delete', 'has its first message', 'thread.turn.start', true, true, ''],
  ['archive', 'is being created', 'thread.create', false, false, 'begin\n\nand go on'],
  ['archive', 'exists without its first message', 'thread.create', true, false, 'begin\n\nand go on'],
  ['archive', 'has its first message', 'thread.turn.start', true, true, 'and go on'],
] as const)(
  'the next start sends nothing if the app was closed while it had to %s a new chat that %s',
  async (removal, _, request, isDelivered, hasArrived, expectedDraft) => {
    chat = randomUUID()
    phone.network.goOfflineAtRequest(request, isDelivered)
    void say('begin', { start: { projectId: null, choice: {} } })
    await clock.advance(300)
    void say('and go on')
    const removing =
      removal === 'delete' ? workspace().deleteSession(rowOf(chat)) : workspace().archiveSession(chat)
    // The app is closed before the removal ends. If the promise rejects after that, this handler
    // keeps it from failing the test run as an unhandled rejection.
    removing.catch(() => {})
    await clock.advance(300)
    phone.killAndRelaunch()
    await clock.advance(1000)
    // Still offline after the relaunch, the chat is hidden already, so the removal must have been
    // recorded before the app closed.
    expect(rowOf(chat)).toBeUndefined()
    phone.network.goOnline()
    await clock.advance(60_000)
    expect([await countOf('begin'), await countOf('and go on')]).toEqual([hasArrived ? 1 : 0, 0])
    expect([draft(), phone.outgoing.outbox.messages.all()]).toEqual([expectedDraft, []])
    // If the message had arrived, the chat stays, and a dialog says why.
    const title = getActiveDialog()?.title ?? ''
    expect([rowOf(chat)?.id, title.includes('Already sent')]).toEqual([
      hasArrived ? chat : undefined,
      hasArrived,
    ])
  },
)

// The closed app had a deletion to finish, but the chat gained a message at the computer before
// the phone reconnected. Completing the deletion would destroy that message, so the chat must
// reappear with both messages and the outbox must give up the removal.
test('a new chat that was deleted as the app closed stays if the user has continued it at the computer', async () => {
  chat = randomUUID()
  phone.network.goOfflineAtRequest('thread.turn.start', true)
  void say('begin', { start: { projectId: null, choice: {} } })
  await clock.advance(300)
  workspace()
    .deleteSession(rowOf(chat))
    .catch(() => {})
  await clock.advance(300)
  phone.killAndRelaunch()
  await clock.advance(10_000)
  const message = { messageId: 'second', role: 'user', text: 'Keep this!', attachments: [] }
  const turn = { type: 'thread.turn.start', threadId: chat, commandId: 'second', message }
  await desktop.request('orchestration.dispatchCommand', turn)
  phone.network.goOnline()
  await clock.advance(60_000)
  expect([await countOf('begin'), await countOf('Keep this!'), rowOf(chat)?.id]).toEqual([1, 1, chat])
  expect(phone.outgoing.outbox.messages.all()).toEqual([])
})
