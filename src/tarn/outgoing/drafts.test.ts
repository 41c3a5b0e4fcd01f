/*
 * Tests the draft store through a simulated phone whose clock, stored texts and saved files the
 * tests control. Calling `phone.open()` acts as a restart: what was only in memory is gone, and
 * what is read afterwards comes from the stored texts. Many tests therefore write, reopen and then
 * read. The later tests also cover the cleanup, which must spare the files and fields that
 * something still needs.
 */
import { beforeEach, expect, test } from 'vitest'
import { createMapStore } from '../testing/createMapStore'
import { OutgoingPhone, sampleAttachment } from '../testing/outgoingPhone'
import { DRAFT_SAVE_MS, draftKey, fieldDraftKey, MAX_FIELD_DRAFT_AGE_DAYS, MAX_FIELD_DRAFTS } from './drafts'
import { quoteDraftFieldName } from './quotesAndAnswers'

const key = draftKey('desk', 'room:1')
let phone: OutgoingPhone
/**
 * Looked up at each call, because a reference kept across `phone.open()` would still answer from
 * the old memory.
 */
const drafts = () => phone.outgoing.drafts

beforeEach(() => {
  phone = new OutgoingPhone()
})

test('a draft is saved regularly while the user keeps typing', async () => {
  drafts().writeDraft(key, 'a')
  await phone.clock.advance(DRAFT_SAVE_MS - 1)
  // This doesn't restart the timer. The save scheduled by the first change runs 1 ms later and
  // stores the text as it is then, `ab`.
  drafts().writeDraft(key, 'ab')
  await phone.clock.advance(1)
  phone.open()
  expect(drafts().readDraft(key)).toBe('ab')
})

test("a draft of only blanks stays in its field, but isn't stored", () => {
  drafts().writeDraft(key, 'a')
  drafts().flushDrafts()
  drafts().writeDraft(key, '  ')
  drafts().flushDrafts()
  // The field counts blanks as text because `hasComposerText` doesn't trim, while saving treats
  // them as empty and removes the record.
  expect([drafts().hasComposerText(key), phone.texts.size]).toEqual([true, 0])
})

test('returned content is inserted before the current text, and all files stay', () => {
  const files = (from: number) => Array.from({ length: 5 }, (_, i) => sampleAttachment(`${from + i}`))
  drafts().writeDraft(key, 'since then ')
  drafts().writeDraftFiles(key, files(5))
  // Both texts are trimmed and joined by one blank line, so the line break after `before` and the
  // blank after `then` disappear. The returned files 0 to 4 go ahead of 5 to 9.
  drafts().restoreToDraft(key, { text: 'before\n', attachments: files(0) })
  phone.open()
  expect(drafts().readDraft(key)).toBe('before\n\nsince then')
  expect(
    drafts()
      .readDraftFiles(key)
      .map(({ id }) => Number(id)),
  ).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9])
})

test("files that are still being prepared aren't stored, and invalid records are ignored", () => {
  drafts().writeDraftFiles(key, [sampleAttachment('a', { pending: true }), sampleAttachment('b')])
  phone.open()
  expect(drafts().readDraftFiles(key)).toMatchObject([{ id: 'b' }])
  // This is valid JSON, but neither row is accepted as an attachment. The phone must be reopened
  // to see it, since the store answers from memory once it has read the files.
  phone.texts.set(`${key}.files`, '[1, {"id": 3}]')
  phone.open()
  expect(drafts().readDraftFiles(key)).toEqual([])
})

test('only files that no draft or message needs are deleted', async () => {
  const { outbox, queue } = phone.outgoing
  for (const name of ['draft', 'sent', 'queued', 'orphan']) phone.savedFiles.set(name, '')
  const savedAttachments = (name: string) => [sampleAttachment(name, { outboxFile: name })]
  phone.online = false
  drafts().writeDraftFiles(key, savedAttachments('draft'))
  await outbox.submitMessage({ conversationId: 'a', text: '', attachments: savedAttachments('sent') })
  queue.enqueue('a', '', savedAttachments('queued'))
  phone.open()
  await phone.outgoing.deleteUnusedDraftsAndFiles()
  expect([...phone.savedFiles.keys()]).toEqual(['draft', 'sent', 'queued'])
})

