/*
 * Checks guarantees that lexers build on: white space agrees with `\s` for every UTF-16 code unit,
 * reading past the end matches nothing, and lower-casing moves no offset.
 */
import { expect, it } from 'vitest'
import {
  isHexDigitChar,
  isSpaceChar,
  isWhiteSpaceChar,
  isWordChar,
  lowerCaseKeepingOffsets,
} from './characters.ts'

it('isSpaceChar accepts the same characters as white space in regular expressions', () => {
  for (let code = 0; code <= 0xffff; code++) {
    if (isSpaceChar(code) !== /\s/.test(String.fromCharCode(code))) throw new Error(`U+${code.toString(16)}`)
  }
})

it('all checks return false for the position after the end of a text', () => {
  // `charCodeAt` gives NaN here, and each comparison with NaN is false.
  expect([isSpaceChar, isWordChar, isHexDigitChar].map(test => test(''.charCodeAt(0)))).toEqual([
    false,
    false,
    false,
  ])
  expect(isWhiteSpaceChar(''[0])).toBe(false)
})

it('lowerCaseKeepingOffsets keeps the position of each character and never creates an ASCII letter from another one', () => {
  expect(lowerCaseKeepingOffsets('ABC xyz')).toBe('abc xyz')
  for (let code = 128; code <= 0xffff; code++) {
    const lower = lowerCaseKeepingOffsets(String.fromCharCode(code))
    // Plain `toLowerCase` would fail twice: U+0130 becomes two code units, and U+212A becomes "k".
    if (lower.length !== 1 || lower.charCodeAt(0) < 128) throw new Error(`U+${code.toString(16)}`)
  }
})
