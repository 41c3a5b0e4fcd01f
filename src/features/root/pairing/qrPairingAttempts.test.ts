/*
 * Runs the attempts with a clock set by hand and a pairing function that always fails, so the
 * recorded calls show which codes got through.
 */
import { expect, test, vi } from 'vitest'
import { QrPairingAttempts, readScannedText } from './qrPairingAttempts'

test('retries a failed code after 3 seconds, tries another code at once, and never runs two attempts at a time', async () => {
  let now = 0
  const attempts = new QrPairingAttempts(() => now)
  const pair = vi.fn(async (_text: string) => false)
  // The second call starts while the first is pending, so 'b' is dropped here and gets its turn at
  // 2999.
  await Promise.all([attempts.pairWithCode({ data: 'a' }, pair), attempts.pairWithCode({ data: 'b' }, pair)])
  now = 2999
  await attempts.pairWithCode({ data: ' a ' }, pair)
  await attempts.pairWithCode({ data: 'b' }, pair)
  now = 3000
  await attempts.pairWithCode({ data: 'a' }, pair)
  expect(pair.mock.calls.flat()).toEqual(['a', 'b', 'a'])
})

test('reads the text from whichever field contains it', () => {
  expect(
    [{ data: ' x ' }, { data: 'null', raw: 'y' }, { data: ' ', raw: ' z ' }, {}].map(readScannedText),
  ).toEqual(['x', 'y', 'z', ''])
})