test('while other windows may be open, only files that have been unused for a day are deleted', async () => {
  // Made outside `remainingFiles`, so that what the first round noted is still known in the
  // second, after reopening.
  const times = createMapStore(new Map())
  const remainingFiles = async () => {
    phone.open()
    await phone.outgoing.deleteLongUnusedFiles(times)
    return [...phone.savedFiles.keys()]
  }
  for (const name of ['draft', 'sent earlier']) phone.savedFiles.set(name, '')
  drafts().writeDraftFiles(key, [sampleAttachment('draft', { outboxFile: 'draft' })])
  expect(await remainingFiles()).toEqual(['draft', 'sent earlier'])
  // By now `sent earlier` has been seen unused for a full day. The file added next is seen for the
  // first time, so it stays.
  await phone.clock.advance(24 * 3_600_000)
  phone.savedFiles.set('added in another window', '')
  expect(await remainingFiles()).toEqual(['draft', 'added in another window'])
})

// The sent text is removed only where a line or sentence ends after it. Looking from its last
// letter on, `y` at the end and `y\nand` pass, but `y in` and `yman` don't, so those drafts stay
// whole.
test.each([
  ['Call the ferry', ''],
  ['Call the ferry\nand the harbour', 'and the harbour'],
  ['Call the ferry in the harbour', 'Call the ferry in the harbour'],
  ['Call the ferryman', 'Call the ferryman'],
  ['Order wicks', 'Order wicks'],
  ['', ''],
])('after "Call the ferry" has been sent, a draft with %j is left with %j', (draftText, remainingText) => {
  drafts().writeDraft(key, draftText)
  drafts().removeSent(key, 'Call the ferry')
  expect(drafts().readDraft(key)).toBe(remainingText)
})

test('the options of a draft are stored and deleted together with its text', () => {
  drafts().writeDraft(key, 'Delete the old logs')
  drafts().writeSerializedDraftOptions(key, 'plan first')
  drafts().flushDrafts()
  phone.open()
  expect(drafts().readSerializedDraftOptions(key)).toBe('plan first')
  drafts().clearDraft(key)
  // The options also apply to the next text, as long as the app is running.
  expect(drafts().readSerializedDraftOptions(key)).toBe('plan first')
  // Clearing has already removed the stored options together with the text. Only the copy in
  // memory was left, and reopening drops it.
  phone.open()
  expect([drafts().readSerializedDraftOptions(key), phone.texts.size]).toEqual(['', 0])
})

test("fields are deleted if they weren't used for a long time, and so are the oldest if there are too many", async () => {
  const write = (...names: string[]) => {
    for (const name of names) drafts().writeDraft(fieldDraftKey('desk', name), 'words')
    drafts().flushDrafts()
  }
  // The name `notes.day` ends like the suffix for a field's day. It works as a field because
  // `draftKey` escapes its dot.
  write('notes.day', quoteDraftFieldName('chat'))
  // Exactly 90 days is still allowed, since only a greater age expires. One day later `notes.day`
  // is too old.
  await phone.clock.advance(MAX_FIELD_DRAFT_AGE_DAYS * 24 * 60 * 60 * 1000)
  write('second')
  await phone.outgoing.deleteUnusedDraftsAndFiles()
  const draftIds = () => new Set(drafts().chatAndFieldIdsWithDrafts('desk'))
  expect(draftIds()).toEqual(new Set(['field:notes.day', 'field:quote:chat', 'field:second']))
  await phone.clock.advance(24 * 60 * 60 * 1000)
  // Sorted from newest to oldest, these take the places 0 to 199. That puts `second` at 200, over
  // the limit although it is only a day old. The quote field belongs to a chat and isn't counted,
  // which makes 201 in the end.
  write(...Array.from({ length: MAX_FIELD_DRAFTS }, (_, index) => String(index)))
  await phone.outgoing.deleteUnusedDraftsAndFiles()
  expect([draftIds().size, draftIds().has('field:quote:chat'), draftIds().has('field:second')]).toEqual([
    MAX_FIELD_DRAFTS + 1,
    true,
    false,
  ])
})
