// Checks single UTF-16 code units. This is much faster than regular expressions on an engine that doesn't compile hot
// code.

export const CHARACTER_CODES = {
  space: 0x20,
  bang: 0x21,
  hash: 0x23,
  dollar: 0x24,
  openParen: 0x28,
  closeParen: 0x29,
  star: 0x2a,
  plus: 0x2b,
  comma: 0x2c,
  dash: 0x2d,
  dot: 0x2e,
  zero: 0x30,
  nine: 0x39,
  less: 0x3c,
  greater: 0x3e,
  bracket: 0x5b,
  backslash: 0x5c,
  underscore: 0x5f,
  backtick: 0x60,
  h: 0x68,
  brace: 0x7b,
  tilde: 0x7e,
} as const

/** Matches exactly the same characters as "\s" in a regular expression. */
export function isWhitespace(code: number): boolean {
  if (code <= 0x20) return code === 0x20 || (code >= 0x09 && code <= 0x0d)
  if (code < 0xa0) return false
  return (
    code === 0xa0 ||
    code === 0x1680 ||
    (code >= 0x2000 && code <= 0x200a) ||
    code === 0x2028 ||
    code === 0x2029 ||
    code === 0x202f ||
    code === 0x205f ||
    code === 0x3000 ||
    code === 0xfeff
  )
}

export function isWordCharacter(code: number): boolean {
  return (
    (code >= 0x61 && code <= 0x7a) ||
    (code >= 0x41 && code <= 0x5a) ||
    (code >= 0x30 && code <= 0x39) ||
    code === CHARACTER_CODES.underscore
  )
}

/** Returns the index after a run of equal characters that begins at `start`: `("aaab", 0)` → 3. */
export function endOfRepeatedCharacter(text: string, start: number): number {
  const code = text.charCodeAt(start)
  let end = start + 1
  while (text.charCodeAt(end) === code) end++
  return end
}

export function skipWhitespace(text: string, from: number): number {
  let at = from
  while (at < text.length && isWhitespace(text.charCodeAt(at))) at++
  return at
}
