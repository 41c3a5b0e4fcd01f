/*
 * Checks that `splitTextForFastRendering` removes only excess marks, and that its pieces add up to
 * the same text.
 */
import { expect, test } from 'vitest'
import { splitTextForFastRendering } from './fastTextRendering'

test('a letter keeps at most 16 combining marks', () => {
  expect(splitTextForFastRendering(`a${'\u0301'.repeat(99_000)}b`)).toBe(`a${'\u0301'.repeat(16)}b`)
  expect(splitTextForFastRendering('Việt Nam สวัสดี 👍🏽👩🏽‍🔧 नमस्ते')).toBe('Việt Nam สวัสดี 👍🏽👩🏽‍🔧 नमस्ते')
})

test('a long text is split between words, and never inside a character', () => {
  const text = 'שלום עולם '.repeat(900)
  const pieces = [splitTextForFastRendering(text)].flat()
  // Every tenth character is a space, so the 9000 characters give nine pieces of 1000.
  expect(pieces.length).toBeGreaterThan(8)
  expect(pieces.join('')).toBe(text)
  expect(pieces.every(piece => piece.endsWith(' '))).toBe(true)
  // After the `a`, each two-unit character starts at an odd index, so a cut after 1000 units would
  // split one.
  expect(
    [splitTextForFastRendering(`a${'𠀀'.repeat(3000)}`)].flat().every(piece => /^[a𠀀]+$/u.test(piece)),
  ).toBe(true)
})
