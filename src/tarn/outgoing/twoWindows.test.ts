/*
 * Checks how two windows of one browser share drafts, queued messages and the outbox without
 * losing a text or sending it twice. Before each test, two simulated phones are opened on the same
 * simulated browser, so what one window stores can reach the other. A test acts in one or both
 * windows, lets work proceed with `settle` or by advancing a manual clock, and then compares what
 * was sent with what both windows show. Delays, failures and a full disk come from replacing
 * fields of the browser, and sends that hang or are refused from replacing `onSend`. A promise
 * that depends on a manual clock has to be awaited after the clock was advanced, or the test
 * hangs.
 */
import { beforeEach, expect, test } from 'vitest'
import { ChatGoneError, connectionLostError, TarnRpcError, unreachableError } from '../link/requestErrors'
import { settle } from '../testing/manualClock'
import {
  FINGERPRINT,
  OutgoingPhone,
  SimulatedBrowser,
  sampleAttachment,
  uploadedRef,
} from '../testing/outgoingPhone'
import type { Attachment } from './attachments'
import { DRAFT_SAVE_MS, draftKey, fieldDraftKey } from './drafts'
import { answersDraftFieldName, quoteDraftFieldName } from './quotesAndAnswers'
import { WINDOW_RESPONSE_TIMEOUT_MS } from './unresponsiveWindowTracker'

const key = draftKey(FINGERPRINT, 'chat')
let browser: SimulatedBrowser
let one: OutgoingPhone
let other: OutgoingPhone

/**
 * Goes straight to the outbox and leaves drafts alone. The returned promise may stay pending as
 * long as the message does, so tests with a hanging send don't await it.
 */
const send = ({ outgoing }: OutgoingPhone, text: string) =>
  outgoing.outbox.submitMessage({ conversationId: 'chat', text })
/** Does the same as pressing "Send". */
const pressSend = ({ outgoing: { store, drafts, outbox } }: OutgoingPhone) =>
  store.transaction(() => {
    // Text and files have to be read before the draft is cleared, because inside a transaction the
    // store's `get` already returns the new values.
    const text = drafts.readDraft(key)
    const attachments = drafts.readDraftFiles(key)
    // Clearing and submitting share the transaction, so the store gets both changes in one write.
    // With two writes, an interruption between them could leave the text in neither place, or in
    // both.
    drafts.clearSentDraft(key, text)
    return outbox.submitMessage({ conversationId: 'chat', text, attachments })
  })
const waitingIn = ({ outgoing }: OutgoingPhone) =>
  outgoing.outbox.messages.ofCurrentPairing().map(({ text }) => text)
const draftIn = ({ outgoing }: OutgoingPhone) => outgoing.drafts.readDraft(key)

beforeEach(() => {
  browser = new SimulatedBrowser()
  // Both phones get the same browser but have a clock each. Advancing one clock makes time pass
  // for that window alone.
  one = new OutgoingPhone(browser)
  other = new OutgoingPhone(browser)
})

test('waiting messages are sent once and in order, each by the window in which it was written', async () => {
  one.online = false
  other.online = false
  await send(one, 'first')
  await settle()
  await send(other, 'second')
  await settle()
  expect([waitingIn(one), waitingIn(other)]).toEqual([
    ['first', 'second'],
    ['first', 'second'],
  ])
  // The other window goes online first, but its message is the later one, so it has to wait until
  // the first window has sent its own.
  await other.goOnline(true)
  expect(other.sent).toEqual([])
  await one.goOnline(true)
  await settle()
  expect([one.sent, other.sent, waitingIn(one), waitingIn(other)]).toEqual([['first'], ['second'], [], []])
})

test('an uploaded file stays on the computer if the user deletes its queued message just when another window sends it', async () => {
  const photo = sampleAttachment('photo', { uploaded: uploadedRef('photo', 'photo') })
  const id = one.outgoing.queue.enqueue('chat', 'look', [photo])
  await settle()
  // The send never ends, so the message is still on its way when the deletion is handled.
  other.onSend = () => new Promise(() => {})
  const { outbox, queue } = other.outgoing
  void queue.sendQueuedNow(
    id,
    message => outbox.submitMessage(message),
    () => {},
  )
  // There is no `settle` since the other window began to send, so this window still sees the
  // message in its queue and removes it. Deleting the upload as well would take the photo away
  // from the message being sent.
  one.outgoing.queue.removeQueued(id)
  await one.clock.advance(10_000)
  expect([other.sent, one.deletedUploadIds]).toEqual([['look'], []])
})

test('a message counts as just written only in its own window, and only for a few seconds', async () => {
  one.online = false
  send(one, 'first')
  await settle()
  // With the defaults, a missing message gives an empty id, and the expectation below fails
  // instead of the destructuring.
  const [{ id = '' } = {}] = one.outgoing.outbox.messages.ofCurrentPairing()
  const isJustWritten = () => [one, other].map(({ outgoing }) => outgoing.outbox.hasUserJustWritten(id))
  expect(isJustWritten()).toEqual([true, false])
  await one.clock.advance(10_000)
  expect(isJustWritten()).toEqual([false, false])
})

