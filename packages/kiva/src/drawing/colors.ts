// Checks and converts colors from diagrams, and defines the colors of data series.
import { isHexOrNamedColor, parseRgba } from './parseRgba.ts'

export const SERIES_COLORS = [
  '#4c78a8',
  '#f58518',
  '#54a24b',
  '#e45756',
  '#72b7b2',
  '#eeca3b',
  '#b279a2',
  '#9d755d',
  '#7a5bd0',
  '#a3c644',
  '#d6459b',
  '#8a8f98',
]
/** Number of different series colors. */
export const SERIES_SLOTS = SERIES_COLORS.length

/**
 * `SERIES_COLORS` as CSS variables, such as "var(--kiva-series-1,#4c78a8)". Created with `join` for speed: unlike `+`,
 * it returns flat strings.
 */
const SERIES_COLOR_VARIABLES = SERIES_COLORS.map((color, index) =>
  ['var(--kiva-series-', index + 1, ',', color, ')'].join(''),
)

/** Returns the index of a series' color in `SERIES_COLORS`. After the last color, they repeat. */
export function seriesColorIndex(seriesIndex: number): number {
  return ((seriesIndex % SERIES_SLOTS) + SERIES_SLOTS) % SERIES_SLOTS
}

/** Returns the color of a series as a CSS variable that the page can set, with the built-in color as its fallback. */
export function seriesColor(seriesIndex: number): string {
  return SERIES_COLOR_VARIABLES[seriesColorIndex(seriesIndex)]!
}

const splitWords = (list: string) => list.trim().split(/\s+/)

/** True for a hex color, a color name, "transparent" and "currentcolor". */
export function isColorKeyword(text: string): boolean {
  const color = text.trim().toLowerCase()
  return isHexOrNamedColor(color) || color === 'transparent' || color === 'currentcolor'
}

/** Returns relative luminance and alpha, each from 0 to 1, or undefined if the text can't be parsed as a color. */
export function parseColor(color: string): [luminance: number, alpha: number] | undefined {
  const [red, green, blue, alpha] = parseRgba(color) ?? []
  return alpha === undefined ? undefined : [relativeLuminance(red!, green!, blue!), alpha]
}

/**
 * Converts a color to a hex color, a name or `rgba()`, for views that support only a part of CSS. Undefined if the
 * text isn't a color or depends on the page.
 */
export function toReactNativeColor(text: string): string | undefined {
  const color = text.trim().toLowerCase()
  if (color !== 'currentcolor' && isColorKeyword(color)) return color
  const [red, green, blue, alpha] = parseRgba(color) ?? []
  if (alpha === undefined) return undefined
  const [r, g, b] = [red!, green!, blue!].map(channel => Math.round(channel * 255))
  return `rgba(${r},${g},${b},${alpha})`
}

/** Luminance of "#1f1f1f", which is both the background of dark pages and the color of dark text. */
export const DARK_PAGE_LUMINANCE = relativeLuminance(31 / 255, 31 / 255, 31 / 255)
/** Lowest contrast at which text is readable on its page. */
const MIN_TEXT_CONTRAST = 2.5

/** Whether text in this color is readable on both white and almost black pages. True if the color can't be parsed. */
export function isReadableInLightAndDark(color: string): boolean {
  const [luminance] = parseColor(color) ?? []
  if (luminance === undefined) return true
  return (
    1.05 / (luminance + 0.05) >= MIN_TEXT_CONTRAST &&
    (luminance + 0.05) / (DARK_PAGE_LUMINANCE + 0.05) >= MIN_TEXT_CONTRAST
  )
}

/** Whether text in one color is readable on the other. True if a color can't be parsed or is mostly transparent. */
export function hasReadableContrast(textColor: string, fillColor: string): boolean {
  const [text, fill] = [parseColor(textColor), parseColor(fillColor)]
  if (!text || !fill || text[1] < 0.5 || fill[1] < 0.5) return true
  const [darker, lighter] = text[0] < fill[0] ? [text[0], fill[0]] : [fill[0], text[0]]
  return (lighter + 0.05) / (darker + 0.05) >= MIN_TEXT_CONTRAST
}

/**
 * Minimum differences in red, green and blue, from 0 to 1. A line is visible if at least one of the three differs from
 * the page by more than this. "#ccc" on white is just too close.
 */
const MIN_VISIBLE_DIFFERENCES = [0.21, 0.21, 0.47]

/**
 * Whether a line in this color is visible on both white and almost black pages. True if the color can't be parsed.
 */
export function isVisibleInLightAndDark(color: string): boolean {
  const channels = parseRgba(color)
  const isVisibleOn = (page: number) =>
    MIN_VISIBLE_DIFFERENCES.some((minDifference, at) => Math.abs(channels![at]! - page) > minDifference)
  return !channels || (isVisibleOn(1) && isVisibleOn(31 / 255))
}

/** Relative luminance of an sRGB color whose channels range from 0 to 1. */
export function relativeLuminance(redRatio: number, greenRatio: number, blueRatio: number): number {
  return (
    0.2126 * linearizeChannel(redRatio) +
    0.7152 * linearizeChannel(greenRatio) +
    0.0722 * linearizeChannel(blueRatio)
  )
}

function linearizeChannel(channel: number): number {
  return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4
}

const SAFE_COLOR_FUNCTIONS = new Set(
  splitWords('rgb rgba hsl hsla hwb lab lch oklab oklch color color-mix light-dark var'),
)

/** Returns the trimmed color if it is safe to write into a style. */
export function sanitizeCssColor(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const color = value.trim()
  if (!/^[\w\s#%.,+\-/()]{1,200}$/.test(color)) return undefined
  if (!/[()]/.test(color)) return isColorKeyword(color) ? color : undefined
  return hasOnlySafeFunctions(color) ? color : undefined
}

/** Whether the color uses only functions that can't load anything, and no CSS variables except the library's own. */
function hasOnlySafeFunctions(color: string): boolean {
  let depth = 0
  for (const [bracket] of color.matchAll(/[()]/g)) {
    depth += bracket === '(' ? 1 : -1
    if (depth < 0) return false
  }
  if (depth !== 0) return false
  for (const [, name] of color.matchAll(/([\w-]*)\s*\(/g))
    if (!SAFE_COLOR_FUNCTIONS.has(name!.toLowerCase())) return false
  const variables = color.match(/var\s*\(/gi)?.length ?? 0
  return variables === (color.match(/var\s*\(\s*--kiva-/gi)?.length ?? 0)
}
