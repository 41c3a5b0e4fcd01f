// Messages that wait behind a running turn, on a phone whose user is elsewhere in the app.
import { expect, test } from 'vitest'
import { draftKey } from '@/tarn/outgoing/drafts'
import { roomConversationId, roomQueueId } from '@/tarn/outgoing/roomMessages'
import { computerFingerprintOfScope, currentPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { sampleActivity, sampleMessage, sampleProject, sampleThread } from '@/tarn/testing/sampleThreads'
import { ScriptedPhone } from '../connection/testing/scriptedPhone'
import { startStorm } from './testing/storm'
import { tarnbotConversationId } from './useWorkspace'

// Checks when queued messages leave the phone, by moving a simulated clock and then looking at the
// desktop's threads, the commands received or what is left in the queue. Most tests pair a phone
// with a simulated desktop that runs the turns itself; those with a `ScriptedPhone` feed it lists
// and threads by hand, to reach states that need exact data. Requests are often started without
// being awaited, and the next advance of the clock carries them through. The last test is about
// drafts instead, and follows one through the archiving and deletion of its Tarnbot.
test('a queue continues wherever the user is, also after a stop, and waits for the user after a failure', async () => {
  const { clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  const [open = '', ...closed] = (await desktop.threads()).map(({ id }) => id)
  const { queue } = phone.outgoing
  const workspace = phone.workspace.value()
  const lastUserTexts = async (id: string) => {
    const messages = (await desktop.thread(id))?.messages ?? []
    // Three texts are enough for the first message and the two queued ones, whatever the chat
    // contained before.
    return messages.flatMap(({ role, text }) => (role === 'user' ? text : [])).slice(-3)
  }
  workspace.watch(open)
  await clock.advance(2000)

  for (const [chat, first, continues] of [
    [open, 'usage limit', false],
    [closed[0], 'Please fail', false],
    [closed[1], 'slowly', true],
  ] as const) {
    const id = chat ?? ''
    await phone.outgoing.outbox.submitMessage({ conversationId: id, text: first, attachments: [] })
    queue.enqueue(id, 'next')
    queue.enqueue(id, 'last')
    await clock.advance(1000)
    expect(await lastUserTexts(id)).toContain(first)
    // The stopped turn also ends with an outcome, but `hasFailed` skips it, so this chat becomes
    // free while the other two are stuck.
    if (continues) void workspace.stop(id)
    await clock.advance(120_000)
    expect([first, await lastUserTexts(id)]).toEqual([
      first,
      continues ? [first, 'next', 'last'] : expect.not.arrayContaining(['next']),
    ])
  }
  // A user who writes another message wants the chat to continue.
  queue.enqueue(open, 'and this')
  // The new message changes the waiting ids in the basis of the check. The stuck result no longer
  // matches, so `currentCheck` starts a new check and reports "resting" in the meantime.
  await clock.advance(120_000)
  // The new message goes first, and the two that were held follow it.
  expect(await lastUserTexts(open)).toEqual(['and this', 'next', 'last'])
  phone.close()
  await desktop.close()
}, 60_000)

test('each queued message waits until the turn of the previous one has ended, also in chats that are in no list', async () => {
  const { clock, desktop, pairedPhone } = await startStorm({ speed: 0.5 })
  const phone = await pairedPhone()
  const { queue, outbox } = phone.outgoing
  const listed = new Set(phone.workspace.value().sessions.map(({ id }) => id))
  // This chat is missing from the phone's sessions. Without a listed state, `currentCheck` takes
  // it for free at first, and only reading the conversation shows that its turn still runs.
  const worker = (await desktop.threads()).find(({ id, archivedAt }) => !archivedAt && !listed.has(id))
  const making = phone.now.command('tarnbot.room.create', { name: 'All', memberIds: ['tarnbot-ada'] })
  await clock.advance(2000)
  // The reply is awaited only after the clock has moved, because the request needs simulated time
  // to be answered.
  const { roomId } = await making
  // Each pair has the id to which the first message is sent and the id under which the queue holds
  // the others. They differ for a room, whose queue id makes the runner use `checkRoom`.
  for (const [chat, queueId] of [
    [worker?.id ?? '', worker?.id ?? ''],
    [roomConversationId(roomId), roomQueueId(roomId)],
  ] as const) {
    await outbox.submitMessage({ conversationId: chat, text: 'slowly', attachments: [] })
    await clock.advance(300)
    queue.enqueue(queueId, 'slowly, too')
    queue.enqueue(queueId, 'the last')
    // A turn takes a minute.
    await clock.advance(90_000)
    // About 90 s after the first message, its turn of 60 s is over and "slowly, too" has been
    // sent. That second turn runs until about 120 s, so "the last" must still wait. At about 150
    // s, the queue must be empty.
    expect([chat, queue.messages.ofChat(queueId).map(({ text }) => text)]).toEqual([chat, ['the last']])
    await clock.advance(60_000)
    expect([chat, queue.messages.ofChat(queueId)]).toEqual([chat, []])
    await clock.advance(60_000)
  }
  phone.close()
  await desktop.close()
}, 60_000)

test('a queue behind a failed turn causes no polling, and continues when someone continues the chat', async () => {
  const { clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  const { queue, outbox } = phone.outgoing
  const tarnbotId = 'tarnbot-ada'
  // The desktop knows both chats by their thread id, but the phone addresses the second one by its
  // Tarnbot. Both are created before the first pass begins.
  for (const [threadId, conversationId] of [
    await desktop.addLongChat(10).then(id => [id, id] as const),
    [await desktop.addLongChat(10, { tarnbotId }), tarnbotConversationId(tarnbotId)],
  ]) {
    await clock.advance(2000)
    const requestCount = async () => (await desktop.receivedRequests('orchestration.subscribeThread')).length
    const countBefore = await requestCount()
    await outbox.submitMessage({ conversationId, text: 'Please fail' })
    queue.enqueue(conversationId, 'next')
    // Checking every 5 s would mean about 120 checks in these ten minutes. A few requests are
    // allowed, because a stuck result ends the checks only once the chat has been unchanged for
    // more than 30 s.
    await clock.advance(600_000)
    expect(queue.messages.ofChat(conversationId)).toHaveLength(1)
    expect((await requestCount()) - countBefore).toBeLessThan(3)
    // This message goes directly to the desktop, so nothing in the phone's queue changes. The
    // runner has to learn from the lists that the chat goes on. The thread id keeps the message
    // and command ids distinct in the two passes.
    const message = { messageId: `at the computer ${threadId}`, role: 'user', text: 'Go on', attachments: [] }
    const turn = { type: 'thread.turn.start', commandId: `go on ${threadId}`, threadId, message }
    void desktop.request('orchestration.dispatchCommand', turn)
    await clock.advance(60_000)
    expect(queue.messages.ofChat(conversationId)).toEqual([])
  }
  phone.close()
  await desktop.close()
}, 60_000)

test('a queue behind the question of a Tarnbot causes no polling, and continues after the answer', async () => {
  const { clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  const { queue, outbox } = phone.outgoing
  const conversationId = tarnbotConversationId('tarnbot-moth')
  await outbox.submitMessage({ conversationId, text: 'ask me' })
  queue.enqueue(conversationId, 'next')
  // This minute exceeds the 30 s after which a waiting Tarnbot is no longer checked, so from here
  // on the count must stay exactly the same.
  await clock.advance(60_000)
  const requestCount = async () => (await desktop.receivedRequests('orchestration.subscribeThread')).length
  const countBefore = await requestCount()
  await clock.advance(600_000)
  expect(queue.messages.ofChat(conversationId)).toHaveLength(1)
  expect(await requestCount()).toBe(countBefore)

  // The question is read only after the counts were compared, because this read may itself cause a
  // request.
  const reading = phone.now.command('conversation.read', { conversationId })
  await clock.advance(1000)
  const { question } = await reading
  void phone.workspace.value().answerQuestion(conversationId, question!, { kind: 'skipped' })
  await clock.advance(60_000)
  expect(queue.messages.ofChat(conversationId)).toEqual([])
  phone.close()
  await desktop.close()
}, 60_000)

test('a queue continues if the agent of a waiting Tarnbot ends without completing its turn', async () => {
  const phone = new ScriptedPhone()
  const { clock, computer, outgoing } = phone
  const closeApp = await phone.start()
  const tarnbot = { agentKind: 'tarnbot', projectId: 'moth', configured: true, coordinatorThreadId: 'thread' }
  computer.link.respond('projectAgent.listSummaries', () => ({ summaries: [tarnbot] }))
  const time = new Date(clock.now()).toISOString()
  const activities = [
    sampleActivity({
      kind: 'user-input.requested',
      payload: { requestId: 'one', questions: ['Which lamp?'] },
    }),
  ]
  const updateChat = async (status: string, hasPendingUserInput: boolean) => {
    // The latest turn stays "running" in both calls. Only the session, its active turn and the
    // pending input change, so the agent ends while its turn never completes.
    const thread = sampleThread({
      createdAt: time,
      latestUserMessageAt: time,
      latestTurn: { turnId: 'turn', state: 'running', requestedAt: time },
      session: { status, activeTurnId: hasPendingUserInput ? 'turn' : null },
      hasPendingUserInput,
    })
    computer.setLists([sampleProject()], [thread])
    // The runner can ask for the thread at any moment, so it is supplied again every second. The
    // minute also covers several checks 5 s apart and the 30 s after which a waiting Tarnbot is
    // left alone.
    for (let second = 0; second < 60; second++) {
      await clock.advance(1000)
      computer.setThread({ ...thread, messages: [], activities: hasPendingUserInput ? activities : [] })
    }
  }
  outgoing.queue.enqueue(tarnbotConversationId('moth'), 'next')
  await updateChat('running', true)
  // While the question is open, the queued message must not reach the computer, not even after
  // repeated checks.
  expect(computer.commands).toEqual([])
  await updateChat('stopped', false)
  expect(computer.commands).toEqual([expect.objectContaining({ type: 'thread.turn.start' })])
  closeApp()
})

test('a queue continues after the user has stopped an agent with an error and left the chat', async () => {
  const { clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  const { queue, outbox } = phone.outgoing
  const workspace = phone.workspace.value()
  const id = workspace.sessions.find(({ busy }) => !busy)?.id ?? ''
  const leave = workspace.watch(id)
  await clock.advance(2000)
  void outbox.submitMessage({ conversationId: id, text: 'stumble' })
  await clock.advance(1000)
  queue.enqueue(id, 'next')
  void workspace.stop(id)
  // Leaving right after the stop means that a check has to judge the chat, not the open view.
  // `hasFailed` ignores an outcome marked as the user's, whatever its state, and a "stopped" one
  // if the stop came from this phone.
  leave()
  await clock.advance(60_000)
  expect(queue.messages.ofChat(id)).toEqual([])
  phone.close()
  await desktop.close()
}, 60_000)

test('a queue continues after "Stop" even if the computer doesn\'t report who stopped the turn', async () => {
  const phone = new ScriptedPhone()
  const { clock, computer, outgoing, workspace } = phone
  const closeApp = await phone.start()
  // The computer's clock is ahead, so the turn seems to start after the stop.
  const time = new Date(clock.now() + 14_000).toISOString()
  const updateChat = async (turnState: string, completedAt: string | null) => {
    const thread = sampleThread({
      latestUserMessageAt: time,
      latestTurn: { turnId: 'turn', state: turnState, requestedAt: time, completedAt },
      session: { status: completedAt ? 'ready' : 'running' },
    })
    computer.setLists([sampleProject()], [thread])
    const message = sampleMessage({ role: 'user', turnId: 'turn', createdAt: time })
    for (let second = 0; second < 10; second++) {
      await clock.advance(1000)
      computer.setThread({ ...thread, messages: [message], activities: [] })
    }
  }
  await updateChat('running', null)
  outgoing.queue.enqueue('thread', 'next')
  void workspace.value().stop('thread')
  // Nothing in this data says who interrupted the turn, so only the phone's own record in
  // `stoppingChats` can keep it from counting as failed.
  await updateChat('interrupted', time)
  expect(computer.commands).toContainEqual(expect.objectContaining({ type: 'thread.turn.start' }))
  closeApp()
})

test('a queue waits for the user if Tarn was closed during the turn, even if the user had stopped an earlier one', async () => {
  // This desktop doesn't report why a turn was interrupted.
  const { clock, desktop, pairedPhone } = await startStorm({ plain: true, speed: 1 })
  const phone = await pairedPhone()
  const { queue, outbox } = phone.outgoing
  const workspace = phone.workspace.value()
  const chats = workspace.sessions.filter(({ busy }) => !busy).slice(0, 2)
  // Only the first of the two chats is open, so the same case is tested with the state the phone
  // already has and with one it must read.
  workspace.watch(chats[0]?.id ?? '')
  await clock.advance(2000)
  for (const { id } of chats) {
    await outbox.submitMessage({ conversationId: id, text: 'rest after 2.5 s' })
    await clock.advance(1000)
    void workspace.stop(id)
  }
  await clock.advance(10_000)
  // These turns begin after the stopped ones, so the earlier tap on "Stop" must not excuse their
  // interruption by the restart.
  for (const { id: threadId } of chats) {
    const message = { messageId: `test ${threadId}`, role: 'user', text: 'slowly', attachments: [] }
    const turn = { type: 'thread.turn.start', commandId: `test ${threadId}`, threadId, message }
    void desktop.request('orchestration.dispatchCommand', turn)
  }
  await clock.advance(5000)
  for (const { id } of chats) queue.enqueue(id, 'deploy it')
  await clock.advance(1000)
  await desktop.restart()
  await clock.advance(120_000)
  // Both messages must still be waiting, since the user never asked for these turns to end.
  expect(chats.map(({ id }) => queue.messages.ofChat(id).length)).toEqual([1, 1])
  phone.close()
  await desktop.close()
}, 60_000)

test('the draft for a Tarnbot stays with it in the archive, and moves to the new-chat draft when the Tarnbot is deleted', async () => {
  const { clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  const { drafts } = phone.outgoing
  // Without a chat, this is the key of the new-chat draft. `draftTexts` returns the Tarnbot's
  // draft first and that one second.
  const keyOf = (chat?: string) => draftKey(computerFingerprintOfScope(currentPairingScope())!, chat)
  const draftTexts = () => [keyOf('tarnbot:tarnbot-moth'), keyOf()].map(key => drafts.readDraft(key))
  const moth = { projectId: 'tarnbot-moth', confirmName: 'Moth' }
  drafts.writeDraft(keyOf('tarnbot:tarnbot-moth'), 'Count the ships')
  await desktop.request('projectAgent.archive', { ...moth, requestId: 'archived' })
  await clock.advance(60_000)
  // The Tarnbot has left the catalog here, yet its draft must stay: being absent from the list is
  // not enough to move it.
  expect(phone.now.catalog.tarnbots.map(({ id }) => id)).not.toContain('tarnbot-moth')
  expect(draftTexts()).toEqual(['Count the ships', ''])
  await desktop.request('projectAgent.unarchive', { ...moth, requestId: 'back' })
  await clock.advance(60_000)
  await desktop.request('projectAgent.delete', { ...moth, requestId: 'deleted' })
  await clock.advance(60_000)
  expect(draftTexts()).toEqual(['', 'Count the ships'])
  phone.close()
  await desktop.close()
}, 60_000)
