/*
 * Checks that `addressPart` encodes damaged text without throwing, and that intact text survives
 * decoding.
 */
import { expect, test } from 'vitest'
import { addressPart } from './addressPart'

test('replaces incomplete characters, and preserves complete ones', () => {
  expect(addressPart('a/\udc00b\ud83d')).toBe('a%2F%EF%BF%BDb%EF%BF%BD')
  expect(decodeURIComponent(addressPart('灯塔 💡'))).toBe('灯塔 💡')
})
