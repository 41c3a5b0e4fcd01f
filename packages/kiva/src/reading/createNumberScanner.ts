// Numbers in the token tables of charts: digits with a fraction, or whole ones without zeros before them.
import { isDigitChar } from './characters.ts'
import type { TokenMatcher } from './tokenize.ts'

interface NumberFormat {
  /** May begin with "-". */
  signed?: boolean
  /** A "0" counts as a number even where a point follows that begins no fraction. */
  zeroBeforePoint?: boolean
}

/**
 * A number never ends right before a point: it gives up its last digit instead, or is none. Remembers how far the
 * last digits reached, because those of "0000" are tried one by one.
 */
export function createNumberScanner({
  signed = false,
  zeroBeforePoint = false,
}: NumberFormat = {}): TokenMatcher {
  let digitsStart = 0
  let digitsEnd = 0
  return (text, position) => {
    const start = signed && text[position] === '-' ? position + 1 : position
    if (start < digitsStart || start >= digitsEnd) {
      digitsStart = start
      digitsEnd = endOfDigits(text, start)
    }
    if (digitsEnd === start) return -1
    const beforePoint = text[digitsEnd] === '.'
    if (beforePoint) {
      const fraction = digitsEnd + 1
      const end = endOfDigits(text, fraction)
      if (end > fraction && text[end] !== '.') return end
      if (end > fraction + 1) return end - 1
    }
    if (text[start] === '0') {
      return beforePoint && start + 1 === digitsEnd && !zeroBeforePoint ? -1 : start + 1
    }
    if (!beforePoint) return digitsEnd
    return digitsEnd - start > 1 ? digitsEnd - 1 : -1
  }
}

function endOfDigits(text: string, from: number): number {
  let at = from
  while (isDigitChar(text.charCodeAt(at))) at++
  return at
}
