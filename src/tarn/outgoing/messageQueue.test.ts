/*
 * Drives the message queue of one chat through a simulated phone with a manual clock. Each test
 * starts with 'one', 'two' and 'three' waiting behind a busy turn, then reports new statuses or
 * moves the clock, and compares what was sent with what still waits. The shared `status` reaches
 * the queue only through updateChat, so the order of assigning, reporting and writing decides the
 * outcome.
 */
import { beforeEach, expect, test } from 'vitest'
import { TarnRpcError, unreachableError } from '../link/failures'
import { setLastEmergencyStopAt } from '../stopping/lastEmergencyStopAt'
import { settle } from '../testing/manualClock'
import { FINGERPRINT, OutgoingPhone } from '../testing/outgoingPhone'
import { draftKey } from './drafts'
import { type ChatSendReadiness, SETTLE_FALLBACK_MS } from './messageQueue'

let phone: OutgoingPhone
let status: ChatSendReadiness

const queue = () => phone.outgoing.queue
const queued = () =>
  queue()
    .messages.ofChat('chat')
    .map(({ text }) => text)
const draft = () => phone.outgoing.drafts.readDraft(draftKey(FINGERPRINT, 'chat'))
const refused = (failure: unknown) => void phone.refusals.push(String(failure))

async function updateChat(): Promise<void> {
  queue().updateChatStatus({
    conversationId: 'chat',
    status,
    online: phone.online,
    send: message => phone.outgoing.outbox.submitMessage(message),
    onRefused: refused,
  })
  await settle()
}

const setStatus = async (now: ChatSendReadiness) => {
  status = now
  await updateChat()
}

beforeEach(async () => {
  phone = new OutgoingPhone()
  // Reported before anything is written, so the chat already counts as known and these three don't
  // count as writing on after a failure.
  await setStatus('busy')
  for (const text of ['one', 'two', 'three']) queue().enqueue('chat', text)
})

test('each turn takes one message, in order, and a turn that never begins holds nobody up for long', async () => {
  expect(phone.sent).toEqual([])
  await setStatus('free')
  expect([phone.sent, queued()]).toEqual([['one'], ['two', 'three']])
  await setStatus('busy')
  // The fallback ends the wait for the turn of 'one', but the chat is still busy, so 'two' stays
  // until it is free.
  await phone.clock.advance(SETTLE_FALLBACK_MS)
  expect(phone.sent).toEqual(['one'])
  await setStatus('free')
  expect(phone.sent).toEqual(['one', 'two'])
  // No 'busy' follows 'two', so only the fallback can release 'three': not after 9,999 ms, but at
  // 10,000.
  await phone.clock.advance(SETTLE_FALLBACK_MS - 1)
  expect(phone.sent).toEqual(['one', 'two'])
  await phone.clock.advance(1)
  expect(phone.sent).toEqual(['one', 'two', 'three'])
})

test('an emergency stop holds the next one, also when nothing more is heard of the chat, until its user writes on', async () => {
  await setStatus('free')
  await phone.clock.advance(1000)
  setLastEmergencyStopAt(phone.clock.now())
  await phone.clock.advance(SETTLE_FALLBACK_MS)
  expect(phone.sent).toEqual(['one'])
  // The newest creation time counts for the whole queue: 'four' is younger than the stop, so
  // 'two', the oldest, may go.
  queue().enqueue('chat', 'four')
  await settle()
  setLastEmergencyStopAt(0)
  expect(phone.sent).toEqual(['one', 'two'])
})

test('a queue survives the app and rests until it is known how its chat stands', async () => {
  // Assigned directly, because setStatus would report it and send 'one' before the app is
  // reopened.
  status = 'free'
  phone.open()
  await settle()
  expect([phone.sent, queued()]).toEqual([[], ['one', 'two', 'three']])
  await updateChat()
  expect(phone.sent).toEqual(['one'])
})

