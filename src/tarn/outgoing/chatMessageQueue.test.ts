/*
 * Checks when a chat's queue sends its messages, when it holds them back, and where a message ends
 * up if sending fails. Each test starts with a busy chat in which "one", "two" and "three" are
 * queued. It then changes the chat's state with `setStatus` or sends a chosen message with
 * `steer`, moves the phone's clock, and compares `phone.sent` with the texts left in the queue and
 * the draft. The queue learns a new state only through `updateChat`, so a test that merely assigns
 * `status` leaves it with the old one.
 */
import { beforeEach, expect, test } from 'vitest'
import { TarnRpcError, unreachableError } from '../link/requestErrors'
import { bindPairingScope } from '../pairing/pairingStorageScope'
import { setLastEmergencyStopAt } from '../stopping/lastEmergencyStopAt'
import { settle } from '../testing/manualClock'
import { FINGERPRINT, OutgoingPhone, SCOPE, sampleAttachment, uploadedRef } from '../testing/outgoingPhone'
import { type ChatSendReadiness, SETTLE_FALLBACK_MS } from './chatMessageQueue'
import { draftKey } from './drafts'
import type { AttachmentUploader } from './uploads'

let phone: OutgoingPhone
let status: ChatSendReadiness

/**
 * Looked up on each call, because `beforeEach` replaces the phone and some tests reopen it.
 */
const queue = () => phone.outgoing.queue
const queued = () =>
  queue()
    .messages.ofChat('chat')
    .map(({ text }) => text)
const draft = () => phone.outgoing.drafts.readDraft(draftKey(FINGERPRINT, 'chat'))
const refused = (failure: unknown) => void phone.refusals.push(String(failure))

async function updateChat(): Promise<void> {
  queue().updateSendReadiness({
    conversationId: 'chat',
    readiness: status,
    online: phone.online,
    send: message => phone.outgoing.outbox.submitMessage(message),
    onRefused: refused,
  })
  // `updateSendReadiness` starts sending without waiting for the result, so pending promises have
  // to run before a test looks at `phone.sent`.
  await settle()
}

const setStatus = async (now: ChatSendReadiness) => {
  status = now
  await updateChat()
}

beforeEach(async () => {
  phone = new OutgoingPhone()
  // Must come before the messages are queued. In a free chat, "one" would be sent at once.
  await setStatus('busy')
  for (const text of ['one', 'two', 'three']) queue().enqueue('chat', text)
})

test("sends one message per turn, in order, and doesn't wait long for a turn that never starts", async () => {
  expect(phone.sent).toEqual([])
  await setStatus('free')
  expect([phone.sent, queued()]).toEqual([['one'], ['two', 'three']])
  await setStatus('busy')
  // The turn is already running, so the end of the waiting time only drops the hold. The chat is
  // still busy, and "two" stays queued.
  await phone.clock.advance(SETTLE_FALLBACK_MS)
  expect(phone.sent).toEqual(['one'])
  await setStatus('free')
  expect(phone.sent).toEqual(['one', 'two'])
  // No turn starts for "two", although the chat is free. The hold ends after exactly 10,000 ms:
  // nothing is sent at 9,999, and "three" follows one millisecond later.
  await phone.clock.advance(SETTLE_FALLBACK_MS - 1)
  expect(phone.sent).toEqual(['one', 'two'])
  await phone.clock.advance(1)
  expect(phone.sent).toEqual(['one', 'two', 'three'])
})

test('after an emergency stop, the queue waits until the user writes in the chat again', async () => {
  await setStatus('free')
  await phone.clock.advance(1000)
  setLastEmergencyStopAt(phone.clock.now())
  await phone.clock.advance(SETTLE_FALLBACK_MS)
  expect(phone.sent).toEqual(['one'])
  // "four" is written after the stop, so it goes to the front. Its time also counts for the older
  // messages, which is why "two" may follow.
  queue().enqueue('chat', 'four')
  await settle()
  await phone.clock.advance(SETTLE_FALLBACK_MS)
  // The stop time isn't set on `phone`, so a new phone may not clear it. It is reset before the
  // check, so that a failing check can't leave it set for later tests.
  setLastEmergencyStopAt(0)
  expect(phone.sent).toEqual(['one', 'four', 'two'])
})

test('after an emergency stop, the queue still waits if the user writes a message and removes it again', async () => {
  await phone.clock.advance(1000)
  setLastEmergencyStopAt(phone.clock.now())
  await phone.clock.advance(1000)
  // Removing "four" also forgets when it was written. The newest remaining message is again older
  // than the stop, so the free chat sends nothing.
  queue().removeQueued(queue().enqueue('chat', 'four'))
  await setStatus('free')
  setLastEmergencyStopAt(0)
  expect(phone.sent).toEqual([])
})

