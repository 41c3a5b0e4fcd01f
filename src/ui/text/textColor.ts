// Some roles of the palette are made for icons and lines and too pale for words; text takes them a little deeper.
import { adjustColorToContrast } from '../theme/contrast'
import type { Palette } from '../theme/theme'

/** What a text of ordinary size needs to be read without effort. */
const MIN_CONTRAST = 4.5
/** More than that, or what only adds to a text would stand out as much as the text itself. */
const SECONDARY_CONTRAST = 5.6

/** Each tone with the opaque role it stands for. Tones for coloured grounds are not here: they stay as they are. */
const OPAQUE_TONES: ReadonlyMap<keyof Palette, keyof Palette> = new Map([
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

const colorCaches = new WeakMap<Palette, Map<keyof Palette, string>>()

/** Readable on paper, panels, sheets and raised surfaces alike. */
export function textColor(colors: Palette, colorName: keyof Palette): string {
  const role = OPAQUE_TONES.get(colorName)
  if (!role) return colors[colorName]
  const cache = colorCaches.get(colors) ?? new Map<keyof Palette, string>()
  colorCaches.set(colors, cache)
  const color =
    cache.get(role) ??
    adjustColorToContrast(
      colors[role],
      colors.surfaceRaised,
      colors.ink,
      role === 'muted' ? SECONDARY_CONTRAST : MIN_CONTRAST,
    )
  cache.set(role, color)
  return color
}
