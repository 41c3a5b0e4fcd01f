// Flags for the style of a text, such as bold or italic. They can be combined with `|`.
import type { LabelBlock } from '../text/measuredLabel.ts'

export const BOLD_BIT = 1
export const ITALIC_BIT = 2
export const MONOSPACE_BIT = 4
export const SUBSCRIPT_BIT = 8
export const SUPERSCRIPT_BIT = 16
export const UNDERLINE_BIT = 32

/** Returns the SVG attributes for the style bits, each with a leading space. */
export function fontAttrs(styleBits: number): string {
  let attrs = ''
  if (styleBits & BOLD_BIT) attrs += ' font-weight="var(--_w)"'
  if (styleBits & ITALIC_BIT) attrs += ' font-style="italic"'
  if (styleBits & MONOSPACE_BIT) attrs += ' font-family="var(--_fm)"'
  if (styleBits & UNDERLINE_BIT) attrs += ' text-decoration="underline"'
  if (styleBits & SUBSCRIPT_BIT) attrs += ' baseline-shift="sub" font-size="smaller"'
  else if (styleBits & SUPERSCRIPT_BIT) attrs += ' baseline-shift="super" font-size="smaller"'
  return attrs
}

/** Adds the attributes for bold, italic and monospace that `svgAttributes` doesn't contain yet. */
export function addFontAttrs(svgAttributes: string, styleBits: number): string {
  if (styleBits === 0) return svgAttributes
  let missing = 0
  if (!svgAttributes.includes(' font-weight="')) missing |= BOLD_BIT
  if (!svgAttributes.includes(' font-style="')) missing |= ITALIC_BIT
  if (!svgAttributes.includes(' font-family="')) missing |= MONOSPACE_BIT
  return svgAttributes + fontAttrs(styleBits & missing)
}

/** Returns the bits for bold, italic and monospace that all text of the label has in common. */
export function commonStyleBits(label: LabelBlock): number {
  let shared = BOLD_BIT | ITALIC_BIT | MONOSPACE_BIT
  let hasText = false
  for (const line of label.lines)
    for (const { icon, text, style } of line) {
      if (icon !== undefined || text === '') continue
      hasText = true
      shared &= style
    }
  return hasText ? shared : 0
}

const QUOTED_FAMILY = `"[^"'\\\\\\n<>{}();:@]*"|'[^"'\\\\\\n<>{}();:@]*'`
const FAMILY = `(?:${QUOTED_FAMILY}|[\\p{L}\\p{N}_-][\\p{L}\\p{N}_ .-]*)`
let safeFamilyList: RegExp | undefined

/** Whether the text is a plain list of font names. Other text could end the CSS declaration, or load something. */
function isSafeFamilyList(families: string): boolean {
  safeFamilyList ??= new RegExp(`^\\s*${FAMILY}(?:\\s*,\\s*${FAMILY})*\\s*$`, 'u')
  return safeFamilyList.test(families)
}

/**
 * Returns the font declarations for the style of the root element. Unsafe font families are replaced by the defaults.
 */
export function rootFontStyle(fontSize: number, fontFamily?: string, monospaceFamily?: string): string {
  const text = fontFamily !== undefined && isSafeFamilyList(fontFamily) ? fontFamily : 'sans-serif'
  const code =
    monospaceFamily !== undefined && isSafeFamilyList(monospaceFamily) ? monospaceFamily : 'monospace'
  return (
    `;--_fm:var(--kiva-font-mono,${code});font:${fontSize}px sans-serif;letter-spacing:normal;` +
    `word-spacing:normal;text-transform:none;direction:ltr;font-family:var(--kiva-font,${text})`
  )
}
