/*
 * Each test writes messages on a simulated phone, decides through callbacks such as `onSend` and
 * `onUpload` how the computer answers, and then compares what was sent, what still waits and what
 * returned to a draft. Time passes only through the manual clock, and `settle` lets pending
 * promises finish, so both have to be awaited before results are read. Calling `open` again stands
 * for a restart with the same stored texts. A failure reaches the caller of `submitMessage` if it
 * is still waiting, and `phone.refusals` otherwise.
 */
import { beforeEach, expect, test } from 'vitest'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import {
  ChatArchivedError,
  ChatGoneError,
  ComputerReportedError,
  connectionLostError,
  TarnRpcError,
  unreachableError,
  WorktreeGoneError,
} from '../link/requestErrors'
import { bindPairingScope } from '../pairing/pairingStorageScope'
import { settle } from '../testing/manualClock'
import { FINGERPRINT, OutgoingPhone, SCOPE, sampleAttachment, uploadedRef } from '../testing/outgoingPhone'
import { draftKey } from './drafts'
import { MessageRefusedError } from './outbox'
import { outboxTurns } from './outboxTurns'
import { roomConversationId, roomQueueId } from './roomMessages'

/**
 * The helpers below read this variable at each call, because every test gets a new phone.
 */
let phone: OutgoingPhone
const outbox = () => phone.outgoing.outbox
const send = (text: string, more = {}) => outbox().submitMessage({ conversationId: 'chat', text, ...more })
const waiting = () =>
  outbox()
    .messages.ofCurrentPairing()
    .map(({ text, state }) => `${text} ${state}`)
/**
 * `null` selects the draft for new chats, which belongs to no conversation.
 */
const draft = (chat: string | null) => phone.outgoing.drafts.readDraft(draftKey(FINGERPRINT, chat))

const startIn = (projectId: string) => ({ projectId, choice: {} })

beforeEach(() => {
  phone = new OutgoingPhone()
})

test('a message is stored before it is sent, and deleted once it has arrived', async () => {
  let storedThen = ''
  // The store is read at the moment of sending. Looking at it after `send` would be too late,
  // because the message has been deleted by then.
  phone.onSend = async () => {
    storedThen = [...phone.texts.values()].join()
  }
  await send('hello')
  expect(storedThen).toContain('hello')
  // The whole store must be empty, so a record that is left behind under any other key fails the
  // test as well.
  expect(phone.texts.size).toBe(0)
})

test('a message that may have arrived is looked up before it is sent again, even after a crash', async () => {
  phone.onSend = () => Promise.reject(connectionLostError())
  await send('lost?')
  // This attempt never ends, so the phone is reopened while the message is still marked as being
  // sent. That is the state after a crash.
  phone.onSend = () => new Promise(() => {})
  phone.clock.advance(1000)
  await settle()
  phone.onSend = async () => {}
  phone.open()
  await settle()
  // The simulated phone adds a question mark to a message that may already have arrived. The first
  // attempt is recorded as written, "lost?", and both later ones as "lost??": one after the lost
  // connection, one after the restart.
  expect(phone.sent).toEqual(['lost?', 'lost??', 'lost??'])

  phone.sent.length = 0
  // If the computer couldn't be reached at all, the message can't have arrived. It is therefore
  // repeated as "stays", without the added question mark.
  phone.onSend = () => Promise.reject(unreachableError())
  await send('stays')
  expect(waiting()).toEqual(['stays waiting'])
  phone.onSend = async () => {}
  await phone.clock.advance(1000)
  expect(phone.sent).toEqual(['stays', 'stays'])
})

test("a message that the conversation already shows isn't sent again", async () => {
  phone.onSend = () => Promise.reject(connectionLostError())
  await send('there', { id: 'known' })
  phone.arrivedIds.add('known')
  // The message leaves the outbox although the phone isn't brought online, since the conversation
  // is enough to show that it arrived.
  await phone.goOnline(false)
  expect(waiting()).toEqual([])
  expect(phone.sent).toEqual(['there'])
})

test('the delay doubles after each failed attempt, and ends when the computer is back', async () => {
  phone.onSend = () => Promise.reject(unreachableError())
  await send('patient')
  const attempts = async (ms: number) => {
    await phone.clock.advance(ms)
    return phone.sent.length
  }
  // The awaits run one after another. The first attempt was made at once, the second follows after
  // 1000 ms. The next delay is 2000 ms, so 1999 ms add nothing and 1 ms more brings the third. The
  // last delay is 4000 ms, of which 3999 have passed.
  expect([await attempts(1000), await attempts(1999), await attempts(1), await attempts(3999)]).toEqual([
    2, 2, 3, 3,
  ])
  await phone.goOnline(false)
  // One millisecond of the delay is left, so the fourth attempt comes from the new connection and
  // not from the timer.
  await phone.goOnline(true)
  expect(phone.sent.length).toBe(4)
})

test('each chat sends its oldest message first, and no chat waits for another', async () => {
  phone.online = false
  await Promise.all([send('first'), send('second'), send('elsewhere', { conversationId: 'other' })])
  // No attempt ends, so "first" blocks its chat for the rest of the test.
  phone.onSend = () => new Promise(() => {})
  await phone.goOnline(true)
  // The list is sorted because the order between two chats isn't fixed. Only the order within a
  // chat is.
  expect(phone.sent.toSorted()).toEqual(['elsewhere', 'first'])
  send('new')
  await settle()
  expect(phone.sent).toHaveLength(2)
})

