/*
 * Sends messages from a paired phone to a demo desktop and checks what its agent makes of them:
 * replies, approvals, queues, edits, forks and workers. Each test calls `start` first, which fills
 * the shared `desktop` and `phone`; the desktop is closed after the test. The desktop's clock is
 * moved by hand, so a test sends a message, advances the time and then reads the thread again. The
 * wording of a message decides what the agent does: “stall” keeps a turn running, and “deploy it”
 * can lead to an approval.
 */
import { randomUUID } from 'node:crypto'
import { afterEach, expect, test } from 'vitest'
import type { DemoDesktop } from '../demoDesktop.ts'
import { createSunsetPng } from '../samples/sunsetPng.ts'
import { startDemoDesktop } from '../startDemoDesktop.ts'
import { TestPhone } from '../testing/testPhone.ts'
import { applyThreadEvent } from '../workspace/threadEvents.ts'
import type { Thread } from '../workspace/workspaceTypes.ts'

const threadId = 'thread-tests'
let desktop: DemoDesktop
let phone: TestPhone
afterEach(() => desktop.close())

async function start() {
  desktop = await startDemoDesktop({ time: 'by hand' })
  phone = await TestPhone.pair(desktop)
}

/**
 * `options` is spread last, so a test can replace the thread or the whole message, as the tests
 * with attachments and workers do. The id is returned so that a test can find or edit the message
 * later.
 */
async function send(text: string, options: object = {}, messageId = randomUUID()) {
  const message = { messageId, role: 'user', text, attachments: [] }
  await phone.command('thread.turn.start', { threadId, message, ...options })
  return messageId
}

/**
 * Returns the state at the time of the call. After a command or an advance, call it again instead
 * of using an earlier result.
 */
async function thread(): Promise<Thread> {
  return (await phone.request('orchestration.getThreadDetailSnapshot', { threadId })).thread
}

/**
 * Answered requests stay out of the result. If nothing is pending the list is empty, and callers
 * that take its first entry get undefined.
 */
async function pendingRequestIds(): Promise<string[]> {
  const { pendingInteractions } = await thread()
  return pendingInteractions.filter(each => each.status === 'pending').map(each => each.requestId)
}

/**
 * Takes the last message whatever its role, so it's the user's own text until the agent has begun
 * to answer.
 */
const lastReply = async () => (await thread()).messages.at(-1)?.text

test('a reply is streamed in deltas that add up to the final text, and the session is running meanwhile', async () => {
  await start()
  // Subscribes before sending, so that the events of the whole turn are collected.
  const stream = phone.subscribe('orchestration.subscribeThread', { threadId, batchReplay: true })
  const messageId = await send('which model is this?')
  // After 300 ms the turn has begun but isn't finished. The next 5 seconds are enough to complete
  // it.
  await desktop.advance(300)
  expect(await thread()).toMatchObject({ session: { status: 'running' }, latestTurn: { state: 'running' } })
  await desktop.advance(5_000)
  const { messages, latestTurn, session } = await thread()
  expect(messages.at(-2)).toMatchObject({ id: messageId, role: 'user' })
  expect([latestTurn?.state, session?.activeTurnId]).toEqual(['completed', null])

  const events = stream.values.flatMap(item => (item.kind === 'event' ? [item.event] : []))
  const replies = events.filter(each => each.payload.role === 'assistant').map(each => each.payload)
  const deltas = replies.filter(each => each.streaming).map(each => each.text)
  expect(deltas.length).toBeGreaterThan(5)
  // A streaming payload holds just the new piece of text, while the last payload holds the whole
  // reply. Pieces such as “Hel” and “lo” must therefore add up to “Hello”.
  expect(deltas.join('')).toBe(replies.at(-1).text)
  // The numbers must have no gaps or repeats: if the first event is 7, the next ones are 8 and 9.
  expect(events.map(each => each.sequence)).toEqual(events.map((_, index) => events[0].sequence + index))
})

test('a message keeps the time that its sender set, and an invalid time is refused', async () => {
  await start()
  const createdAt = '2026-01-05T09:00:00.000Z'
  const id = await send('which model is this?', { createdAt })
  await expect(send('which model is this?', { createdAt: 'soon' })).rejects.toThrow('createdAt')
  // The last message of the user is still the first one sent, so the refused message left nothing
  // in the thread.
  expect((await thread()).messages.filter(({ role }) => role === 'user').at(-1)).toMatchObject({
    id,
    createdAt,
  })
})

