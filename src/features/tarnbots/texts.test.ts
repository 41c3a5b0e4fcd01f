/*
 * Pins down whom an error text blames, and when a Tarnbot's row may say that there are no
 * messages.
 */
import { expect, test } from 'vitest'
import type { Tarnbot } from '@/tarn/adapter/records'
import { ComputerRefused } from '@/tarn/link/failures'
import { tarnbotDetail, tarnbotErrorText } from './texts'

test('what the computer couldn’t do isn’t put on the phone', () => {
  // The same text goes into both errors, so the different openings must come from their class.
  const locked = 'SQLITE_BUSY: database is locked'
  expect(tarnbotErrorText(new ComputerRefused(locked))).toMatch(/^Your computer/)
  expect(tarnbotErrorText(new Error(locked))).toMatch(/^This phone/)
})

test('a Tarnbot whose chat was not read yet isn’t said to have no messages', () => {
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
  // `ada` has a harness but no `asOf`; a changed `lastActiveAt` alone must not fill the line.
  expect([ada, { ...ada, lastActiveAt: 1 }].map(tarnbotDetail)).toEqual(['', ''])
  expect(tarnbotDetail({ ...ada, asOf: '2026' })).toBe('No messages yet')
  expect(tarnbotDetail({ ...ada, harness: undefined })).toBe('No messages yet')
})