test('a message can be taken back while its files are being uploaded', async () => {
  let arrive = () => {}
  // The test keeps the function that ends the upload, so that it can take the message back before
  // the file has arrived.
  phone.onUpload = () => new Promise<void>(resolve => (arrive = resolve))
  const film = { attachments: [sampleAttachment('film')] }
  void send('look', film)
  void send('and then')
  await send('elsewhere', { conversationId: 'other' })
  const [first] = outbox().messages.ofChat('chat')
  const shownItems = outboxTurns(outbox().messages.ofChat('chat'), []).flatMap(({ items }) => items)
  // The second message has no files, yet it is shown as waiting behind the first one, because a
  // chat sends in order.
  expect(shownItems).toMatchObject([{ pending: 'uploading' }, { pending: 'behind' }])
  expect(phone.sent).toEqual(['elsewhere'])
  outbox().cancelOutgoing(first!.id)
  // The upload ends after the message was taken back. This late success must not send "look", but
  // it may not block "and then" either.
  arrive()
  await settle()
  expect(phone.sent).toEqual(['elsewhere', 'and then'])
  expect(draft('chat')).toBe('look')

  // A connection that is lost during the upload leaves the message waiting, and the next attempt
  // begins with the upload after 1000 ms.
  phone.onUpload = () => Promise.reject(connectionLostError())
  await send('once more', { attachments: [sampleAttachment('another film')] })
  expect(waiting()).toEqual(['once more waiting'])
  phone.onUpload = () => new Promise(() => {})
  await phone.clock.advance(1000)
  expect(waiting()).toEqual(['once more uploading'])
  phone.onUpload = async () => {}
  // The stored state says that a file is being uploaded, but no upload has survived the restart.
  // The reopened phone has to start it again, or the message would wait forever.
  phone.open()
  await settle()
  expect(phone.sent.at(-1)).toBe('once more')
})

test('messages after the first one of a new chat wait until the chat has started', async () => {
  let started = () => {}
  phone.onSend = () => new Promise<void>(done => (started = done))
  send('begin', { start: { projectId: null, choice: {} } })
  await send('and then')
  await settle()
  // The second message would go to a chat that doesn't exist yet. It stays waiting as long as the
  // computer hasn't confirmed the first one.
  expect([phone.sent, waiting()]).toEqual([['begin'], ['begin sending', 'and then waiting']])
  started()
  await settle()
  expect(phone.sent).toEqual(['begin', 'and then'])
})

test('a refused message returns to its draft with its files, before any newer text', async () => {
  phone.onSend = () => Promise.reject(new TarnRpcError('airdropped.png is too large.'))
  const { drafts } = phone.outgoing
  // The promise isn't awaited here. The newer text is written in the same turn, before the refusal
  // can be handled, so the draft already has content when the message returns to it.
  const sending = send('take this', { attachments: [sampleAttachment('log')] })
  drafts.writeDraft(draftKey(FINGERPRINT, 'chat'), 'and that')
  await expect(sending).rejects.toThrow(MessageRefusedError)
  expect(draft('chat')).toBe('take this\n\nand that')
  expect(drafts.readDraftFiles(draftKey(FINGERPRINT, 'chat'))).toMatchObject([{ id: 'log' }])
  expect(waiting()).toEqual([])
})

// The last column but one names the draft to which the message returns. A message that starts a
// chat goes to the draft for new chats, since its own chat was never created.
test.each([
  ['in a chat', 'chat', {}],
  ['that starts one', null, { start: startIn('harbour') }],
])(
  'the files of a refused message %s are uploaded again, because the computer may have deleted them',
  async (_, chat, more) => {
    const uploaded = uploadedRef('old', 'log')
    phone.savedFiles.set('log', 'saved:log')
    // Only the old upload is refused. The second attempt can thus succeed only if the file was
    // really uploaded again under another id.
    phone.onSend = async ({ attachments }) => {
      if (attachments.some(file => file.uploaded?.id === uploaded.id))
        throw new ComputerReportedError('No such file.')
    }
    // The first file has a saved copy on the phone and the second has none. That decides which of
    // them may lose its reference to the upload.
    const attachments = [
      sampleAttachment('log', { uploaded, outboxFile: 'log' }),
      sampleAttachment('lost', { uploaded: uploadedRef('lost', 'lost') }),
    ]
    await expect(send('read this', { attachments, ...more })).rejects.toThrow(MessageRefusedError)
    const returned = phone.outgoing.drafts.readDraftFiles(draftKey(FINGERPRINT, chat))
    // A file that is no longer on the phone can't be uploaded again.
    expect(returned.map(file => file.uploaded?.id)).toEqual([undefined, 'on desk: lost'])
    await send('read this', { conversationId: 'chat', attachments: returned })
    // The refused attempt is counted too, so two entries mean that the second one went through.
    expect(phone.sent).toEqual(['read this', 'read this'])
  },
)

// The last two columns are the draft that gets the file back, with `null` for new chats, and
// whether its upload is kept. In the last row the computer's refusal is only the cause of an error
// with a text of the app, so the cause has to be examined as well.
test.each([
  ['after an emergency stop', new UserFacingError('Stopped.'), 'chat', true],
  ['in an archived chat', new ChatArchivedError(), null, true],
  [
    'that the computer refused, with a text of the app',
    new UserFacingError('Attach it again.', { cause: new ComputerReportedError('attachment_unavailable') }),
    'chat',
    false,
  ],
])(
  'a large file stays uploaded unless the computer refused it: a message %s',
  async (_, failure, chat, stays) => {
    phone.onSend = () => Promise.reject(failure)
    const film = sampleAttachment('film', { uploaded: uploadedRef('film', 'film'), outboxFile: 'film' })
    await expect(send('watch this', { attachments: [film] })).rejects.toThrow(MessageRefusedError)
    const [returned] = phone.outgoing.drafts.readDraftFiles(draftKey(FINGERPRINT, chat))
    expect(returned?.uploaded !== undefined).toBe(stays)
  },
)

// Each refused message returns on its own. If every one were simply put in front of the draft, the
// result would be three, two, one, four. Returned texts have to stay in order among themselves and
// still come before the text that was typed later.
test('several refused messages return in their original order', async () => {
  phone.online = false
  for (const text of ['one', 'two', 'three']) await send(text)
  phone.outgoing.drafts.writeDraft(draftKey(FINGERPRINT, 'chat'), 'four')
  phone.onSend = () => Promise.reject(new TarnRpcError('No.'))
  await phone.goOnline(true)
  expect(draft('chat')).toBe('one\n\ntwo\n\nthree\n\nfour')
})

test('if the first message of a new chat is refused, it returns to the draft for new chats, and the user is told', async () => {
  phone.online = false
  await send('begin', { start: { projectId: null, choice: {} } })
  phone.onSend = () => Promise.reject(new TarnRpcError('No.'))
  await phone.goOnline(true)
  expect([draft(null), draft('chat')]).toEqual(['begin', ''])
  // The message was submitted while the phone was offline, and that call has long returned. The
  // refusal can no longer reject its promise, so it has to be reported separately.
  expect(phone.refusals).toEqual(['MessageRefused: No.'])
})

