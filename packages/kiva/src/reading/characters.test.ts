import { expect, it } from 'vitest'
import { isHexDigitChar, isSpaceChar, isWhiteSpaceChar, isWordChar } from './characters.ts'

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
