// Measures text faster but less exactly, for drawings with many texts that only have to fit into a space.
import type { TextMeasurer } from '../contract/options.ts'
import { fallbackMeasurer } from '../drawing/widths.ts'

/** Matches text in Latin, Chinese or Japanese letters. They aren't joined, so they can be measured one by one. */
const SEPARATE_LETTERS = /^[ -~\u00a1-\u024f\u2010-\u2026\u3000-\u30ff\u4e00-\u9fff\uff00-\uff60]*$/

/** The widths of letters by their character codes. */
interface LetterWidths {
  /** Negative until the letter has been measured. */
  ascii: Float64Array
  others: Map<number, number>
}

/**
 * Creates a measurer that caches the widths of single letters, which is faster than measuring each text with a canvas.
 * It ignores kerning, so results can be slightly too wide.
 */
export function createPerLetterMeasurer(measurer: TextMeasurer, fontSize: number): TextMeasurer {
  if (measurer === fallbackMeasurer) return measurer
  const styles = new Map<number, LetterWidths>()
  return {
    width(text, requestedSize, style) {
      if (!SEPARATE_LETTERS.test(text)) return measurer.width(text, requestedSize, style)
      let letters = styles.get(style)
      if (!letters) {
        letters = { ascii: new Float64Array(128).fill(-1), others: new Map() }
        styles.set(style, letters)
      }
      const { ascii, others } = letters
      let sum = 0
      for (let at = 0; at < text.length; at++) {
        const code = text.charCodeAt(at)
        let width = code < 128 ? ascii[code]! : (others.get(code) ?? -1)
        if (width < 0) {
          width = measurer.width(text[at]!, fontSize, style)
          if (code < 128) ascii[code] = width
          else others.set(code, width)
        }
        sum += width
      }
      return (sum * requestedSize) / fontSize
    },
  }
}
