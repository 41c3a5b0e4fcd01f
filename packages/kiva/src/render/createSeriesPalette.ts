// Reads the colors of data series from the configuration of a diagram.
import type { DiagramConfig } from '../contract/options.ts'
import { SERIES_COLORS, SERIES_SLOTS, sanitizeCssColor } from '../drawing/colors.ts'
import { escapeXml } from '../drawing/escapeXml.ts'
import type { SeriesPalette } from '../drawing/renderContext.ts'
import { readConfigSection, readConfigValue } from '../reading/config.ts'
import { contrastInk } from '../svg/shapeAndTextStyles.ts'

/**
 * The theme variables with the series colors of each diagram type. For example, ['pie', 1] stands for `pie1`, `pie2`
 * and so on. If there are fewer variables than series colors, `count` is their number, and they repeat.
 */
const PALETTE_SOURCES = new Map<string, readonly [prefix: string, first: number, count?: number]>([
  ['pie', ['pie', 1]],
  ['gitGraph', ['git', 0, 8]],
  ['timeline', ['cScale', 0]],
  ['radar', ['cScale', 0]],
  ['treemap', ['cScale', 0]],
  ['mindmap', ['cScale', 1]],
  ['venn', ['venn', 1]],
])

/**
 * A slot without a valid configured color gets no CSS variable and keeps its built-in color. Its
 * ink is still computed, from that built-in color. Slots count from 0, the variables from 1.
 */
export function createSeriesPalette(diagramType: string, config: DiagramConfig): SeriesPalette {
  const colors = configuredColors(diagramType, readConfigSection(config, 'themeVariables'))
  const inks: (string | undefined)[] = []
  let style = ''
  for (const [slot, builtIn] of SERIES_COLORS.entries()) {
    const color = sanitizeCssColor(colors[slot])
    if (color !== undefined) style += `;--kiva-series-${slot + 1}:${color}`
    inks[slot] = contrastInk(`;fill:${color ?? builtIn}`)
  }
  return { style: escapeXml(style), inks }
}

function configuredColors(type: string, theme: DiagramConfig): unknown[] {
  if (type === 'xychart') {
    const colors = readConfigValue(readConfigSection(theme, 'xyChart'), 'plotColorPalette')
    // The palette is one text with commas between the colors. Anything but a text configures no
    // colors.
    return typeof colors === 'string' ? repeatForAllSlots(splitOutsideParentheses(colors)) : []
  }
  const source = PALETTE_SOURCES.get(type)
  if (!source) return []
  const [prefix, first, count = SERIES_SLOTS] = source
  // For gitGraph the names run from `git0` to `git7`, and slot 8 would use `git0` again, since 8 %
  // 8 is 0.
  const named = Array.from({ length: SERIES_SLOTS }, (_, slot) =>
    readConfigValue(theme, prefix + (first + (slot % count))),
  )
  // For venn, unset variables are dropped and the rest repeat: with only `venn1` and `venn3` set,
  // the slots alternate between the two. For other types a gap stays undefined, so that slot keeps
  // its built-in color.
  return type === 'venn' ? repeatForAllSlots(named.filter(Boolean)) : named
}

function repeatForAllSlots(colors: readonly unknown[]): unknown[] {
  if (colors.length === 0) return []
  return Array.from({ length: SERIES_SLOTS }, (_, slot) => colors[slot % colors.length])
}

/**
 * Commas within parentheses belong to a color, so `rgb(1, 2, 3), red` gives two pieces and not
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
