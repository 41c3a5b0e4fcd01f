// How much of a growing text to show: whole words, where every CJK character is a word of its own.

export function isSpace(code: number): boolean {
  return code === 0x20 || code === 0x0a || code === 0x09 || code === 0x0d
}

export function isCjkChar(code: number): boolean {
  return (
    (code >= 0x1100 && code <= 0x11ff) ||
    (code >= 0x3000 && code <= 0x30ff) ||
    (code >= 0x3400 && code <= 0x4dbf) ||
    (code >= 0x4e00 && code <= 0x9fff) ||
    (code >= 0xac00 && code <= 0xd7af) ||
    (code >= 0xf900 && code <= 0xfaff) ||
    (code >= 0xff00 && code <= 0xffef)
  )
}

/** Where the word that `position` stands in ends. With `hold`, a word that the text cuts off is left out. */
export function revealEnd(text: string, position: number, hold: boolean): number {
  for (let at = Math.max(Math.ceil(position), 0); at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (isSpace(code)) return at
    if (isCjkChar(code)) return at + 1
  }
  let end = text.length
  while (hold && end > 0 && !endsWord(text.charCodeAt(end - 1))) end--
  return end
}

function endsWord(code: number): boolean {
  return isSpace(code) || isCjkChar(code)
}
