import { expect, test } from 'vitest'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { unreachable as unreachableWords } from '@/i18n/failures/sentences'
import { deliveryAfter, disposed, dropped, TarnRpcError, tooLate, unreachable } from './failures'

test('only a call that never left the phone is safe to send again', () => {
  expect(deliveryAfter(unreachable())).toBe('not sent')
  for (const failure of [dropped(), tooLate(), disposed()]) expect(deliveryAfter(failure)).toBe('unsure')
  for (const words of [
    'The branch exists already.',
    'airdropped.png is too large for Tarn on your computer.',
  ]) {
    expect(deliveryAfter(new TarnRpcError(words))).toBe('refused')
  }
})

test('people read the same sentence however the computer was missed', () => {
  for (const failure of [unreachable(), dropped(), tooLate(), disposed()]) {
    expect(plainFailure(failure)).toBe(unreachableWords())
  }
})