test('if a new chat never starts, everything written in it returns to the draft for new chats', async () => {
  const { drafts, queue } = phone.outgoing
  phone.online = false
  await send('begin', { start: { projectId: null, choice: {} } })
  await send('go on')
  queue.enqueue('chat', 'and then', [sampleAttachment('log')])
  drafts.writeDraft(draftKey(FINGERPRINT, 'chat'), 'or not')
  phone.onSend = () => Promise.reject(new TarnRpcError('No.'))
  await phone.goOnline(true)
  // The order is that in which the texts would have been sent: outbox, then queue, and the
  // unfinished draft last.
  expect([draft(null), draft('chat')]).toEqual(['begin\n\ngo on\n\nand then\n\nor not', ''])
  expect(drafts.readDraftFiles(draftKey(FINGERPRINT))).toMatchObject([{ id: 'log' }])
  // Only the first message was tried. The others are withdrawn without an attempt, because their
  // chat will never exist.
  expect([waiting(), queue.messages.all(), phone.sent]).toEqual([[], [], ['begin']])
})

test('if a chat was deleted, its messages return to the draft for new chats', async () => {
  phone.online = false
  await send('one')
  await send('two')
  phone.onSend = () => Promise.reject(new ChatGoneError())
  await phone.goOnline(true)
  // "two" was never sent. The answer to "one" already shows that the chat is gone, so all its
  // messages move together.
  expect([draft(null), draft('chat'), waiting(), phone.sent]).toEqual(['one\n\ntwo', '', [], ['one']])
})

test.each([
  ['approval-required', { plan: true, projectId: 'p' }, 'approval-required'],
  ['full-access', { plan: true, projectId: 'p' }, undefined],
])(
  'if a chat with plan mode and access %s was deleted, its text has the options %j and access %s',
  async (runtimeMode, options, access) => {
    const { drafts } = phone.outgoing
    // These are the settings of the chat as the phone last saw them in the list. They are the only
    // source for project and access here, because the message itself carries none.
    phone.listedSettings.set('chat', { projectId: 'p', choice: { runtimeMode, interactionMode: 'plan' } })
    phone.onSend = () => Promise.reject(new ChatGoneError())
    await expect(send('one')).rejects.toThrow('no longer on your computer')
    // The options are stored in two records. `.meaning` holds the project and plan mode, `.next`
    // holds settings such as the access, grouped by project.
    const [meaning, next] = (['.meaning', '.next'] as const).map(kind =>
      JSON.parse(drafts.readSerializedDraftOptions(draftKey(FINGERPRINT), kind)),
    )
    // Full access isn't carried over from the deleted chat, so the second row expects no access in
    // the record of project "p".
    expect([draft(null), meaning, next.p.runtimeMode]).toEqual(['one', options, access])
  },
)

test.each(['', 'earlier'])(
  'if the access of a deleted chat is unknown, the agent asks for approval, even if that is not the default (draft: "%s")',
  async earlier => {
    const { drafts } = phone.outgoing
    const key = draftKey(FINGERPRINT)
    // No settings are listed for the chat in this test, and the default is full access. Falling
    // back to the default would give the returned text more rights than its chat may have had.
    phone.defaultAccess = { runtimeMode: 'full-access', accessAt: phone.clock.now() }
    drafts.writeDraft(key, earlier)
    phone.onSend = () => Promise.reject(new ChatGoneError())
    await expect(send('one')).rejects.toThrow('no longer on your computer')
    // A missing record reads as an empty string, which `JSON.parse` rejects. The fallback turns
    // that into an ordinary mismatch. The key `''` stands for no project.
    expect(JSON.parse(drafts.readSerializedDraftOptions(key, '.next') || '{}')).toMatchObject({
      '': { runtimeMode: 'supervised', accessAt: phone.clock.now() },
    })
  },
)

test('a cancelled first message keeps its project and model if the computer has already created the chat', async () => {
  const { drafts, outbox } = phone.outgoing
  const key = draftKey(FINGERPRINT)
  phone.online = false
  const start = { projectId: null, choice: { model: 'opus', runtimeMode: 'full-access' } }
  await outbox.submitMessage({ id: 'first', conversationId: 'chat', text: 'one', start })
  // The listed chat differs from the message in both project and access. The access is taken from
  // here, because it is the stricter one, while the project and the model stay as they were
  // chosen.
  phone.listedSettings.set('chat', { projectId: 'home-folder', choice: { runtimeMode: 'supervised' } })
  outbox.cancelOutgoing('first')
  expect(JSON.parse(drafts.readSerializedDraftOptions(key))).toEqual({ projectId: '' })
  expect(JSON.parse(drafts.readSerializedDraftOptions(key, '.next'))).toMatchObject({
    '': { model: 'opus', runtimeMode: 'supervised' },
  })
})

test('if a chat was deleted, text that is already in the draft for new chats keeps its project', async () => {
  const { drafts } = phone.outgoing
  const key = draftKey(FINGERPRINT)
  // The earlier text enters through `restoreToDraft`, so it counts as returned and stays in front
  // of "one". Text that is typed with `writeDraft` comes after a returned message instead.
  drafts.restoreToDraft(key, {
    text: 'earlier',
    attachments: [],
    meanings: { '.meaning': '{"projectId":"a"}' },
  })
  phone.listedSettings.set('chat', { projectId: 'b', choice: { runtimeMode: 'full-access' } })
  phone.onSend = () => Promise.reject(new ChatGoneError())
  await expect(send('one')).rejects.toThrow('no longer on your computer')
  expect(draft(null)).toBe('earlier\n\none')
  expect(JSON.parse(drafts.readSerializedDraftOptions(key))).toEqual({ projectId: 'a' })
})