test('messages that two windows send at the same time arrive in the order in which they were written', async () => {
  let arrived = () => {}
  // `arrived` does nothing until the send has started and replaced it, so it may be called only
  // after the `settle` below.
  one.onSend = () =>
    new Promise<void>(resolve => {
      arrived = resolve
    })
  // Puts the clock of the other window 1 ms ahead. Both messages are written in the same turn, and
  // this makes "second" the later one.
  await other.clock.advance(1)
  send(one, 'first')
  send(other, 'second')
  await settle()
  expect([one.sent, other.sent]).toEqual([['first'], []])
  arrived()
  await settle()
  expect([other.sent, waitingIn(one), waitingIn(other)]).toEqual([['second'], [], []])
})

// In the second case, only the clock of the other window moves. From its point of view, the first
// window hasn't responded for the whole timeout, although it is still open.
test.each([
  ['was closed', () => browser.close('window 1')],
  ['sleeps', () => other.clock.advance(WINDOW_RESPONSE_TIMEOUT_MS)],
])('if a window %s, another one looks up its message and sends it', async (_, ends) => {
  one.onSend = () => new Promise(() => {})
  send(one, 'hello')
  await settle()
  expect(other.sent).toEqual([])
  await ends()
  await settle()
  // The question mark stands for a message that is looked up before it is sent, because an earlier
  // attempt may have arrived. A plain "hello" would mean that the window sent it without checking.
  expect(other.sent).toEqual(['hello?'])
})

test("if a window is refused after another one has taken over its message, the message isn't returned to the draft", async () => {
  // Without a chat, the key belongs to the draft under "New chat". The text of a refused first
  // message would return there.
  const home = draftKey(FINGERPRINT)
  let refuse = (_: Error) => {}
  one.onSend = () =>
    new Promise((_, reject) => {
      refuse = reject
    })
  let arrived = () => {}
  other.onSend = () =>
    new Promise<void>(resolve => {
      arrived = resolve
    })
  const start = { projectId: null, choice: {} }
  const sending = one.outgoing.outbox.submitMessage({ conversationId: 'new', text: 'begin', start })
  await settle()
  // The first window is still sending, but the other one now considers it unresponsive and takes
  // over the message.
  await other.clock.advance(WINDOW_RESPONSE_TIMEOUT_MS)
  expect(other.sent).toEqual(['begin?'])
  // The refusal reaches the first window only after the takeover. The other window's attempt is
  // still open, so the message has to stay in the outbox. Returning it to the draft would offer a
  // text that may arrive a moment later.
  refuse(new TarnRpcError('No.'))
  await sending
  expect([waitingIn(one), waitingIn(other)]).toEqual([['begin'], ['begin']])
  arrived()
  await settle()
  for (const phone of [one, other])
    expect([waitingIn(phone), phone.outgoing.drafts.readDraft(home)]).toEqual([[], ''])
})

test('a message on its way counts as sent, even if another window takes back a different one', async () => {
  one.online = false
  other.online = false
  one.onSend = () => new Promise(() => {})
  for (const conversationId of ['a', 'b'])
    one.outgoing.outbox.submitMessage({ conversationId, text: `to ${conversationId}` })
  await settle()
  // From here on, what the browser delays takes 100 ms on the first window's clock, so the actions
  // of the two windows overlap.
  browser.delay = () => new Promise(resolve => one.clock.after(100, () => resolve(0)))
  const [{ id = '' } = {}] = other.outgoing.outbox.messages.ofChat('b')
  // Cancelling "to b" is still on its way when the first window goes online and sends "to a". The
  // two changes must not overwrite each other: if the record that "to a" was started got lost, the
  // other window would later send it without looking it up.
  other.outgoing.outbox.cancelOutgoing(id)
  void one.goOnline(true)
  await one.clock.advance(2000)
  expect(one.sent).toEqual(['to a'])
  browser.close(one.window)
  await other.goOnline(true)
  await one.clock.advance(2000)
  // The message may have arrived.
  expect(other.sent).toEqual(['to a?'])
})

test('changes that another window made in one transaction are never visible in part', async () => {
  const { store } = other.outgoing
  // `get` is a method that uses `this`, so it has to be bound before it is passed on.
  // `transaction` is an arrow function in a field and doesn't need that.
  const visibleTexts = () => ['draft', 'message'].map(one.outgoing.store.get.bind(one.outgoing.store))
  store.set('draft', 'hello')
  await settle()
  // The notification about the first write arrives late.
  const delays = [1000, 0, 1000]
  // The first three delays come from the list, and later ones are 0.
  browser.delay = () => new Promise(resolve => one.clock.after(delays.shift() ?? 0, () => resolve(0)))
  store.transaction(() => {
    store.remove('draft')
    store.set('message', 'hello')
  })
  await one.clock.advance(10)
  // Both texts still have their old values. A mix such as `[null, null]` would show the text in
  // neither place, and `['hello', 'hello']` would show it in both.
  expect(visibleTexts()).toEqual(['hello', null])
  // This write follows the transaction and changes only `message`. Once it is visible, the earlier
  // removal of the draft has to be visible too.
  store.set('message', 'hello, sent')
  await one.clock.advance(10)
  expect(visibleTexts()).toEqual([null, 'hello, sent'])
})

