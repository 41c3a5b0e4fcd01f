/*
 * Checks the texts for errors, list rows and notifications that depend on more than the message
 * itself: on the class of an error, on whether a chat has loaded, and on who wrote the last
 * message.
 */
import { expect, test } from 'vitest'
import type { Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import { ComputerReportedError } from '@/tarn/link/requestErrors'
import { tarnbotErrorText, tarnbotNotificationText, tarnbotRowSubtitle } from './tarnbotTexts'

test('an error on the computer isn’t blamed on the phone', () => {
  // Both errors get the same text, so only their class can decide who is blamed.
  const locked = 'SQLITE_BUSY: database is locked'
  expect(tarnbotErrorText(new ComputerReportedError(locked))).toMatch(/^Your computer/)
  expect(tarnbotErrorText(new Error(locked))).toMatch(/^This phone/)
})

test.each([
  ['fetch failed', 'Something went wrong on your computer.'],
  ['Your Claude login has expired.', 'Your Claude login has expired.'],
  ['member_turn_failed', 'A Tarnbot could not answer. Check its model on your computer.'],
  ['', ''],
])('if a reply in a group chat failed with "%s", the reason is "%s"', (error, text) => {
  // A plain object instead of an `Error`: a known room error code decides first, otherwise the
  // message is treated as reported by the computer.
  expect(tarnbotErrorText({ code: error, message: error })).toBe(text)
})

const ada: Tarnbot = {
  id: 'ada',
  name: 'Ada',
  mascot: 'owl',
  color: 'red',
  projectIds: [],
  unread: 0,
  status: 'idle',
  lastMessage: '',
  lastActiveAt: 0,
  harness: 'claude',
}

test('a Tarnbot whose chat hasn’t loaded yet isn’t shown as having no messages', () => {
  // A harness without `asOf` means that the chat hasn't loaded; `lastActiveAt` makes no
  // difference.
  expect([ada, { ...ada, lastActiveAt: 1 }].map(tarnbotRowSubtitle)).toEqual(['', ''])
  expect(tarnbotRowSubtitle({ ...ada, asOf: '2026' })).toBe('No messages yet')
  expect(tarnbotRowSubtitle({ ...ada, harness: undefined })).toBe('No messages yet')
})

test('a notification contains the reply of the Tarnbot, but never the user’s own message', () => {
  const tarnbot = { ...ada, lastMessage: 'The **lamp** is lit' }
  expect(tarnbotNotificationText({ tarnbot, kind: 'replied' })).toBe('The lamp is lit')
  // The last message is the user's own and nothing marks the turn as finished, so this doesn't
  // count as a reply.
  const stopped = { ...tarnbot, isLastMessageOwn: true }
  expect(tarnbotNotificationText({ tarnbot: stopped, kind: 'replied' })).toBe('No reply')
  // Now it counts as a reply, but the user's text is replaced by an empty one, which leads to the
  // fallback.
  const repliedWithPicture = { ...stopped, finished: true }
  expect(tarnbotNotificationText({ tarnbot: repliedWithPicture, kind: 'replied' })).toBe('Finished')
})