test("an emergency stop doesn't block the queue if the phone's clock was set back since", async () => {
  setLastEmergencyStopAt(phone.clock.now() + 3_600_000)
  await setStatus('free')
  setLastEmergencyStopAt(0)
  expect(phone.sent).toEqual(['one'])
})

test('the queue survives a restart, and waits until the state of its chat is known', async () => {
  // Only assigned, not reported. Otherwise "one" would be sent before the restart.
  status = 'free'
  phone.open()
  await settle()
  expect([phone.sent, queued()]).toEqual([[], ['one', 'two', 'three']])
  await updateChat()
  expect(phone.sent).toEqual(['one'])
})

test('after a limit or a failure, the queue waits for the user, and continues after a successful turn of a new message', async () => {
  await setStatus('stuck')
  await phone.clock.advance(60_000)
  expect(phone.sent).toEqual([])
  queue().enqueue('chat', 'four')
  await settle()
  expect([phone.sent, queued()]).toEqual([['four'], ['one', 'two', 'three']])
  await setStatus('busy')
  await setStatus('stuck')
  expect(phone.sent).toEqual(['four'])
  // The queue is "one", "two", "three" again, so index 1 is "two". It overtakes "one", which is
  // sent after the successful turn.
  await steer(queue().messages.ofChat('chat')[1]?.id)
  await setStatus('busy')
  await setStatus('free')
  expect(phone.sent).toEqual(['four', 'two', 'one'])
})

test('after the user has sent one message of a waiting queue, the next one waits until its turn has ended', async () => {
  await setStatus('resting')
  await steer(queue().messages.ofChat('chat')[0]?.id, false)
  // The new turn hasn't started yet.
  await setStatus('free')
  // "free" doesn't end the hold here, because the turn of "one" was never seen running. Only
  // "busy" followed by "free" does.
  expect(phone.sent).toEqual(['one'])
  await setStatus('busy')
  await setStatus('free')
  expect(phone.sent).toEqual(['one', 'two'])
})

test('a paused queue waits, and continues as soon as it is resumed', async () => {
  const resume = queue().pause('chat')
  await setStatus('free')
  await phone.clock.advance(60_000)
  expect(phone.sent).toEqual([])
  resume()
  await settle()
  expect(phone.sent).toEqual(['one'])
})

test('if the user writes after a failure while the computer is offline, the queue continues later', async () => {
  await setStatus('stuck')
  await setStatus('unknown')
  // "four" goes to the front because the chat was waiting for the user. That also lets the chat
  // continue, so "five" is added at the end as usual.
  for (const text of ['four', 'five']) queue().enqueue('chat', text)
  await setStatus('stuck')
  expect([phone.sent, queued()]).toEqual([['four'], ['one', 'two', 'three', 'five']])
})

// After the restart, the queue no longer knows that the chat was stuck. "four" is therefore added
// at the end, and "one" is the message that is sent.
test.each([
  ['the queue continues if the user writes before the state of the chat is known', true, ['one']],
  ['the queue waits if the user only opens the app', false, []],
])('after a failure and a restart, %s', async (_, writes, sent) => {
  await setStatus('stuck')
  phone.open()
  await setStatus('unknown')
  if (writes) queue().enqueue('chat', 'four')
  await setStatus('stuck')
  expect(phone.sent).toEqual(sent)
})

test('if the last message of a stuck queue fails again, the next message waits for the user', async () => {
  for (const { id } of queue().messages.ofChat('chat').slice(1)) queue().removeQueued(id)
  await setStatus('stuck')
  await steer(queue().messages.ofChat('chat')[0]?.id)
  // The app only follows a chat while messages are queued there.
  queue().messages.subscribe(() => void updateChat())
  status = 'busy'
  // Writing "next" allows the stuck chat to continue, but the subscriber then reports "busy",
  // which withdraws that permission. The failure that follows is a new one, so "next" has to wait.
  queue().enqueue('chat', 'next')
  await setStatus('stuck')
  expect([phone.sent, queued()]).toEqual([['one'], ['next']])
})

test('removing a message stops the upload of its files, so that the next file need not wait', async () => {
  const { uploads } = phone.outgoing
  const [film, photo] = [sampleAttachment('film'), sampleAttachment('photo')]
  const started: string[] = []
  const uploader: AttachmentUploader = {
    conversationId: 'chat',
    // Never finishes by itself, so "photo" can start only if the upload of "film" is aborted.
    upload: ({ id }, _, signal) =>
      new Promise((_, reject) => {
        started.push(id)
        signal.addEventListener('abort', reject)
      }),
    cancel: async () => {},
  }
  for (const file of [film, photo]) uploads.startUpload(file, uploader).catch(() => {})
  await settle()
  queue().removeQueued(queue().enqueue('chat', 'look', [film]))
  await settle()
  expect(started).toEqual(['film', 'photo'])
})