test('a draft follows the changes of another window, and keeps what was added here', async () => {
  const write = async (phone: OutgoingPhone, text: string) => {
    phone.outgoing.drafts.writeDraft(key, text)
    // `writeDraft` alone doesn't store the text yet. That happens after this delay, or at once
    // with `flushDrafts`.
    await phone.clock.advance(DRAFT_SAVE_MS)
  }
  await write(one, 'hello')
  expect(draftIn(other)).toBe('hello')
  // The addition isn't saved yet when the first window clears the draft. The other window knows
  // "hello" as the shared text, so only this part is removed from "hello there", and "there"
  // remains.
  other.outgoing.drafts.writeDraft(key, 'hello there')
  one.outgoing.drafts.clearDraft(key)
  await settle()
  expect(draftIn(other)).toBe('there')
  one.outgoing.drafts.writeDraftFiles(key, [sampleAttachment('log')])
  await settle()
  expect(other.outgoing.drafts.readDraftFiles(key)).toMatchObject([{ id: 'log' }])
})

test('after one window has sent a draft, the other keeps plan mode and accounts, but not the access', async () => {
  const optionsIn = ({ outgoing: { drafts } }: OutgoingPhone) =>
    (['.meaning', '.accounts', '.next'] as const).map(kind => drafts.readSerializedDraftOptions(key, kind))
  const { drafts } = one.outgoing
  drafts.writeDraft(key, 'hello')
  drafts.writeSerializedDraftOptions(key, '{"projectId":"p","plan":true}')
  drafts.writeSerializedDraftOptions(key, '{"p":{"codex":"work"}}', '.accounts')
  drafts.writeSerializedDraftOptions(key, '{"p":{"runtimeMode":"full-access"}}', '.next')
  drafts.flushDrafts()
  await settle()
  // Makes sure that the options have arrived in the other window. Otherwise, the expectation after
  // sending would prove nothing about what is kept.
  expect(optionsIn(other)).toEqual(optionsIn(one))
  // Sending removes what belonged to this one message: `projectId` leaves the first record, which
  // keeps `plan`, and the `.next` record with the access becomes empty. The accounts stay as they
  // are.
  pressSend(one)
  await settle()
  expect(optionsIn(other)).toEqual(['{"plan":true}', '{"p":{"codex":"work"}}', ''])

  drafts.writeDraft(key, 'and again')
  drafts.flushDrafts()
  await settle()
  // Here the options are emptied while the draft has text. This is a choice of the user and not
  // the result of sending, so the other window must not hold on to plan mode.
  drafts.writeSerializedDraftOptions(key, '')
  await settle()
  expect(optionsIn(other)[0], 'turned off while there is text').toBe('')
})

test("text that both windows write at the same time is kept, and sent text doesn't return", async () => {
  const write = async (phone: OutgoingPhone, text: string) => {
    phone.outgoing.drafts.writeDraft(key, text)
    phone.outgoing.drafts.flushDrafts()
  }
  // Neither window knows the other's text when it writes. Both texts are kept, separated by an
  // empty line.
  write(one, 'first')
  write(other, 'second')
  await settle()
  await settle()
  expect([draftIn(one), draftIn(other)]).toEqual(['first\n\nsecond', 'first\n\nsecond'])
  // The other window clears the text that it knows, "first" and "second", while "third" is being
  // added. Only the addition may remain.
  write(one, 'first\n\nsecond\n\nthird')
  other.outgoing.drafts.clearDraft(key)
  await settle()
  await settle()
  expect([draftIn(one), draftIn(other)]).toEqual(['third', 'third'])
  // The shared text is a single "third", and the other window clears exactly that. Of the two
  // copies written here, one is new, so one has to stay: "third" and "fourth" remain. Removing
  // every matching paragraph would lose it.
  write(one, 'third\n\nthird\n\nfourth')
  other.outgoing.drafts.clearDraft(key)
  await settle()
  await settle()
  expect([draftIn(one), draftIn(other)]).toEqual(['third\n\nfourth', 'third\n\nfourth'])
})