test("an approval waits in the thread, and the user's decision determines what the agent does", async () => {
  await start()
  // Both decisions are made in the same chat, so the second round also shows that a declined
  // request doesn't block a new one.
  for (const [decision, outcome] of [
    ['decline', 'nothing was deployed'],
    ['accept', 'Deployed'],
  ] as const) {
    await send('deploy it')
    await desktop.advance(5_000)
    expect((await thread()).hasPendingApprovals).toBe(true)
    const [requestId] = await pendingRequestIds()
    await phone.command('thread.approval.respond', { threadId, requestId, decision })
    await desktop.advance(10_000)
    expect(await lastReply()).toContain(outcome)
    expect((await thread()).hasPendingApprovals).toBe(false)
    // The same request is answered a second time, which must fail because a decision is final.
    await expect(phone.command('thread.approval.respond', { threadId, requestId, decision })).rejects.toThrow(
      'no longer open',
    )
  }
})

test('only answers to what the agent has asked are accepted, and a question can be skipped', async () => {
  await start()
  const respond = async (answers: object) => {
    const [requestId] = await pendingRequestIds()
    return phone.command('thread.user-input.respond', { threadId, requestId, answers })
  }
  await send('ask me something')
  await desktop.advance(5_000)
  // The agent didn't ask anything under the key `lamp`. The refusal leaves the question open, so
  // the empty answer below can still skip it.
  await expect(respond({ lamp: 'Always on' })).rejects.toThrow('no question')
  await respond({})
  await desktop.advance(5_000)
  expect(await lastReply()).toContain('Your choice: **nothing**')
  await send('deploy it')
  await desktop.advance(5_000)
  // The pending request is now the approval for the deployment. It can't be answered as if it were
  // a question.
  await expect(respond({})).rejects.toThrow('no longer open')
})

test.each([
  ['approval-required', 'fix the lamp', true],
  ['auto', 'fix the lamp', false],
  ['auto', 'deploy it', true],
  ['full-access', 'deploy it', false],
])('in a chat with the access "%s", "%s" needs an approval: %s', async (runtimeMode, text, needsApproval) => {
  await start()
  await send(text, { runtimeMode })
  await desktop.advance(5_000)
  expect((await thread()).hasPendingApprovals).toBe(needsApproval)
})

const usesMask = 'Edit the first image using the second image as the region mask: Paint the lighthouse blue'
test.each([
  ['image/png', 'Edit this image: Paint the lighthouse blue', 'Here is your edited picture.'],
  ['image/jpeg', 'Edit this image: Paint the lighthouse blue', 'only edit PNG images'],
  ['image/jpeg', usesMask, 'only edit PNG images'],
])(
  'a user who attaches a picture of type %s and writes "%s" gets the reply "%s"',
  async (type, text, reply) => {
    await start()
    const attach = async (mimeType: string) => {
      // The bytes are those of a PNG in every case. Only the declared type differs, so it alone
      // decides which reply comes.
      const query = new URLSearchParams({ type: 'image', threadId, name: 'picture', mimeType })
      return (await phone.post(`/api/attachments/upload?${query}`, new Uint8Array(createSunsetPng()))).json()
    }
    // The first picture is the one to edit and has the type under test. The second is a PNG, so in
    // the mask case the refusal is due to the first.
    const attachments = [await attach(type), await attach('image/png')]
    const message = { messageId: randomUUID(), role: 'user', text, attachments }
    await send(text, { message })
    await desktop.advance(10_000)
    expect(await lastReply()).toContain(reply)
  },
)

test('while a turn is running, messages can steer it or wait in a queue, and the user can interrupt it', async () => {
  await start()
  await send('please stall')
  await desktop.advance(1_000)
  await send('which model is this?', { dispatchMode: 'steer' })
  await desktop.advance(5_000)
  expect(await lastReply()).toContain('This chat uses')
  // The steering message was answered within the turn that was already running, and so it started
  // none of its own.
  expect((await thread()).messages.at(-2)).toMatchObject({ dispatchMode: 'steer', startsNewTurn: false })

  await send('stall again')
  await send('ask me something')
  await phone.command('thread.turn.interrupt', { threadId, requestedBy: 'user' })
  await desktop.advance(5_000)
  // Five seconds later the interrupted turn is still the latest, so the message that waited behind
  // it hasn't started a turn.
  expect(await thread()).toMatchObject({
    latestTurn: { state: 'interrupted' },
    session: { status: 'interrupted' },
  })
})

