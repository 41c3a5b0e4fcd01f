// Colors of charts and visuals. Agents specify color roles, which the current theme turns into colors.
import { MONO_FONT } from '@/ui/text/fonts'
import { useColors, useScheme, withAlpha } from '@/ui/theme/theme'

const GREEN = { light: '#0a924b', dark: '#4fd57f' }
const ORANGE = { light: '#d96700', dark: '#fea247' }

const ROLE_COLORS = new Map([
  ['positive', GREEN],
  ['negative', { light: '#d01d21', dark: '#fc5855' }],
  ['warning', ORANGE],
  ['series2', GREEN],
  ['series3', { light: '#863ad2', dark: '#b77df8' }],
  ['series4', ORANGE],
  ['series5', { light: '#d12c80', dark: '#fa78b2' }],
  ['series6', { light: '#0077d7', dark: '#3faff3' }],
])

/** Number of series colors, from "series1" on. */
export const SERIES_COLOR_COUNT = 6

type GetChartColor = (role?: string) => string

/** Returns a function that turns a color role into a color. Missing and unknown roles use the accent color. */
export function useVisualColor(): GetChartColor {
  const { content, accent } = useColors()
  const scheme = useScheme()
  return (role = 'accent') => {
    if (role === 'ink') return content
    if (role === 'muted') return withAlpha(content, 0.6)
    if (role === 'faint') return withAlpha(content, 0.2)
    return ROLE_COLORS.get(role)?.[scheme] ?? accent
  }
}

export interface ChartAxisTextStyle {
  fontSize: number
  fontFamily: string
  fill: string
}

export function useAxis(): ChartAxisTextStyle {
  const { content } = useColors()
  return { fontSize: 10, fontFamily: MONO_FONT, fill: withAlpha(content, 0.45) }
}