test.each([
  ['both send the same text', 'hello', 'hello', ['hello'], ''],
  ['the other one has added text at the end', 'hello', 'hello there', ['hello', 'there'], ''],
  ['the other one has added text at the beginning', 'hello', 'well, hello', ['hello', 'well,'], ''],
])(
  "text that one window has sent isn't sent again by the other: %s",
  async (_, first, second, sent, remainingText) => {
    one.outgoing.drafts.writeDraft(key, first)
    await one.clock.advance(DRAFT_SAVE_MS)
    // Both windows could read the file, so a second copy of it would really be sent if both
    // messages kept the attachment.
    for (const { savedFiles } of [one, other]) savedFiles.set('log', 'here')
    one.outgoing.drafts.writeDraftFiles(key, [sampleAttachment('log', { outboxFile: 'log' })])
    await settle()
    // Not saved yet, so the first window doesn't know about the added text when it sends.
    other.outgoing.drafts.writeDraft(key, second)
    const files: string[] = []
    // Collects the file names from the sends of both windows in one list. It must contain the file
    // once, whichever window sends it.
    for (const phone of [one, other])
      phone.onSend = async ({ attachments }) => void files.push(...attachments.map(({ name }) => name))
    pressSend(one)
    pressSend(other)
    // Both have pressed "Send" before hearing of each other, so the whole text is waiting here at
    // first. The part that the first window has sent is taken out later: "hello there" becomes
    // "there".
    expect(waitingIn(other)).toEqual([second])
    for (let turn = 0; turn < 5; turn++) await settle()
    // Whether a message was looked up first doesn't matter here, so the question mark is removed.
    expect([...one.sent, ...other.sent].map(each => each.replace('?', ''))).toEqual(sent)
    expect([files, draftIn(one), draftIn(other), waitingIn(one), waitingIn(other)]).toEqual([
      ['log.txt'],
      remainingText,
      remainingText,
      [],
      [],
    ])
  },
)

test("a text that the user sends twice is sent twice, and an edit in another window doesn't count as sent", async () => {
  const { drafts } = one.outgoing
  browser.delay = () => new Promise(resolve => one.clock.after(100, () => resolve(0)))
  // Runs twice. With the delay, the second "ok" is written and sent before the first one has been
  // stored, and must not be mistaken for a repetition of it.
  for (const _ of 'ab') {
    drafts.writeDraft(key, 'ok')
    pressSend(one)
  }
  await one.clock.advance(2000)
  expect(one.sent).toEqual(['ok', 'ok'])
  drafts.writeDraft(key, 'Buy milk')
  await one.clock.advance(2000)
  // The other window hasn't received this edit when it sends, and still shows "Buy milk". The
  // first window has replaced that text, not sent it, so nothing may be taken out of the message.
  drafts.writeDraft(key, 'Buy bread')
  drafts.flushDrafts()
  pressSend(other)
  await one.clock.advance(2000)
  expect(other.sent).toEqual(['Buy milk'])
})

test('writes that a reload interrupts are completed by the next page in that window', async () => {
  const type = ({ outgoing }: OutgoingPhone, name: string, text: string) =>
    outgoing.drafts.writeDraft(fieldDraftKey(FINGERPRINT, name), text)
  type(one, 'todo', 'Buy lamps')
  type(one, 'name', 'Har')
  one.outgoing.drafts.flushDrafts()
  await settle()
  let turns = () => {}
  const turning = new Promise<void>(resolve => {
    turns = resolve
  })
  // Holds back the following writes until `turns` is called, which happens after the window was
  // closed.
  browser.delay = () => turning
  // One field is emptied and the other one is changed, so the next page has to complete a removal
  // as well as a new text.
  type(one, 'todo', '')
  type(one, 'name', 'Harbour')
  one.outgoing.drafts.flushDrafts()
  await settle()
  browser.close(one.window)
  turns()
  // Passing the clock and the window again makes this the next page of the same window. Without
  // them, it would be a third window.
  const reloaded = new OutgoingPhone(browser, one.clock, one.window)
  await settle()
  await settle()
  for (const { outgoing } of [reloaded, other])
    expect(['todo', 'name'].map(name => outgoing.drafts.readDraft(fieldDraftKey(FINGERPRINT, name)))).toEqual(
      ['', 'Harbour'],
    )
})

test('a new page merges the unfinished writes of the previous page with those of other windows', async () => {
  const write = ({ outgoing: { drafts } }: OutgoingPhone, text: string) => {
    drafts.writeDraft(key, text)
    drafts.flushDrafts()
  }
  write(one, 'first')
  await settle()
  browser.delay = () => new Promise(resolve => one.clock.after(100, () => resolve(0)))
  // Both texts start from the stored "first". One window adds a paragraph after it and the other
  // one before it, and the second of these writes is unfinished when its page closes.
  write(other, 'first\n\nsecond')
  write(one, 'third\n\nfirst')
  browser.close(one.window)
  const { outgoing } = new OutgoingPhone(browser, one.clock, one.window)
  // `whenSaved` waits for the last write that its own store has started, and a new store has none.
  // Without this write, it would resolve before the previous page's changes were merged.
  outgoing.store.set('message', 'back')
  // Reads the draft at the moment the write has ended. The promise can't be awaited here, because
  // the delays end only when the clock advances.
  const savedDraft = outgoing.store.whenSaved().then(() => outgoing.drafts.readDraft(key))
  await one.clock.advance(2000)
  expect(await savedDraft).toBe('third\n\nfirst\n\nsecond')
})

