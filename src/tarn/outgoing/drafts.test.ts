import { beforeEach, expect, test } from 'vitest'
import { OutgoingPhone, sampleAttachment } from '../testing/outgoingPhone'
import { DRAFT_SAVE_MS, draftKey, fieldDraftKey, MAX_FIELD_DRAFT_AGE_DAYS, MAX_FIELD_DRAFTS } from './drafts'
import { quoteDraftFieldName } from './quotesAndAnswers'

const key = draftKey('desk', 'room:1')
let phone: OutgoingPhone
const drafts = () => phone.outgoing.drafts

beforeEach(() => {
  phone = new OutgoingPhone()
})

test('whoever goes on typing loses no more than a moment', async () => {
  drafts().writeDraft(key, 'a')
  await phone.clock.advance(DRAFT_SAVE_MS - 1)
  drafts().writeDraft(key, 'ab')
  await phone.clock.advance(1)
  phone.open()
  expect(drafts().readDraft(key)).toBe('ab')
})

test('blanks are text while they stand in the field, and nothing to keep', () => {
  drafts().writeDraft(key, 'a')
  drafts().flushDrafts()
  drafts().writeDraft(key, '  ')
  drafts().flushDrafts()
  expect([drafts().hasComposerText(key), phone.texts.size]).toEqual([true, 0])
})

test('what comes back stands before what is written, with at most eight files', () => {
  const files = (from: number) => Array.from({ length: 5 }, (_, i) => sampleAttachment(`${from + i}`))
  drafts().writeDraft(key, 'since then ')
  drafts().writeDraftFiles(key, files(5))
  drafts().restoreToDraft(key, { text: 'before\n', attachments: files(0) })
  phone.open()
  expect(drafts().readDraft(key)).toBe('before\n\nsince then')
  expect(
    drafts()
      .readDraftFiles(key)
      .map(({ id }) => Number(id)),
  ).toEqual([0, 1, 2, 3, 4, 5, 6, 7])
})

test('a file that is still being prepared is not kept, and nonsense in the store is nothing', () => {
  drafts().writeDraftFiles(key, [sampleAttachment('a', { pending: true }), sampleAttachment('b')])
  phone.open()
  expect(drafts().readDraftFiles(key)).toMatchObject([{ id: 'b' }])
  phone.texts.set(`${key}.files`, '[1, {"id": 3}]')
  phone.open()
  expect(drafts().readDraftFiles(key)).toEqual([])
})

test('only files that nobody needs are swept away', async () => {
  const { outbox, queue } = phone.outgoing
  for (const name of ['draft', 'sent', 'queued', 'orphan']) phone.savedFiles.set(name, '')
  const kept = (name: string) => [sampleAttachment(name, { outboxFile: name })]
  phone.online = false
  drafts().writeDraftFiles(key, kept('draft'))
  await outbox.submitMessage({ conversationId: 'a', text: '', attachments: kept('sent') })
  queue.enqueue('a', '', kept('queued'))
  phone.open()
  await phone.outgoing.deleteUnusedContent()
  expect([...phone.savedFiles.keys()]).toEqual(['draft', 'sent', 'queued'])
})

test.each([
  ['Call the ferry', ''],
  ['Call the ferry\nand the harbour', 'and the harbour'],
  ['Call the ferry in the harbour', 'Call the ferry in the harbour'],
  ['Call the ferryman', 'Call the ferryman'],
  ['Order wicks', 'Order wicks'],
  ['', ''],
])('"Call the ferry" has arrived, and %j stands in its field: %j stays', (now, left) => {
  drafts().writeDraft(key, now)
  drafts().removeSent(key, 'Call the ferry')
  expect(drafts().readDraft(key)).toBe(left)
})

test('how words are meant is there again with them, and goes with them', () => {
  drafts().writeDraft(key, 'Delete the old logs')
  drafts().writeDraftOptions(key, 'plan first')
  drafts().flushDrafts()
  phone.open()
  expect(drafts().readDraftOptions(key)).toBe('plan first')
  drafts().clearDraft(key)
  // It holds for what is written next, as long as the app runs.
  expect(drafts().readDraftOptions(key)).toBe('plan first')
  phone.open()
  expect([drafts().readDraftOptions(key), phone.texts.size]).toEqual(['', 0])
})

test('fields that nobody came back to are forgotten, and so are the oldest of many', async () => {
  const write = (...names: string[]) => {
    for (const name of names) drafts().writeDraft(fieldDraftKey('desk', name), 'words')
    drafts().flushDrafts()
  }
  write('notes.day', quoteDraftFieldName('chat'))
  await phone.clock.advance(MAX_FIELD_DRAFT_AGE_DAYS * 24 * 60 * 60 * 1000)
  write('second')
  await phone.outgoing.deleteUnusedContent()
  const written = () => new Set(drafts().chatsAndFieldsWithDrafts('desk'))
  expect(written()).toEqual(new Set(['field:notes.day', 'field:quote:chat', 'field:second']))
  await phone.clock.advance(24 * 60 * 60 * 1000)
  write(...Array.from({ length: MAX_FIELD_DRAFTS }, (_, place) => String(place)))
  await phone.outgoing.deleteUnusedContent()
  expect([written().size, written().has('field:quote:chat'), written().has('field:second')]).toEqual([
    MAX_FIELD_DRAFTS + 1,
    true,
    false,
  ])
})
