// The colours that a diagram's configuration gives to its series.
import type { DiagramConfig } from '../contract/options.ts'
import { SERIES_COLORS, SERIES_SLOTS, sanitizeCssColor } from '../drawing/colors.ts'
import type { SeriesPalette } from '../drawing/current.ts'
import { escapeXml } from '../drawing/escape.ts'
import { configSection, configValue } from '../reading/config.ts'
import { contrastInk } from '../svg/style.ts'

/** The theme variables of each type: their names up to the number, and the first one. */
const PALETTE_SOURCES = new Map<string, readonly [prefix: string, first: number]>([
  ['pie', ['pie', 1]],
  ['gitGraph', ['git', 0]],
  ['timeline', ['cScale', 0]],
  ['radar', ['cScale', 0]],
  ['treemap', ['cScale', 0]],
  ['mindmap', ['cScale', 1]],
  ['venn', ['venn', 1]],
])

/**
 * `style` names only the slots that the configuration overrides, but `inks` gets an entry for each
 * built-in color, computed from that color where no valid one is given. A rejected color is thus
 * treated like a missing one.
 */
export function seriesPalette(type: string, config: DiagramConfig): SeriesPalette {
  const colors = colorsOf(type, configSection(config, 'themeVariables'))
  const inks: (string | undefined)[] = []
  let style = ''
  for (const [slot, builtIn] of SERIES_COLORS.entries()) {
    const color = sanitizeCssColor(colors[slot])
    if (color !== undefined) style += `;--kiva-series-${slot + 1}:${color}`
    inks[slot] = contrastInk(`;fill:${color ?? builtIn}`)
  }
  return { style: escapeXml(style), inks }
}

function colorsOf(type: string, theme: DiagramConfig): unknown[] {
  if (type === 'xychart') {
    const colors = configValue(configSection(theme, 'xyChart'), 'plotColorPalette')
    return typeof colors === 'string' ? repeated(splitOutsideParentheses(colors)) : []
  }
  const source = PALETTE_SOURCES.get(type)
  if (!source) return []
  const [prefix, first] = source
  // Slots count from 0, so slot 0 reads `cScale1` for a mindmap, but `cScale0` for a timeline.
  const named = Array.from({ length: SERIES_SLOTS }, (_, slot) => configValue(theme, prefix + (first + slot)))
  // Venn colors close up and repeat: with just `venn1` and `venn3` set, slot 1 gets `venn3`, and
  // slot 2 gets `venn1` again. For the other types a gap stays a gap, and that slot keeps its
  // built-in color.
  return type === 'venn' ? repeated(named.filter(Boolean)) : named
}

function repeated(colors: readonly unknown[]): unknown[] {
  if (colors.length === 0) return []
  return Array.from({ length: SERIES_SLOTS }, (_, slot) => colors[slot % colors.length])
}

/**
 * Commas inside parentheses belong to a color, so `rgb(1,2,3), #fff` gives two pieces instead of
 * four.
 */
function splitOutsideParentheses(text: string): string[] {
  const pieces = ['']
  let depth = 0
  for (const char of text) {
    if (char === ',' && depth === 0) {
      pieces.push('')
      continue
    }
    if (char === '(') depth++
    if (char === ')') depth--
    pieces[pieces.length - 1] += char
  }
  return pieces.map(piece => piece.trim())
}