test('an unfinished transaction of the previous page is visible as a whole or not at all', async () => {
  const move = ({ store }: typeof one.outgoing) =>
    store.transaction(() => {
      // If another window has changed `from`, the whole transaction is dropped. No remaining text
      // is passed, so it can't continue with a part of it.
      store.abortIfChangedByOtherWindow('from')
      store.remove('from')
      store.set('to', 'words')
    })
  const shownIn = ({ outgoing: { store } }: OutgoingPhone) => [store.get('from'), store.get('to')]
  one.outgoing.store.set('from', 'words')
  await settle()
  browser.delay = () => new Promise(resolve => one.clock.after(100, () => resolve(0)))
  // This change comes before the move, but the first window doesn't know it yet and still moves
  // "words".
  other.outgoing.store.set('from', 'other words')
  move(one.outgoing)
  await other.clock.advance(0)
  await one.clock.advance(100)
  browser.close(one.window)
  const reloaded = new OutgoingPhone(browser, one.clock, one.window)
  await settle()
  // The move has to be absent as a whole. `['other words', 'words']` would keep its new text
  // without the removal, and `[null, 'words']` would delete what the other window wrote.
  expect(shownIn(reloaded)).toEqual(['other words', null])
  await one.clock.advance(2000)
  expect([shownIn(reloaded), shownIn(other)]).toEqual(Array(2).fill(['other words', null]))
})

test('if a page is killed right after "Send", the next one doesn\'t offer the text again', async () => {
  one.online = false
  other.online = false
  one.outgoing.drafts.writeDraft(key, 'hello')
  one.outgoing.drafts.flushDrafts()
  await settle()
  // Delayed work never ends from here on, so the next page can't rely on the old page having
  // finished its write.
  browser.delay = () => new Promise(() => {})
  pressSend(one)
  browser.close(one.window)
  const reloaded = new OutgoingPhone(browser, one.clock, one.window)
  // Offline, the message stays in the outbox, where the expectation can find it.
  reloaded.online = false
  await settle()
  expect([draftIn(reloaded), waitingIn(reloaded)]).toEqual(['', ['hello']])
})

test('a message waits for a slow disk, but not for one that never responds', async () => {
  browser.delay = () => new Promise<void>(resolve => void one.clock.after(2000, resolve))
  for (const text of ['one', 'two', 'three']) {
    one.outgoing.drafts.writeDraft(key, text)
    one.outgoing.drafts.flushDrafts()
  }
  // The three drafts and this message need 2 seconds each on the disk, one after the other. The
  // last write therefore ends at 8 seconds: nothing is sent at 7, and the message is sent at 8.
  send(one, 'hello')
  await one.clock.advance(7000)
  expect(one.sent).toEqual([])
  // Applies to later writes. The one that is already running still ends on time.
  browser.delay = () => new Promise(() => {})
  await one.clock.advance(1000)
  expect(one.sent).toEqual(['hello'])
  send(one, 'and this')
  // The write of this message never ends, so the disk makes no more progress. The message has to
  // go out anyway instead of waiting forever.
  await one.clock.advance(11_000)
  expect(one.sent).toEqual(['hello', 'and this'])
})

test('a message is sent only after its draft has been deleted from the disk', async () => {
  let finishWrite = () => {}
  // Keeps the disk busy until `finishWrite` is called. `sending` can be awaited only after that.
  browser.diskWrite = new Promise<void>(resolve => {
    finishWrite = resolve
  })
  const sending = send(one, 'hello')
  await settle()
  expect(one.sent).toEqual([])
  finishWrite()
  await sending
  expect(one.sent).toEqual(['hello'])
})

test('if a message is refused in both windows, it is in the draft only once', async () => {
  for (const phone of [one, other]) phone.onSend = () => Promise.reject(new Error('No.'))
  // The shared id makes this one message in two windows, not two messages with equal text.
  const both = [one, other].map(({ outgoing }) =>
    outgoing.outbox.submitMessage({ conversationId: 'chat', text: 'take this', id: 'same' }),
  )
  // Continues whether or not a refusal also rejects the promises of `submitMessage`.
  await Promise.allSettled(both)
  await settle()
  expect([draftIn(one), draftIn(other)]).toEqual(['take this', 'take this'])
})

test.each([
  ['at the same time', 0, ''],
  ['one after the other', 1, ''],
  ['at the same time, while something is written there', 0, 'earlier'],
  ['one after the other, while something is written there', 1, 'earlier'],
])(
  'the content of a deleted chat is under "New chat" only once when two windows notice %s',
  async (_, turns, before) => {
    const home = draftKey(FINGERPRINT)
    for (const phone of [one, other]) {
      phone.online = false
      phone.chats = [{ id: 'chat' }]
    }
    // The deleted chat has content in three places: the outbox, the queue and the draft. All of it
    // has to be moved.
    await send(one, 'sent')
    one.outgoing.queue.enqueue('chat', 'queued')
    one.outgoing.drafts.writeDraft(key, 'half a word')
    one.outgoing.drafts.writeDraft(home, before)
    one.outgoing.drafts.flushDrafts()
    await settle()
    expect(draftIn(other)).toBe('half a word')
    expect(other.outgoing.drafts.readDraft(home)).toBe(before)
    for (const phone of [one, other]) {
      phone.deletedIds.add('chat')
      phone.chats = []
    }
    // Not awaited, so that the other window starts while this one is still returning the content.
    // `turns` sets how far this one gets before that.
    void one.goOnline(false)
    for (let turn = 0; turn < turns; turn++) await settle()
    await other.goOnline(false)
    await settle()
    // The returned texts come before what was already written there, for example "sent", "queued",
    // "half a word", "earlier". The filter leaves out an empty `before`, which would otherwise add
    // empty lines at the end.
    for (const { outgoing } of [one, other])
      expect(outgoing.drafts.readDraft(home)).toBe(
        ['sent', 'queued', 'half a word', before].filter(Boolean).join('\n\n'),
      )
  },
)