// The columns are the draft's project, the access of the deleted chat, the access of the draft,
// and the result. The result is the stricter of the two, in the order supervised, auto, full
// access. `undefined` means that the draft has no access of its own, and the default is full
// access.
test.each([
  ['a', 'supervised', 'full-access', 'supervised'],
  ['a', 'auto', 'full-access', 'auto'],
  ['a', 'auto', undefined, 'auto'],
  ['a', 'full-access', 'auto', 'auto'],
  [undefined, 'supervised', undefined, 'supervised'],
  ['no-project', 'supervised', 'full-access', 'supervised'],
])(
  'a draft for project %s gets text of a deleted chat with plan mode and access %s: its access changes from %s to %s',
  async (projectId, chatAccess, draftAccess, expected) => {
    const { drafts } = phone.outgoing
    const key = draftKey(FINGERPRINT)
    phone.defaultAccess = { runtimeMode: 'full-access' }
    const settings = { harness: 'claude', model: 'opus', providerAccountId: 'work', modelAt: 1 }
    // Without a project there are no options to write. Spreading `undefined` later adds nothing,
    // so that row expects plan mode alone.
    const meaning = projectId && { projectId, copy: 'new' }
    drafts.writeDraft(key, 'earlier')
    if (meaning) drafts.writeSerializedDraftOptions(key, JSON.stringify(meaning))
    // Only project "a" has its own group of settings. A draft without a project and one with
    // "no-project" both use the empty key.
    const settingsKey = projectId === 'a' ? 'a' : ''
    const next = { [settingsKey]: { ...settings, runtimeMode: draftAccess } }
    drafts.writeSerializedDraftOptions(key, JSON.stringify(next), '.next')
    const choice = { runtimeMode: chatAccess, interactionMode: 'plan' }
    phone.listedSettings.set('chat', { projectId: 'b', choice })
    phone.onSend = () => Promise.reject(new ChatGoneError())
    await expect(send('one')).rejects.toThrow('no longer on your computer')
    const [newMeaning, newNext] = (['.meaning', '.next'] as const).map(kind =>
      JSON.parse(drafts.readSerializedDraftOptions(key, kind)),
    )
    expect(newMeaning).toEqual({ ...meaning, plan: true })
    // The time of the access change is left out of the comparison. All other settings, including
    // `modelAt`, must be exactly those of the draft and not those of the deleted chat.
    const { accessAt: _, ...newSettings } = newNext[settingsKey]
    expect(newSettings).toEqual({ ...settings, runtimeMode: expected })
  },
)

test.each([
  ['is deleted, too', ['one']],
  ['is sent if the chat could not be deleted', ['one', 'one', 'two']],
])('text that is being sent while the user deletes its chat %s', async (_, sent) => {
  let refuse = () => {}
  phone.onSend = () => new Promise((_, reject) => (refuse = () => reject(new ChatGoneError())))
  void send('one')
  await settle()
  let endDeletion = () => {}
  const deletion = new Promise<void>((resolve, reject) => {
    // The expected list decides how the deletion ends: with one sent text it succeeds, with three
    // it fails.
    endDeletion = sent.length === 1 ? resolve : () => reject(new Error('No.'))
  })
  // In the second row the deletion is rejected on purpose. The empty handler keeps that from
  // ending the test as an unhandled rejection.
  void phone.outgoing.whileDeleting(['chat'], () => deletion).catch(() => {})
  refuse()
  phone.onSend = async () => {}
  await send('two')
  // Sending would succeed by now, and a minute is longer than the first retry delays. Only the
  // unfinished deletion can hold both messages back.
  await phone.clock.advance(60_000)
  expect([phone.sent, draft(null)]).toEqual([['one'], ''])
  endDeletion()
  await phone.clock.advance(60_000)
  // After a successful deletion both texts are gone without a notice, since the user wanted that.
  // After a failed one, "one" is tried again before "two". In neither case does any text move to
  // the draft for new chats.
  expect([phone.sent, waiting(), draft(null), phone.refusals]).toEqual([sent, [], '', []])
})

test("a draft doesn't return if the user deletes its chat while the phone checks whether the chat exists", async () => {
  phone.outgoing.drafts.writeDraft(draftKey(FINGERPRINT, 'chat'), 'half a word')
  phone.chats = []
  phone.deletedIds.add('chat')
  // The connection starts the check, and the promise is kept so that the deletion can begin while
  // the question whether the chat exists is still open. The set of chats being deleted must
  // therefore be read again after the answer.
  const check = phone.goOnline(true)
  let endDeletion = () => {}
  const deletion = new Promise<void>(resolve => (endDeletion = resolve))
  void phone.outgoing.whileDeleting(['chat'], () => deletion)
  await check
  endDeletion()
  await settle()
  expect([draft(null), draft('chat'), phone.refusals]).toEqual(['', '', []])
})

test('if a chat is deleted at the computer, its queue and draft return, whatever is on the screen', async () => {
  const { drafts, queue } = phone.outgoing
  queue.enqueue('chat', 'queued', [sampleAttachment('log')])
  drafts.writeDraft(draftKey(FINGERPRINT, 'chat'), 'half a word')
  drafts.writeDraft(draftKey(FINGERPRINT, 'archived'), 'stays')
  drafts.writeDraft(draftKey(FINGERPRINT, 'field:todo'), 'stays too')
  drafts.writeDraft(draftKey(FINGERPRINT, 'room:1'), 'to all')
  // The queue of a group chat has another id than its conversation. Both have to be recognized as
  // "room:1", or the queued text would be left behind.
  queue.enqueue('tarnbot-room:1', 'to all, queued')
  phone.deletedIds.add('chat').add('field:todo')
  phone.chats = [{ id: 'chat' }]
  await phone.goOnline(true)
  // The chat is still listed, and listed chats aren't looked up. That is why nothing returns in
  // this first round.
  expect(phone.refusals).toEqual([])
  phone.chats = []
  await phone.goOnline(true)
  expect([draft(null), draft('chat')]).toEqual(['queued\n\nhalf a word', ''])
  expect([draft('archived'), draft('field:todo')]).toEqual(['stays', 'stays too'])
  expect(phone.refusals).toHaveLength(1)
  expect(phone.refusals[0]).toContain('no longer on your computer')
  // Group chats are in no list, so they are checked after each new connection, even if the lists haven't changed.
  phone.deletedIds.add('room:1')
  // The same array is set again later. A check is skipped if the list is the one seen last, so
  // `null` has to come between. It also makes the phone forget which unlisted chats it has already
  // found.
  const { chats } = phone
  phone.chats = null
  await phone.goOnline(true)
  phone.chats = chats
  await phone.goOnline(true)
  expect(draft(null)).toBe('queued\n\nhalf a word\n\nto all, queued\n\nto all')
  expect([draft('room:1'), queue.messages.all()]).toEqual(['', []])
})

