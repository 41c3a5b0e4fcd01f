// Some roles of the palette are made for icons and lines and too pale for words; text takes them a little deeper.
import { deepened } from '../theme/contrast'
import type { Palette } from '../theme/theme'

/** What a text of ordinary size needs to be read without effort. */
const READABLE = 4.5
/** More than that, or what only adds to a text would stand out as much as the text itself. */
const SECONDARY = 5.6

/** Each tone with the opaque role it stands for. Tones for coloured grounds are not here: they stay as they are. */
const PALE_TONES: ReadonlyMap<keyof Palette, keyof Palette> = new Map([
  ['muted', 'muted'],
  ['inkSecondary', 'muted'],
  ['faint', 'faint'],
  ['inkHint', 'faint'],
  ['accent', 'accent'],
  ['fileRef', 'fileRef'],
  ['success', 'success'],
  ['additions', 'success'],
  ['warning', 'warning'],
  ['caution', 'warning'],
  ['danger', 'danger'],
  ['deletions', 'danger'],
  ['brandCoral', 'brandCoral'],
])

const known = new WeakMap<Palette, Map<keyof Palette, string>>()

/** Readable on paper, panels, sheets and raised surfaces alike. */
export function textColor(colors: Palette, tone: keyof Palette): string {
  const role = PALE_TONES.get(tone)
  if (!role) return colors[tone]
  const found = known.get(colors) ?? new Map<keyof Palette, string>()
  known.set(colors, found)
  const color =
    found.get(role) ??
    deepened(colors[role], colors.surfaceRaised, colors.ink, role === 'muted' ? SECONDARY : READABLE)
  found.set(role, color)
  return color
}
