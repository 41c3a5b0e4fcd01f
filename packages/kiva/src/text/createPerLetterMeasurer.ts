// For the many texts of a drawing that only have to fit somewhere.
import type { TextMeasurer } from '../contract/options.ts'
import { fallbackMeasurer } from '../drawing/widths.ts'

/** Latin, Chinese and Japanese, whose letters stand beside each other and don't join. */
const SEPARATE_LETTERS = /^[ -~\u00a1-\u024f\u2010-\u2026\u3000-\u30ff\u4e00-\u9fff\uff00-\uff60]*$/

/** By their codes. */
interface LetterWidths {
  /** Below 0 until it is asked for. */
  ascii: Float64Array
  others: Map<number, number>
}

/**
 * Adds up the widths of letters. A canvas takes its time for each text that it hasn't seen, and names are all
 * different, but their letters are the same few. What pairs of letters save by moving together is left out: a text may
 * be a little shorter than it says. The built-in widths are those of letters already.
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
