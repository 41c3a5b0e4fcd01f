// How a run of text is set: small flags that every laid-out label carries and the text measurer understands.
import type { LabelBlock } from '../text/label.ts'

export const BOLD = 1
export const ITALIC = 2
export const MONOSPACE = 4
export const SUBSCRIPT = 8
export const SUPERSCRIPT = 16
export const UNDERLINE = 32

/** The SVG attributes for these bits, each with a space before it. */
export function fontAttrs(bits: number): string {
  let attrs = ''
  if (bits & BOLD) attrs += ' font-weight="var(--_w)"'
  if (bits & ITALIC) attrs += ' font-style="italic"'
  if (bits & MONOSPACE) attrs += ' font-family="var(--_fm)"'
  if (bits & UNDERLINE) attrs += ' text-decoration="underline"'
  if (bits & SUBSCRIPT) attrs += ' baseline-shift="sub" font-size="smaller"'
  else if (bits & SUPERSCRIPT) attrs += ' baseline-shift="super" font-size="smaller"'
  return attrs
}

/** Adds bold, italic and monospace where `attrs` doesn't set them itself. */
export function addFontAttrs(attrs: string, bits: number): string {
  if (bits === 0) return attrs
  let missing = 0
  if (!attrs.includes(' font-weight="')) missing |= BOLD
  if (!attrs.includes(' font-style="')) missing |= ITALIC
  if (!attrs.includes(' font-family="')) missing |= MONOSPACE
  return attrs + fontAttrs(bits & missing)
}

/** Bold, italic and monospace as far as all text of the label shares them. */
export function commonStyleBits(block: LabelBlock): number {
  let shared = BOLD | ITALIC | MONOSPACE
  let hasText = false
  for (const line of block.lines)
    for (const { icon, text, style } of line) {
      if (icon !== undefined || text === '') continue
      hasText = true
      shared &= style
    }
  return hasText ? shared : 0
}

const QUOTED_FAMILY = `"[^"'\\\\\\n<>{}();:@]*"|'[^"'\\\\\\n<>{}();:@]*'`
const FAMILY = `(?:${QUOTED_FAMILY}|[\\p{L}\\p{N}_-][\\p{L}\\p{N}_ .-]*)`
let safeFamilies: RegExp | undefined

/** A list of names and nothing that could end the declaration or load something. */
function isSafeFamilyList(families: string): boolean {
  safeFamilies ??= new RegExp(`^\\s*${FAMILY}(?:\\s*,\\s*${FAMILY})*\\s*$`, 'u')
  return safeFamilies.test(families)
}

/** The declarations of size and families in the root's style. Families that could carry more are replaced. */
export function rootFontStyle(size: number, family?: string, mono?: string): string {
  const text = family !== undefined && isSafeFamilyList(family) ? family : 'sans-serif'
  const code = mono !== undefined && isSafeFamilyList(mono) ? mono : 'monospace'
  return (
    `;--_fm:var(--kiva-font-mono,${code});font:${size}px sans-serif;letter-spacing:normal;` +
    `word-spacing:normal;text-transform:none;direction:ltr;font-family:var(--kiva-font,${text})`
  )
}
