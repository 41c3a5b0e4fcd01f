// Scans numbers for the token tables of charts: decimals such as "0.5", and integers without leading zeros.
import { isDigitChar } from './characters.ts'
import type { TokenEndFinder } from './tokenize.ts'

interface NumberFormat {
  /** Accepts "-" before the number. */
  signed?: boolean
  /** Accepts "0" before a point even if no decimals follow the point. */
  zeroBeforePoint?: boolean
}

/**
 * A number never ends directly before a point: "12." starts with the number "1". The scanner remembers where the
 * current digits end, instead of searching for their end at every token.
 */
export function createNumberScanner({
  signed = false,
  zeroBeforePoint = false,
}: NumberFormat = {}): TokenEndFinder {
  let digitsStart = 0
  let digitsEnd = 0
  return (text, position) => {
    const start = signed && text[position] === '-' ? position + 1 : position
    if (start < digitsStart || start >= digitsEnd) {
      digitsStart = start
      digitsEnd = endOfDigits(text, start)
    }
    if (digitsEnd === start) return -1
    const isBeforePoint = text[digitsEnd] === '.'
    if (isBeforePoint) {
      const fractionStart = digitsEnd + 1
      const end = endOfDigits(text, fractionStart)
      if (end > fractionStart && text[end] !== '.') return end
      if (end > fractionStart + 1) return end - 1
    }
    if (text[start] === '0') {
      return isBeforePoint && start + 1 === digitsEnd && !zeroBeforePoint ? -1 : start + 1
    }
    if (!isBeforePoint) return digitsEnd
    return digitsEnd - start > 1 ? digitsEnd - 1 : -1
  }
}

function endOfDigits(text: string, from: number): number {
  let at = from
  while (isDigitChar(text.charCodeAt(at))) at++
  return at
}
