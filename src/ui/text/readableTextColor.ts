// Returns text colors. Some palette colors are made for icons and lines and are too pale for text, so text gets a
// slightly deeper color.
import { adjustColorToContrast } from '../theme/contrast'
import type { Palette } from '../theme/theme'

/** Minimum contrast of ordinary text. */
const MIN_CONTRAST = 4.5
/** Minimum contrast of secondary text. It is higher than that of hints, so that secondary text stands out more. */
const SECONDARY_CONTRAST = 5.6

/**
 * Maps each pale color to the opaque palette color that it's based on. Colors for text on colored backgrounds aren't
 * listed and stay unchanged.
 */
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

/** Returns a color that is readable on paper, panels, sheets and raised surfaces. */
export function readableTextColor(colors: Palette, textColorName: keyof Palette): string {
  const opaqueTone = OPAQUE_TONES.get(textColorName)
  if (!opaqueTone) return colors[textColorName]
  const cache = colorCaches.get(colors) ?? new Map<keyof Palette, string>()
  colorCaches.set(colors, cache)
  const color =
    cache.get(opaqueTone) ??
    adjustColorToContrast(
      colors[opaqueTone],
      colors.surfaceRaised,
      colors.ink,
      opaqueTone === 'muted' ? SECONDARY_CONTRAST : MIN_CONTRAST,
    )
  cache.set(opaqueTone, color)
  return color
}