test('the draft of a group chat returns some minutes after the group was deleted, even without a reconnect', async () => {
  phone.outgoing.drafts.writeDraft(draftKey(FINGERPRINT, 'room:1'), 'to all')
  phone.chats = []
  await phone.goOnline(true)
  phone.deletedIds.add('room:1')
  // A new array starts another check, but the group was looked up less than 300,000 ms ago and is
  // skipped.
  phone.chats = []
  await phone.goOnline(true)
  expect(draft(null)).toBe('')
  // After exactly 300,000 ms the group may be looked up again, because only shorter times are
  // skipped. The clock alone starts no check, so the list has to change once more.
  await phone.clock.advance(300_000)
  phone.chats = []
  await phone.goOnline(true)
  expect([draft(null), draft('room:1')]).toEqual(['to all', ''])
})

test("while the phone checks whether a chat exists, changes of the lists don't repeat the request", async () => {
  phone.outgoing.drafts.writeDraft(draftKey(FINGERPRINT, 'archived'), 'half a word')
  const checkedIds: string[] = []
  phone.hasConversation = id => {
    checkedIds.push(id)
    // The answer never comes, so the first check stays open while two more lists arrive. The chat
    // is noted before the request is made, and the later checks therefore skip it.
    return new Promise(() => {})
  }
  for (const id of ['one', 'two', 'three']) {
    phone.chats = [{ id }]
    await phone.goOnline(true)
  }
  expect(checkedIds).toEqual(['archived'])
})

test('a message whose file is missing returns to its draft instead of being sent without the file', async () => {
  phone.online = false
  await send('look', { attachments: [sampleAttachment('photo'), sampleAttachment('log')] })
  // The saved copy disappears while the app is closed. Only the file that is still there can
  // return to the draft.
  phone.savedFiles.delete('photo')
  phone.open()
  await phone.goOnline(true)
  expect(phone.sent).toEqual([])
  expect(phone.refusals[0]).toContain("didn't reach Tarn")
  const back = phone.outgoing.drafts.readDraftFiles(draftKey(FINGERPRINT, 'chat'))
  expect(back.map(({ id }) => id)).toEqual(['log'])
})

test('a message whose file could not be saved and is gone returns to its draft, and later ones are sent', async () => {
  phone.online = false
  // Without space no copy of the photo can be saved, so the message depends on the original file.
  // That one is gone by the time the phone is reopened.
  phone.isDiskFull = true
  const photo = sampleAttachment('photo')
  await send('look', { attachments: [photo, sampleAttachment('log')] })
  await send('and then')
  phone.deletedUris.add(photo.uri)
  phone.open()
  await phone.goOnline(true)
  // The failed message must not hold up its chat: "and then" was written later and is sent
  // nevertheless.
  expect([draft('chat'), phone.sent]).toEqual(['look', ['and then']])
  const back = phone.outgoing.drafts.readDraftFiles(draftKey(FINGERPRINT, 'chat'))
  expect(back.map(({ id }) => id)).toEqual(['log'])
})

test('messages for another computer are neither shown nor sent until the phone is paired with it again', async () => {
  phone.online = false
  await send('for the desk')
  bindPairingScope(JSON.stringify(['laptop', 'phone']))
  await phone.goOnline(true)
  // `all` also contains messages of other pairings, which is the only way to get this id while the
  // laptop is paired.
  const [{ id = '' } = {}] = outbox().messages.all()
  // Cancelling has no effect on a message for another computer. If it had, nothing would be left
  // to send after the switch back.
  outbox().cancelOutgoing(id)
  expect([waiting(), phone.sent]).toEqual([[], []])
  bindPairingScope(SCOPE)
  // No new connection is simulated here. The change of the pairing alone has to start the sending.
  await settle()
  expect(phone.sent).toEqual(['for the desk'])
})

test('the user is told once about messages for another computer, and again when one is added', async () => {
  phone.online = false
  await send('for the desk')
  bindPairingScope(JSON.stringify(['laptop', 'phone']))
  const untold = () => outbox().messagesForOtherComputers().length
  expect(untold()).toBe(1)
  outbox().dismissMessagesForOtherComputers()
  // Reopening shows that the dismissal was stored and isn't just remembered while the app runs.
  phone.open()
  expect(untold()).toBe(0)
  await send('for the desk too', { owner: SCOPE })
  // The count is one and not two, because the dismissed message stays dismissed when another is
  // added.
  expect(untold()).toBe(1)
})

test('a message that is taken back returns to its draft, before any newer text', async () => {
  phone.online = false
  await send('take this', { attachments: [sampleAttachment('log')] })
  phone.outgoing.drafts.writeDraft(draftKey(FINGERPRINT, 'chat'), 'and that')
  outbox().cancelOutgoing(outbox().messages.ofCurrentPairing()[0]?.id ?? '')
  expect([draft('chat'), waiting()]).toEqual(['take this\n\nand that', []])
  const files = phone.outgoing.drafts.readDraftFiles(draftKey(FINGERPRINT, 'chat'))
  expect(files).toMatchObject([{ id: 'log' }])
})

// The last column is the draft to which the text returns. A failure of `null` means that the user
// takes the message back.
test.each([
  ['the user has cancelled it', null, 'chat'],
  ['its chat was deleted', new ChatGoneError(), null],
])(
  'text that returns because %s is not in the image mode that was turned on for the next message',
  async (_, failure, target) => {
    phone.online = false
    await send('Fix the login page')
    const { drafts } = phone.outgoing
    // Image mode is chosen after the message was written, so it belongs to the next message.
    // Merging it with the returned text would turn a request for a code change into one for an
    // image.
    drafts.writeSerializedDraftOptions(draftKey(FINGERPRINT, 'chat'), '{"image":{"ratio":"1:1"}}')
    if (failure) {
      phone.onSend = () => Promise.reject(failure)
      await phone.goOnline(true)
    } else outbox().cancelOutgoing(outbox().messages.ofCurrentPairing()[0]?.id ?? '')
    const options = drafts.readSerializedDraftOptions(draftKey(FINGERPRINT, target))
    expect([draft(target), options.includes('image')]).toEqual(['Fix the login page', false])
  },
)

