// Everyday use, with a computer that supports only what phones may rely on.
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ActionNotPerformedError, deliveryStatus } from '../link/requestErrors'
import { pairedAdapter } from '../testing/pairedAdapter'
import type { TarnAdapter } from './tarnAdapter'

/**
 * The first three tests below share this one chat on one desktop, and what they send stays in it.
 * A text that gets counted must therefore be unique to its case.
 */
const conversationId = 'thread-nights'
/**
 * Vitest's `waitFor` gives up after 1000 ms by default, which this raises to 8000.
 */
const PATIENCE = { timeout: 8000 }

let desktop: DemoDesktop
let phone: TarnAdapter

beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50, plain: true })
  phone = await pairedAdapter(desktop)
  phone.live.watch(conversationId, () => {})
  await phone.live.thread(conversationId)
}, 60_000)

afterAll(async () => {
  phone.dispose()
  await desktop.close()
})

test('an approval can be given as soon as the request appears', async () => {
  await phone.request('conversation.send', { conversationId, text: 'Please deploy' })
  // `expect.fail` throws while no request is pending, and `waitFor` calls again after a throw. The
  // wait thus ends with the id of the first pending request.
  const requestId = await vi.waitFor(() => {
    const requests = phone.live.cached(conversationId)?.pendingInteractions
    return requests?.find(({ status }) => status === 'pending')?.requestId ?? expect.fail('Nothing is asked')
  }, PATIENCE)
  const reply = { kind: 'answered', answers: { decision: ['accept'] } }
  // The phone names the request with the prefix `approval:`, while the computer's activity holds
  // the bare id, and the list `['accept']` arrives there as the plain `'accept'`.
  await phone.request('session.answerQuestion', { conversationId, requestId: `approval:${requestId}`, reply })
  const steps = (await desktop.thread(conversationId))?.activities.map(({ payload }) => payload)
  expect(steps).toContainEqual({ requestId, answer: 'accept' })
})

// The number is how many more answered runs the computer must show: 1 if only the response was
// lost, 0 if the request never got through.
test.each([
  ['unanswered', 1],
  ['unheard', 0],
] as const)(
  '"Try again" right after a reply (fault: %s) runs %i times, and the phone reports the actual outcome',
  async (kind, times) => {
    const text = `Count the gulls, ${kind}`
    await phone.request('conversation.send', { conversationId, text })
    await desktop.untilIdle(conversationId)
    const userMessage = (await desktop.thread(conversationId))?.messages.findLast(
      ({ role }) => role === 'user',
    )
    const tag = 'thread.message.edit-and-resend'
    // Requests with another outcome don't count as runs. The test compares with the count from
    // before, so runs of earlier cases don't matter.
    const countRuns = async () =>
      (await desktop.receivedRequests(tag)).filter(({ outcome }) => outcome === 'answered').length
    const before = await countRuns()
    await desktop.injectFault(tag, { kind }, 1)
    // The new text equals the old one, so the text alone can't show whether the edit ran.
    const edit = { messageId: userMessage?.id, text, seenText: text }
    const again = phone.request('session.editAndResend', { conversationId, ...edit })
    if (times) await again
    else await expect(again).rejects.toThrow(ActionNotPerformedError)
    expect(await countRuns()).toBe(before + times)
    // The resent message takes the place of the edited one. A second message with this text would
    // mean that it was added instead.
    expect(await desktop.countMessages(text)).toBe(1)
  },
  20_000,
)

test('an edit that never reaches the computer is not taken for done, even if an earlier message has the same text', async () => {
  const text = 'Count the ships'
  const send = (messageId: string, messageText: string) =>
    phone.request('conversation.send', { conversationId, text: messageText, messageId }, messageId)
  // This earlier message already has the text that the edit of `last` asks for, so finding that
  // text in the chat proves nothing about the edit.
  await send('first', text)
  await desktop.untilIdle(conversationId)
  await send('last', 'stall')
  await vi.waitFor(
    () => expect(phone.live.cached(conversationId)?.messages?.at(-1)?.id).toBe('last'),
    PATIENCE,
  )
  await desktop.injectFault('thread.message.edit-and-resend', { kind: 'unheard' }, 1)
  const change = phone.request('session.editAndResend', { conversationId, messageId: 'last', text })
  await expect(change).rejects.toThrow(ActionNotPerformedError)
}, 20_000)

test.each([
  ['thread.create', 'unanswered'],
  ['thread.turn.start', 'unanswered'],
  ['thread.turn.start', 'unheard'],
] as const)(
  'creates a new chat only once and shows it at once, despite a fault: %s is %s',
  async (tag, kind) => {
    // The ids are chosen before the first attempt and used again by the second, so both name the
    // same chat and message.
    const [threadId, messageId] = [crypto.randomUUID(), crypto.randomUUID()]
    const stop = phone.live.watch(threadId, () => {})
    const text = `A new lamp, ${tag} ${kind}`
    const chat = { projectId: 'project-lighthouse', threadId, messageId, text, chosenNow: () => ({}) }
    const start = (more: object) => phone.request('session.start', { ...chat, ...more }, messageId)
    const sentAt = Date.now()
    await desktop.injectFault(tag, { kind }, 1)
    // Even for `unheard` the phone reports `unsure` here, not that nothing happened.
    expect(await start({}).catch(deliveryStatus)).toBe('unsure')
    // `saidAt` is the time from before the first attempt, not that of the retry.
    await start({ retry: true, saidAt: sentAt })
    // Zero would mean a lost message, two a repeated one.
    expect(await desktop.countMessages(text)).toBe(1)
    await vi.waitFor(() => expect(phone.live.cached(threadId)?.messages).not.toHaveLength(0), 4000)
    stop()
  },
  20_000,
)

test('sending a message again fails without a long wait if its chat was just deleted', async () => {
  const threadId = await desktop.addLongChat(2)
  const message = { conversationId: threadId, text: 'Still there?', messageId: 'late', saidAt: Date.now() }
  await vi.waitFor(() => expect(phone.live.threads.has(threadId)).toBe(true), PATIENCE)
  const say = { type: 'thread.turn.start', threadId, message: { messageId: 'm', role: 'user', text: 'Hm' } }
  await desktop.request('orchestration.dispatchCommand', { ...say, commandId: 'said' })
  // The phone has to know of a turn in this chat before the chat goes away. That turn comes from
  // message `m`, so `late` itself was never said.
  await vi.waitFor(() => expect(phone.live.threads.get(threadId)?.latestTurn).toBeTruthy(), PATIENCE)
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.delete',
    threadId,
    commandId: 'gone',
  })
  // Nothing waits for the phone to hear of the deletion first. The limit of 10 seconds for the
  // whole test is what rules out a long wait.
  await expect(phone.request('conversation.send', { ...message, retry: true })).rejects.toThrow()
}, 10_000)

test('deleting a chat succeeds, even if the response is lost', async () => {
  const threadId = await desktop.addLongChat(2)
  await vi.waitFor(() => expect(phone.live.threads.has(threadId)).toBe(true), PATIENCE)
  await desktop.injectFault('thread.delete', { kind: 'unanswered' }, 1)
  await phone.request('session.delete', { conversationId: threadId, seen: {} })
  expect(await desktop.thread(threadId)).toBeNull()
}, 20_000)
