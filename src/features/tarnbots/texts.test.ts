import { expect, test } from 'vitest'
import { ComputerRefused } from '@/tarn/link/failures'
import { tarnbotErrorText } from './texts'

test('what the computer couldn’t do isn’t put on the phone', () => {
  const locked = 'SQLITE_BUSY: database is locked'
  expect(tarnbotErrorText(new ComputerRefused(locked))).toMatch(/^Your computer/)
  expect(tarnbotErrorText(new Error(locked))).toMatch(/^This phone/)
})
