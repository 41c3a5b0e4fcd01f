// Measures text without a font, and limits the widths of labels.
import type { RenderOptions, TextMeasurer } from '../contract/options.ts'
import { BOLD_BIT, MONOSPACE_BIT, SUBSCRIPT_BIT, SUPERSCRIPT_BIT } from './styleBits.ts'

/** Advance widths of the characters from space to "~" in Helvetica, in thousandths of the font size. */
const FALLBACK_WIDTHS_REGULAR = Uint16Array.of(
  ...[278, 278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333, 278, 278],
  ...[556, 556, 556, 556, 556, 556, 556, 556, 556, 556, 278, 278, 584, 584, 584, 556],
  ...[1015, 667, 667, 722, 722, 667, 611, 778, 722, 278, 500, 667, 556, 833, 722, 778],
  ...[667, 778, 722, 667, 611, 722, 667, 944, 667, 667, 611, 278, 278, 278, 469, 556],
  ...[333, 556, 556, 500, 556, 556, 278, 556, 556, 222, 222, 500, 222, 833, 556, 556],
  ...[556, 556, 333, 500, 278, 556, 500, 722, 500, 500, 500, 334, 260, 334, 584],
)

const FALLBACK_WIDTHS_BOLD = Uint16Array.of(
  ...[278, 333, 474, 556, 556, 889, 722, 238, 333, 333, 389, 584, 278, 333, 278, 278],
  ...[556, 556, 556, 556, 556, 556, 556, 556, 556, 556, 333, 333, 584, 584, 584, 611],
  ...[975, 722, 722, 722, 722, 667, 611, 778, 722, 278, 556, 722, 611, 833, 722, 778],
  ...[667, 778, 722, 667, 611, 722, 667, 944, 667, 667, 611, 333, 278, 333, 584, 556],
  ...[333, 556, 611, 556, 611, 556, 333, 611, 611, 278, 278, 556, 278, 889, 611, 611],
  ...[611, 611, 389, 556, 333, 611, 556, 778, 556, 556, 500, 389, 280, 389, 584],
)

/** Measures texts identically on every platform. Phones always use this measurer, and tests should, too. */
export const fallbackMeasurer: TextMeasurer = {
  width(text, size, style) {
    const table = style & BOLD_BIT ? FALLBACK_WIDTHS_BOLD : FALLBACK_WIDTHS_REGULAR
    const monospace = (style & MONOSPACE_BIT) !== 0
    let thousandths = 0
    for (let at = 0; at < text.length; at++) {
      const charCode = text.charCodeAt(at)
      if (charCode < 32) continue
      if (charCode < 127) thousandths += monospace ? 600 : table[charCode - 32]!
      else if (isWide(charCode)) thousandths += monospace ? 1200 : 1000
      else if (!isZeroWidth(charCode)) thousandths += monospace ? 600 : widthOfOtherChar(charCode)
    }
    return (thousandths * effectiveFontSize(size, style)) / 1000
  },
}

/** Width of "—", "…", Cyrillic capitals and all characters without a width of their own, in thousandths. */
function widthOfOtherChar(charCode: number): number {
  if (charCode === 0x2014 || charCode === 0x2026) return 1000
  return charCode >= 0x400 && charCode <= 0x42f ? 720 : 580
}

/** Returns the font size in which text is drawn: subscript and superscript are smaller. */
export function effectiveFontSize(size: number, styleBits: number): number {
  return styleBits & (SUBSCRIPT_BIT | SUPERSCRIPT_BIT) ? size / 1.2 : size
}

/**
 * True for characters that add no width, such as accents. Also true for the second half of a surrogate pair, because
 * the first half counts for both.
 */
function isZeroWidth(charCode: number): boolean {
  return (
    charCode === 0xad ||
    (charCode >= 0x300 && charCode <= 0x36f) ||
    (charCode >= 0x200b && charCode <= 0x200f) ||
    (charCode >= 0xdc00 && charCode <= 0xdfff) ||
    (charCode >= 0xfe00 && charCode <= 0xfe0f) ||
    charCode === 0xfeff
  )
}

/**
 * True for East Asian characters and for symbols. Phones draw most symbols as wide as a Chinese character, and many as
 * emoji.
 */
function isWide(charCode: number): boolean {
  return (
    charCode >= 0x1100 &&
    (charCode <= 0x115f ||
      (charCode >= 0x2100 && charCode <= 0xa4cf) ||
      (charCode >= 0xac00 && charCode <= 0xd7a3) ||
      (charCode >= 0xd800 && charCode <= 0xdbff) ||
      (charCode >= 0xf900 && charCode <= 0xfaff) ||
      (charCode >= 0xfe30 && charCode <= 0xfe4f) ||
      (charCode >= 0xff00 && charCode <= 0xff60) ||
      (charCode >= 0xffe0 && charCode <= 0xffe6))
  )
}

/** Returns the width at which a label wraps. Without `maxWidth`, it is so large that few labels do. */
export function contentWidthBudget({ maxWidth = 0, padding = 8 }: RenderOptions): number {
  return maxWidth > 0 ? Math.max(80, maxWidth - 2 * padding) : 4000
}

/** Reduces `preferred` so that it fits into `maxWidth` together with `margin`, but not below `floor`. */
export function clampWidthToMax(
  { maxWidth = 0 }: RenderOptions,
  preferred: number,
  floor: number,
  margin = 0,
): number {
  if (!(maxWidth > 0)) return preferred
  return Math.max(Math.min(floor, preferred), Math.min(preferred, maxWidth - margin))
}
