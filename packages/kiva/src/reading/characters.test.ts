import { expect, it } from 'vitest'
import {
  isHexDigitChar,
  isSpaceChar,
  isWhiteSpaceChar,
  isWordChar,
  lowerCaseForKeywords,
} from './characters.ts'

it('knows the white space of every script, as the engine does', () => {
  for (let code = 0; code <= 0xffff; code++) {
    if (isSpaceChar(code) !== /\s/.test(String.fromCharCode(code))) throw new Error(`U+${code.toString(16)}`)
  }
})

it('takes nothing for a character past the end of a text', () => {
  expect([isSpaceChar, isWordChar, isHexDigitChar].map(test => test(''.charCodeAt(0)))).toEqual([
    false,
    false,
    false,
  ])
  expect(isWhiteSpaceChar(''[0])).toBe(false)
})

it('looks for keywords in any case without moving a character or making one of a foreign letter', () => {
  expect(lowerCaseForKeywords('ABC xyz')).toBe('abc xyz')
  for (let code = 128; code <= 0xffff; code++) {
    const lower = lowerCaseForKeywords(String.fromCharCode(code))
    if (lower.length !== 1 || lower.charCodeAt(0) < 128) throw new Error(`U+${code.toString(16)}`)
  }
})
