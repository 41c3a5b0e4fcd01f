// Checks of single characters for hand-written lexers. After the end of a text, `charCodeAt` returns NaN, for which
// these checks return false.

/** White space of any script, including line breaks and the byte order mark. */
export function isSpaceChar(charCode: number): boolean {
  if (charCode < 128) return charCode === 32 || (charCode >= 9 && charCode <= 13)
  return (
    charCode === 160 ||
    charCode === 5760 ||
    (charCode >= 8192 && charCode <= 8202) ||
    charCode === 8232 ||
    charCode === 8233 ||
    charCode === 8239 ||
    charCode === 8287 ||
    charCode === 12288 ||
    charCode === 65279
  )
}

/** A space or a tab. */
export function isBlankChar(charCode: number): boolean {
  return charCode === 32 || charCode === 9
}

export function isDigitChar(charCode: number): boolean {
  return charCode >= 48 && charCode <= 57
}

export function isHexDigitChar(charCode: number): boolean {
  return isDigitChar(charCode) || (charCode >= 65 && charCode <= 70) || (charCode >= 97 && charCode <= 102)
}

/** An ASCII letter, a digit or "_". */
export function isWordChar(charCode: number): boolean {
  return (
    isDigitChar(charCode) ||
    (charCode >= 65 && charCode <= 90) ||
    (charCode >= 97 && charCode <= 122) ||
    charCode === 95
  )
}

export function isLineBreakChar(char: string | undefined): boolean {
  return char === '\n' || char === '\r'
}

export function isSpaceTabOrBreak(char: string | undefined): boolean {
  return char === ' ' || char === '\t' || isLineBreakChar(char)
}

/** Like `isSpaceChar`, but takes the character itself instead of its code. */
export function isWhiteSpaceChar(char: string | undefined): boolean {
  return char !== undefined && isSpaceChar(char.charCodeAt(0))
}

/** Capital letters outside ASCII whose lower-case form is, or starts with, an ASCII letter. */
const CAPITALS_WITH_ASCII_LOWER_CASE = /[\u0130\u212a]/

/**
 * Converts a text to lower case to search for keywords. All characters keep their positions, and the Kelvin sign
 * doesn't become a "k".
 */
export function lowerCaseKeepingOffsets(text: string): string {
  if (CAPITALS_WITH_ASCII_LOWER_CASE.test(text))
    return text.replace(/[A-Z]+/g, letters => letters.toLowerCase())
  return text.toLowerCase()
}
