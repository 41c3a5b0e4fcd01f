import { expect, test } from 'vitest'
import { encodeUrlPart } from './encodeUrlPart'

test('replaces incomplete characters, and preserves complete ones', () => {
  expect(encodeUrlPart('a/\udc00b\ud83d')).toBe('a%2F%EF%BF%BDb%EF%BF%BD')
  expect(decodeURIComponent(encodeUrlPart('灯塔 💡'))).toBe('灯塔 💡')
})