test.each([
  ['chat', 'chat'],
  ['room:1', 'tarnbot-room:1'],
])('unfinished answers and a quote also return from %s, and only once', async (chat, queueId) => {
  const field = (name: string) => fieldDraftKey(FINGERPRINT, name)
  // `JSON.stringify` leaves out `sent` if it is undefined, so unfinished answers are stored
  // without this property.
  const answers = (typed: object, sent?: true) => JSON.stringify({ step: 1, chosen: {}, typed, sent })
  const chatFields = {
    [field(quoteDraftFieldName(queueId))]: 'The lamp\n\nturns',
    [field(answersDraftFieldName(queueId, 'asked:1'))]: answers({
      colour: 'Blue',
      size: 'As large as\n\nthe old one',
    }),
    [field(answersDraftFieldName(queueId, 'given'))]: answers({ colour: 'Red' }, true),
  }
  // Belongs to a chat that still exists, and has to stay unchanged.
  const otherFields = {
    [field(quoteDraftFieldName('other'))]: 'Stays',
    [field(answersDraftFieldName('other', 'a'))]: answers({ a: 'b' }),
  }
  for (const phone of [one, other]) phone.chats = [{ id: 'chat' }, { id: 'other' }]
  for (const [key, text] of Object.entries({ ...chatFields, ...otherFields }))
    one.outgoing.drafts.writeDraft(key, text)
  one.outgoing.drafts.flushDrafts()
  await settle()
  for (const phone of [one, other]) {
    phone.deletedIds.add(chat)
    phone.chats = [{ id: 'other' }]
  }
  await Promise.all([one.goOnline(true), other.goOnline(true)])
  await settle()
  for (const { outgoing } of [one, other]) {
    const now = (key: string) => outgoing.drafts.readDraft(key)
    // The answers come first, then the quote with "> " before each of its lines, including the
    // empty one. "Red" is missing because those answers were already sent, but their record is
    // emptied like the others.
    expect(now(draftKey(FINGERPRINT))).toBe('Blue\n\nAs large as\n\nthe old one\n\n> The lamp\n> \n> turns')
    expect(Object.keys(chatFields).map(now)).toEqual(['', '', ''])
    expect(Object.keys(otherFields).map(now)).toEqual(Object.values(otherFields))
  }
})

test('content returns only once, even if one window still adds to it while the other returns it', async () => {
  // Here the windows also learn from a failed send that the chat is gone. One window holds the
  // message and the other one has written the draft, so each may return content while the other is
  // doing the same.
  for (const phone of [one, other]) phone.onSend = () => Promise.reject(new ChatGoneError())
  one.online = false
  await send(one, 'sent')
  other.outgoing.drafts.writeDraft(key, 'half a word')
  for (const phone of [one, other]) {
    phone.deletedIds.add('chat')
    phone.chats = []
  }
  await Promise.all([one.goOnline(true), other.goOnline(true)])
  await settle()
  for (const { outgoing } of [one, other])
    expect(outgoing.drafts.readDraft(draftKey(FINGERPRINT))).toBe('sent\n\nhalf a word')
})

test("a file isn't lost if one window sends it while another returns it from a deleted chat", async () => {
  for (const phone of [one, other]) {
    phone.online = false
    phone.chats = [{ id: 'chat' }]
  }
  const attachments = [sampleAttachment('plan', { outboxFile: 'plan' })]
  one.outgoing.drafts.restoreToDraft(key, { text: 'look', attachments })
  await settle()
  // The first delay is 0 and later ones are 100 ms. `??` keeps the 0, while `||` would turn it
  // into 100.
  const delays = [0]
  browser.delay = () => new Promise(resolve => one.clock.after(delays.shift() ?? 100, () => resolve(0)))
  pressSend(one)
  await one.clock.advance(50)
  other.deletedIds.add('chat')
  // This window learns of the message before it learns that the draft was cleared.
  for (const wait of [180, 1000]) {
    other.chats = []
    await other.goOnline(false)
    await one.clock.advance(wait)
  }
  const home = draftKey(FINGERPRINT)
  const { drafts } = other.outgoing
  const files = drafts.readDraftFiles(home).map(({ id }) => id)
  expect([drafts.readDraft(home), files]).toEqual(['look', ['plan']])
})

