// Determines how much of a growing text to show. Only complete words are shown, and every Chinese, Japanese or Korean
// character counts as a word.

export function isSpace(charCode: number): boolean {
  return charCode === 0x20 || charCode === 0x0a || charCode === 0x09 || charCode === 0x0d
}

export function isCjkChar(charCode: number): boolean {
  return (
    (charCode >= 0x1100 && charCode <= 0x11ff) ||
    (charCode >= 0x3000 && charCode <= 0x30ff) ||
    (charCode >= 0x3400 && charCode <= 0x4dbf) ||
    (charCode >= 0x4e00 && charCode <= 0x9fff) ||
    (charCode >= 0xac00 && charCode <= 0xd7af) ||
    (charCode >= 0xf900 && charCode <= 0xfaff) ||
    (charCode >= 0xff00 && charCode <= 0xffef)
  )
}

/**
 * Returns the end of the word at `position`: 5 for position 2 in "hello world". `excludeIncompleteWord` leaves out an
 * incomplete word at the end of the text.
 */
export function revealEnd(text: string, position: number, excludeIncompleteWord: boolean): number {
  for (let at = Math.max(Math.ceil(position), 0); at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (isSpace(code)) return at
    if (isCjkChar(code)) return at + 1
  }
  let end = text.length
  while (excludeIncompleteWord && end > 0 && !isWordBoundary(text.charCodeAt(end - 1))) end--
  return end
}

function isWordBoundary(code: number): boolean {
  return isSpace(code) || isCjkChar(code)
}