test('settings that are chosen for a new chat are sent with its first message, and return with it', async () => {
  phone.online = false
  const choice = { harness: 'claude', model: 'opus', providerAccountId: 'work', runtimeMode: 'full-access' }
  await send('begin', { start: { projectId: 'harbour', choice } })
  const [{ id } = { id: '' }] = outbox().messages.ofCurrentPairing()
  outbox().updateNewChatSettings(id, { interactionMode: 'plan' })
  // `refused` is declared on the next line, but it is assigned only when the message is sent.
  // Going online before that declaration would throw a `ReferenceError`.
  phone.onSend = () => new Promise((_, refuse) => (refused = () => refuse(new TarnRpcError('No.'))))
  let refused = () => {}
  await phone.goOnline(true)
  // This change comes while the message is already on its way. It can't reach the attempt any
  // more, but must be part of what returns to the draft.
  outbox().updateNewChatSettings(id, { runtimeMode: 'supervised' })
  refused()
  await settle()
  const { drafts } = phone.outgoing
  const storedOptions = (kind?: '.next') =>
    JSON.parse(drafts.readSerializedDraftOptions(draftKey(FINGERPRINT), kind))
  expect([draft(null), storedOptions()]).toEqual(['begin', { plan: true, projectId: 'harbour' }])
  expect(storedOptions('.next')).toMatchObject({ harbour: { ...choice, runtimeMode: 'supervised' } })
})

// The last two columns are the worktree of the draft before and after. "/storm" is the one that is
// gone, so it is removed wherever it stands, while "/calm" is kept.
test.each([
  ['an empty draft', '', '/storm', undefined],
  ['text for the same worktree', 'Half a sentence', '/storm', undefined],
  ['text for another worktree', 'Half a sentence', '/calm', '/calm'],
])('if the worktree of a new chat is gone, its message returns to %s without it', async (...row) => {
  const [, text, copyBefore, copy] = row
  phone.online = false
  await send('begin', { start: { projectId: 'harbour', choice: { worktreePath: '/storm' } } })
  const { drafts } = phone.outgoing
  const key = draftKey(FINGERPRINT)
  drafts.writeDraft(key, text)
  drafts.writeSerializedDraftOptions(key, JSON.stringify({ projectId: 'harbour', copy: copyBefore }))
  let attempts = 0
  phone.onSend = () => {
    attempts++
    return Promise.reject(new WorktreeGoneError())
  }
  await phone.goOnline(true)
  // A missing worktree won't come back by waiting, so the message must return after one attempt
  // instead of being retried.
  expect(attempts).toBe(1)
  expect(draft(null)).toBe(['begin', text].filter(Boolean).join('\n\n'))
  // `toEqual` treats a property that is `undefined` like a missing one, so the first two rows also
  // match a record without `copy`.
  expect(JSON.parse(drafts.readSerializedDraftOptions(key))).toEqual({ projectId: 'harbour', copy })
})

test('a refused first message keeps its project and access if the phone switches to another computer meanwhile', async () => {
  const start = { projectId: 'harbour', choice: { runtimeMode: 'full-access' } }
  phone.defaultAccess = { runtimeMode: 'full-access' }
  phone.onSend = async () => {
    // The pairing changes during the attempt. The refused text must still go to the draft of the
    // computer for which it was written, so the owner can't be read from the current pairing
    // afterwards.
    bindPairingScope(JSON.stringify(['laptop', 'phone']))
    throw new TarnRpcError('No.')
  }
  await expect(send('begin', { start })).rejects.toThrow('No.')
  const storedOptions = (kind?: '.next') =>
    JSON.parse(phone.outgoing.drafts.readSerializedDraftOptions(draftKey(FINGERPRINT), kind))
  expect([draft(null), storedOptions()]).toEqual(['begin', { projectId: 'harbour' }])
  expect(storedOptions('.next')).toMatchObject({ harbour: { runtimeMode: 'full-access' } })
})

test('settings that were changed after the first message of a new chat arrived are still sent', async () => {
  phone.onSend = () => Promise.reject(connectionLostError())
  const start = { projectId: null, choice: { runtimeMode: 'full-access' } }
  await send('begin', { id: 'first', start })
  await phone.goOnline(false)
  // The first attempt carried full access and may have arrived. From now on the computer's copy of
  // the settings can be outdated.
  outbox().updateNewChatSettings('first', { runtimeMode: 'supervised' })
  phone.arrivedIds.add('first')
  const sentModes: unknown[] = []
  phone.onSend = async message => sentModes.push(message.start?.choice.runtimeMode)
  await phone.goOnline(true)
  // A message that has arrived normally leaves the outbox without another attempt. Here it is sent
  // once more, because that is how the changed access reaches the computer.
  expect([sentModes, waiting()]).toEqual([['supervised'], []])
})

test.each([
  ['first', 'second'],
  ['second', 'first'],
])(
  'merged text from two new chats gets no more permissions than either chat had: %s, then %s',
  async (...ids) => {
    phone.online = false
    phone.defaultAccess = { runtimeMode: 'full-access' }
    for (const id of ['first', 'second'])
      await send(id, {
        id,
        conversationId: id,
        start: { projectId: id, choice: { runtimeMode: 'supervised' } },
      })
    await phone.clock.advance(1000)
    const accessAt = phone.clock.now()
    // Only the first chat is raised to full access, and that is also the latest choice. Neither
    // its later time nor the order of the two cancellations may let it win over the supervised
    // chat.
    outbox().updateNewChatSettings('first', { runtimeMode: 'full-access' })
    for (const id of ids) outbox().cancelOutgoing(id)
    const next = JSON.parse(phone.outgoing.drafts.readSerializedDraftOptions(draftKey(FINGERPRINT), '.next'))
    // The merged draft takes the project of the text that returned last. `toEqual` also rules out
    // a second record for the other project.
    expect(next).toEqual({ [ids[1]!]: expect.objectContaining({ runtimeMode: 'supervised', accessAt }) })
  },
)

test.each([
  ['in a chat', {}, 'chat'],
  ['that starts one', { start: { projectId: null, choice: {} } }, null],
])(
  "a message %s that had arrived before it was taken back leaves the draft, and isn't sent again",
  async (_, more, chat) => {
    phone.onSend = () => Promise.reject(connectionLostError())
    await send('lost?', { id: 'lost', ...more })
    // The phone is offline when the message is taken back, so it can't find out yet whether the
    // message has arrived. The text returns to the draft for the time being.
    await phone.goOnline(false)
    outbox().cancelOutgoing('lost')
    expect([draft(chat), waiting()]).toEqual(['lost?', []])
    phone.arrivedIds.add('lost')
    phone.open()
    // The user has continued the returned text. Only the part that had arrived may be removed
    // later, which leaves "And more".
    phone.outgoing.drafts.writeDraft(draftKey(FINGERPRINT, chat), 'lost? And more')
    // The same text is submitted again before the phone knows about the arrival. It has to be
    // recognized as a copy and dropped, even though a new chat gets another conversation id.
    await send('lost?', { conversationId: chat ?? 'another', ...more })
    await phone.goOnline(true)
    expect([draft(chat), waiting(), phone.sent]).toEqual(['And more', [], ['lost?']])
    expect(phone.refusals).toEqual([expect.stringContaining('had already received it')])
  },
)