test('if the storage is full, the user can be told, and unsaved texts are stored as soon as there is room', async () => {
  one.onSend = () => Promise.reject(unreachableError())
  const { store } = one.outgoing
  browser.isFull = true
  await send(one, 'hello')
  await settle()
  one.outgoing.drafts.writeDraft(key, 'more')
  one.outgoing.drafts.flushDrafts()
  await settle()
  // Nothing is on the disk, but both texts can still be read, because the store's `get` looks at
  // its unsaved texts before it asks the storage.
  expect([store.isFull(), browser.texts.size, waitingIn(one), draftIn(one)]).toEqual([
    true,
    0,
    ['hello'],
    'more',
  ])
  browser.isFull = false
  // Any write makes the store try its unsaved texts again, so "hello" is stored too, although only
  // the draft has changed.
  one.outgoing.drafts.writeDraft(key, 'more words')
  one.outgoing.drafts.flushDrafts()
  expect(await store.whenSaved()).toBe(true)
  expect([...browser.texts.values()].join()).toContain('hello')
})

test('a draft of another window appears even if this window could not save its own draft before', async () => {
  const write = async ({ outgoing: { drafts } }: OutgoingPhone, text: string) => {
    drafts.writeDraft(key, text)
    drafts.flushDrafts()
    await settle()
  }
  browser.failingWrites = Number.POSITIVE_INFINITY
  await write(other, 'never mind')
  // This leaves an unsaved empty draft in the store of the other window. As long as it is there,
  // `get` returns it instead of what the first window writes.
  await write(other, '')
  browser.failingWrites = 0
  await write(one, 'hello')
  // An unrelated write is enough to make the store retry. The outdated empty draft has to give way
  // to "hello", and must not delete it.
  other.outgoing.store.set('next', 'write')
  await settle()
  expect([other.outgoing.store.isFull(), draftIn(one), draftIn(other)]).toEqual([false, 'hello', 'hello'])
})

test('a message that was sent while the storage was full is not in the draft after a restart', async () => {
  one.outgoing.drafts.restoreToDraft(key, { text: 'hello', attachments: [] })
  await settle()
  browser.isFull = true
  void pressSend(one)
  await settle()
  // The browser is still full, yet nothing counts as unsaved: once the message is sent, there are
  // only records to delete, and that needs no room.
  expect([one.sent, [...browser.texts], one.outgoing.store.isFull()]).toEqual([['hello'], [], false])
})

test.each([
  [1, ''],
  [2, ''],
  [1, 'earlier'],
  [2, 'earlier'],
])(
  'a message is sent once if saving its draft fails %i times meanwhile (draft before: "%s")',
  async (failures, earlierDraft) => {
    const { drafts, store } = one.outgoing
    if (earlierDraft) drafts.writeDraft(key, earlierDraft)
    drafts.flushDrafts()
    await settle()
    browser.delay = () => new Promise<void>(resolve => one.clock.after(20, resolve))
    // The store tries a failed write a second time after freeing space. One failure therefore
    // tests the retry, and two failures test the text that stays in memory.
    browser.failingWrites = failures
    drafts.writeDraft(key, 'hello')
    drafts.flushDrafts()
    // The write of the draft takes 20 ms, so the user sends while it is still running and before
    // it fails. The retry must not bring back the draft that was cleared meanwhile.
    await one.clock.advance(10)
    void pressSend(one)
    await one.clock.advance(2000)
    expect([one.sent, waitingIn(one), draftIn(one), store.isFull()]).toEqual([['hello'], [], '', false])
    expect([...browser.texts]).toEqual([])
  },
)

test('settings that another window chooses while the first message of a new chat arrives are still sent', async () => {
  let arrive = () => {}
  one.onSend = () => new Promise<void>(resolve => (arrive = resolve))
  const start = { projectId: null, choice: {} }
  void one.outgoing.outbox.submitMessage({ id: 'first', conversationId: 'new', text: 'begin', start })
  await settle()
  // The first send has already left with the earlier settings.
  other.outgoing.outbox.updateNewChatSettings('first', { runtimeMode: 'supervised' })
  const brought: unknown[] = []
  // The running send still uses the previous handler, so only the next one gets here. The message
  // is sent again, after a lookup, to bring the new settings.
  one.onSend = async message => brought.push(message.start?.choice.runtimeMode)
  arrive()
  await settle()
  await settle()
  expect([waitingIn(one), waitingIn(other), one.sent, brought]).toEqual([
    [],
    [],
    ['begin', 'begin?'],
    ['supervised'],
  ])
})

/**
 * The fixed id lets `choose` address this message from any window.
 */
const begin = ({ outgoing }: OutgoingPhone, attachments: readonly Attachment[] = []) => {
  const start = { projectId: null, choice: {} }
  void outgoing.outbox.submitMessage({
    id: 'first',
    conversationId: 'new',
    text: 'begin',
    start,
    attachments,
  })
}
const choose = ({ outgoing }: OutgoingPhone) =>
  outgoing.outbox.updateNewChatSettings('first', { runtimeMode: 'supervised' })
/**
 * The delay runs on the clock of the first window, so tests have to advance `one.clock` even for
 * writes of other windows.
 */
const slowDisk = () => {
  browser.delay = () => new Promise(resolve => one.clock.after(100, () => resolve(0)))
}