test('removing a message also deletes its files on the computer, even if they were uploaded before a restart', async () => {
  const id = queue().enqueue('chat', 'look', [
    sampleAttachment('photo', { uploaded: uploadedRef('photo', 'photo') }),
  ])
  phone.open()
  queue().removeQueued(id)
  await phone.clock.advance(2000)
  expect(phone.deletedUploadIds).toEqual(['on desk: photo'])
})

/**
 * Sends a queued message as the user would. `putBack` lets the outbox return the message to the
 * queue if it can't join the running turn.
 */
const steer = (id = '', isTurnRunning = true) =>
  queue().sendQueuedNow(
    id,
    message =>
      phone.outgoing.outbox.submitMessage(
        { ...message, ...(isTurnRunning && { steer: true }) },
        queue().putBack,
      ),
    refused,
  )

test("a queued message that can't be sent into the running turn returns to the queue, and only there", async () => {
  phone.onSend = () => Promise.reject(unreachableError())
  await steer(queue().messages.ofChat('chat')[1]?.id)
  // A returned message goes to the front, not to its former place.
  expect(queued()).toEqual(['two', 'one', 'three'])
  expect(queue().messages.ofChat('chat')[0]).not.toHaveProperty('steer')
  expect([draft(), phone.outgoing.outbox.messages.all()]).toEqual(['', []])
  expect(phone.refusals).toHaveLength(1)
})

test.each([
  // The turn may have ended when the connection is back.
  ['return to the queue if they were meant for the running turn', true, [], ['one', 'two', 'three']],
  ['are sent later if no turn was running', false, ['one', 'two'], ['three']],
])('if the connection is lost, two queued messages stay in order, and %s', async (_, steers, sent, left) => {
  let loseConnection = () => {}
  phone.onSend = () =>
    new Promise((_, reject) => {
      loseConnection = () => reject(unreachableError())
    })
  for (const { id } of queue().messages.ofChat('chat').slice(0, 2)) void steer(id, steers)
  await settle()
  await phone.goOnline(false)
  loseConnection()
  await settle()
  phone.onSend = async () => {}
  // Forgets the attempts made before the connection was lost, so that only messages sent after the
  // reconnection count.
  phone.sent.length = 0
  await phone.goOnline(true)
  expect([phone.sent, queued()]).toEqual([sent, left])
})

test("a message that is cancelled during its upload doesn't return to the queue if the connection is lost", async () => {
  const id = queue().enqueue('chat', 'look', [sampleAttachment('photo')])
  let loseConnection = () => {}
  phone.onUpload = () =>
    new Promise((_, reject) => {
      loseConnection = () => reject(unreachableError())
    })
  void steer(id)
  await settle()
  // The text returns to the draft at this point. The later failure must not queue the message a
  // second time or report a refusal.
  phone.outgoing.outbox.cancelOutgoing(id)
  loseConnection()
  await settle()
  expect([draft(), queued(), phone.refusals]).toEqual(['look', ['one', 'two', 'three'], []])
})

test('a queued message that the phone could not send before it was paired with another computer stays only in its queue', async () => {
  phone.onSend = () => {
    // The pairing changes while the message is being sent, so it no longer belongs to the current
    // computer when the failure arrives. It must still return to the queue of its owner, without a
    // second copy in the draft.
    bindPairingScope(JSON.stringify(['other desk', 'phone']))
    return Promise.reject(unreachableError())
  }
  await steer(queue().messages.ofChat('chat')[1]?.id)
  bindPairingScope(SCOPE)
  expect([queued(), draft()]).toEqual([['two', 'one', 'three'], ''])
})

test('a refused message returns to the draft, and the next one is sent', async () => {
  phone.onSend = async ({ text }) => {
    if (text === 'one') throw new TarnRpcError('No.')
  }
  await setStatus('free')
  // `phone.sent` also contains the refused attempt. A refused message starts no turn, so "two"
  // follows without waiting.
  expect([draft(), phone.sent, queued()]).toEqual(['one', ['one', 'two'], ['three']])
})

test('messages that are still being sent to the chat get their turn before the queue', async () => {
  let arrive = () => {}
  const arrived = new Promise<void>(resolve => {
    arrive = resolve
  })
  phone.onSend = () => arrived
  void phone.outgoing.outbox.submitMessage({ conversationId: 'chat', text: 'earlier' })
  await setStatus('free')
  // While "earlier" is on its way, each end of the waiting time starts a new hold. Three periods
  // show that the queue doesn't give up, and the last hold still covers the turn that "earlier"
  // starts.
  await phone.clock.advance(3 * SETTLE_FALLBACK_MS)
  arrive()
  await settle()
  expect([phone.sent, queued()]).toEqual([['earlier'], ['one', 'two', 'three']])
  await setStatus('busy')
  await setStatus('free')
  expect(phone.sent).toEqual(['earlier', 'one'])
})
