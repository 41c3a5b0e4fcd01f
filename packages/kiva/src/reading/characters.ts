// Tests over UTF-16 code units that hand-written lexers share. NaN, which `charCodeAt` gives past the end of a
// text, passes none of them.

/** White space of any script, line breaks and the byte order mark included. */
export function isSpaceChar(code: number): boolean {
  if (code < 128) return code === 32 || (code >= 9 && code <= 13)
  return (
    code === 160 ||
    code === 5760 ||
    (code >= 8192 && code <= 8202) ||
    code === 8232 ||
    code === 8233 ||
    code === 8239 ||
    code === 8287 ||
    code === 12288 ||
    code === 65279
  )
}

/** A space or a tab. */
export function isBlankChar(code: number): boolean {
  return code === 32 || code === 9
}

export function isDigitChar(code: number): boolean {
  return code >= 48 && code <= 57
}

export function isHexDigitChar(code: number): boolean {
  return isDigitChar(code) || (code >= 65 && code <= 70) || (code >= 97 && code <= 102)
}

/** An ASCII letter, a digit or "_". */
export function isWordChar(code: number): boolean {
  return isDigitChar(code) || (code >= 65 && code <= 90) || (code >= 97 && code <= 122) || code === 95
}

export function isLineBreakChar(char: string | undefined): boolean {
  return char === '\n' || char === '\r'
}

export function isSpaceTabOrBreak(char: string | undefined): boolean {
  return char === ' ' || char === '\t' || isLineBreakChar(char)
}

export function isWhiteSpaceChar(char: string | undefined): boolean {
  return char !== undefined && isSpaceChar(char.charCodeAt(0))
}

/** Capital letters that aren't of ASCII, but whose small ones are or begin with one. */
const FOREIGN_CAPITALS = /[\u0130\u212a]/

/** To look for keywords in any case. Every character keeps its place, and none becomes a letter of a keyword. */
export function lowerCaseForKeywords(text: string): string {
  if (FOREIGN_CAPITALS.test(text)) return text.replace(/[A-Z]+/g, letters => letters.toLowerCase())
  return text.toLowerCase()
}