test.each([
  ['chat', 'chat'],
  [roomConversationId('crew'), roomQueueId('crew')],
])(
  'if a message to %s had arrived before it was taken back, its queued copy is removed, but not a similar message',
  async (conversationId, queueId) => {
    const { drafts, queue } = phone.outgoing
    const key = draftKey(FINGERPRINT, conversationId)
    const queued = () => queue.messages.ofChat(queueId).map(({ id }) => id)
    const attachments = [sampleAttachment('log', { uploaded: uploadedRef('log', 'log'), outboxFile: 'log' })]
    phone.savedFiles.set('log', '')
    const takeBackArrivedMessage = async (id: string, more = {}) => {
      phone.onSend = () => Promise.reject(connectionLostError())
      await send('continue', { id, conversationId, ...more })
      await phone.goOnline(false)
      outbox().cancelOutgoing(id)
      phone.arrivedIds.add(id)
      await phone.clock.advance(1000)
    }
    // This one is queued before the message is sent, so it can't be a copy of it. It must survive
    // all three rounds, and the clock is moved on to give it an earlier time.
    const earlier = queue.enqueue(queueId, 'continue')
    await phone.clock.advance(1000)

    await takeBackArrivedMessage('first')
    const later = queue.enqueue(queueId, 'continue')
    await phone.goOnline(true)
    // The draft still holds the returned text, so that is the copy which is removed. One arrival
    // removes one copy, and both queued messages stay.
    expect([drafts.readDraft(key), queued()]).toEqual(['', [earlier, later]])

    await takeBackArrivedMessage('second', { attachments })
    // The returned text moves from the draft to the queue, as if the user had queued it. Now the
    // copy has to be found there, and its file tells it apart from the two messages without one.
    drafts.clearDraft(key)
    queue.enqueue(queueId, 'continue', attachments)
    await phone.goOnline(true)
    await phone.clock.advance(10_000)
    // The saved file is deleted together with the copy. The upload isn't, because the message that
    // arrived uses it.
    expect([queued(), phone.savedFiles.size, phone.deletedUploadIds]).toEqual([[earlier, later], 0, []])

    queue.removeQueued(later)
    await takeBackArrivedMessage('third')
    drafts.clearDraft(key)
    await phone.goOnline(true)
    // Neither a draft nor a later copy is left in the third round. The earlier message has the
    // same text but stays, and the user has been told once in each round.
    expect([queued(), phone.refusals.length]).toEqual([[earlier], 3])
  },
)

test.each([
  ['look', '@Bo', true],
  ['@Bo look', '', true],
  ['@Bo look', '@Ada', false],
])(
  'in a group chat, the queued message “%s” to the chosen member “%s” counts as a copy of “@Bo look”: %s',
  async (text, missingMentions, isCopy) => {
    const { drafts, queue } = phone.outgoing
    const conversationId = roomConversationId('crew')
    phone.onSend = () => Promise.reject(connectionLostError())
    await send('@Bo look', { id: 'arrived', conversationId })
    await phone.goOnline(false)
    outbox().cancelOutgoing('arrived')
    phone.arrivedIds.add('arrived')
    await phone.clock.advance(1000)
    drafts.clearDraft(draftKey(FINGERPRINT, conversationId))
    queue.enqueue(roomQueueId('crew'), text, [], undefined, { missingMentions })
    await phone.goOnline(true)
    await phone.clock.advance(10_000)
    expect(phone.refusals).toHaveLength(1)
    expect(queue.messages.ofChat(roomQueueId('crew'))).toHaveLength(isCopy ? 0 : 1)
  },
)

test.each([
  ['a message', {}],
  ['a message with a file', { attachments: [sampleAttachment('log')] }],
])(
  '%s that is taken back and sent again waits until the phone knows whether it has arrived, and so do later messages',
  async (_, more) => {
    phone.onSend = () => Promise.reject(connectionLostError())
    await send('lost?', { id: 'lost', ...more })
    let resolveHasReached = (_: boolean) => {}
    // The lookup stays open until the test answers it. Meanwhile sending would succeed, so only
    // the missing answer can hold the two new messages back.
    phone.hasReached = () => new Promise(resolve => (resolveHasReached = resolve))
    outbox().cancelOutgoing('lost')
    phone.onSend = async () => {}
    await send('lost?', more)
    await send('and then')
    await settle()
    expect(phone.sent).toEqual(['lost?'])
    resolveHasReached(false)
    await settle()
    // The second "lost?" has no added question mark, because it is a new message that was never
    // tried. It still goes before "and then".
    expect(phone.sent).toEqual(['lost?', 'lost?', 'and then'])
  },
)

// Text alone doesn't make a copy. The files and the project have to match too, or something that
// the user added would be lost without notice.
test.each([
  ['with an additional file', {}, { attachments: [sampleAttachment('log')] }],
  ['in another project', { start: startIn('one') }, { start: startIn('two') }],
])(
  'a message that is taken back and sent again %s is always sent, even if the first one has arrived',
  async (_, before, after) => {
    phone.onSend = () => Promise.reject(connectionLostError())
    await send('see this', { id: 'lost', ...before })
    await phone.goOnline(false)
    outbox().cancelOutgoing('lost')
    phone.arrivedIds.add('lost')
    phone.onSend = async () => {}
    // The returned text is taken out of the draft, as if the user had sent it from there.
    // Otherwise the arrival would be settled by removing it from the draft, and the comparison
    // with the new message would not be tested.
    phone.outgoing.drafts.clearDraft(draftKey(FINGERPRINT, 'start' in before ? null : 'chat'))
    await send('see this', after)
    await phone.goOnline(true)
    expect(phone.sent).toEqual(['see this', 'see this'])
  },
)

