/*
 * Checks the limits on repeated scans with a hand-set clock and a pairing function that always
 * fails, then the choice between the two text fields.
 */
import { expect, test, vi } from 'vitest'
import { codeText, ScanAttempts } from './scanAttempts'

test('a failed code rests for three seconds, another one is tried at once, and never two together', async () => {
  let now = 0
  const attempts = new ScanAttempts(() => now)
  const pair = vi.fn(async (_text: string) => false)
  // The first attempt is still pending when 'b' arrives, so only 'a' is recorded from this line.
  await Promise.all([attempts.take({ data: 'a' }, pair), attempts.take({ data: 'b' }, pair)])
  now = 2999
  await attempts.take({ data: ' a ' }, pair)
  await attempts.take({ data: 'b' }, pair)
  now = 3000
  await attempts.take({ data: 'a' }, pair)
  expect(pair.mock.calls.flat()).toEqual(['a', 'b', 'a'])
})

test('the text is taken from whichever field holds it', () => {
  expect([{ data: ' x ' }, { data: 'null', raw: 'y' }, { data: ' ', raw: ' z ' }, {}].map(codeText)).toEqual([
    'x',
    'y',
    'z',
    '',
  ])
})