test.each([
  ['closed in winter', 'Closed in winter'],
  ['建议加一段：可以带狗。', '加一段：可以带狗。'],
  ['Here is my suggestion: dogs are welcome', 'dogs are welcome'],
])('the request %j adds text to a page that was written in the editor', async (request, addedText) => {
  await start()
  const pageId = 'page-visitors'
  await send(`[Document] “Questions that visitors ask” (page:${pageId})\n${request}`)
  await desktop.advance(10_000)
  // A suggestion is first stored as a draft. The page is read after every draft has been accepted,
  // because the test is about the final text.
  for (const { id } of (await phone.request('pages.drafts', { pageId })).drafts) {
    const resolution = { op: 'resolve', action: 'accept', draftIds: [id] }
    await phone.request('pages.draftsMutate', { pageId, ...resolution })
  }
  const { content } = await phone.request('pages.read', { pageId })
  expect(content).toMatch(/^## How far can it be seen\?/)
  // Without the `m` flag, `$` matches only at the end of the page. The addition must be the last
  // paragraph, after one blank line, with nothing left of words like “Here is my suggestion:”.
  expect(content).toMatch(new RegExp(`no lift\n\n${addedText}$`))
})

test('a background task ends when its turn is stopped, and a message that tries to steer that turn is answered next', async () => {
  await start()
  // Gives the status of the task that ended last, or undefined as long as none has ended.
  const lastTaskStatus = async () =>
    (await thread()).activities.findLast(({ kind }) => kind === 'task.completed')?.payload.status
  await send('background task')
  await desktop.advance(5_000)
  await send('rest after 2 s', { dispatchMode: 'steer' })
  await desktop.advance(1_000)
  expect(await lastTaskStatus()).toBe('stopped')

  await phone.command('thread.turn.interrupt', { threadId, requestedBy: 'user' })
  // No time passes between the interruption and this message, so the turn that it wants to steer
  // has just been stopped. It must get a turn of its own instead of being lost.
  await send('which model is this?', { dispatchMode: 'steer' })
  await desktop.advance(10_000)
  expect(await lastReply()).toContain('This chat uses')
})

test('a message that was lost no longer counts as lost once the agent works on the next one', async () => {
  await start()
  const deliveryProblems = () => phone.request('orchestration.listProviderDeliveryBlockers', { threadId })
  await send('never arrive')
  await desktop.advance(1_000)
  // The message is listed as uncertain, since the desktop can't tell whether the agent received
  // it.
  expect(await deliveryProblems()).toEqual([{ state: 'uncertain' }])
  await send('stall', { dispatchMode: 'steer' })
  await desktop.advance(1_000)
  expect(await deliveryProblems()).toEqual([])
})

test('“Any suggestions?” adds no empty suggestion to the page', async () => {
  await start()
  const pageId = 'page-visitors'
  await send(`[Document] “Questions that visitors ask” (page:${pageId})\nAny suggestions?`)
  await desktop.advance(10_000)
  expect(await lastReply()).toContain('What should I suggest')
  expect((await phone.request('pages.drafts', { pageId })).drafts).toEqual([])
})

test('running the tests again reports no edit that changes nothing', async () => {
  await start()
  for (let run = 1; run <= 2; run++) {
    await send('run the tests')
    await desktop.advance(30_000)
  }
  // Collects the edits of `src/tides.ts` from both runs. The first run changes the file; the
  // second finds it changed already and must not report another edit.
  const edits = (await thread()).activities.filter(
    ({ kind, payload }) =>
      kind === 'tool.completed' &&
      payload.itemType === 'file_change' &&
      JSON.stringify(payload).includes('src/tides.ts'),
  )
  expect(edits).toHaveLength(1)
})

test('a worker is reported as finished once it has finished', async () => {
  await start()
  await send('delegate')
  const findReport = async () =>
    (await thread()).activities.find(({ kind }) => kind === 'tarn.worker.settled')
  let report = await findReport()
  // Advances in small steps and stops at the first report. After one long advance the worker would
  // be finished anyway, and a report that came too early would go unnoticed.
  for (; !report; report = await findReport()) await desktop.advance(500)
  const worker = report.payload.thread as { threadId: string }
  expect((await desktop.thread(worker.threadId))?.latestTurn?.state).toBe('completed')
})

test("a thread that is deleted while its agent is working doesn't come back to the lists", async () => {
  await start()
  const shell = phone.subscribe('orchestration.subscribeShell')
  await send('stall')
  await desktop.advance(1_000)
  await phone.command('thread.delete', { threadId })
  await desktop.advance(5_000)
  // A removal carries the id of the thread directly, while other changes can carry it inside
  // `thread`. Both forms are needed to notice a thread that comes back.
  const threadChanges = shell.values.filter(change => (change.threadId ?? change.thread?.id) === threadId)
  // The agent had 5 more seconds to work after the deletion, and none of that may follow the
  // removal.
  expect(threadChanges.at(-1)).toEqual({ kind: 'thread-removed', threadId })
})

test('editing a message removes everything after it, and a fork copies the messages up to the chosen one', async () => {
  await start()
  const first = await send('which model is this?')
  await desktop.advance(5_000)
  await send('stall')
  await desktop.advance(1_000)
  const resend = phone.command('thread.message.edit-and-resend', { threadId, messageId: first, text: 'fail' })
  await resend
  await desktop.advance(5_000)
  const { messages, latestTurn } = await thread()
  // The chat already holds two messages before the test sends its own. Behind them, only the new
  // text and the reply to it may remain: the first answer and the stalled turn are gone.
  expect(messages.slice(2).map(message => message.text)).toEqual([
    'fail',
    'That shouldn’t have happened. Let me take a look',
  ])
  expect(latestTurn?.state).toBe('error')

  const { projectId, title } = await thread()
  const modelSelection = { provider: 'codex', model: 'gpt' }
  const fork = { threadId: 'fork', sourceThreadId: threadId, projectId, title, modelSelection }
  await phone.command('thread.fork.create', { ...fork, throughMessageId: messages[1]!.id })
  // The chosen message is the second in the chat, so the fork has two messages and nothing of the
  // failed turn.
  expect((await desktop.thread('fork'))?.messages).toHaveLength(2)
})

test.each([-60_000, 60_000])(
  'editing a message removes only its own steps, even if the clock of the phone is off by %i ms',
  async difference => {
    await start()
    await send('run the tests')
    await desktop.advance(30_000)
    const { activities, updatedAt } = await thread()
    // Dates the message a minute before or after the last change of the thread. If steps were
    // removed by time, −60,000 would also remove those of the first run, and 60,000 would keep
    // those of the edited message.
    const createdAt = new Date(Date.parse(updatedAt) + difference).toISOString()
    const messageId = await send('run the tests', { createdAt })
    await desktop.advance(30_000)
    await phone.command('thread.message.edit-and-resend', { threadId, messageId, text: 'stall' })
    // Compares with the list from before the second run. No time has passed since the edit, so the
    // new turn has added no steps yet.
    expect((await thread()).activities).toEqual(activities)
  },
)

test('editing a queued message, or forking before it, keeps the complete reply to the message before it', async () => {
  await start()
  const before = (await thread()).messages.length
  await send('run the tests')
  // Stops in the middle of the first turn, after its first reply. The next message therefore has
  // to wait, and is stored between the replies of that turn.
  await desktop.advance(2_500)
  const queued = await send('which model is this?')
  await desktop.advance(1_000)
  await send('ask me something')
  await desktop.advance(30_000)
  const { messages, activities, projectId, title, modelSelection } = await thread()
  // The message at `before` is the prompt and the one after it is the first reply, whose turn id
  // identifies the whole first turn. Messages and activities both have a `turnId`, so one filter
  // serves both.
  const isOfFirstTurn = ({ turnId }: { turnId: string | null }) => turnId === messages[before + 1]!.turnId
  const firstReplies = messages.filter(isOfFirstTurn)
  // Makes sure that the case under test has come about: a reply of the first turn stands after the
  // queued message. Cutting the list at that message would lose this reply.
  expect(messages.indexOf(firstReplies.at(-1)!)).toBeGreaterThan(
    messages.findIndex(({ id }) => id === queued),
  )

  const fork = { threadId: 'fork', sourceThreadId: threadId, projectId, title, modelSelection }
  await phone.command('thread.fork.create', { ...fork, throughMessageId: firstReplies.at(-1)!.id })
  await phone.command('thread.message.edit-and-resend', { threadId, messageId: queued, text: 'stall' })
  const chats = [(await desktop.thread('fork'))!, await thread()]
  for (const chat of chats) {
    expect(chat.messages.slice(before + 1, before + 1 + firstReplies.length)).toEqual(firstReplies)
    expect(chat.activities.filter(isOfFirstTurn)).toEqual(activities.filter(isOfFirstTurn))
  }
  // Counts what is left after the earlier messages, the prompt and the first replies. The fork has
  // nothing more, and the edited chat has one message, the new “stall”.
  expect(chats.map(chat => chat.messages.length - before - 1 - firstReplies.length)).toEqual([0, 1])
})

test('a fork ends with the chosen message, and contains the complete replies to the messages before it', async () => {
  await start()
  const before = (await thread()).messages.length
  await send('run the tests')
  await desktop.advance(2_500)
  await send('which model is this?')
  await desktop.advance(30_000)
  const { messages, projectId, title, modelSelection } = await thread()
  // This is the stored order, in which the queued message stands between replies to the prompt.
  // The replies to the queued message come later and aren't used.
  const [prompt, firstReply, queued, secondReply, lastReply] = messages.slice(before)
  // A fork up to `lastReply` leaves out the queued message, although that is stored earlier. A
  // fork up to the queued message takes in the replies stored after it and puts the message at the
  // end.
  for (const expected of [
    [prompt],
    [prompt, firstReply],
    [prompt, firstReply, secondReply, lastReply],
    [prompt, firstReply, secondReply, lastReply, queued],
  ]) {
    const fork = { threadId: randomUUID(), sourceThreadId: threadId, projectId, title, modelSelection }
    await phone.command('thread.fork.create', { ...fork, throughMessageId: expected.at(-1)!.id })
    const copy = (await desktop.thread(fork.threadId))!
    expect(copy.messages.slice(before)).toEqual(expected)
    // A fork that ends with a message of the user contains none of the agent's work on that message.
    expect(copy.activities.map(({ payload }) => payload.messageId)).not.toContain(expected.at(-1)!.id)
  }
})

test('in a chat from an older version, editing a queued message removes the reply to it', async () => {
  await start()
  await send('run the tests')
  await desktop.advance(2_500)
  const toMessageId = await send('which model is this?')
  await desktop.advance(30_000)
  const chat = await thread()
  // Older versions didn't store which message had started a turn.
  const activities = chat.activities.map(({ payload: { messageId: _, ...payload }, ...activity }) => ({
    ...activity,
    payload,
  }))
  // Applies the event directly to a changed copy of the chat, without the desktop. Without the
  // stored message ids, the reply to the queued message has to be recognised in another way.
  const event = { type: 'thread.rewound' as const, payload: { toMessageId, at: chat.updatedAt } }
  expect(applyThreadEvent({ ...chat, activities }, event).messages.at(-1)!.text).toContain(
    'All 15 tests pass',
  )
})

test('a command that is sent again is applied only once, even after a restart', async () => {
  await start()
  // Both ids are fixed outside `say`, so each call repeats exactly the same command.
  const commandId = randomUUID()
  const message = { messageId: randomUUID(), role: 'user', text: 'only once', attachments: [] }
  const say = () => phone.command('thread.turn.start', { commandId, threadId, message })
  // Sends the command twice at once, so the repetition can arrive while the first is still being
  // handled.
  await Promise.all([say(), say()])
  await desktop.restart()
  // Waits until the phone has noticed the restart. It then reconnects with its existing bearer,
  // without pairing again.
  await phone.until(() => !phone.isOpen)
  phone = await TestPhone.connect(desktop.origin, phone.bearer)
  await say()
  expect(await desktop.countMessages('only once')).toBe(1)
  expect((await desktop.receivedRequests(commandId)).map(each => each.outcome)).toContain('repeated')
  // The restart interrupted the turn, and the repeated command must not start it again.
  expect((await thread()).latestTurn?.state).toBe('interrupted')
})

test('new workers use the worker settings of their project, not those of the chat that starts them', async () => {
  await start()
  const configure = (workerRouting: object) =>
    phone.request('projectAgent.configure', {
      requestId: randomUUID(),
      projectId: 'hub-season',
      workerRouting,
    })
  // Finds the new worker by comparing the thread ids before and after the message. The result is
  // undefined if no thread was added.
  const worker = async (more: object) => {
    const known = new Set((await desktop.threads()).map(({ id }) => id))
    await send('please delegate it', { threadId: 'thread-hub-season', ...more })
    await desktop.advance(1_000)
    return (await desktop.threads()).find(({ id }) => !known.has(id))
  }
  const modelSelection = { provider: 'codex', model: 'gpt' }
  await configure({ runtimeMode: 'full-access', modelSelection })
  expect(await worker({ runtimeMode: 'approval-required' })).toMatchObject({
    runtimeMode: 'full-access',
    modelSelection,
  })
  // Ends the first turn, so that the next request to delegate doesn't wait in the queue behind it.
  await phone.command('thread.turn.interrupt', { threadId: 'thread-hub-season', requestedBy: 'user' })
  await desktop.advance(1_000)
  await configure({})
  // With empty settings the worker asks for approval, even though the chat that starts it has full
  // access. The access of the chat must not pass to its workers.
  expect(await worker({ runtimeMode: 'full-access' })).toMatchObject({ runtimeMode: 'approval-required' })
  await expect(configure({ runtimeMode: 'everything' })).rejects.toThrow('runtimeMode')
})
