// Text widths without a font, and how wide labels may grow.
import type { RenderOptions, TextMeasurer } from '../contract/options.ts'
import { BOLD, MONOSPACE, SUBSCRIPT, SUPERSCRIPT } from './styleBits.ts'

/** Advance widths of the characters from the space to "~", in thousandths of the size: those of Helvetica. */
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

/** The same widths on every platform. Phones always use it; tests should too. */
export const fallbackMeasurer: TextMeasurer = {
  width(text, size, style) {
    const table = style & BOLD ? FALLBACK_WIDTHS_BOLD : FALLBACK_WIDTHS_REGULAR
    const monospace = (style & MONOSPACE) !== 0
    let thousandths = 0
    for (let at = 0; at < text.length; at++) {
      const unit = text.charCodeAt(at)
      if (unit < 32) continue
      if (unit < 127) thousandths += monospace ? 600 : table[unit - 32]!
      else if (isWide(unit)) thousandths += monospace ? 1200 : 1000
      else if (!isZeroWidth(unit)) thousandths += monospace ? 600 : 580
    }
    return (thousandths * effectiveSize(size, style)) / 1000
  },
}

/** Sub- and superscript are set smaller. */
export function effectiveSize(size: number, style: number): number {
  return style & (SUBSCRIPT | SUPERSCRIPT) ? size / 1.2 : size
}

/** Accents and joiners, and the second half of a pair: its first half counts for both. */
function isZeroWidth(unit: number): boolean {
  return (
    unit === 0xad ||
    (unit >= 0x300 && unit <= 0x36f) ||
    (unit >= 0x200b && unit <= 0x200f) ||
    (unit >= 0xdc00 && unit <= 0xdfff) ||
    (unit >= 0xfe00 && unit <= 0xfe0f) ||
    unit === 0xfeff
  )
}

/** Signs, too: phones draw most of them as wide as a Chinese letter, and many as pictures. */
function isWide(unit: number): boolean {
  return (
    unit >= 0x1100 &&
    (unit <= 0x115f ||
      (unit >= 0x2100 && unit <= 0xa4cf) ||
      (unit >= 0xac00 && unit <= 0xd7a3) ||
      (unit >= 0xd800 && unit <= 0xdbff) ||
      (unit >= 0xf900 && unit <= 0xfaff) ||
      (unit >= 0xfe30 && unit <= 0xfe4f) ||
      (unit >= 0xff00 && unit <= 0xff60) ||
      (unit >= 0xffe0 && unit <= 0xffe6))
  )
}

/** How wide a label may be before it wraps. */
export function contentWidthBudget({ maxWidth = 0, padding = 8 }: RenderOptions): number {
  return maxWidth > 0 ? Math.max(80, maxWidth - 2 * padding) : 4000
}

/** `preferred`, less when `maxWidth` asks for it, but never below `floor`. */
export function clampWidthToMax(
  { maxWidth = 0 }: RenderOptions,
  preferred: number,
  floor: number,
  margin = 0,
): number {
  if (!(maxWidth > 0)) return preferred
  return Math.max(Math.min(floor, preferred), Math.min(preferred, maxWidth - margin))
}
