// Colours that diagrams name, and those the drawing brings itself.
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
]
export const SERIES_SLOTS = SERIES_COLORS.length

/** Each is joined to one piece: drawings hold them many times. */
const SERIES_COLOR_VARIABLES = SERIES_COLORS.map((color, index) =>
  ['var(--kiva-series-', index + 1, ',', color, ')'].join(''),
)

/** The place of a slot in a list of eight. */
export function seriesColorIndex(seriesIndex: number): number {
  return ((seriesIndex % SERIES_SLOTS) + SERIES_SLOTS) % SERIES_SLOTS
}

/** The colour of a slot, as a variable that the page may set. Slots repeat after eight. */
export function seriesColor(seriesIndex: number): string {
  return SERIES_COLOR_VARIABLES[seriesColorIndex(seriesIndex)]!
}

const splitWords = (list: string) => list.trim().split(/\s+/)

/** A hex colour, a named one, "transparent" or "currentcolor". */
export function isColorKeyword(text: string): boolean {
  const color = text.trim().toLowerCase()
  return isHexOrNamedColor(color) || color === 'transparent' || color === 'currentcolor'
}

/** Relative luminance and alpha, each from 0 to 1. Nothing for a text that isn't a colour. */
export function parseColor(color: string): [luminance: number, alpha: number] | undefined {
  const [red, green, blue, alpha] = parseRgba(color) ?? []
  return alpha === undefined ? undefined : [relativeLuminance(red!, green!, blue!), alpha]
}

/** As views know it that don't know all of CSS. Nothing for what isn't a colour, or that only a page can tell. */
export function toSimpleCssColor(text: string): string | undefined {
  const color = text.trim().toLowerCase()
  if (color !== 'currentcolor' && isColorKeyword(color)) return color
  const [red, green, blue, alpha] = parseRgba(color) ?? []
  if (alpha === undefined) return undefined
  const [r, g, b] = [red!, green!, blue!].map(channel => Math.round(channel * 255))
  return `rgba(${r},${g},${b},${alpha})`
}

/** Of a page in the dark, and of dark ink. */
export const DARK_PAGE_LUMINANCE = relativeLuminance(31 / 255, 31 / 255, 31 / 255)
/** The least contrast of a text with its page. */
const MIN_TEXT_CONTRAST = 2.5

/** Whether text in this colour can be read on a white page and on an almost black one, as far as one can tell. */
export function isReadableInLightAndDark(color: string): boolean {
  const [luminance] = parseColor(color) ?? []
  if (luminance === undefined) return true
  return (
    1.05 / (luminance + 0.05) >= MIN_TEXT_CONTRAST &&
    (luminance + 0.05) / (DARK_PAGE_LUMINANCE + 0.05) >= MIN_TEXT_CONTRAST
  )
}

/** How far red, green or blue has to differ from a page. That of "#ccc" from white doesn't, nor does navy from black. */
const MIN_VISIBLE_DIFFERENCES = [0.21, 0.21, 0.47]

/** Whether a line in this colour can be seen on a white page and on an almost black one, as far as one can tell. */
export function isVisibleInLightAndDark(color: string): boolean {
  const channels = parseRgba(color)
  const isVisibleOn = (page: number) =>
    MIN_VISIBLE_DIFFERENCES.some((least, at) => Math.abs(channels![at]! - page) > least)
  return !channels || (isVisibleOn(1) && isVisibleOn(31 / 255))
}

/** Of an sRGB colour whose channels run from 0 to 1. */
export function relativeLuminance(red: number, green: number, blue: number): number {
  return 0.2126 * linearizeChannel(red) + 0.7152 * linearizeChannel(green) + 0.0722 * linearizeChannel(blue)
}

function linearizeChannel(channel: number): number {
  return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4
}

const SAFE_COLOR_FUNCTIONS = new Set(
  splitWords('rgb rgba hsl hsla hwb lab lch oklab oklch color color-mix light-dark var'),
)

/** The colour, trimmed, when it is safe to write into a style. */
export function sanitizeCssColor(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const color = value.trim()
  if (!/^[\w\s#%.,+\-/()]{1,200}$/.test(color)) return undefined
  if (!/[()]/.test(color)) return isColorKeyword(color) ? color : undefined
  return hasOnlySafeFunctions(color) ? color : undefined
}

/** No function that loads something, and no variable that isn't the drawing's own. */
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