test('after a limit or a failure the next one waits for the user, and one that works lets the others go', async () => {
  await setStatus('stuck')
  await phone.clock.advance(60_000)
  expect(phone.sent).toEqual([])
  // Writing on permits one message: the permission is used up when 'one' is handed over, and the
  // next failure starts without it.
  queue().enqueue('chat', 'four')
  await settle()
  expect([phone.sent, queued()]).toEqual([['one'], ['two', 'three', 'four']])
  await setStatus('busy')
  await setStatus('stuck')
  expect(phone.sent).toEqual(['one'])
  // Index 1 is 'three' by now. A steer goes even though the chat is stuck, and the busy turn after
  // it lifts the hold for 'two'.
  await steer(queue().messages.ofChat('chat')[1]?.id)
  await setStatus('busy')
  await setStatus('free')
  expect(phone.sent).toEqual(['one', 'three', 'two'])
})

test('whoever writes on after a failure while the computer is out of reach wants the chat to go on, too', async () => {
  await setStatus('stuck')
  // 'unknown' keeps the memory of the failure, so 'four' can still grant permission, which takes
  // effect at the next 'stuck'.
  await setStatus('unknown')
  queue().enqueue('chat', 'four')
  await setStatus('stuck')
  expect([phone.sent, queued()]).toEqual([['one'], ['two', 'three', 'four']])
})

test.each([
  ['writes on before the computer has told anything', true, ['one']],
  ['only opens the app again', false, []],
])('after a failure and the end of the app, who %s', async (_, writes, sent) => {
  await setStatus('stuck')
  phone.open()
  await setStatus('unknown')
  if (writes) queue().enqueue('chat', 'four')
  await setStatus('stuck')
  expect(phone.sent).toEqual(sent)
})

test('what waits behind the turn of the last one that was stuck waits for the user when that fails, too', async () => {
  for (const { id } of queue().messages.ofChat('chat').slice(1)) queue().removeQueued(id)
  await setStatus('stuck')
  await steer(queue().messages.ofChat('chat')[0]?.id)
  // A chat is followed only while messages wait there.
  queue().messages.subscribe(() => void updateChat())
  // Writing 'next' grants permission, but the 'busy' reported through the subscription clears it,
  // so the failure that follows holds 'next'.
  status = 'busy'
  queue().enqueue('chat', 'next')
  await setStatus('stuck')
  expect([phone.sent, queued()]).toEqual([['one'], ['next']])
})

const steer = (id = '') =>
  queue().sendQueuedNow(
    id,
    message => phone.outgoing.outbox.submitMessage({ ...message, steer: true }, queue().putBack),
    refused,
  )

test('a steer that cannot leave the phone is back in its queue, and only there', async () => {
  phone.onSend = () => Promise.reject(unreachableError())
  await steer(queue().messages.ofChat('chat')[1]?.id)
  // 'two' returns to the front, not to its old second place.
  expect(queued()).toEqual(['two', 'one', 'three'])
  expect([draft(), phone.outgoing.outbox.messages.all()]).toEqual(['', []])
  expect(phone.refusals).toHaveLength(1)
})

test('a refused one is in the draft, and the next one goes', async () => {
  phone.onSend = async ({ text }) => {
    if (text === 'one') throw new TarnRpcError('No.')
  }
  await setStatus('free')
  // `sent` lists attempts, so the refused 'one' is in it. A refusal starts no wait for a turn, so
  // 'two' follows without the fallback.
  expect([draft(), phone.sent, queued()]).toEqual(['one', ['one', 'two'], ['three']])
})

test('what is still on its way into the chat has its turn first', async () => {
  let arrive = () => {}
  const arrived = new Promise<void>(resolve => {
    arrive = resolve
  })
  phone.onSend = () => arrived
  void phone.outgoing.outbox.submitMessage({ conversationId: 'chat', text: 'earlier' })
  await setStatus('free')
  // Whenever the fallback runs out, 'earlier' is still leaving and the wait starts again, so 'one'
  // can't overtake it.
  await phone.clock.advance(3 * SETTLE_FALLBACK_MS)
  arrive()
  await settle()
  expect([phone.sent, queued()]).toEqual([['earlier'], ['one', 'two', 'three']])
  await setStatus('busy')
  await setStatus('free')
  expect(phone.sent).toEqual(['earlier', 'one'])
})