test.each([
  ['repeatedly by a window that takes over too late', true],
  ['by a window that sends nothing', false],
])(
  'a message of a closed window is sent only once, even if its settings are changed %s',
  async (_, isLate) => {
    const writer = new OutgoingPhone(browser)
    for (const phone of [writer, one, other]) {
      phone.online = false
      phone.onSend = () => new Promise(() => {})
    }
    begin(writer)
    await settle()
    // The writer was offline until it closed, so its message can't have arrived. It is therefore
    // sent without a lookup.
    browser.close(writer.window)
    await settle()
    slowDisk()
    // In the late case, both remaining windows are online and may want to take over the message.
    // In the other case, this window changes the settings but stays offline, and must not keep the
    // online one from sending.
    if (isLate) void one.goOnline(true)
    else choose(one)
    void other.goOnline(true)
    for (let times = 0; times < 3; times++) {
      if (isLate) choose(other)
      await one.clock.advance(200)
    }
    await one.clock.advance(3000)
    // Which window sends doesn't matter, as long as there is one send in total.
    expect([...one.sent, ...other.sent]).toEqual(['begin'])
  },
)

test('if another window changes the settings while a message is being sent, the message is looked up before it is sent again', async () => {
  let uploaded = () => {}
  // Holds the message back at its upload, so that the disk can be made slow just before the actual
  // send begins.
  one.onUpload = () => new Promise<void>(resolve => (uploaded = resolve))
  one.onSend = () => new Promise(() => {})
  one.savedFiles.set('log', 'here')
  begin(one, [sampleAttachment('log', { outboxFile: 'log' })])
  await settle()
  slowDisk()
  uploaded()
  await one.clock.advance(150)
  // The new settings are written while the first window is sending. They must not hide that the
  // send has begun, or the other window would send the message later without looking it up.
  choose(other)
  await one.clock.advance(1000)
  browser.close(one.window)
  await one.clock.advance(1000)
  expect([one.sent, other.sent]).toEqual([['begin'], ['begin?']])
})

test('text that had already arrived leaves the draft again, even while the user is writing there', async () => {
  one.onSend = () => Promise.reject(connectionLostError())
  // The connection was lost after the message had arrived. The first window finds this out only
  // when it is online again.
  one.hasReached = async () => true
  await send(one, 'hello')
  await one.goOnline(false)
  slowDisk()
  const [{ id = '' } = {}] = other.outgoing.outbox.messages.ofCurrentPairing()
  other.outgoing.outbox.cancelOutgoing(id)
  // With steps of 100 ms, the user's typing starts at 190 ms and the clock then moves on to 210
  // ms, so it overlaps with the end of the second step. Later, "hello" has to leave the draft
  // without taking "more" with it.
  await one.clock.advance(190)
  one.outgoing.drafts.writeDraft(key, 'more')
  one.outgoing.drafts.flushDrafts()
  await one.clock.advance(20)
  await one.goOnline(true)
  await one.clock.advance(3000)
  expect([draftIn(one), draftIn(other)]).toEqual(['more', 'more'])
})

test.each([
  ['delete', ''],
  ['archive', 'begin'],
] as const)(
  'after a window is closed while it has to %s a new chat, the other one does not send the first message',
  async (removal, expectedDraft) => {
    one.onSend = () => new Promise(() => {})
    const start = { projectId: null, choice: {} }
    void one.outgoing.outbox.submitMessage({ id: 'first', conversationId: 'new', text: 'begin', start })
    await settle()
    const { outbox } = one.outgoing
    // The removal never ends, so the window closes in the middle of it. The other window has to
    // finish the job: the text of a deleted chat is dropped, and that of an archived one returns
    // to the draft under "New chat".
    void outbox.whileRemovingChat(outbox.messages.find('first'), removal, () => new Promise(() => {}))
    await settle()
    browser.close(one.window)
    await other.clock.advance(60_000)
    expect([other.sent, waitingIn(other)]).toEqual([[], []])
    expect(other.outgoing.drafts.readDraft(draftKey(FINGERPRINT))).toBe(expectedDraft)
  },
)

test('while a window deletes a new chat, its text neither returns nor is sent in the other one', async () => {
  one.onSend = () => new Promise(() => {})
  const start = { projectId: null, choice: {} }
  void one.outgoing.outbox.submitMessage({ id: 'first', conversationId: 'new', text: 'begin', start })
  void one.outgoing.outbox.submitMessage({ conversationId: 'new', text: 'and go on' })
  await settle()
  const { outbox } = one.outgoing
  const deletion = () => one.outgoing.whileDeleting(['new'], () => new Promise<void>(() => {}))
  void outbox.whileRemovingChat(outbox.messages.find('first'), 'delete', deletion)
  // The first window stays open, but time passes only for the other one, to which it seems
  // unresponsive. Neither the first message nor the one after it may be taken over while the
  // deletion is still running.
  await other.clock.advance(60_000)
  expect([other.sent, other.outgoing.drafts.readDraft(draftKey(FINGERPRINT))]).toEqual([[], ''])
})
