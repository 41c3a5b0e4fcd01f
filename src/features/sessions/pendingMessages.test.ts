/*
 * Checks which rows a just-sent message gets and when it gives way to the computer's turns.
 * `createPendingEntry` builds the entries, and `stillPending` drops those whose message id, or
 * whose chat, the reported turns already show.
 */
import { expect, test } from 'vitest'
import type { Turn, TurnItem } from '@/tarn/conversation/conversationTypes'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { createPendingEntry, stillPending } from './pendingMessages'

const photo: Attachment = {
  id: 'p',
  name: 'a.png',
  mimeType: 'image/png',
  size: 9,
  uri: 'blob:a',
  data: '',
  uploaded: { type: 'image', id: 'up', name: 'a.png', mimeType: 'image/png', sizeBytes: 9 },
}
const pendingTurn = (text: string, attachments: Attachment[]): Turn =>
  createPendingEntry('chat', { text, attachments, at: 5, messageId: 'm' }).turn
/**
 * Reduces a turn to its file refs and item types, so the expectations needn't repeat ids and
 * times.
 */
const rows = ({ items }: Turn) =>
  items.map((item: TurnItem) => (item.type === 'files' ? item.files.map(({ ref }) => ref) : item.type))

test('a message that was just sent looks the same as the computer’s copy', () => {
  const { uploaded: _, ...onlyHere } = photo
  expect(rows(pendingTurn('Look', [photo]))).toEqual([[{ attachmentId: 'up' }], 'user'])
  // Without text, and with 1 - 1 = 0 files left to count, the user item is omitted.
  expect(rows(pendingTurn('', [photo]))).toEqual([[{ attachmentId: 'up' }]])
  // A file without `uploaded` can't be shown as a file item, so the user item counts it: 1 - 0 =
  // 1.
  expect(pendingTurn('', [onlyHere]).items).toMatchObject([{ type: 'user', attachments: 1 }])
  // An empty message still gets a user item, otherwise the turn would have no rows.
  expect(rows(pendingTurn('', []))).toEqual(['user'])
})

test('no message stays pending when many of them are reported at once', () => {
  const texts = Array.from({ length: 15 }, (_, at) => `Message ${at}`)
  const pending = texts.map(text =>
    createPendingEntry('chat', { text, attachments: [], at: 5, messageId: text }),
  )
  const reportedTurns = texts.map(
    (text): Turn => ({ id: text, items: [{ type: 'user', id: text, text, at: 5 }], copyText: '' }),
  )
  expect(stillPending(pending, reportedTurns)).toEqual([])
  // Without the turn for `Message 0`, just that entry stays.
  expect(stillPending(pending, reportedTurns.slice(1))).toEqual(pending.slice(0, 1))
})

test('the first message of a chat is not shown again below newer messages from elsewhere', () => {
  const first = createPendingEntry('chat', {
    text: 'Hi',
    attachments: [],
    at: 5,
    messageId: 'first',
    startsChat: true,
  })
  const later: Turn = {
    id: 'later',
    items: [{ type: 'user', id: 'later', text: 'More', at: 9 }],
    copyText: '',
  }
  // `later` doesn't contain the id `first`. The entry goes because `startsChat` is set and the
  // chat has a turn.
  expect([stillPending([first], []), stillPending([first], [later])]).toEqual([[first], []])
})
