import { expect, test } from 'vitest'
import { addressPart } from './addressPart'

test('halves of characters have their place in an address, and whole ones stay', () => {
  expect(addressPart('a/\udc00b\ud83d')).toBe('a%2F%EF%BF%BDb%EF%BF%BD')
  expect(decodeURIComponent(addressPart('灯塔 💡'))).toBe('灯塔 💡')
})