test('if the computer refuses to look for a message that was taken back, it is asked only once', async () => {
  phone.onSend = () => Promise.reject(connectionLostError())
  await send('lost?', { id: 'lost' })
  phone.hasReached = async () => {
    // The computer has answered, unlike after a lost connection, so asking again would bring
    // nothing new. The record of the recalled message is dropped, and the text stays in the draft.
    throw new TarnRpcError('This Tarnbot is no longer on your computer.')
  }
  outbox().cancelOutgoing('lost')
  await settle()
  expect([outbox().recalled.all(), draft('chat')]).toEqual([[], 'lost?'])
})

test('if a message is taken back during another attempt and then arrives, its text and files leave the draft', async () => {
  const { drafts } = phone.outgoing
  const key = draftKey(FINGERPRINT, 'chat')
  drafts.restoreToDraft(key, { text: 'earlier', attachments: [] })
  phone.onSend = () => Promise.reject(connectionLostError())
  await send('lost?', { id: 'lost', attachments: [sampleAttachment('log')] })
  let arrive = () => {}
  phone.onSend = () => new Promise<void>(resolve => (arrive = resolve))
  // This starts the second attempt, which stays open. The message is then taken back while it may
  // arrive at any moment.
  await phone.clock.advance(1000)
  outbox().cancelOutgoing('lost')
  await phone.clock.advance(10_000)
  // Nothing is known yet after ten seconds, so the text stays in the draft and the user isn't told
  // anything.
  expect([draft('chat'), phone.refusals]).toEqual(['earlier\n\nlost?', []])
  phone.arrivedIds.add('lost')
  arrive()
  await phone.clock.advance(10_000)
  // Removing the text may leave blank space behind, which is why the draft is trimmed before it is
  // compared.
  expect([draft('chat').trim(), drafts.readDraftFiles(key)]).toEqual(['earlier', []])
  expect(phone.refusals).toEqual([expect.stringContaining('had already received it')])
})

test('after the phone was paired again with the same computer, messages that may have arrived are checked and sent', async () => {
  phone.onSend = () => Promise.reject(connectionLostError())
  await send('lost?', { id: 'lost' })
  // The scope names the computer first and the phone second. The computer is the same, but the
  // pairing is new, so the stored message belongs to an earlier scope.
  bindPairingScope(JSON.stringify([FINGERPRINT, 'phone again']))
  phone.onSend = async () => {}
  phone.open()
  await settle()
  // This message was tried before and may have arrived, so it is sent with the added question mark
  // instead of being returned to the draft.
  expect([draft('chat'), waiting(), phone.sent]).toEqual(['', [], ['lost?', 'lost??']])
})

test('after the phone was paired again with the same computer, waiting messages return to their drafts, and the user is told', async () => {
  // These messages were never tried, so they can't have arrived. Unlike a message whose connection
  // was lost, they go back to the user, who decides whether to send them again.
  phone.online = false
  await send('one')
  await send('begin', { conversationId: 'new', start: { projectId: null, choice: {} } })
  await send('go on', { conversationId: 'new' })
  phone.outgoing.queue.enqueue('chat', 'two', [sampleAttachment('log')])
  const recipients = { picked: ['bo'], missingMentions: '@Bo' }
  phone.outgoing.queue.enqueue(roomQueueId('crew'), 'look', [], undefined, recipients)
  bindPairingScope(JSON.stringify([FINGERPRINT, 'phone again']))
  phone.open()
  await phone.goOnline(true)
  expect([draft('chat'), draft(null), draft('new')]).toEqual(['one\n\ntwo', 'begin\n\ngo on', ''])
  // The draft has no separate place for the chosen recipients, so the missing mention is written
  // in front of the text.
  expect(draft(roomConversationId('crew'))).toBe('@Bo look')
  expect(phone.outgoing.drafts.readDraftFiles(draftKey(FINGERPRINT, 'chat'))).toMatchObject([{ id: 'log' }])
  expect([phone.sent, outbox().messages.all(), phone.outgoing.queue.messages.all()]).toEqual([[], [], []])
  // Six texts from three places return at once, but the user gets a single notice.
  expect(phone.refusals).toHaveLength(1)
})

test('if the phone is paired with another computer during an upload, it sends nothing there', async () => {
  const sending = send('secret', { attachments: [sampleAttachment('plan', { data: 'x' })] })
  // The switch happens in the same turn, before the upload can finish. The pairing has to be
  // compared again afterwards, or the message would go to the laptop.
  bindPairingScope(JSON.stringify(['laptop', 'phone']))
  await sending
  expect(phone.sent).toEqual([])
  bindPairingScope(SCOPE)
  await phone.clock.advance(1000)
  // Back at the first computer, the message is sent with the added question mark, so it is treated
  // as one that may have arrived.
  expect(phone.sent).toEqual(['secret?'])
})

test('removing a computer deletes everything that was written for it, and nothing else', async () => {
  const { outgoing } = phone
  phone.online = false
  await send('unsent', { attachments: [sampleAttachment('log')] })
  outgoing.queue.enqueue('chat', 'queued')
  outgoing.drafts.writeDraft(draftKey(FINGERPRINT, 'chat'), 'half a wo')
  // This draft consists of a file only. It has to be deleted as well, although there is no text
  // with it.
  outgoing.drafts.writeDraftFiles(draftKey(FINGERPRINT), [sampleAttachment('plan')])
  outgoing.drafts.writeDraft(draftKey('laptop'), 'for the laptop')
  for (const computer of [FINGERPRINT, 'laptop'])
    outgoing.store.set(`tarn.mobile.app-draft.["${computer}",null,"home",null]`, `app for ${computer}`)
  outgoing.drafts.flushDrafts()
  // This file was still displayed when the page was closed.
  phone.savedFiles.set('sent', '')
  expect(outgoing.hasUnsentMessagesOrDrafts(FINGERPRINT)).toBe(true)
  outgoing.deleteMessagesAndDrafts(FINGERPRINT)
  await settle()
  // No message refers to the file "sent" any more, so the count is zero only if saved files
  // without an owner are deleted too.
  expect([outgoing.hasUnsentMessagesOrDrafts(FINGERPRINT), phone.savedFiles.size]).toEqual([false, 0])
  expect([...phone.texts.values()].sort()).toEqual(['app for laptop', 'for the laptop'])
})
