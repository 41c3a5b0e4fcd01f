import { expect, test, vi } from 'vitest'
import { QrPairingAttempts, readScannedText } from './qrPairingAttempts'

test('a failed code rests for three seconds, another one is tried at once, and never two together', async () => {
  let now = 0
  const attempts = new QrPairingAttempts(() => now)
  const pair = vi.fn(async (_text: string) => false)
  await Promise.all([attempts.pairWithCode({ data: 'a' }, pair), attempts.pairWithCode({ data: 'b' }, pair)])
  now = 2999
  await attempts.pairWithCode({ data: ' a ' }, pair)
  await attempts.pairWithCode({ data: 'b' }, pair)
  now = 3000
  await attempts.pairWithCode({ data: 'a' }, pair)
  expect(pair.mock.calls.flat()).toEqual(['a', 'b', 'a'])
})

test('the text is taken from whichever field holds it', () => {
  expect(
    [{ data: ' x ' }, { data: 'null', raw: 'y' }, { data: ' ', raw: ' z ' }, {}].map(readScannedText),
  ).toEqual(['x', 'y', 'z', ''])
})
